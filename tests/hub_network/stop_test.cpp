// The hub ends while everything is under way: 500 transfers, the detection of proxies, a lookup,
// and requests that another thread goes on posting. The sanitizers judge what is left.
#include <gtest/gtest.h>
#include <qurobase-web-service.pb.h>

#include "crypto/encodings.h"
#include "proxy/pac_script.h"
#include "qWebService/hub.h"
#include "tests/support/dns_server.h"
#include "tests/support/started_host.h"
#include "tests/support/web_service.h"

namespace {

struct Hub : CNVWebService {
  using HubCore::client;
};

struct Stopping : StartedHost {
  template <class Fill>
  void Ask(Fill fill) {
    qurobase_web_service::Request request;
    fill(request);
    ASSERT_TRUE(hub.HandleQBRequest(crypto::ToBase64(request.SerializeAsString())));
  }
  size_t Running() {
    size_t count = 0;
    hub.client->VisitRunningRequests([&](auto&) { return ++count == 0; });
    return count;
  }

  DnsServer names;
  WebService web;
  Hub hub;
};

TEST_F(Stopping, InTheMiddleOfEverything) {
  QuroProxy::SetPacPatienceForTesting(std::chrono::hours(1));  // only a stop ends the script
  web.KeepRequests(false);
  std::atomic<bool> scriptWanted = false;
  web.On("", {.silent = true});
  web.On("/pac", [&](const ReceivedRequest&) {
    scriptWanted = true;
    return ScriptedReply{.body = "function FindProxyForURL(url, host) { while (true); }"};
  });
  if (names) Welm::SetDeploymentForTesting(names.Deployment());
  names.Drop(1000);

  hub.SetClientProxySettings(
      {.pac_url = "http://127.0.0.1:" + std::to_string(web.Port()) + "/pac"});
  hub.AddURLs({web.Url("/a")});
  hub.NotifyAfterInit();
  Ask([](auto& request) {
    request.mutable_dns_txt_lookup_request()->set_id("lookup");
    request.mutable_dns_txt_lookup_request()->set_domain("t.example");
  });
  for (int i = 0; i < 500; ++i) {
    Ask([&](auto& request) {
      request.mutable_http_request()->set_method(i % 2 ? "GET" : "POST");
      request.mutable_http_request()->set_url(web.Url("/a"));
    });
  }
  std::atomic<bool> stop = false;
  std::thread poster([&] {
    while (!stop) {
      hub.client->SubmitRequest(std::make_unique<CNVWebServiceContext::CHttpRequest>(
          7, web.Url("/a"), NV_webservice::httprequest::kGet));
      std::this_thread::sleep_for(std::chrono::milliseconds(1));
    }
  });
  for (int i = 0; i < 60'000 && !scriptWanted; ++i) {
    hub.OnIdle();
    std::this_thread::sleep_for(std::chrono::milliseconds(1));
  }
  EXPECT_TRUE(scriptWanted) << "the script runs now";
  EXPECT_GE(Running(), 500u);

  hub.NotifyBeforeTerm();
  stop = true;
  poster.join();
}

/// Stops the hub as soon as it hears anything.
struct Quitter : INVWebServiceSink {
  explicit Quitter(CNVWebService& hub) : hub(hub) {}
  void OnRawUrlRequestDone(const Welm::CStringT&, int32_t, const std::string&) override {
    ++calls;
    hub.NotifyBeforeTerm();
  }
  CNVWebService& hub;
  int calls = 0;
};

TEST_F(Stopping, FromWithinACall) {
  web.On("", ScriptedReply{});
  Quitter quitter(hub);
  for (int round = 1; round <= 3; ++round) {
    hub.NotifyAfterInit();
    hub.AddSink(&quitter);
    Welm::CStringT id;
    for (int i = 0; i < 20; ++i) ASSERT_TRUE(hub.RawUrlRequest(web.Url("/a"), id));
    std::this_thread::sleep_for(std::chrono::milliseconds(50));  // so that several end at once
    const auto end = std::chrono::steady_clock::now() + std::chrono::minutes(1);
    while (quitter.calls < round && std::chrono::steady_clock::now() < end) hub.OnIdle();
    hub.OnIdle();
    EXPECT_EQ(quitter.calls, round);
    EXPECT_EQ(Running(), 0u);
  }
}

}  // namespace
