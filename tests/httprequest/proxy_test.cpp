// The way out: dead proxies, logins, routes that are found later. The proxies are real ones.
#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <netinet/in.h>
#include <sys/socket.h>
#include <unistd.h>

#include <fstream>

#include "httprequest/curl_request.h"
#include "httprequest/doubtful_connections.h"
#include "httprequest/user_agent.h"
#include "platform/files.h"
#include "platform/settings.h"
#include "tests/httprequest/engine.h"
#include "tests/support/file_server.h"
#include "tests/support/scripted_proxy.h"
#include "tests/support/temp_folder.h"
#include "tests/support/web_service.h"

namespace {

constexpr int kNobody = 1;  // a port on which nothing listens

/// The proxy provider, as the test wants it to answer.
class Provider : public IProxyQuestions {
 public:
  explicit Provider(std::vector<ProxyInfo> proxies) : m_proxies(std::move(proxies)) {}

  ProxyRoute GetRoute(const Welm::CStringT&, std::vector<ProxyInfo>& proxies) override {
    std::lock_guard lock(m_lock);
    ++questions;
    if (route == kProxiesFound) proxies = m_proxies;
    return route;
  }
  bool GetEscapedProxyCredentials(const Welm::CStringT&, int32_t, Welm::CStringT& user,
                                  Welm::CStringT& password) override {
    std::lock_guard lock(m_lock);
    if (m_password.empty()) return false;
    user = "ann";
    password = m_password;
    return true;
  }
  bool IsDetected() override { return detected; }

  int32_t ProxyAuthFailed(const Welm::CStringT&, int32_t, const Welm::CStringT&,
                          const Welm::CStringT& password) override {
    std::lock_guard lock(m_lock);
    if (!m_password.empty() && password != m_password) return 1;
    m_password.clear();
    ++prompts;
    return 0;
  }

  void Store(const std::string& password) {
    std::lock_guard lock(m_lock);
    m_password = password;
  }

  std::atomic<ProxyRoute> route = kProxiesFound;
  std::atomic<bool> detected = true;
  std::atomic<int> questions = 0;
  int prompts = 0;

