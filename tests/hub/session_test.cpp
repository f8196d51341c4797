// The web session: when its id is renewed, and what becomes of the requests that need it.
#include <gmock/gmock.h>

#include "qNet/client.h"
#include "qWebService/request_client_side.h"
#include "requests/draft.h"
#include "session_token_set.h"
#include "tests/support/recording_host.h"
#include "tests/support/started_host.h"
#include "tests/support/test_clock.h"
#include "tests/support/web_service.h"

using testing::ElementsAre;
using testing::IsEmpty;
using Welm::TimeDelta;

namespace {

constexpr int kOrdinary = 7, kRefresh = 516, kTypedRequest = 888;
constexpr int kOldSession = 201;  // "send that again"

struct SinkHost : RecordingHost {
  void OnWebSessionTokens(int32_t code, const SessionTokenSet_s&,
                          const Welm::CSensitiveStringT&) override {
    Note("OnWebSessionTokens", code);
  }
  void OnKeyServiceTokens(const Welm::CSensitiveStringT& token,
                          const Welm::CSensitiveStringT&) override {
    if (onTokens) onTokens();
    Note("OnKeyServiceTokens", token.Reveal());
  }
  std::function<void()> onTokens;
};

/// Reads replies as areas do: their body is a result code.
class Side : public RequestClientSide {
 public:
  explicit Side(HubCore& core) : RequestClientSide(core), m_core(core) {}

  bool RequestDone(CHttpRequest& request, bool failed) override {
    if (request.m_type == kTypedRequest) return false;
    const std::string body = request.GetResponseData();
    if (request.m_type == kRefresh) {
      if (!failed) m_core.session.SetMemo(kWebSessionMemo, body);
    } else if (failed) {
      ++results[request.GetRequestID() + " failed"];
      if (onFailure) std::exchange(onFailure, nullptr)();
    } else if (!m_core.session.ResendForResultCode(request, atoi(body.c_str()))) {
      ++results[request.GetRequestID() + " " + body];
    }
    return true;
  }

  /// The key service's next token comes with its reply.
  std::unique_ptr<CHttpRequest> GetRequestFor(BaseRequest& typed, int32_t) override {
    auto* const refresh = dynamic_cast<E2EKmsRefreshTokenRequest*>(&typed);
    if (refresh) refresh->m_newToken = "token " + std::to_string(++tokens);
    return std::make_unique<CHttpRequest>(kTypedRequest, typedServer, 0, typed.m_requestId);
  }

  std::map<std::string, int> results;  // how often each was reported
  std::function<void()> onFailure;     // the next one
  Welm::CStringT typedServer;
  int tokens = 0;

 private:
  HubCore& m_core;
};

class Session : public StartedHost {
 protected:
  Session() {
    core.services = {&side, &waiting, &core.session};
    core.sinks.Add(&host);
    core.worker = std::make_unique<Welm::Worker>();
    side.AfterInit();
    core.EmitRequestToRefreshSessionID = [this] {
      ++refreshes;
      return true;
    };
  }
  ~Session() override { side.BeforeTerm(); }

  void Tick() {
    for (HubService* service : core.services) service->OnIdle(Welm::Time::Now());
  }
  bool TickUntil(const std::function<bool()>& holds) {
    const auto end = std::chrono::steady_clock::now() + std::chrono::minutes(2);
    while (!holds()) {
      if (std::chrono::steady_clock::now() > end) return false;
      Tick();
      std::this_thread::sleep_for(std::chrono::milliseconds(1));
    }
    return true;
  }
  CQuroSessionMemo& Memo() { return core.session.GetMemo(kWebSessionMemo); }

  struct : HubService {
    void SessionRenewed() override { ++renewed; }
    void SessionRefreshFailed() override { ++failed; }
    int renewed = 0, failed = 0;
  } waiting;
  SinkHost host;
  HubCore core;
  Side side{core};
  int refreshes = 0;
};

/// The same with a clock that stands still.
struct SessionTimes : Session {
  TestClock clock;
  void Pass(int64_t seconds) { clock.Advance(TimeDelta::FromSeconds(seconds)); }
};

}  // namespace

