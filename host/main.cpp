// A small host process: loads the module, uses it, and prints what each step took.
#include <dlfcn.h>

#include <chrono>
#include <cstdio>
#include <filesystem>
#include <optional>

#include "bus_messages.h"
#include "host/module_host.h"
#include "platform/host.h"
#include "web_service_api.h"

namespace {

template <class Step>
void Timed(const char* name, Step step) {
  using namespace std::chrono;
  const auto begin = steady_clock::now();
  step();
  const auto took = duration_cast<microseconds>(steady_clock::now() - begin);
  printf("%-28s %8.2f ms\n", name, took.count() / 1000.0);
}

Welm::HostData ExampleHost() {
  const std::filesystem::path home = std::filesystem::temp_directory_path() / "webservice-host";
  std::filesystem::create_directories(home);
  Welm::HostData data;
  data.dataFolder = home / "data";
  data.logFolder = home / "log";
  data.deploymentFile = DEPLOYMENT_FILE;
  data.clientVersion = "1.0.0";
  return data;
}

}  // namespace

int main() {
  Welm::StartHost(ExampleHost());

  Timed("bare dlopen", [] {
    if (void* library = dlopen(MODULE_FILE, RTLD_NOW | RTLD_LOCAL)) dlclose(library);
  });

  std::optional<ModuleHost> module;
  Timed("load", [&] { module.emplace(); });
  if (!*module) {
    fprintf(stderr, "%s\n", module->Error().c_str());
    return 1;
  }
  Timed("start", [&] { module->Send(kNotifyAfterInit); });

  auto* const api = module->Query<INVWebServiceAPI>(kWebServiceAPI);
  printf("module   %s\n", module->Client().GetModuleName());
  printf("platform %s\n", api->GetPlatformName().c_str());

  Timed("tick", [&] { module->Tick(); });
  Timed("stop", [&] {
    module->Send(kNotifyBeforeTerm);
    module.reset();
  });
  return 0;
}
