// The proxy provider as the module uses it: when it detects, what it answers, and its logins.
#include <gmock/gmock.h>

#include "crypto/stored_text.h"
#include "platform/stores.h"
#include "proxy/proxy_manager_impl.h"
#include "tests/support/desktop_proxies.h"
#include "tests/support/started_host.h"
#include "tests/support/test_clock.h"
#include "tests/support/web_service.h"

using namespace NV_webservice::httprequest;
using QuroProxy::ClientProxySettings;
using testing::ElementsAre;
using testing::IsEmpty;
using Welm::TimeDelta;

namespace {

struct ProxyManager : StartedHost, QuroProxy::IProxyProviderSink {
  ProxyManager() { QuroProxy::SetPacPatienceForTesting(std::chrono::hours(1)); }
  ~ProxyManager() override { proxies.Stop(); }

  int32_t PromptToInputProxyAuth(const Welm::CStringT& host, int32_t port,
                                 const Welm::CStringT&) override {
    prompts.push_back(host + ":" + std::to_string(port));
    return 1;
  }

  bool TickUntil(const std::function<bool()>& holds) {
    const auto end = std::chrono::steady_clock::now() + std::chrono::minutes(2);
    while (!holds()) {
      if (std::chrono::steady_clock::now() > end) return false;
      proxies.HeartBeat(clock.Now());
      std::this_thread::sleep_for(std::chrono::milliseconds(1));
    }
    return true;
  }
  bool Detect() {
    return TickUntil([this] { return proxies.IsDetected(); });
  }
  /// Starts with these settings and waits until they are known.
  void StartWith(const ClientProxySettings& settings) {
    proxies.SetClientProxySettings(settings);
    proxies.Start(this);
    ASSERT_TRUE(Detect());
  }

  /// "1 p:8080, 0" and so on, in the order of trying.
  std::string Ways(const Welm::CStringT& url) {
    std::vector<ProxyInfo> found;
    const int32_t route = proxies.GetProxiesForURL(url, found);
    EXPECT_EQ(route, found.empty() ? kNoProxy : kProxiesFound);
    return Show(found);
  }
  static std::string Show(const std::vector<ProxyInfo>& found) {
    std::string text;
    for (const ProxyInfo& proxy : found) {
      if (!text.empty()) text += ", ";
      text += std::to_string(proxy.type);
      if (proxy.type) text += " " + proxy.host + ":" + std::to_string(proxy.port);
      if (!proxy.user.empty()) text += " " + proxy.user + ":" + proxy.password;
    }
    return text;
  }

  /// Where a script lies that begins like this.
  Welm::CStringT Script(const std::string& body) {
    web.On("/proxy.pac", {.body = "function FindProxyForURL(url, host) {" + body + "}"});
    return "http://127.0.0.1:" + std::to_string(web.Port()) + "/proxy.pac";
  }
  size_t Fetched() { return web.Requests("/proxy.pac").size(); }