TEST_F(SessionTimes, AnIdIsRenewedBeforeItEnds) {
  core.session.SetMemo(kWebSessionMemo, "a", 181);
  Tick();
  EXPECT_EQ(refreshes, 0);
  EXPECT_EQ(waiting.renewed, 1);
  Pass(1);
  Tick();
  EXPECT_EQ(refreshes, 1);
  Pass(100);
  Tick();
  EXPECT_EQ(refreshes, 1) << "that one is still running";
}

TEST_F(SessionTimes, AttemptsKeepTheirDistance) {
  bool isPossible = false;
  core.EmitRequestToRefreshSessionID = [&] {
    ++refreshes;
    return isPossible;
  };
  core.session.SetMemo(kWebSessionMemo, "a", 100);
  Tick();
  Tick();
  EXPECT_EQ(refreshes, 2) << "what couldn't be sent is no attempt";
  EXPECT_FALSE(core.session.RefreshWebSessionIDIfDue());

  isPossible = true;
  EXPECT_TRUE(core.session.RefreshWebSessionIDIfDue());
  refreshes = 0;
  // The reply brought nothing, and the next attempt must wait.
  const auto fail = [&] { Memo().m_refreshRunning = 0; };
  fail();
  Pass(4);
  EXPECT_TRUE(core.session.RefreshWebSessionIDIfDue());
  EXPECT_EQ(refreshes, 0);
  Pass(1);
  core.session.RefreshWebSessionIDIfDue();
  EXPECT_EQ(refreshes, 1);
  fail();
  Pass(14);
  Tick();
  EXPECT_EQ(refreshes, 1);
  Pass(1);
  Tick();
  EXPECT_EQ(refreshes, 2);
  fail();
  Pass(-3600);
  core.session.RefreshWebSessionIDIfDue();
  EXPECT_EQ(refreshes, 3) << "the clock was set back";
}

TEST_F(SessionTimes, ARenewalHasItsLimit) {
  for (const auto& [processType, limit] : {std::pair(Welm::kMainProcess, 300), std::pair(5, 30)}) {
    Start({}, processType);
    core.session.SetMemo(kWebSessionMemo, "a");
    core.session.UpdateWebSessionState("a");
    EXPECT_TRUE(Memo().m_refreshRunning);
    waiting.failed = 0;
    Pass(-3600);
    Tick();
    Pass(limit);
    Tick();
    EXPECT_EQ(waiting.failed, 0);
    Pass(1);
    Tick();
    EXPECT_EQ(waiting.failed, 1);
    EXPECT_FALSE(Memo().m_refreshRunning);
    Tick();
    EXPECT_EQ(waiting.failed, 1);
  }
}

struct Typed : BaseRequest {
  Typed() : BaseRequest(1020) { m_requestId = "t1"; }
  void OnRequestDone() override { ++ends; }
  int ends = 0;
};

TEST_F(SessionTimes, WhatWaitsForARenewalGoesOutAfterIt) {
  WebService web;
  web.On("/a", {.body = "0", .delay_ms = 50});
  side.typedServer = web.Url("/a");
  Typed typed;
  core.session.SetMemo(kWebSessionMemo, "a");
  const RequestPtr request = Post(core.context, web.Url(), "a", kOrdinary).Id("r1").Finish();
  core.session.ParkRequestAndUpdateSession(typed, *request);
  core.session.OnRequestDone(*request);

  Pass(200);  // longer than a request may take by itself
  core.session.SetMemo(kWebSessionMemo, "b");
  EXPECT_TRUE(TickUntil([&] { return typed.ends && !side.results.empty(); }));
  EXPECT_THAT(side.results, ElementsAre(testing::Pair("r1 0", 1)));
  EXPECT_EQ(typed.ends, 1);
  EXPECT_EQ(typed.m_result, 0);
}

TEST_F(SessionTimes, WhatWaitsForARenewalEndsWithIt) {
  Typed typed;
  core.session.SetMemo(kWebSessionMemo, "a");
  const RequestPtr request =
      Post(core.context, "https://127.0.0.1", "a", kOrdinary).Id("r1").Finish();
  EXPECT_TRUE(core.session.ParkRequestAndUpdateSession(typed, *request));
  core.session.OnRequestDone(*request);
  EXPECT_EQ(refreshes, 1);

  Pass(300);
  Tick();
  EXPECT_THAT(side.results, IsEmpty());
  EXPECT_EQ(typed.ends, 0);
  Pass(1);
  Tick();
  EXPECT_THAT(side.results, ElementsAre(testing::Pair("r1 failed", 1)));
  EXPECT_EQ(typed.ends, 1);
}

