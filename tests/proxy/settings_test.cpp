// What texts and settings say about proxies.
#include <gmock/gmock.h>

#include "proxy/proxy_config.h"
#include "proxy/system_settings.h"
#include "proxy/url_target.h"
#include "tests/support/desktop_proxies.h"
#include "tests/support/started_host.h"

using namespace QuroProxy;

namespace {

/// "4 h:80 user:password"; "-" for an invalid one.
std::string Show(const ProxyServerSpec& proxy) {
  if (!proxy.IsValid()) return "-";
  std::string text =
      std::to_string(proxy.scheme) + " " + proxy.host + ":" + std::to_string(proxy.port);
  if (!proxy.user.empty()) text += " " + proxy.user + ":" + proxy.password;
  return text;
}

TEST(ProxyServer, IsReadFromItsText) {
  struct {
    std::string text;
    std::string expected;
    ProxyScheme standard = kHttpScheme;
  } const cases[] = {
      {"SOCKS://h", "16 h:1080"},
      {"socks4://h:9", "8 h:9"},
      {"https://h", "32 h:443"},
      {" \th ", "4 h:80"},
      {"h:8080", "8 h:8080", kSocks4Scheme},
      {"a@b:c@h", "4 h:80 a@b:c"},
      {"u@h", "4 h:80 u:"},
      {"u:p:q@h:3128", "4 h:3128 u:p:q"},
      {"[::1]:8080", "4 ::1:8080"},
      {"[::1]", "4 ::1:80"},
      {"direct://", "2 :0"},
      {"direct://x", "-"},
      {"ftp://h:1", "-"},
      {" ", "-"},
      {"http://", "-"},
      {"u:p@", "-"},
      // What is no port is as good as none.
      {"h:x", "4 h:80"},
      {"h:0", "4 h:80"},
      {"h:65536", "4 h:80"},
      {"h:-1", "4 h:80"},
  };
  for (const auto& [text, expected, standard] : cases) {
    EXPECT_EQ(Show(ParseProxyServer(text, standard)), expected) << text;
  }
}

TEST(ProxyServer, IsWrittenWithoutItsLogin) {
  for (const std::string text :
       {"h:80", "[::1]:8080", "https://h:443", "socks4://h:9", "socks5://h:1080", "direct://"}) {
    EXPECT_EQ(ProxyServerToURI(ParseProxyServer(text, kHttpScheme)), text);
  }
  EXPECT_EQ(ProxyServerToURI(ParseProxyServer("u:p@h", kHttpScheme)), "h:80");
  EXPECT_EQ(ProxyServerToURI({}), "");
}

TEST(ProxySettings, TheClientsOwnNameProxies) {
  struct {
    std::string list;
    int32_t rules;
    std::string single, http, https, fallback;
  } const cases[] = {
      {"a:1;http=b:2", 1, "4 a:1", "-", "-", "-"},
      {"http=a:1;socks=b", 2, "-", "4 a:1", "-", "8 b:1080"},
      {" https =https://s;http=b:2;a:1;HTTP=c", 2, "-", "4 b:2", "32 s:443", "-"},
      {";http=;h", 1, "4 h:80", "-", "-", "-"},
      {"", 0, "-", "-", "-", "-"},
  };
  for (const auto& each : cases) {
    const ProxyConfig config = ReadClientSettings({.named_proxy = each.list});
    EXPECT_EQ(config.rules_type, each.rules) << each.list;
    EXPECT_EQ(Show(config.single_proxy), each.single) << each.list;
    EXPECT_EQ(Show(config.proxy_for_http), each.http) << each.list;
    EXPECT_EQ(Show(config.proxy_for_https), each.https) << each.list;
    EXPECT_EQ(Show(config.fallback_proxy), each.fallback) << each.list;
  }
}

TEST(SystemSettings, ComeFromTheDesktop) {
  DesktopProxies desktop;
  setenv("http_proxy", "elsewhere:1", 1);
  desktop.SetMode("manual");
  desktop.SetServer("http", "p", 8080);
  desktop.SetServer("socks", "s", 0);
  ProxyConfig config = ReadSystemSettings();
  EXPECT_EQ(config.rules_type, ProxyConfig::kByScheme);
  EXPECT_EQ(Show(config.proxy_for_http), "4 p:8080");
  EXPECT_EQ(Show(config.proxy_for_https), "-");
  EXPECT_EQ(Show(config.fallback_proxy), "16 s:1080");
  EXPECT_EQ(config.bypass_rules, "localhost;127.0.0.0/8;::1");

  desktop.SetMode("auto");
  EXPECT_TRUE(ReadSystemSettings().auto_detect);
  desktop.SetScript("http://p/x.pac");
  config = ReadSystemSettings();
  EXPECT_FALSE(config.auto_detect);
  EXPECT_EQ(config.pac_url, "http://p/x.pac");
  EXPECT_EQ(config.rules_type, ProxyConfig::kNoRules);
}

TEST(SystemSettings, ComeFromTheEnvironmentWhenTheDesktopHasNone) {
  const DesktopProxies desktop;
  EXPECT_FALSE(ReadSystemSettings().HasProxies());
  setenv("http_proxy", "http://a%6En:a%40b@p:3128/", 1);
  setenv("HTTPS_PROXY", "q:1", 1);
  setenv("ALL_PROXY", "socks5://s", 1);
  setenv("no_proxy", "localhost, .example 10.0.0.0/8", 1);
  const ProxyConfig config = ReadSystemSettings();
  EXPECT_EQ(Show(config.proxy_for_http), "4 p:3128 ann:a@b");
  EXPECT_EQ(Show(config.proxy_for_https), "4 q:1");
  EXPECT_EQ(Show(config.fallback_proxy), "16 s:1080");
  EXPECT_EQ(config.bypass_rules, "localhost;*.localhost;example;*.example;10.0.0.0/8;*.10.0.0.0/8");
}

using UrlTargetTest = StartedHost;

TEST_F(UrlTargetTest, ShowsAScriptNoMoreThanItNeeds) {
  struct {
    std::string url, host, shown, shownHost = host;
  } const cases[] = {
      {"https://h.test:8443/a?token=1", "h.test", "https://h.test:8443/"},
      {"h.test/a?token=1", "h.test", "https://h.test/"},
      {"h.test/a?to=http://b", "h.test", "https://h.test/"},
      {"wss://h.test/a?token=1", "h.test", "wss://h.test/"},
      {"http://ann:secret@H.test/a?b=1#c", "h.test", "http://h.test/a?b=1"},
      {"https://[::1]:8443/a", "::1", "https://[::1]:8443/"},
      {"https://quro.example/a", "quro.example", "https://www.quro.example/", "www.quro.example"},
      {"http://quro.example/a", "quro.example", "http://quro.example/a"},
      {"https://", "", ""},
  };
  for (const auto& each : cases) {
    const UrlTarget target(each.url);
    EXPECT_EQ(target.host, each.host) << each.url;
    EXPECT_EQ(target.shown, each.shown) << each.url;
    EXPECT_EQ(target.shownHost, each.shownHost) << each.url;
  }
}

}  // namespace
