// PAC scripts: what they can ask, what they answer, and how they are kept in bounds.
#include <gmock/gmock.h>

#include <filesystem>

#include "platform/log.h"
#include "proxy/pac_download.h"
#include "proxy/pac_script.h"
#include "tests/support/dns_server.h"
#include "tests/support/started_host.h"
#include "tests/support/test_clock.h"
#include "tests/support/web_service.h"

using namespace QuroProxy;
using testing::HasSubstr;
using testing::IsEmpty;

namespace {

std::unique_ptr<PacScript> Load(const std::string& source,
                                std::chrono::seconds longest = std::chrono::hours(1)) {
  return PacScript::Load(source, {}, longest);
}

/// What a script with this body answers, in the form of settings: "p:8080 direct://".
std::string Answer(const std::string& body) {
  const auto script = Load("function FindProxyForURL(url, host) {" + body + "}");
  std::vector<ProxyServerSpec> proxies;
  if (!script || !script->FindProxies("https://h.test/", "h.test", proxies)) return "none";
  std::string text;
  for (const auto& proxy : proxies) text += (text.empty() ? "" : " ") + ProxyServerToURI(proxy);
  return text;
}

/// Of an expression, as JavaScript writes it.
std::string Value(const std::string& expression) {
  const std::string answer = Answer("return 'PROXY v' + String(" + expression + ") + ':1'");
  return answer.substr(1, answer.rfind(':') - 1);
}

struct PacScriptTest : StartedHost {};

TEST_F(PacScriptTest, AnswersWithProxiesInTheirOrder) {
  EXPECT_EQ(Answer("return 'DIRECT; PROXY p:8080;https h ; SOCKS s;SOCKS4 t:9;FTP x; PROXY '"),
            "direct:// p:8080 https://h:443 socks5://s:1080 socks4://t:9");
  EXPECT_EQ(Answer("return 'PROXY ann:secret@p:1'"), "p:1");
  EXPECT_EQ(Answer("return null"), "");
  EXPECT_EQ(Answer("return url == 'https://h.test/' && host == 'h.test' ? 'PROXY y' : ''"), "y:80");
  EXPECT_EQ(Answer("throw 'no way to ' + url + '?token=secret'"), "none");
  EXPECT_THAT(Welm::DumpLog(), AllOf(HasSubstr("no way to"), Not(HasSubstr("secret"))));
  EXPECT_EQ(Load("function Other() {}"), nullptr);
  EXPECT_EQ(Load("<html>"), nullptr);
  EXPECT_NE(Load("// gr\xFC\xDF Gott\nfunction FindProxyForURL() {}"), nullptr);
}

TEST_F(PacScriptTest, HasTheStandardFunctions) {
  const TestClock clock(Welm::Time::FromTimeT(1800000000));  // Friday, 15 January 2027, 8:00 GMT
  struct {
    std::string expression, value;
  } const cases[] = {
      {"isPlainHostName('h')", "true"},
      {"isPlainHostName('h.test')", "false"},
      {"dnsDomainIs('www.h.test', '.h.test')", "true"},
      {"dnsDomainIs('h.test', 'www.h.test')", "false"},
      {"isPlainHostName('::1')", "false"},
      {"localHostOrDomainIs('www', 'www.h.test')", "true"},
      {"localHostOrDomainIs('www.h.test', 'www.h.test')", "true"},
      {"localHostOrDomainIs('www.x.test', 'www.h.test')", "false"},
      {"dnsDomainLevels('a.b.c')", "2"},
      {"shExpMatch('http://h/a/b.html', '*/a/?.html')", "true"},
      {"shExpMatch('http://h/a/b.html', '*/a')", "false"},
      {"shExpMatch('aab', '*ab*')", "true"},
      {"isInNet('10.1.2.3', '10.0.0.0', '255.0.0.0')", "true"},
      {"isInNet('11.1.2.3', '10.0.0.0', '255.0.0.0')", "false"},
      {"isInNet('localhost', '127.0.0.0', '255.0.0.0')", "true"},
      {"isResolvable('localhost')", "true"},
      {"dnsResolve('127.0.0.2')", "127.0.0.2"},
      {"/^\\d+\\.\\d+\\.\\d+\\.\\d+$/.test(myIpAddress())", "true"},
      {"weekdayRange('FRI', 'GMT')", "true"},
      {"weekdayRange('MON', 'THU', 'GMT')", "false"},
      {"weekdayRange('FRI', 'MON', 'GMT')", "true"},
      {"weekdayRange('XYZ', 'GMT')", "false"},
      {"dateRange(15, 'GMT')", "true"},
      {"dateRange(1, 31, 'GMT')", "true"},
      {"dateRange('DEC', 'JAN', 'GMT')", "true"},
      {"dateRange(15, 'JAN', 'GMT')", "true"},
      {"dateRange(16, 'JAN', 'GMT')", "false"},
      {"dateRange(1, 'JUN', 14, 'JAN', 'GMT')", "false"},
      {"dateRange(1, 'JAN', 2027, 15, 'JAN', 2027, 'GMT')", "true"},
      {"dateRange(2028, 2029, 'GMT')", "false"},
      {"timeRange(8, 'GMT')", "true"},
      {"timeRange(9, 17, 'GMT')", "false"},
      {"timeRange(22, 0, 8, 0, 'GMT')", "true"},
      {"timeRange(7, 0, 0, 7, 59, 59, 'GMT')", "false"},
      {"timeRange(7, 0, 0, 8, 0, 1, 'GMT')", "true"},
      {"timeRange()", "false"},
  };
  for (const auto& [expression, value] : cases) EXPECT_EQ(Value(expression), value) << expression;
}

TEST_F(PacScriptTest, EndsInTime) {
  for (const std::string body : {
           "while (true) { try { while (true) {} } catch (e) {} }",
           "throw {toString: function() { while (true) {} }}",
           "var evil = /(a|aa)+$/; while (true) { try { evil.test(Array(50).join('a') + 'b') } "
           "catch (e) {} }",
           // Its memory is full, and each of many calls catches every error.
           "try { for (var all = [];;) all.push({}) } catch (e) {}"
           "function f() { try { return f() } catch (e) { return f() } } f()",
       }) {
    const auto script = Load("function FindProxyForURL(url) { if (url == 'x') {" + body + "} }",
                             std::chrono::seconds(2));
    std::vector<ProxyServerSpec> proxies(1);
    EXPECT_TRUE(script->FindProxies("y", "", proxies));
    EXPECT_FALSE(script->FindProxies("x", "", proxies)) << body;
    EXPECT_FALSE(script->FindProxies("y", "", proxies)) << "it must not be asked again";
  }
}

TEST_F(PacScriptTest, GetsNoMoreThanItsMemory) {
  const auto script = Load(
      "function FindProxyForURL(url) { var s = 'x'; while (url == 'x') s += s; return 'PROXY p' }");
  std::vector<ProxyServerSpec> proxies;
  EXPECT_FALSE(script->FindProxies("x", "", proxies));
  EXPECT_THAT(proxies, IsEmpty());
  EXPECT_TRUE(script->FindProxies("y", "", proxies));
  EXPECT_THAT(proxies, testing::SizeIs(1));
}

TEST_F(PacScriptTest, CanBeAskedAllDay) {
  const auto script = Load(
      "function FindProxyForURL(url) {"
      "  myIpAddress();"
      "  var s = 'x'; while (s.length < 100000) s += s;"
      "  if (url == 'x') throw 'x';"
      "  return 'PROXY p' }");
  std::vector<ProxyServerSpec> proxies;
  const auto openFiles = [] {
    return std::ranges::distance(std::filesystem::directory_iterator("/proc/self/fd"));
  };
  const auto before = openFiles();
  for (int i = 0; i < 200; ++i) {
    ASSERT_FALSE(script->FindProxies("x", "", proxies));
    ASSERT_TRUE(script->FindProxies("y", "", proxies)) << i;
  }
  EXPECT_EQ(openFiles(), before);
}

TEST_F(PacScriptTest, CanBeStoppedAnywhere) {
  // Most of these spend their time inside the engine, where no line of the script is run.
  for (const std::string body : {
           "while (true) {}",
           "new Array(4294967295).join('')",
           "try { new Array(4294967295).forEach(isResolvable) } catch (e) {}",
           "a.indexOf(b)",
           "a.split(b)",
           "a.replace(b, '')",
           "shExpMatch(a, '*' + b)",
           "/(a*)\\1b/.test(a)",
           "[].sort.call(new Uint8Array(8000000))",
       }) {
    std::stop_source stop;
    const auto script = PacScript::Load(
        "var a = 'a'; while (a.length < 1000000) a += a;"
        "var b = a.substring(a.length / 2) + 'b';"
        "function FindProxyForURL() {" +
            body + "; return 'PROXY p' }",
        stop.get_token(), std::chrono::hours(1));
    ASSERT_TRUE(script) << body;
    std::thread stopping([&] {
      std::this_thread::sleep_for(std::chrono::milliseconds(50));
      stop.request_stop();
    });
    std::vector<ProxyServerSpec> proxies;
    EXPECT_FALSE(script->FindProxies("x", "", proxies)) << body;
    stopping.join();
  }
}

TEST_F(PacScriptTest, CanBeStoppedWhileItsEngineIsMade) {
  auto longest = std::chrono::microseconds(0);
  const auto load = [&] { return PacScript::Load("function FindProxyForURL() {}", {}, longest); };
  while (!load()) ++longest;
}

TEST_F(PacScriptTest, NeedsLittleOfItsThreadsStack) {
  const auto load = [](void*) -> void* {
    const std::string brackets(9000, '(');
    EXPECT_EQ(Answer("return " + brackets), "none");
    EXPECT_EQ(Answer("return /" + brackets + "/.test(url)"), "none");
    EXPECT_EQ(Answer("return /^(a|b)*$/.test(Array(9000).join('a'))"), "none");
    return nullptr;
  };
  size_t size = 1 << 20;
#ifdef __SANITIZE_THREAD__
  size *= 2;  // the sanitizer takes most of a small stack for itself
#endif
  pthread_attr_t small;
  pthread_attr_init(&small);
  pthread_attr_setstacksize(&small, size);
  pthread_t thread;
  ASSERT_EQ(pthread_create(&thread, &small, load, nullptr), 0);
  pthread_join(thread, nullptr);
  pthread_attr_destroy(&small);
}

TEST_F(PacScriptTest, IsFetchedFromWhereItHasMoved) {
  DnsServer names;
  if (!names) GTEST_SKIP() << "this machine allows no DNS server";
  Welm::SetDeploymentForTesting(names.Deployment());
  SetPacPatienceForTesting(std::chrono::hours(1));
  names.SetAddress("pac.example", "127.0.0.1");
  WebService web;
  const std::string port = std::to_string(web.Port());
  web.On("/old", {.status = 302,
                  .headers = {"Location: http://pac.example:" + port + "/new"},
                  .body = "It has moved."});
  web.On("/new", {.body = "script"});
  web.On("/file", {.status = 302, .headers = {"Location: file:///etc/hostname"}});
  web.On("/loop", {.status = 302, .headers = {"Location: /loop"}});
  web.On("/huge", {.body = std::string((1 << 20) + 1, ' ')});
  std::string source;
  EXPECT_TRUE(FetchPacScript("http://127.0.0.1:" + port + "/old", {}, source));
  EXPECT_EQ(source, "script");
  EXPECT_FALSE(FetchPacScript("http://127.0.0.1:" + port + "/file", {}, source));
  EXPECT_FALSE(FetchPacScript("http://127.0.0.1:" + port + "/loop", {}, source));
  EXPECT_FALSE(FetchPacScript("http://127.0.0.1:" + port + "/huge", {}, source));
}

}  // namespace
