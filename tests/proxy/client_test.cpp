// Requests that find their way out through real proxies.
#include <gmock/gmock.h>

#include "proxy/proxy_manager_impl.h"
#include "tests/qnet/client_fixture.h"
#include "tests/support/company_proxy.h"
#include "tests/support/desktop_proxies.h"
#include "tests/support/scripted_proxy.h"
#include "tests/support/started_host.h"
#include "tests/support/web_service.h"

using testing::ElementsAre;
using testing::IsEmpty;
using testing::SizeIs;

namespace {

/// One run of a client, with a user who answers its questions.
struct ClientRun : ClientFixture, qNet::IUrlRequestSink {
  ClientRun() : ClientFixture(std::make_unique<qNet::qNetProxyMgr_Impl>()) {
    host.SetUrlRequestSink(this);
  }
  int32_t PromptToInputProxyAuth(const Welm::CStringT& proxy, int32_t port,
                                 const Welm::CStringT&) override {
    prompts.push_back(proxy + ":" + std::to_string(port));
    return 1;
  }
  bool GetSSLVerifyInfo(SSLVerifyInfo&, int32_t) override { return true; }

  void Send(const std::string& url) { client.SubmitRequest(Request(url)); }

  std::vector<std::string> prompts;
};

struct WayOut : StartedHost {
  WayOut() { QuroProxy::SetPacPatienceForTesting(std::chrono::hours(1)); }

  DesktopProxies desktop;
  WebService web;
};

TEST_F(WayOut, AsksForTheLoginOnceAndKeepsIt) {
  const CompanyProxy company;
  web.On("/a", {.body = "hello"});
  desktop.SetMode("manual");
  desktop.SetIgnoredHost("elsewhere");
  desktop.SetServer("http", "127.0.0.1", company.Port());
  const std::string address = "127.0.0.1:" + std::to_string(company.Port());
  {
    ClientRun run;
    ASSERT_TRUE(run.TickUntil([&] { return run.client.GetProxyManager().IsDetected(); }));
    run.Send(web.Url("/a"));
    ASSERT_TRUE(run.TickUntil([&] { return !run.prompts.empty(); }));
    run.host.UserInputUsernamePasswordForProxy("127.0.0.1", company.Port(), "ann", "wrong", 0, 1);
    ASSERT_TRUE(run.TickUntil([&] { return run.prompts.size() == 2; }));
    EXPECT_THAT(web.Requests(), IsEmpty());
    run.host.UserInputUsernamePasswordForProxy("127.0.0.1", company.Port(), "ann", "right", 0, 1);
    ASSERT_TRUE(run.TickUntil([&] { return !run.hub.done.empty(); }));
    EXPECT_THAT(run.hub.bodies, ElementsAre("hello"));
    EXPECT_THAT(run.prompts, ElementsAre(address, address));
  }
  ClientRun next;
  next.Send(web.Url("/a"));
  ASSERT_TRUE(next.TickUntil([&] { return !next.hub.done.empty(); }));
  EXPECT_THAT(next.hub.bodies, ElementsAre("hello"));
  EXPECT_THAT(next.prompts, IsEmpty());
}

TEST_F(WayOut, GoesDirectlyWhenTheProxyRefuses) {
  ScriptedProxy proxy({.refusal = 502});
  web.On("/a", {.body = "hello"});
  desktop.SetMode("manual");
  desktop.SetIgnoredHost("elsewhere");
  desktop.SetServer("http", "127.0.0.1", proxy.Port());
  ClientRun run;
  ASSERT_TRUE(run.TickUntil([&] { return run.client.GetProxyManager().IsDetected(); }));
  run.Send(web.Url("/a"));
  ASSERT_TRUE(run.TickUntil([&] { return !run.hub.done.empty(); }));
  EXPECT_THAT(run.hub.bodies, ElementsAre("hello"));
  EXPECT_THAT(proxy.Requests(), SizeIs(1));
}

TEST_F(WayOut, ASlowScriptHoldsUpNobodyElse) {
  ScriptedProxy proxy;
  web.On("/a", {.body = "hello"});
  web.On("/proxy.pac", {.body = "function FindProxyForURL(url, host) {"
                                "  while (host == 'localhost' && timeRange(8, 0, 8, 9, 'GMT')) {}"
                                "  return 'PROXY 127.0.0.1:" +
                                std::to_string(proxy.Port()) + "' }"});
  desktop.SetIgnoredHost("elsewhere");
  desktop.SetScript("http://127.0.0.1:" + std::to_string(web.Port()) + "/proxy.pac");
  ClientRun run;
  auto& proxies = run.client.GetProxyManager();
  ASSERT_TRUE(run.TickUntil([&] { return proxies.IsDetected(); }));
  std::vector<ProxyInfo> found;
  ASSERT_EQ(proxies.GetProxiesForURL(web.Url("/a"), found), kProxiesFound);

  run.Send("https://localhost:" + std::to_string(web.Port()) + "/a");
  run.Tick(100);
  run.Send(web.Url("/a"));
  ASSERT_TRUE(run.TickUntil([&] { return run.hub.done.size() == 1; }));
  EXPECT_THAT(proxy.Requests(), SizeIs(1));
  EXPECT_THAT(web.Requests("/a"), SizeIs(1)) << "the other one must not go out meanwhile";

  run.Pass(600);  // it is 8:10, and the script comes to its end
  ASSERT_TRUE(run.TickUntil([&] { return run.hub.done.size() == 2; }));
  EXPECT_THAT(run.hub.bodies, ElementsAre("hello", "hello"));
}

}  // namespace
