// uses: qWebService test_support
// What a business call costs: answers of a poll, asked for as business calls and as bare requests,
// 200 at a time, against the same service.
#include <cstdio>
#include <thread>

#include "areas/calls/calls.h"
#include "bench/pairs.h"
#include "calls/poll_answers.h"
#include "platform/host.h"
#include "qWebService/request_client_side.h"
#include "tests/support/web_service.h"

namespace {

constexpr int kCalls = 4000, kInFlight = 200;
constexpr int32_t kBareType = 7;

struct Client {
  Client() : side(core) {
    ServeCalls(core);
    core.completions.Add(kBareType, [this](auto&, bool) { ++ended; });
    side.AfterInit();
  }
  ~Client() { side.BeforeTerm(); }

  /// Keeps so many under way, and waits for the last one.
  template <class Start>
  void Run(Start start) {
    ended = 0;
    for (int started = 0; ended < kCalls;) {
      for (; started < kCalls && started - ended < kInFlight; ++started) start();
      side.OnIdle(Welm::Time::Now());
      std::this_thread::sleep_for(std::chrono::microseconds(100));
    }
  }

  HubCore core;
  RequestClientSide side;
  int ended = 0;
};

}  // namespace

int main() {
  constexpr int kRounds = 9;
  WebService web;
  web.KeepRequests(false);
  web.On("", {.body = R"({"status":true,"result":[{"option":"a","userIds":["u1","u2"]}]})"});
  Welm::StartHost({.clientVersion = "1.0.0"});
  Client client;
  client.core.context.SetWebServer(web.Url());

  using Record = qAssignBOBasedOnPollingRequestEntity;
  const auto call = [&] {
    auto answers =
        std::make_shared<NV_webservice::Callbackable2<Record>>([&](auto&) { ++client.ended; });
    answers->m_firstId = answers->m_secondId = Welm::CStringT("1");
    client.core.hostClient->SendRequestEntity(answers);
  };
  const auto submit = [&] {
    auto request = std::make_unique<NV_webservice::httprequest::CHttpRequest>(
        kBareType, web.Url("/client/rest/poll/result/1/1?tk=&utk=&questionType=0&questionOrder=0"),
        int32_t(NV_webservice::httprequest::kGet));
    client.core.context.AddCommonHeaders(*request);
    client.core.client->SubmitRequest(std::move(request));
  };
  const double share = MedianRatio(
      kRounds, [&] { client.Run(submit); }, [&] { client.Run(call); });
  printf("business calls reach %.2f of the throughput of bare requests (at least 0.9)\n", share);
}