TEST_F(SessionTimes, AnIdInUseHasNoEnd) {
  core.session.SetMemo(kWebSessionMemo, "a");
  core.session.UpdateWebSessionState("other");
  EXPECT_EQ(Memo().m_state, CQuroSessionMemo::kNew);
  EXPECT_EQ(refreshes, 1);
  core.session.UpdateWebSessionState("a");
  EXPECT_EQ(Memo().m_state, CQuroSessionMemo::kInUse);
  EXPECT_FALSE(Memo().HasExpiry());

  core.session.SetMemo(kWebSessionMemo, "b");
  core.session.UpdateWebSessionState("b");
  refreshes = 0;
  Memo().m_refreshRunning = 0;
  Pass(10'000);
  Tick();
  EXPECT_EQ(refreshes, 0);
  core.hasProxyDetectionEnded = true;
  Tick();
  EXPECT_EQ(refreshes, 1) << "the network has changed, so the id may be lost";
}

TEST_F(SessionTimes, UsersAreSignedOutInTime) {
  core.session.SetMemo(kForcedSignOutMemo, "", 2);
  Pass(1);
  Tick();
  EXPECT_THAT(host.TakeNotes(), IsEmpty());
  Pass(1);
  Tick();
  Tick();
  EXPECT_THAT(host.TakeNotes(), ElementsAre("OnWebSessionTokens(1134)"));
}

TEST_F(SessionTimes, ARefusalOfAnOlderIdRenewsNothing) {
  Typed typed, late;
  core.session.SetMemo(kWebSessionMemo, "a");
  const RequestPtr request = Post(core.context, "https://127.0.0.1", "a", kOrdinary).Finish();
  core.session.SetMemo(kWebSessionMemo, "b");
  EXPECT_TRUE(core.session.ParkRequestAndUpdateSession(typed, *request));
  EXPECT_EQ(refreshes, 0);
  Tick();
  EXPECT_FALSE(typed.m_flags & BaseRequest::kRequestParked) << "it goes out with the newer one";

  EXPECT_TRUE(core.session.ParkRequestAndUpdateSession(late, *request));
  Memo().m_state = CQuroSessionMemo::kNone;  // a sign-in is refused before the next tick
  Tick();
  EXPECT_EQ(late.ends, 0);
  Pass(301);
  Tick();
  EXPECT_EQ(late.ends, 1) << "it doesn't wait for ever";
}

TEST_F(SessionTimes, KeyServiceTokensAreRenewedOneByOne) {
  WebService web;
  web.InTurn("/", {ScriptedReply{}, {.status = 404}});
  side.typedServer = web.Url("/");
  const auto countAfterRefresh = [&] {
    core.session.SendE2EKmsRefreshTokenRequest();
    return side.tokens;
  };
  EXPECT_EQ(countAfterRefresh(), 1);
  ASSERT_TRUE(TickUntil([&] { return !core.user.keyService.token.IsEmpty(); }));
  EXPECT_THAT(host.TakeNotes(), ElementsAre("OnKeyServiceTokens(token 1)"));
  EXPECT_EQ(countAfterRefresh(), 1) << "too early";
  Pass(30);
  EXPECT_EQ(countAfterRefresh(), 2);
  Pass(30);
  EXPECT_TRUE(TickUntil([&] { return countAfterRefresh() == 3; }));
  EXPECT_EQ(core.user.keyService.token.View(), "token 1") << "the second one has failed";

  web.On("/", ScriptedReply{});
  host.onTokens = [&] { core.user = {}; };  // the next sink is told the same
  Pass(30);
  ASSERT_TRUE(
      TickUntil([&] { return countAfterRefresh() && core.user.keyService.token.IsEmpty(); }));
  EXPECT_THAT(host.TakeNotes(), ElementsAre(testing::StartsWith("OnKeyServiceTokens(token ")));
}

TEST_F(SessionTimes, ARequestCountsByTheIdThatItCarries) {
  core.session.SetMemo(kWebSessionMemo, "a");
  const RequestPtr request = Post(core.context, "https://127.0.0.1", "a", kOrdinary).Finish();
  Pass(1);
  core.session.SetMemo(kWebSessionMemo, "b");
  core.context.RenewCommonHeaders(*request);
  EXPECT_TRUE(core.session.OnRequestDone(*request));
  EXPECT_EQ(refreshes, 1) << "the newest one was refused";
}

TEST_F(SessionTimes, ARefusedIdIsRenewedAlsoWhenTheClockWasSetBack) {
  core.user = {};
  core.session.SetMemo(kWebSessionMemo, "a");
  Pass(-3600);
  const RequestPtr request = Post(core.context, "https://127.0.0.1", "a", kOrdinary).Finish();
  EXPECT_TRUE(core.session.OnRequestDone(*request));
  EXPECT_EQ(refreshes, 1);
}

TEST_F(SessionTimes, AReplyCountsWhenItsRequestCannotGoOutAgain) {
  core.session.SetMemo(kWebSessionMemo, "a");
  const auto request = Post(core.context, "https://w.example", "a", kOrdinary).Finish();
  Pass(1);
  core.session.SetMemo(kWebSessionMemo, "b");

  qNet::UrlRequestClient stopped(nullptr);
  stopped.NotifyBeforeTerm();
  const auto working = std::exchange(core.client, &stopped);
  EXPECT_FALSE(core.session.OnRequestDone(*request));
  core.client = working;
}

TEST_F(Session, ARequestWithAnOldIdGoesOutAgain) {
  WebService web;
  web.On("/a", [](const ReceivedRequest& request) {
    const bool isNew = request.Header("Cookie").find("qak=new;") != std::string::npos;
    return ScriptedReply{.body = isNew ? "0" : std::to_string(kOldSession), .delay_ms = 50};
  });
  const auto send = [&] {
    core.client->SubmitRequest(Post(core.context, web.Url(), "a", kOrdinary).Finish());
  };
  // This one leaves before there is a new id.
  core.session.SetMemo(kWebSessionMemo, "old");
  send();
  core.session.SetMemo(kWebSessionMemo, "new");
  ASSERT_TRUE(TickUntil([&] { return side.results.size() == 1; }));
  EXPECT_EQ(refreshes, 0);
  EXPECT_EQ(web.Requests().size(), 2u);

  // This one has the newest id, which the server doesn't accept: it must wait for another.
  core.session.SetMemo(kWebSessionMemo, "refused");
  send();
  ASSERT_TRUE(TickUntil([&] { return refreshes == 1; }));
  for (int i = 0; i < 100; ++i) Tick();
  EXPECT_EQ(web.Requests().size(), 3u);
  core.session.SetMemo(kWebSessionMemo, "new");
  ASSERT_TRUE(TickUntil([&] { return side.results.size() == 2; }));
  EXPECT_EQ(web.Requests().size(), 4u);
  for (const auto& [result, count] : side.results) {
    EXPECT_TRUE(result.ends_with(" 0") && count == 1) << result;
  }
}

TEST_F(Session, AnIdThatReturnsMayGoOutAgainEachTime) {
  WebService web;
  core.session.SetMemo(kWebSessionMemo, "0");
  for (int times = 1; times <= 3; ++times) {
    web.InTurn("/a", {{.body = std::to_string(kOldSession)}, {.body = "0"}});
    core.client->SubmitRequest(Post(core.context, web.Url(), "a", kOrdinary).Id("m").Finish());
    core.session.SetMemo(kWebSessionMemo, std::to_string(times));
    ASSERT_TRUE(TickUntil([&] { return side.results["m 0"] == times; }));
  }
}

TEST_F(Session, AServerThatRefusesEveryIdIsAskedThreeTimes) {
  RequestPtr request = Post(core.context, "https://127.0.0.1", "a", kOrdinary).Finish();
  for (const bool isAskedAgain : {true, true, false}) {
    EXPECT_EQ(core.session.OnRequestDone(*request), isAskedAgain);
    request = request->Clone();
  }
}

TEST_F(Session, ARequestStaysWithItsUser) {
  WebService web;
  web.On("/a", {.body = std::to_string(kOldSession), .delay_ms = 50});
  core.session.SetMemo(kWebSessionMemo, "first user");
  core.client->SubmitRequest(Post(core.context, web.Url(), "a", kOrdinary).Finish());
  const RequestPtr refused = Post(core.context, web.Url(), "a", kOrdinary).Finish();
  core.user = {};
  core.session.SetMemo(kWebSessionMemo, "second user");
  ASSERT_TRUE(TickUntil([&] { return side.results.size() == 1; }));
  EXPECT_TRUE(side.results.begin()->first.ends_with(" 201"));
  EXPECT_FALSE(core.session.OnRequestDone(*refused));
  EXPECT_EQ(web.Requests().size(), 1u);
}

TEST_F(SessionTimes, ExpiresUnderLoad) {
  constexpr size_t kRequests = 200;
  WebService web;
  std::atomic<int> renewals = 0;
  web.On("/getqak", [&](const ReceivedRequest&) {
    ++renewals;
    return ScriptedReply{.body = "new", .delay_ms = 30};
  });
  web.On("/a", [](const ReceivedRequest& request) {
    const bool isNew = request.Header("Cookie").find("qak=new;") != std::string::npos;
    return ScriptedReply{.body = isNew ? "0" : std::to_string(kOldSession)};
  });
  core.EmitRequestToRefreshSessionID = [&] {
    auto request = Post(core.context, web.Url(), "getqak", kRefresh).NoCommonHeaders().Finish();
    return core.client->SubmitRequest(std::move(request)) != 0;
  };
  core.session.SetMemo(kWebSessionMemo, "old");
  for (size_t i = 0; i < kRequests; ++i) {
    core.client->SubmitRequest(Post(core.context, web.Url(), "a", kOrdinary).Finish());
  }
  ASSERT_TRUE(TickUntil([&] { return side.results.size() == kRequests; }));
  for (int i = 0; i < 100; ++i) Tick();
  EXPECT_EQ(side.results.size(), kRequests);
  for (const auto& [result, count] : side.results) {
    EXPECT_TRUE(result.ends_with(" 0") && count == 1) << result << " " << count;
  }
  EXPECT_EQ(renewals, 1);
}

TEST_F(Session, MayEndInTheMiddle) {
  WebService web;
  web.On("/a", {.body = std::to_string(kOldSession), .delay_ms = 5});
  core.session.SetMemo(kWebSessionMemo, "old");
  for (int i = 0; i < 200; ++i) {
    core.client->SubmitRequest(Post(core.context, web.Url(), "a", kOrdinary).Finish());
  }
  ASSERT_TRUE(TickUntil([&] { return refreshes > 0; }));
}

TEST_F(SessionTimes, WhatWaitsEndsAlsoWhenTheRenewalHasFailed) {
  core.session.SetMemo(kWebSessionMemo, "a");
  for (const char* const id : {"r1", "r2", "r3"}) {
    core.session.OnRequestDone(
        *Post(core.context, "https://127.0.0.1", "a", kOrdinary).Id(id).Finish());
    Memo().m_refreshRunning = 0;               // its reply brought nothing
    Memo().m_state = CQuroSessionMemo::kNone;  // a sign-in has failed meanwhile
    Tick();
    EXPECT_THAT(side.results, IsEmpty());
    Pass(101);
  }
  Tick();
  EXPECT_EQ(side.results.size(), 3u) << "others who keep coming don't put it off";
}

TEST_F(SessionTimes, WhatBeginsToWaitWhileOthersAreGivenUpHasItsOwnTime) {
  const auto refuse = [&](const char* id) {
    core.session.OnRequestDone(
        *Post(core.context, "https://127.0.0.1", "a", kOrdinary).Id(id).Finish());
    Memo().m_refreshRunning = 0;  // its reply brought nothing
  };
  core.session.SetMemo(kWebSessionMemo, "a");
  side.onFailure = [&] {  // the host shows a dialog, and ticks beneath it
    refuse("r2");
    Tick();
  };
  refuse("r1");
  Pass(301);
  Tick();
  EXPECT_THAT(side.results, ElementsAre(testing::Pair("r1 failed", 1)));
  Pass(301);
  Tick();
  EXPECT_EQ(side.results.size(), 2u);
}
