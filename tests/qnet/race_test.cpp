// Races between real servers: one gets everything, the others nothing.
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "platform/log.h"
#include "tests/qnet/client_fixture.h"
#include "tests/support/scripted_proxy.h"
#include "tests/support/web_service.h"

namespace {

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::SizeIs;

/// A machine with one proxy, found or still being looked for.
struct OneProxy : qNetProxyManager {
  bool IsDetected() override { return detected; }
  ProxyRoute GetRoute(const Welm::CStringT&, std::vector<ProxyInfo>& proxies) override {
    if (!port) return kNoProxy;
    proxies = {{kHttpProxy, "127.0.0.1", port, "", ""}, {}};
    return kProxiesFound;
  }
  void RequestDetect() override { ++detections; }
  void AddURLs(const std::vector<Welm::CStringT>& added) override {
    urls.insert(urls.end(), added.begin(), added.end());
  }

  std::atomic<bool> detected = true;
  std::atomic<int> port = 0;
  int detections = 0;
  std::vector<std::string> urls;  // whose ways are wanted early
};

struct Race : testing::Test, ClientFixture {
  Race() : Race(std::make_unique<OneProxy>()) {}
  explicit Race(std::unique_ptr<OneProxy> provider)
      : ClientFixture(std::move(provider)),
        proxies(static_cast<OneProxy&>(client.GetProxyManager())) {}

  /// A POST with a body, and further ones to the hosts of the options.
  int32_t Start(const std::string& url, const qNet::IUrlRequestClientInternal::PlainRace& options) {
    const auto make = [](const Welm::CStringT& to) {
      auto request = Request(to, kPost);
      request->SetPostData("order=1", 7, 1, kUrlEncoded);
      return request;
    };
    auto direct = make(url);
    id = direct->GetRequestID();
    return client.EmitConnectionPKRequest(
        std::move(direct), make,
        [this](CHttpRequest& request, bool failed) {
          results.push_back(failed ? "failed" : std::to_string(request.GetHttpStatus()));
          ids.push_back(qNet::ReportedId(request));
          hasWon = request.GetConnectionPolicy().raceWon;
          EXPECT_EQ(request.GetRequestID(), id);
        },
        options);
  }

