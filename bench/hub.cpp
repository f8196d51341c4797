// uses: qWebService module_host
// What the hub costs when there is nothing to do, beside a read from an empty socket; and what it
// costs to decorate a request, beside adding the same lines when they are finished.
#include <benchmark/benchmark.h>
#include <sys/socket.h>

#include <cstdlib>
#include <filesystem>
#include <new>
#include <span>

#include "platform/deployment.h"
#include "platform/host.h"
#include "qWebService/hub.h"

using NV_webservice::httprequest::CHttpRequest;

namespace {

size_t g_allocations = 0;

}  // namespace

[[gnu::noinline]] void* operator new(size_t size) {
  ++g_allocations;
  if (void* const memory = malloc(size)) return memory;
  throw std::bad_alloc();
}
[[gnu::noinline]] void operator delete(void* memory) noexcept {
  free(memory);
}
[[gnu::noinline]] void operator delete(void* memory, size_t) noexcept {
  free(memory);
}

namespace {

void StartHost() {
  Welm::HostData data;
  data.dataFolder = std::filesystem::temp_directory_path() / "webservice-bench";
  data.deploymentFile = DEPLOYMENT_FILE;
  data.clientVersion = "1.0.0";
  Welm::StartHost(data);
}

std::unique_ptr<CHttpRequest> NewRequest() {
  return std::make_unique<CHttpRequest>(7, "https://w.example/conf/list", 1);
}

void EmptySocket(benchmark::State& state) {
  int ends[2];
  if (socketpair(AF_UNIX, SOCK_STREAM, 0, ends) != 0) return state.SkipWithError("no sockets");
  char byte;
  for (auto _ : state) benchmark::DoNotOptimize(recv(ends[0], &byte, 1, MSG_DONTWAIT));
}
BENCHMARK(EmptySocket);

void IdleTick(benchmark::State& state) {
  StartHost();
  struct : CNVWebService {
    using HubCore::session;
  } hub;
  hub.NotifyAfterInit();
  if (state.range(0)) hub.session.SetMemo(kWebSessionMemo, "id");
  for (int i = 0; i < 100; ++i) hub.OnIdle();
  const size_t before = g_allocations;
  for (auto _ : state) hub.OnIdle();
  state.counters["allocations"] = double(g_allocations - before) / double(state.iterations());
}
BENCHMARK(IdleTick)->ArgName("signed_in")->Arg(0)->Arg(1);

/// Requests as their builders make them, in batches, so that only the headers are measured.
template <class AddHeaders>
void MeasureHeaders(benchmark::State& state, AddHeaders add) {
  constexpr int kBatch = 500;
  while (state.KeepRunningBatch(kBatch)) {
    state.PauseTiming();
    std::vector<std::unique_ptr<CHttpRequest>> requests;
    for (int i = 0; i < kBatch; ++i) requests.push_back(NewRequest());
    state.ResumeTiming();
    for (const auto& request : requests) add(*request);
    state.PauseTiming();
    requests.clear();
    state.ResumeTiming();
  }
}

struct SignedIn {
  SignedIn() {
    StartHost();
    core.context.SetWebServer("https://w.example");  // strangers would learn less
    core.session.SetMemo(kWebSessionMemo, "9f2c6a0e7d5b4c3a8e1f0b9d6c7a5e4f");
  }
  HubCore core;
};

void FinishedLines(benchmark::State& state) {
  SignedIn client;
  const auto plain = NewRequest(), decorated = NewRequest();
  client.core.context.AddCommonHeaders(*decorated);
  const auto& info = decorated->GetRequestInfo();
  const std::span added = std::span(info.headers).subspan(plain->GetRequestInfo().headers.size());
  MeasureHeaders(state, [&](CHttpRequest& request) {
    for (const auto& header : added) request.AddHeader(header.line, header.name, header.value);
    for (const auto& [name, value] : info.cookies) request.AddCookie(name, value);
  });
}
BENCHMARK(FinishedLines);

void Decorate(benchmark::State& state) {
  SignedIn client;
  MeasureHeaders(state,
                 [&](CHttpRequest& request) { client.core.context.AddCommonHeaders(request); });
}
BENCHMARK(Decorate);

}  // namespace

BENCHMARK_MAIN();
