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

}  // namespace