  OneProxy& proxies;
  std::string id;
  std::vector<std::string> results, ids;
  bool hasWon = false;
};

/// Counts every byte that reaches it under TLS, and answers a whole order.
struct CountingServer {
  std::string Url() const { return "https://127.0.0.1:" + std::to_string(server.Port()) + "/a"; }
  std::atomic<size_t> bytes = 0;
  std::atomic<int> orders = 0;
  LoopbackServer server{{}, [this](Stream& stream) {
                          std::string received;
                          char part[1000];
                          while (const size_t count = stream.Read(part, sizeof part)) {
                            bytes += count;
                            received.append(part, count);
                            if (!received.ends_with("order=1")) continue;
                            ++orders;
                            stream.Pause(30);  // others have the time to run on
                            stream.Write("HTTP/1.1 200 OK\r\nContent-Length: 0\r\n\r\n");
                            received.clear();
                          }
                        }};
};

TEST_F(Race, OneOfTwoServersGetsThePostAndTheOtherNotOneByte) {
  for (int round = 0; round < 10; ++round) {
    CountingServer near, far;
    results.clear();
    Start(near.Url(), {{.extraParts = {{0, far.Url()}}}});
    ASSERT_TRUE(TickUntil([&] { return !results.empty(); }));
    TickFor(20);
    EXPECT_THAT(results, ElementsAre("200"));
    EXPECT_EQ(ids.back(), id);
    EXPECT_EQ(near.orders + far.orders, 1);
    EXPECT_EQ(near.bytes * far.bytes, 0u);
  }
}

TEST_F(Race, TheOtherWinsWhenTheFirstCannotConnect) {
  WebService far;
  far.On("", ScriptedReply{});
  Start("https://127.0.0.1:1/a", {{.extraParts = {{50, far.Url("/a")}}}});
  ASSERT_TRUE(TickUntil([&] { return !results.empty(); }));
  EXPECT_THAT(results, ElementsAre("200"));
  EXPECT_THAT(ids, ElementsAre(id));
}

TEST_F(Race, TheUserIsAskedAboutAnUnknownCertificateBeforeTheOthersGiveUp) {
  WebService unknown({.foreign_authority = true});
  unknown.On("", ScriptedReply{});
  Start(unknown.Url("/a"), {{.throughProxy = true}, unknown.Url("/a")});
  ASSERT_TRUE(TickUntil([&] { return !hub.questions.empty() || !results.empty(); }));
  ASSERT_THAT(hub.questions, SizeIs(1));
  EXPECT_EQ(hub.questions[0].requestId, id);
  Pass(12);
  TickFor(20);
  EXPECT_THAT(results, IsEmpty()) << "he is still thinking";
  host.VTLS_ConfirmAcceptCertItem(hub.questions[0].item, 1, 0);
  ASSERT_TRUE(TickUntil([&] { return !results.empty(); }));
  EXPECT_THAT(results, ElementsAre("200"));
  EXPECT_TRUE(hasWon);
  EXPECT_THAT(unknown.Requests(), SizeIs(1));
}

TEST_F(Race, AnotherServerWinsWhereTheUserMayNotBeAsked) {
  WebService unknown({.foreign_authority = true}), far;
  far.On("", ScriptedReply{});
  hub.strict = true;
  Start(unknown.Url("/a"), {{.extraParts = {{100, far.Url("/a")}}}});
  ASSERT_TRUE(TickUntil([&] { return !results.empty(); }));
  EXPECT_THAT(results, ElementsAre("200"));
  EXPECT_THAT(hub.questions, IsEmpty());
}

TEST_F(Race, OnlyTheLastFailureIsReported) {
  Start("https://127.0.0.1:1/a",
        {{.extraParts = {{0, "https://127.0.0.1:1/b"}, {30, "https://127.0.0.1:1/c"}}}});
  ASSERT_TRUE(TickUntil([&] { return !results.empty(); }));
  TickFor(50);
  EXPECT_THAT(results, ElementsAre("0"));
  EXPECT_THAT(ids, ElementsAre(id));
  EXPECT_EQ(Running(), 0u);
}

TEST_F(Race, CanBeCancelledWhileItsWinnerWaitsToBeSentAgain) {
  struct ExpiredSession : RecordingHub {
    bool RequestHandledSwitch(CHttpRequest& request, bool) override {
      if (again) return false;
      again = request.Clone();
      return true;
    }
    std::unique_ptr<CHttpRequest> again;
  } session;
  client.SetInternalSink(&session);
  WebService web;
  proxies.detected = false;  // so that the other part is still there
  Start(web.Url("/a"), {{.throughProxy = true}, web.Url("/a")});
  ASSERT_TRUE(TickUntil([&] { return session.again != nullptr; }));
  client.AddPendingRequest(session.again->Clone(), qNet::kForSession);
  host.CancelRequest(id, 1);
  client.FlushPendingRequests(qNet::kForSession, true);
  EXPECT_THAT(results, IsEmpty());
  client.SetInternalSink(&hub);
}

TEST_F(Race, TheOtherRegionStartsLater) {
  WebService near, far;
  near.On("", {.silent = true});
  far.On("", ScriptedReply{});
  hub.alternate = far.Url("/x");
  Start("https://127.0.0.1:1/a", {{.alternateRegion = true}});
  TickFor(100);
  EXPECT_THAT(far.Requests(), IsEmpty());
  Pass(2);
  ASSERT_TRUE(TickUntil([&] { return !results.empty(); }));
  EXPECT_THAT(results, ElementsAre("200"));
}

TEST_F(Race, APartWaitsForAProxyAndGoesThroughIt) {
  WebService web;
  web.On("", ScriptedReply{.body = "through"});
  ScriptedProxy proxy;
  proxies.detected = false;
  Welm::ResetLog();
  Start("https://127.0.0.1:1/a", {{.throughProxy = true}, web.Url("/a")});
  TickFor(100);
  EXPECT_THAT(results, IsEmpty());
  EXPECT_EQ(proxies.detections, 1);
  EXPECT_THAT(proxies.urls, ElementsAre(web.Url("/a")));
  EXPECT_THAT(Welm::DumpLog(),
              HasSubstr(" InitPKInfoForWaitProxy; URL:https://127.0.0.1:1/a;thirdReqURL:N/A"
                        ";Connection PK:1;DirectReqID:" +
                        id + ";ProxyReqID:"));

  hub.limit = 60;
  Pass(60);
  proxies.port = proxy.Port();
  proxies.detected = true;
  ASSERT_TRUE(TickUntil([&] { return !results.empty(); }));
  EXPECT_THAT(results, ElementsAre("200"));
  EXPECT_THAT(ids, ElementsAre(id));
  EXPECT_EQ(proxy.Requests().at(0).method, "CONNECT");
}

TEST_F(Race, AProxyThatRefusesDoesNotWin) {
  WebService web;
  web.On("", ScriptedReply{.delay_ms = 30});
  ProxyScript refuses;
  refuses.refusal = 502;
  ScriptedProxy dead(refuses);
  proxies.port = dead.Port();
  Start(web.Url("/a"), {{.throughProxy = true}, web.Url("/a")});
  ASSERT_TRUE(TickUntil([&] { return !results.empty(); }));
  EXPECT_THAT(results, ElementsAre("200"));
  EXPECT_THAT(web.Requests(), SizeIs(1));
}

TEST_F(Race, WithoutAProxyTheWaitingPartEndsAfterTwelveSeconds) {
  // A part that waits for a proxy doesn't count as running.
  const auto hasDirectPartFailed = [&] { return TickUntil([&] { return Running() == 0; }); };
  const Welm::TimeDelta start = Welm::Time::Uptime();
  Start("https://127.0.0.1:1/a", {{.throughProxy = true}, "https://127.0.0.1:1/a"});
  ASSERT_TRUE(hasDirectPartFailed());
  clock.Advance(start + Welm::TimeDelta::FromSeconds(11) - Welm::Time::Uptime());
  Tick();
  EXPECT_THAT(results, IsEmpty());
  Pass(1);
  Tick();
  EXPECT_THAT(results, ElementsAre("failed"));
  EXPECT_THAT(ids, ElementsAre(id));

  hub.tellsTheCaller = true;
  Start("https://127.0.0.1:1/a", {{.throughProxy = true}, "https://127.0.0.1:1/a"});
  ASSERT_TRUE(hasDirectPartFailed());
  Pass(12);
  Tick();
  EXPECT_THAT(hub.dropped, SizeIs(2));
  EXPECT_THAT(results, SizeIs(1)) << "the hub has told it";

  WebService web;
  web.On("", {.silent = true});
  Start(web.Url("/a"), {{.throughProxy = true}, web.Url("/a")});
  Pass(12);
  Tick();
  EXPECT_THAT(hub.dropped, SizeIs(2)) << "the other part may still have an answer";
}

TEST_F(Race, WhereAProxyIsMandatoryNothingRunsBesideIt) {
  WebService web;
  web.On("", ScriptedReply{});
  hub.proxyMandatory = true;
  Start(web.Url("/a"), {{.throughProxy = true}, web.Url("/a")});
  EXPECT_EQ(Running(), 1u);
  ASSERT_TRUE(TickUntil([&] { return !results.empty(); }));

  // Parts run against each other, but each has to find a proxy.
  results.clear();
  Start(web.Url("/a"), {{.extraParts = {{0, web.Url("/b")}}, .throughProxy = true}});
  ASSERT_TRUE(TickUntil([&] { return !results.empty(); }));
  EXPECT_THAT(results, ElementsAre("0"));
  EXPECT_THAT(web.Requests(), SizeIs(1));
}

TEST_F(Race, CancellingTheFirstCancelsAll) {
  WebService near, far;
  near.On("", {.silent = true});
  far.On("", ScriptedReply{});
  Start("https://127.0.0.1:1/a",
        {{.extraParts = {{10'000, far.Url("/a")}, {10'000, far.Url("/b")}}, .throughProxy = true},
         far.Url("/a")});
  EXPECT_EQ(Running(), 3u);
  ASSERT_TRUE(TickUntil([&] { return Running() == 2; })) << "the first fails, the others wait";
  host.CancelRequest(id, 1);
  Pass(12);
  EXPECT_TRUE(TickUntil([&] { return Running() == 0; }));
  TickFor(50);
  EXPECT_THAT(results, IsEmpty());
  EXPECT_THAT(far.Requests(), IsEmpty());
}

TEST(ConnectionRace, ReportsTheWinnerOrElseTheLast) {
  using qNet::qConnectionPKProcesser;
  const auto enter = [](qConnectionPKProcesser& race, int parts) {
    while (parts--) race.Enter(*Request("https://h/"), ConnectionPolicy::Automatic);
  };
  qConnectionPKProcesser lost("id");
  enter(lost, 3);
  EXPECT_FALSE(lost.MarkPartDone("0", false));
  EXPECT_FALSE(lost.MarkPartDone("1", false));
  EXPECT_TRUE(lost.MarkPartDone("2", false));

  qConnectionPKProcesser won("id");
  enter(won, 3);
  EXPECT_TRUE(won.MarkPartDone("0", true));
  EXPECT_FALSE(won.MarkPartDone("1", false));
  EXPECT_FALSE(won.MarkPartDone("2", true));
  EXPECT_TRUE(won.MarkPartDone("0", false)) << "the winner's own end";

  qConnectionPKProcesser givenUp("id");
  enter(givenUp, 2);
  EXPECT_FALSE(givenUp.MarkPartDone("0", false));
  EXPECT_FALSE(givenUp.OnRaceRequestWon("0")) << "its end has been told already";
  EXPECT_TRUE(givenUp.OnRaceRequestWon("1"));
}

TEST(ConnectionRace, RewritesTheHostAndNothingElse) {
  const struct {
    const char *url, *host, *result;
  } kCases[] = {
      {"https://a.test:8443/a/b?k=1#f", "h.test", "https://h.test/a/b?k=1"},
      {"https://a.test/a/b", "h.test", "https://h.test/a/b?"},
      {"https://a.test/a", "https://h.test:1", "https://h.test:1/a?"},
      {"a.test/a?x=https://b/", "h.test", "a.test/a?x=https://b/"},
  };
  for (const auto& test : kCases) {
    const auto request = Request(test.url);
    qNet::qConnectionPKProcesser::RewriteRequestHost(*request, test.host);
    EXPECT_EQ(request->GetURL(), test.result);
  }
}

}  // namespace