 private:
  std::mutex m_lock;
  std::vector<ProxyInfo> m_proxies;
  std::string m_password;
};

ProxyInfo Proxy(int port, int32_t type = kHttpProxy) {
  return {type, "127.0.0.1", port, "", ""};
}

struct ProxyTest : testing::Test {
  ProxyTest() { web.On("/a", {.body = "hello"}); }
  WebService web;
};

TEST_F(ProxyTest, TheNextOneIsTakenWhenOneIsDead) {
  for (const int32_t type : {kHttpProxy, kHttpsProxy}) {
    ScriptedProxy proxy({}, {.names = {"localhost"}});
    Provider provider({Proxy(kNobody), {type, "localhost", proxy.Port(), "", ""}});
    Engine engine(&provider);
    CHttpRequest request(7, web.Url("/a"), kPost);
    ASSERT_TRUE(engine.Run(request));
    EXPECT_EQ(request.GetHttpStatus(), 200);
    ASSERT_EQ(proxy.Requests().size(), 1u) << type;
    EXPECT_EQ(proxy.Requests()[0].Header("User-Agent"), GetHttpUserAgent());
  }
  EXPECT_EQ(web.Requests().size(), 2u);
}

TEST_F(ProxyTest, TheEnvironmentExemptsNoServerFromTheOneThatWasChosen) {
  ScriptedProxy proxy;
  Provider provider({Proxy(proxy.Port())});
  CHttpRequest request(7, web.Url("/a"), kGet), chosen(7, web.Url("/a"), kGet);
  chosen.SetProxy("127.0.0.1:" + std::to_string(proxy.Port()));
  setenv("no_proxy", "*", 1);
  setenv("https_proxy", proxy.Url().c_str(), 1);  // where it stands doesn't say who has chosen it
  for (CHttpRequest* each : {&request, &chosen}) EXPECT_TRUE(Engine(&provider).Run(*each));
  ForgetProxiesOfMachine();
  EXPECT_EQ(proxy.Requests().size(), 2u);
}

TEST_F(ProxyTest, WhoWaitsForARequestGoesTheWayThatTheEnvironmentNames) {
  ScriptedProxy proxy({}, {.names = {"localhost"}});
  const struct {
    const char *scheme, *exempt;
    size_t passed;
  } cases[] = {{"http", "web.example", 1}, {"https", "web.example", 2}, {"http", "127.0.0.1", 2}};
  for (const auto& [scheme, exempt, passed] : cases) {
    const std::string url = scheme + ("://localhost:" + std::to_string(proxy.Port()));
    setenv("https_proxy", url.c_str(), 1);
    setenv("no_proxy", exempt, 1);
    CHttpRequest request(7, web.Url("/a"), kGet);
    EXPECT_TRUE(request.PerformSync()) << scheme;
    EXPECT_EQ(proxy.Requests().size(), passed) << scheme << exempt;
  }
  ForgetProxiesOfMachine();
  EXPECT_EQ(proxy.Requests().at(0).Header("User-Agent"), GetHttpUserAgent());
  EXPECT_EQ(web.Requests().size(), 3u);
}

TEST_F(ProxyTest, RequestsThatDoNotGetThroughHoldUpNoOthers) {
  FileServer server;  // takes many requests on one connection
  std::ofstream(server.Files() / "a") << "file";
  for (const bool areGivenUp : {true, false}) {
    ScriptedProxy proxy;
    Provider provider({Proxy(proxy.Port())});
    CHttpRequest first(7, server.Url("a"), kGet), last(7, server.Url("a"), kGet);
    std::vector<std::unique_ptr<CHttpRequest>> stuck;
    Engine engine(&provider);
    ASSERT_TRUE(engine.Run(first));
    proxy.Change({.silent = true});
    DoubtConnections();
    for (int i = 0; i < 20; ++i) {  // as many connections as a host gets
      stuck.push_back(std::make_unique<CHttpRequest>(7, server.Url("a"), kGet));
      ASSERT_TRUE(engine.runner->AddRequest(stuck.back().get(), 1));
    }
    ASSERT_TRUE(engine.TickUntil([&] { return proxy.Requests().size() == 1 + stuck.size(); }));
    proxy.Change({});
    DoubtConnections();
    for (const auto& each : stuck) {
      if (areGivenUp) each->MarkAborted(1);
    }
    ASSERT_TRUE(engine.runner->AddRequest(&last, 1));
    ASSERT_TRUE(engine.TickUntil([&] { return engine.finished.size() > 1; }));
    EXPECT_EQ(engine.finished[1], &last);
    EXPECT_EQ(proxy.Requests().size(), 2 + stuck.size()) << "none had to begin anew before";
  }
}

TEST_F(ProxyTest, ManyRequestsAtATimeShareItsTunnels) {
  FileServer server;
  std::ofstream(server.Files() / "a") << "file";
  ScriptedProxy proxy;
  Provider provider({Proxy(proxy.Port())});
  const struct {
    int32_t method, status;
  } cases[] = {{kGet, 200}, {kPost, 405}};  // that server takes no posts
  for (const auto& [method, status] : cases) {
    Engine engine(&provider);
    std::vector<std::unique_ptr<CHttpRequest>> requests;
    ConnectionPolicy policy;
    policy.proxyMode = ConnectionPolicy::ProxyMandatory;
    for (int i = 0; i < 100; ++i) {
      requests.push_back(std::make_unique<CHttpRequest>(7, server.Url("a"), method));
      requests.back()->SetConnectionPolicy(policy);
      ASSERT_TRUE(engine.runner->AddRequest(requests.back().get(), 1));
    }
    ASSERT_TRUE(engine.TickUntil([&] { return engine.finished.size() == requests.size(); }));
    EXPECT_TRUE(std::ranges::all_of(
        requests, [&](const auto& request) { return request->GetHttpStatus() == status; }));
  }
}

TEST_F(ProxyTest, WhatMayHaveArrivedIsNotPostedAgain) {
  std::atomic<int> received = 0;
  LoopbackServer server({}, [&](Stream& stream) {
    ReceivedRequest request;
    if (RequestReader(stream).Next(request)) ++received;  // and there is no answer
  });
  ScriptedProxy proxy;
  for (const ProxyRoute route : {kProxiesFound, kDetectionRunning}) {
    received = 0;
    Provider provider({Proxy(proxy.Port())});
    provider.route = route;
    Engine engine(&provider);
    CHttpRequest request(7, "https://127.0.0.1:" + std::to_string(server.Port()) + "/a", kPost);
    ASSERT_TRUE(engine.Run(request));
    EXPECT_EQ(request.GetHttpStatus(), 0);
    EXPECT_EQ(received, 1) << route;
  }
}

TEST_F(ProxyTest, WithoutALivingProxyTheRequestGoesDirectly) {
  Provider provider({Proxy(kNobody)});
  Engine engine(&provider);
  CHttpRequest request(7, web.Url("/a"), kGet);
  ASSERT_TRUE(engine.Run(request));
  EXPECT_EQ(request.GetHttpStatus(), 200);

  CHttpRequest bound(7, web.Url("/a"), kGet);
  ConnectionPolicy policy;
  policy.proxyMode = ConnectionPolicy::ProxyMandatory;
  bound.SetConnectionPolicy(policy);
  ASSERT_TRUE(engine.Run(bound));
  EXPECT_EQ(bound.GetCurlCode(), 1);
  constexpr int kProxyMandatoryPolicy = 67;
  Welm::SetPolicy(kProxyMandatoryPolicy, "true");
  const auto again = request.Clone();
  Welm::ClearPolicy(kProxyMandatoryPolicy);
  ASSERT_TRUE(engine.Run(*again));
  EXPECT_EQ(again->GetCurlCode(), 1);
  EXPECT_EQ(web.Requests().size(), 1u) << "the others must not go directly";
}

TEST_F(ProxyTest, OneThatNoLongerAnswersLeavesTimeForTheDirectWay) {
  const int silent = socket(AF_INET, SOCK_STREAM, 0);
  sockaddr_in address{.sin_family = AF_INET, .sin_addr = {htonl(INADDR_LOOPBACK)}};
  socklen_t size = sizeof address;
  auto* const place = reinterpret_cast<sockaddr*>(&address);
  ASSERT_EQ(bind(silent, place, size) | listen(silent, 0) | getsockname(silent, place, &size), 0);
  const int port = ntohs(address.sin_port);
  const auto first = ConnectToLoopback(port);  // the only one for whom there is room

  constexpr int kPatience = 16;
  SetPatienceForTesting(kPatience);
  Provider provider({Proxy(port)});
  Engine engine(&provider);
  CHttpRequest request(7, web.Url("/a"), kPost);
  const auto begin = std::chrono::steady_clock::now();
  ASSERT_TRUE(engine.Run(request));
  EXPECT_LT(std::chrono::steady_clock::now() - begin, std::chrono::seconds(kPatience));
  SetPatienceForTesting(120);
  EXPECT_EQ(request.GetHttpStatus(), 200);
  close(silent);
}

TEST_F(ProxyTest, ARefusedLoginWaitsForTheUser) {
  ScriptedProxy proxy({.login = "ann:right"});
  Provider provider({Proxy(proxy.Port())});
  Engine engine(&provider);
  CHttpRequest request(7, web.Url("/a"), kPost);
  CHttpRequest other(7, web.Url("/a"), kPost);
  engine.runner->AddRequest(&request, 1);
  engine.runner->AddRequest(&other, 1);
  const auto waits = [](const CHttpRequest& each) {
    return each.Transfer().Proxy().IsAuthNeeded() && each.Transfer().Proxy().IsPromptNeeded() &&
           !each.IsReadyToSend();
  };
  ASSERT_TRUE(engine.TickUntil([&] { return provider.prompts && waits(request) && waits(other); }));

  provider.Store("right");
  engine.runner->OnProxyCredentialInput(0);
  ASSERT_TRUE(engine.TickUntil([&] { return engine.finished.size() == 2; }));
  EXPECT_EQ(request.GetHttpStatus(), 200);
  EXPECT_EQ(other.GetHttpStatus(), 200);
  EXPECT_EQ(web.Requests().size(), 2u);
}

TEST_F(ProxyTest, ACancelledPromptGoesOnWithoutTheProxy) {
  ScriptedProxy proxy({.login = "ann:right"});
  Provider provider({Proxy(proxy.Port())});
  Engine engine(&provider);
  CHttpRequest request(7, web.Url("/a"), kGet);
  engine.runner->AddRequest(&request, 1);
  ASSERT_TRUE(engine.TickUntil([&] { return provider.prompts == 1; }));
  engine.runner->OnProxyCredentialInput(1);
  ASSERT_TRUE(engine.TickUntil([&] { return !engine.finished.empty(); }));
  EXPECT_EQ(request.GetHttpStatus(), 200);
}

TEST_F(ProxyTest, NewerStoredLoginsAreUsedWithoutAsking) {
  ScriptedProxy proxy({.login = "ann:right"});
  Provider provider({{kHttpProxy, "127.0.0.1", proxy.Port(), "ann", "old"}});
  provider.Store("right");
  Engine engine(&provider);
  CHttpRequest request(7, web.Url("/a"), kGet);
  ASSERT_TRUE(engine.Run(request));
  EXPECT_EQ(request.GetHttpStatus(), 200);

  const TempFolder folder;
  CHttpRequest download(96, "http://127.0.0.1:" + std::to_string(web.Port()) + "/a", folder / "a",
                        0);
  ASSERT_TRUE(engine.Run(download));
  std::string text;
  EXPECT_TRUE(Welm::ReadFile(folder / "a", text));
  EXPECT_EQ(text, "hello") << "and nothing that the proxy has said before";
  EXPECT_EQ(provider.prompts, 0);
}

TEST_F(ProxyTest, TheSecondLoginSchemeIsTriedBeforeAnybodyIsAsked) {
  ScriptedProxy proxy({.login = "ann:right", .challenges = {"Negotiate", "Basic realm=\"proxy\""}});
  Provider provider({{kHttpProxy, "127.0.0.1", proxy.Port(), "ann", "right"}});
  Engine engine(&provider);
  CHttpRequest request(7, web.Url("/a"), kPost);
  ASSERT_TRUE(engine.Run(request));
  EXPECT_EQ(request.GetHttpStatus(), 200);
  EXPECT_EQ(provider.prompts, 0);
  EXPECT_EQ(web.Requests().size(), 1u);
}

TEST_F(ProxyTest, AWebSocketWaitsForItsLoginToo) {
  ScriptedProxy proxy({.login = "ann:right"});
  Provider provider({Proxy(proxy.Port())});
  Engine engine(&provider);
  constexpr int32_t kOn = 1;
  CHttpRequest request(7, web.Url("/ws"), kGet, "", 0, kOn);
  request.SetConnectionPolicy(ConnectionPolicy::ForBuilders());
  engine.runner->AddRequest(&request, 1);
  ASSERT_TRUE(engine.TickUntil([&] { return provider.prompts == 1; }));
  EXPECT_TRUE(web.Requests().empty());

  provider.Store("right");
  engine.runner->OnProxyCredentialInput(0);
  ASSERT_TRUE(engine.TickUntil([&] { return web.Requests().size() == 1; }));
  engine.runner->CancelRequest(&request, 1);
  ASSERT_TRUE(engine.TickUntil([&] { return !engine.finished.empty(); }));
}

TEST_F(ProxyTest, AParkedRequestCanBeCancelled) {
  ScriptedProxy proxy({.login = "ann:right"});
  Provider provider({Proxy(proxy.Port())});
  Engine engine(&provider);
  CHttpRequest request(7, web.Url("/a"), kGet);
  engine.runner->AddRequest(&request, 1);
  ASSERT_TRUE(engine.TickUntil([&] { return provider.prompts == 1; }));
  engine.runner->CancelRequest(&request, 5);
  ASSERT_TRUE(engine.TickUntil([&] { return !engine.finished.empty(); }));
  EXPECT_EQ(request.GetCloseReason(), 5);

  provider.Store("right");
  engine.runner->OnProxyCredentialInput(0);
  CHttpRequest next(7, web.Url("/a"), kGet);
  ASSERT_TRUE(engine.Run(next));
  EXPECT_EQ(web.Requests().size(), 1u) << "the answer is for others";
}

TEST_F(ProxyTest, ALoginForOneProxyLeavesTheOthersWaiting) {
  ScriptedProxy first({.login = "ann:right"}), second({.login = "ann:right"});
  struct TwoWays : Provider {
    TwoWays() : Provider(std::vector<ProxyInfo>()) {}
    ProxyRoute GetRoute(const Welm::CStringT& url, std::vector<ProxyInfo>& proxies) override {
      proxies = {url.ends_with("/b") ? ofB : ofA};
      return kProxiesFound;
    }
    ProxyInfo ofA, ofB;
  } provider;
  provider.ofA = Proxy(first.Port());
  provider.ofB = {kHttpProxy, "127.0.0.1", second.Port(), "ann", "old"};
  Engine engine(&provider);
  web.On("/b", ScriptedReply{});
  CHttpRequest waiting(7, web.Url("/a"), kGet), known(7, web.Url("/b"), kGet);
  engine.runner->AddRequest(&waiting, 1);
  ASSERT_TRUE(engine.TickUntil([&] { return provider.prompts == 1; }));
  provider.Store("right");
  ASSERT_TRUE(engine.Run(known));
  EXPECT_TRUE(waiting.Transfer().Proxy().IsAuthNeeded());
  engine.runner->OnProxyCredentialInput(0);
  EXPECT_TRUE(engine.TickUntil([&] { return engine.finished.size() == 2; }));
  EXPECT_EQ(waiting.GetHttpStatus(), 200);
}

TEST_F(ProxyTest, WhatTheServerRefusesIsNoAffairOfTheProxy) {
  ScriptedProxy proxy;
  Provider provider({Proxy(proxy.Port())});
  Engine engine(&provider);
  for (int status : {401, 403, 407}) {
    web.On("/no", {.status = status, .headers = {"WWW-Authenticate: Basic realm=\"x\""}});
    const size_t before = web.Requests().size();
    CHttpRequest request(7, web.Url("/no"), kPost);
    ASSERT_TRUE(engine.Run(request));
    EXPECT_EQ(request.GetHttpStatus(), status);
    EXPECT_EQ(web.Requests().size(), before + 1);
  }
  // Nor when the proxy can read what passes.
  const std::pair<const char*, ConnectionPolicy> cases[] = {
      {"WWW-Authenticate: Bearer", {}},
      {"WWW-Authenticate: Basic realm=\"x\"", ConnectionPolicy::ForBuilders()},
  };
  for (const auto& [challenge, policy] : cases) {
    web.On("/no", {.status = 401, .headers = {challenge}});
    const size_t before = web.Requests().size();
    CHttpRequest request(7, "http://127.0.0.1:" + std::to_string(web.Port()) + "/no", kPost);
    request.SetConnectionPolicy(policy);
    ASSERT_TRUE(engine.Run(request));
    EXPECT_EQ(request.GetHttpStatus(), 401);
    EXPECT_EQ(web.Requests().size(), before + 1) << challenge;
  }
  EXPECT_EQ(provider.prompts, 0);
}

TEST_F(ProxyTest, OnlyTheRequestConcernedWaitsForItsRoute) {
  ScriptedProxy proxy;
  Provider provider({Proxy(proxy.Port())});
  provider.route = kRouteComesLater;
  Engine engine(&provider);
  CHttpRequest waiting(7, web.Url("/a"), kGet);
  engine.runner->AddRequest(&waiting, 1);

  CHttpRequest direct(7, web.Url("/a"), kGet);
  ConnectionPolicy policy;
  policy.proxyMode = ConnectionPolicy::NoProxy;
  direct.SetConnectionPolicy(policy);
  ASSERT_TRUE(engine.Run(direct));
  ASSERT_TRUE(engine.TickUntil([&] { return provider.questions >= 3; }));
  EXPECT_EQ(web.Requests().size(), 1u);

  provider.route = kProxiesFound;
  ASSERT_TRUE(engine.TickUntil([&] { return engine.finished.size() == 2; }));
  EXPECT_EQ(waiting.GetHttpStatus(), 200);
  EXPECT_EQ(proxy.Requests().size(), 1u);
}

TEST_F(ProxyTest, ADirectAttemptIsRepeatedThroughTheProxyThatIsDetected) {
  ScriptedProxy proxy;
  Provider provider({Proxy(proxy.Port())});
  provider.route = kDetectionRunning;
  Engine engine(&provider);
  // Only the proxy knows the way to this host.
  CHttpRequest request(7, "https://web.example:" + std::to_string(web.Port()) + "/a", kGet);
  engine.runner->AddRequest(&request, 1);
  ASSERT_TRUE(engine.TickUntil([&] { return provider.questions >= 3; }));
  EXPECT_TRUE(request.Transfer().Proxy().IsDetectionPending());
  provider.route = kProxiesFound;
  ASSERT_TRUE(engine.TickUntil([&] { return !engine.finished.empty(); }));
  EXPECT_EQ(request.GetHttpStatus(), 200);
}

TEST_F(ProxyTest, NothingNewStartsWhileTheOwnerWaitsForTheDetection) {
  Provider provider({});
  provider.route = kNoProxy;
  provider.detected = false;
  Engine engine(&provider);
  CHttpRequest running(7, web.Url("/slow"), kGet), later(7, web.Url("/a"), kGet);
  web.On("/slow", {.delay_ms = 100});
  engine.runner->AddRequest(&running, 1);
  ASSERT_TRUE(engine.TickUntil([&] { return web.Requests().size() == 1; }));
  engine.runner->WaitForProxyDetection();
  engine.runner->AddRequest(&later, 1);
  ASSERT_TRUE(engine.TickUntil([&] { return engine.finished.size() == 1; }));
  EXPECT_EQ(running.GetHttpStatus(), 200);
  EXPECT_EQ(web.Requests().size(), 1u);
  provider.detected = true;
  ASSERT_TRUE(engine.TickUntil([&] { return engine.finished.size() == 2; }));
  EXPECT_EQ(later.GetHttpStatus(), 200);
}

TEST_F(ProxyTest, EvenTheFirstRequestWaitsForTheDetection) {
  Provider provider({});
  provider.route = kNoProxy;
  provider.detected = false;
  Engine engine(&provider);
  engine.runner->WaitForProxyDetection();
  CHttpRequest request(7, web.Url("/a"), kGet);
  engine.runner->AddRequest(&request, 1);
  std::this_thread::sleep_for(std::chrono::milliseconds(100));
  EXPECT_EQ(web.Requests().size(), 0u);
  provider.detected = true;
  ASSERT_TRUE(engine.TickUntil([&] { return !engine.finished.empty(); }));
}

TEST_F(ProxyTest, TheWayToAProxyCanBeEncrypted) {
  ScriptedProxy proxy;
  Provider provider({Proxy(proxy.Port(), kHttpsProxy)});
  CHttpRequest request(7, web.Url("/a"), kGet), chosen(7, web.Url("/a"), kGet);
  chosen.SetProxy("127.0.0.1:" + std::to_string(proxy.Port()));
  for (CHttpRequest* each : {&request, &chosen}) {
    each->AddProxyHeader("X-Pass: 1");
    Engine engine(&provider);  // newer libcurls would use the same tunnel again
    ASSERT_TRUE(engine.Run(*each));
    EXPECT_EQ(each->GetHttpStatus(), 200);
  }
  ASSERT_EQ(proxy.Requests().size(), 2u);
  EXPECT_EQ(proxy.Requests()[0].Header("X-Pass"), "") << "it is meant for the chosen proxy";
  EXPECT_EQ(proxy.Requests()[1].Header("X-Pass"), "1");
}

}  // namespace