  DesktopProxies desktop;
  TestClock clock;
  WebService web;
  std::vector<std::string> prompts;
  qNet::qNetProxyMgr_Impl proxies;
};

TEST_F(ProxyManager, FollowsTheSettings) {
  struct {
    ClientProxySettings settings;
    std::string url, ways;
  } const cases[] = {
      {{.named_proxy = "a:1;http=b:2"}, "https://h.test/", "1 a:1, 0"},
      {{.named_proxy = "http=a:1;socks=b"}, "https://h.test/", "1 a:1, 0"},
      {{.named_proxy = "socks=b;https=c:3"}, "https://h.test/", "1 c:3, 2 b:1080, 0"},
      {{.named_proxy = "http=b:2;https=c:3"}, "http://h.test/", "1 b:2, 0"},
      {{.named_proxy = "http=b:2;https=b:2"}, "https://h.test/", "1 b:2, 0"},
      {{.named_proxy = "https=c:3"}, "h.test/path", "1 c:3, 0"},
      {{.named_proxy = "https=c:3"}, "http://h.test/", ""},
      {{.named_proxy = "ftp=c:3"}, "https://h.test/", ""},
      {{.named_proxy = "u s:p@q@l"}, "https://h.test/", "1 l:80 u%20s:p%40q, 0"},
      {{.named_proxy = "a:1", .bypass_list = "*.test"}, "https://h.test/", ""},
      {{.named_proxy = "a:1", .bypass_list = "x;10.0.0.0/8"}, "https://10.1.2.3:8443/", ""},
      {{.named_proxy = "a:1", .bypass_list = "::1"}, "https://[::1]:8443/a", ""},
      {{.named_proxy = "a:1", .bypass_list = "::1"}, "https://[::2]/", "1 a:1, 0"},
  };
  proxies.Start(this);
  for (const auto& each : cases) {
    proxies.SetClientProxySettings(each.settings);
    ASSERT_TRUE(Detect());
    EXPECT_TRUE(proxies.HasProxyConfig());
    EXPECT_EQ(Ways(each.url), each.ways) << each.settings.named_proxy << " for " << each.url;
  }
  proxies.RequestDetect();
  EXPECT_TRUE(proxies.HasProxyConfig()) << "what the settings name outlasts the network";
  proxies.SetClientProxySettings({});
  EXPECT_FALSE(proxies.HasProxyConfig());
}

TEST_F(ProxyManager, EscapesALoginTwiceForThoseWhoWantOneProxy) {
  StartWith({.named_proxy = "u s:p@a:1"});
  ProxyInfo proxy;
  EXPECT_EQ(proxies.GetProxyInfoForURL("https://h.test/", proxy), kProxiesFound);
  EXPECT_EQ(Show({proxy}), "1 a:1 u%2520s:p");

  proxies.StoreProxyCredentials({kHttpProxy, "a", 1, "u", "new"});
  EXPECT_EQ(Ways("https://h.test/"), "1 a:1 u:new, 0") << "what the user says counts more";
}

TEST_F(ProxyManager, AsksAScriptBeforeTheManualRules) {
  StartWith({.pac_url = Script("switch (host) {"
                               "  case 'two.test': return 'PROXY p:8080; DIRECT; PROXY q';"
                               "  case 'direct.test': return 'DIRECT';"
                               "  case 'first.test': return 'DIRECT; PROXY p:8080';"
                               "  case 'fails.test': throw 'x';"
                               "  case 'www.quro.example': return 'PROXY ann:secret@own';"
                               "  default: return 'SOCKS s'; }"),
             .named_proxy = "manual:1",
             .bypass_list = "bypassed.test"});
  EXPECT_EQ(Ways("https://two.test/"), "1 p:8080, 0, 1 q:80");
  EXPECT_EQ(Ways("https://direct.test/"), "");
  EXPECT_EQ(Ways("https://first.test/"), "1 p:8080, 0");
  EXPECT_EQ(Ways("https://other.test/"), "3 s:1080, 0");
  EXPECT_EQ(Ways("https://fails.test/"), "1 manual:1, 0");
  EXPECT_EQ(Ways("https://quro.example/"), "1 own:80, 0");
  EXPECT_EQ(Ways("https://bypassed.test/"), "");
  std::vector<ProxyInfo> found;
  EXPECT_EQ(proxies.GetRoute("https://bypassed.test/", found), kNoProxy);
  EXPECT_EQ(Fetched(), 1u);
}

TEST_F(ProxyManager, NeverLetsTheEngineWaitForAScript) {
  // It thinks until the test's clock, which begins at 8:00:00, moves.
  StartWith({.pac_url = Script("while (timeRange(8, 0, 0, 8, 0, 0, 'GMT')) {}"
                               "return 'PROXY ' + host")});
  std::vector<ProxyInfo> found;
  EXPECT_EQ(proxies.GetRoute("https://h.test/a", found), kRouteComesLater);
  EXPECT_EQ(proxies.GetRoute("https://h.test/b", found), kRouteComesLater);
  clock.Advance(TimeDelta::FromSeconds(1));
  ASSERT_TRUE(TickUntil([&] { return proxies.GetRoute("https://h.test/a", found) == 1; }));
  EXPECT_EQ(Show(found), "1 h.test:80, 0");
  EXPECT_EQ(proxies.GetRoute("https://h.test/b", found), kProxiesFound)
      << "the script sees no path";

  clock.Advance(TimeDelta::FromSeconds(60));
  EXPECT_EQ(proxies.GetRoute("https://h.test/b", found), kRouteComesLater);
}

TEST_F(ProxyManager, KnowsTheWaysOfRegisteredURLsBeforehand) {
  proxies.AddURLs({"https://early.test", ""});
  StartWith({.pac_url = Script("return 'PROXY ' + host")});
  std::vector<ProxyInfo> found;
  EXPECT_EQ(proxies.GetRoute("https://early.test/", found), kProxiesFound);

  // The first question for a URL is answered at once only when it was expected.
  int tries = 0;
  EXPECT_TRUE(TickUntil([&] {
    const Welm::CStringT url = "https://late" + std::to_string(++tries) + ".test";
    proxies.AddURLs({url});
    proxies.HeartBeat(clock.Now());
    std::this_thread::sleep_for(std::chrono::milliseconds(20));
    return proxies.GetRoute(url, found) == kProxiesFound;
  }));
  proxies.RequestDetect();
  EXPECT_TRUE(Detect());
}

TEST_F(ProxyManager, IsNotHeldUpByRegisteredURLs) {
  std::vector<Welm::CStringT> urls;
  for (int i = 0; i < 10; ++i) urls.push_back("https://h" + std::to_string(i));
  proxies.AddURLs(urls);
  StartWith({.pac_url = Script("var end = Date.now() + 500; while (Date.now() < end) {}"
                               "return 'PROXY p'")});
  std::vector<ProxyInfo> found;
  EXPECT_EQ(proxies.GetRoute(urls.back(), found), kRouteComesLater) << "not all were waited for";
}

TEST_F(ProxyManager, DetectsWhenItIsTime) {
  const Welm::CStringT script = Script("");
  std::atomic<int> fetched = 0;
  web.On("/proxy.pac", [&](const ReceivedRequest&) {
    return ScriptedReply{.body = "function FindProxyForURL() { return 'PROXY p" +
                                 std::to_string(++fetched) + "' }"};
  });
  std::vector<ProxyInfo> found;
  proxies.SetClientProxySettings({.pac_url = script});
  EXPECT_EQ(proxies.GetProxiesForURL("https://h.test/", found), kNoProxy) << "not started";
  proxies.Start(this);
  EXPECT_EQ(proxies.GetProxiesForURL("https://h.test/", found), kDetectionRunning);
  clock.Set(clock.Now() + TimeDelta::FromSeconds(3600));  // the network has told the time
  clock.Advance(TimeDelta::FromMilliseconds(5999));
  proxies.RequestDetect();  // one more reason makes nobody wait longer
  EXPECT_EQ(proxies.GetProxiesForURL("https://h.test/", found), kDetectionRunning);
  clock.Advance(TimeDelta::FromMilliseconds(1));
  EXPECT_EQ(proxies.GetProxiesForURL("https://h.test/", found), kNoProxy);

  const auto isKnown = [&](int detection) {
    return TickUntil(
        [&] { return Ways("h.test") == "1 p" + std::to_string(detection) + ":80, 0"; });
  };
  const auto isNext = [&](int64_t seconds, int detection) {
    clock.Advance(TimeDelta::FromSeconds(seconds - 1));
    proxies.HeartBeat(clock.Now());
    std::this_thread::sleep_for(std::chrono::milliseconds(30));
    EXPECT_EQ(fetched, detection - 1);
    EXPECT_TRUE(proxies.IsDetected()) << "what is known stays valid meanwhile";
    clock.Advance(TimeDelta::FromSeconds(1));
    return isKnown(detection);
  };
  EXPECT_TRUE(isKnown(1));
  EXPECT_TRUE(isNext(1800, 2));
  proxies.SetDetectInterval(600);
  EXPECT_TRUE(isNext(600, 3));
  proxies.ExpireDetectTime();  // it has just been done
  EXPECT_TRUE(isNext(600, 4));
  clock.Advance(TimeDelta::FromSeconds(10));
  proxies.ExpireDetectTime();
  EXPECT_TRUE(isKnown(5));
  clock.Advance(TimeDelta::FromSeconds(-7200));
  EXPECT_TRUE(isKnown(6)) << "nobody waits until the old time comes again";
}

TEST_F(ProxyManager, WhatBeganBeforeTheNetworkChangedDoesNotCount) {
  const Welm::CStringT script = Script("");
  std::atomic<bool> isOld = true;
  web.On("/proxy.pac", [&](const ReceivedRequest&) {
    const char* const proxy = isOld ? "old" : "new";
    return ScriptedReply{
        .body = std::string("function FindProxyForURL() { return 'PROXY ") + proxy + "' }",
        .delay_ms = 200};
  });
  proxies.SetClientProxySettings({.pac_url = script});
  proxies.Start(this);
  ASSERT_TRUE(TickUntil([&] { return Fetched() == 1; }));
  isOld = false;
  proxies.RequestDetect();
  ASSERT_TRUE(Detect());
  EXPECT_EQ(Ways("https://h.test/"), "1 new:80, 0");
  EXPECT_EQ(Fetched(), 2u);
}

TEST_F(ProxyManager, StopsInTheMiddleOfEverything) {
  const Welm::CStringT script = Script("");
  web.On("/proxy.pac", {.silent = true});
  proxies.SetClientProxySettings({.pac_url = script});
  proxies.Start(this);
  ASSERT_TRUE(TickUntil([&] { return Fetched() == 1; }));
  proxies.Stop();
  proxies.Stop();
  EXPECT_FALSE(proxies.IsDetected());

  web.On("/proxy.pac", {.body = "function FindProxyForURL() { return 'PROXY p' }"});
  proxies.Start(this);
  ASSERT_TRUE(Detect());
  EXPECT_EQ(Ways("https://h.test/"), "1 p:80, 0");
}

TEST_F(ProxyManager, KeepsLoginsForTheNextStart) {
  proxies.StoreProxyCredentials({kHttpProxy, "h", 8080, "u", "p"});
  proxies.StoreProxyCredentials({kHttpProxy, "g", 3128});
  proxies.StoreProxyCredentials({kHttpProxy, "::1", 1, "a b;c:d/e\x01",
                                 " ;@:/%41\x01\x01"
                                 "3B"});
  proxies.SaveProxyCredentials();
  const Welm::CStringT stored = Welm::GetQuroAppPropDataApi()->Read("com.quro.proxy.auth");
  EXPECT_THAT(stored, Not(testing::HasSubstr("8080")));
  EXPECT_THAT(crypto::DecryptStored(stored), testing::StartsWith("u:p@h:8080;g:3128;"));

  const auto login = [](qNet::qNetProxyMgr_Impl& of, const char* host, int port) {
    Welm::CStringT user, password;
    if (!of.GetEscapedProxyCredentials(host, port, user, password)) return std::string("none");
    return std::string(user + " " + password);
  };
  qNet::qNetProxyMgr_Impl next;
  EXPECT_EQ(login(next, "h", 8080), "none");
  next.Start(nullptr);
  EXPECT_EQ(login(next, "h", 8080), "u p");
  EXPECT_EQ(login(next, "g", 3128), " ");
  EXPECT_EQ(login(next, "::1", 1), login(proxies, "::1", 1));
  EXPECT_EQ(login(next, "h", 8081), "none");
}

TEST_F(ProxyManager, SavesLoginsBesideThoseOfOtherProcesses) {
  const auto logins = [](qNet::qNetProxyMgr_Impl& of) {
    std::string all;
    Welm::CStringT user, password;
    for (const char* host : {"changed", "refused", "ours", "theirs", "both"}) {
      if (of.GetEscapedProxyCredentials(host, 1, user, password))
        all += host + (":" + password) + " ";
    }
    return all;
  };
  const auto login = [](const char* host, const char* password) {
    return QuroProxy::ProxyInfo{kHttpProxy, host, 1, "u", password};
  };
  for (const char* host : {"changed", "refused"}) proxies.StoreProxyCredentials(login(host, "old"));
  proxies.SaveProxyCredentials();
  qNet::qNetProxyMgr_Impl other, next;
  other.Start(nullptr);
  other.StoreProxyCredentials(login("changed", "new"));
  other.StoreProxyCredentials(login("theirs", "t"));
  other.StoreProxyCredentials(login("both", "t"));
  other.SaveProxyCredentials();

  EXPECT_EQ(proxies.ProxyAuthFailed("refused", 1, "u", "old"), 0);
  proxies.StoreProxyCredentials(login("ours", "o"));
  proxies.StoreProxyCredentials(login("both", "o"));
  proxies.SaveProxyCredentials();
  other.SaveProxyCredentials();  // it still knows the login that was refused
  next.Start(nullptr);
  const std::string expected = "changed:new ours:o theirs:t both:o ";
  EXPECT_EQ(logins(next), expected);
  EXPECT_EQ(logins(proxies), expected);

  proxies.StoreProxyCredentials(login("refused", "old"));  // the user insists
  proxies.SaveProxyCredentials();
  proxies.SaveProxyCredentials();
  EXPECT_EQ(logins(proxies), "changed:new refused:old ours:o theirs:t both:o ");
}

TEST_F(ProxyManager, ForgetsLoginsThatCannotBeDecrypted) {
  auto* const store = Welm::GetQuroAppPropDataApi();
  store->Write("com.quro.proxy.auth", "ZW5jcnlwdGVkIGVsc2V3aGVyZQ==");
  proxies.Start(this);
  proxies.SaveProxyCredentials();
  EXPECT_EQ(store->Read("com.quro.proxy.auth"), "") << "no proxy goes by that name";
}

TEST_F(ProxyManager, AsksTheUserForALoginInTheNextTick) {
  proxies.Start(this);
  proxies.StoreProxyCredentials({kHttpProxy, "h", 8080, "a b", "new;"});
  EXPECT_EQ(proxies.ProxyAuthFailed("h", 8080, "a%20b", "old"), 1) << "the new one can be tried";
  std::thread([&] { EXPECT_EQ(proxies.ProxyAuthFailed("h", 8080, "a%20b", "new%3B"), 0); }).join();
  EXPECT_EQ(proxies.ProxyAuthFailed("other", 1, "", ""), 0);
  EXPECT_THAT(prompts, IsEmpty());
  proxies.HeartBeat(clock.Now());
  EXPECT_THAT(prompts, ElementsAre("h:8080", "other:1"));
  Welm::CStringT user, password;
  EXPECT_FALSE(proxies.GetEscapedProxyCredentials("h", 8080, user, password));
}

}  // namespace
