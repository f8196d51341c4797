// The tokens for whiteboards over hours, and the codes of room systems.
#include "tests/documents/cloud.h"
#include "tests/support/test_clock.h"

namespace {

struct TokensTest : CloudTest {
  TokensTest() { core.session.SetMemo(kWebSessionMemo, "session1", 100'000); }

  void Answer(const std::string& token, int64_t lifeMs, bool status = true) {
    web.On("", {.body = R"({"status":)" + std::string(status ? "true" : "false") +
                        R"(,"result":{"token":")" + token + R"(","expireTime":)" +
                        std::to_string(lifeMs) + "}}"});
  }
  void Advance(int64_t ms) { clock.Advance(Welm::TimeDelta::FromMilliseconds(ms)); }
  /// Whether the next tick sends something.
  bool DoesTickSend() {
    Tick();
    return CountRunning() > 0;
  }

  TestClock clock;
};

}  // namespace

TEST_F(TokensTest, AreRenewedBeforeTheyEnd) {
  Answer("t1", 600'000);
  EXPECT_EQ(service.TurnWBTokenRefreshmentOnOff(1), 0);
  EXPECT_EQ(service.TurnWBTokenRefreshmentOnOff(1), 1);
  EXPECT_EQ(Hear(), "OnRequestWBToken(0)");
  EXPECT_EQ(service.GetWBToken().View(), "t1");
  EXPECT_EQ(web.Requests()[0].target, "/api/v1/tokens");

  Advance(420'000);
  EXPECT_FALSE(DoesTickSend());
  Advance(1);
  service.NetworkChanged(false);
  EXPECT_FALSE(DoesTickSend());
  service.NetworkChanged(true);
  Answer("t2", 180'000);
  EXPECT_TRUE(DoesTickSend());
  EXPECT_EQ(Hear(), "OnRequestWBToken(0)");
  EXPECT_EQ(service.GetWBToken().View(), "t2");

  // One that lives so briefly is never renewed.
  Advance(180'000);
  EXPECT_TRUE(service.IsWBTokenValid());
  Advance(1);
  EXPECT_FALSE(service.IsWBTokenValid());
  EXPECT_FALSE(DoesTickSend());
}

TEST_F(TokensTest, AreRenewedInTimeAlsoWhenTheClockIsSetBack) {
  Answer("t1", 600'000);
  service.TurnConfWBKRefreshmentOnOff(1);
  Hear();
  clock.Set(clock.Now() - Welm::TimeDelta::FromSeconds(7200));
  Advance(420'001);
  EXPECT_TRUE(service.IsConfWBTokenValid());
  EXPECT_TRUE(DoesTickSend());
}

TEST_F(TokensTest, AreNotAskedForAgainAndAgainAfterAFailure) {
  Answer("t1", 600'000);
  service.TurnConfWBKRefreshmentOnOff(1);
  EXPECT_EQ(Hear(), "OnRequestConfWBToken(0)");
  Advance(500'000);
  Answer("", 0);
  EXPECT_TRUE(DoesTickSend());
  EXPECT_EQ(Hear(), "OnRequestConfWBToken(0)");
  EXPECT_FALSE(DoesTickSend());
  EXPECT_EQ(service.GetConfWBToken().View(), "t1");

  service.TurnWBTokenRefreshmentOnOff(1);
  EXPECT_EQ(Hear(), "OnRequestWBToken(0)");
  EXPECT_FALSE(DoesTickSend());
  core.session.SetMemo(kWebSessionMemo, "session2", 100'000);
  EXPECT_EQ(Hear(), "OnRequestWBToken(0)") << "once with each session";
  EXPECT_FALSE(DoesTickSend());
}

TEST_F(TokensTest, AreRenewedWithTheNextSessionWhenThisOneIsRefused) {
  Answer("t1", 600'000);
  service.TurnWBTokenRefreshmentOnOff(1);
  Hear();
  Advance(500'000);
  web.On("", {.status = 401});
  EXPECT_TRUE(DoesTickSend());
  EXPECT_EQ(Hear(), "OnRequestWBToken(0)");
  EXPECT_FALSE(DoesTickSend());

  Answer("t2", 600'000);
  core.session.SetMemo(kWebSessionMemo, "session2", 100'000);
  EXPECT_EQ(Hear(), "OnRequestWBToken(0)");
  EXPECT_EQ(service.GetWBToken().View(), "t2");
}

TEST_F(TokensTest, OfMeetingsAreReplacedOnlyByForce) {
  Answer("t1", 600'000);
  service.TurnConfWBKRefreshmentOnOff(1);
  service.TurnWBTokenRefreshmentOnOff(1);
  Text id;
  EXPECT_FALSE(service.RefreshWBToken(1, id));
  EXPECT_FALSE(service.RefreshConfWBK(0, id));
  EXPECT_EQ(id, "");
  EXPECT_TRUE(service.RefreshConfWBK(1, id));
  ASSERT_TRUE(TickUntil([&] { return CountRunning() == 0; }));
  EXPECT_THAT(host.TakeNotes(),
              testing::UnorderedElementsAre("OnRequestWBToken(0)", "OnRequestConfWBToken(0)"));

  // It stands for the key of the meeting.
  service.SetQmkCookie("k");
  ASSERT_TRUE(service.ShareExistedWhiteboard({.docId = "d", .confId = "c"}, id));
  Hear();
  EXPECT_EQ(web.Requests().back().Header("wbk"), "t1");
  EXPECT_EQ(CookieOf(web.Requests().back(), "qmk"), "");
}

TEST_F(TokensTest, ComeWithTheFirstSession) {
  Answer("t1", 600'000);
  core.session.SetMemo(kWebSessionMemo, "");
  EXPECT_EQ(service.TurnWBTokenRefreshmentOnOff(1), 0);
  EXPECT_FALSE(DoesTickSend());
  core.session.SetMemo(kWebSessionMemo, "session1", 100'000);
  EXPECT_EQ(Hear(), "OnRequestWBToken(0)");
  EXPECT_EQ(service.GetWBToken().View(), "t1");
  core.session.SetMemo(kWebSessionMemo, "session2", 100'000);
  EXPECT_FALSE(DoesTickSend()) << "there is a good one";
}

TEST_F(TokensTest, ThatFailedWithoutANetworkComeWithIt) {
  service.NetworkChanged(false);
  Answer("", 0);
  service.TurnWBTokenRefreshmentOnOff(1);
  EXPECT_EQ(Hear(), "OnRequestWBToken(0)");
  EXPECT_FALSE(DoesTickSend());

  Answer("t1", 600'000);
  service.NetworkChanged(true);
  EXPECT_EQ(Hear(), "OnRequestWBToken(0)");
  EXPECT_EQ(service.GetWBToken().View(), "t1");
}

TEST_F(TokensTest, OfMeetingsAreRenewedWhenTheNetworkIsBack) {
  Answer("t1", 600'000);
  service.TurnConfWBKRefreshmentOnOff(1);
  Hear();
  Advance(500'000);
  service.NetworkChanged(false);
  web.On("", {.status = 503});
  EXPECT_EQ(Hear(), "OnRequestConfWBToken(0)");
  EXPECT_FALSE(DoesTickSend());

  Answer("t2", 600'000);
  service.NetworkChanged(true);
  EXPECT_EQ(Hear(), "OnRequestConfWBToken(0)");
  EXPECT_EQ(service.GetConfWBToken().View(), "t2");
}

TEST_F(TokensTest, OfOneUserAreNotTheNextOnes) {
  Answer("t1", 600'000);
  service.TurnWBTokenRefreshmentOnOff(1);
  service.StartQHAuthCodeRefresh("d", "code");
  Hear();
  core.user = {};
  service.SignedOut();
  EXPECT_EQ(service.GetWBToken().View(), "");
  Advance(8'000'000);
  EXPECT_FALSE(DoesTickSend());

  // The switch is still on, and the host may set it only once.
  Answer("t2", 600'000);
  SetDocumentServer(web.Url());
  core.session.SetMemo(kWebSessionMemo, "session2");
  EXPECT_EQ(Hear(), "OnRequestWBToken(0)");
  EXPECT_EQ(service.GetWBToken().View(), "t2");
  EXPECT_EQ(CookieOf(web.Requests().back(), "qak"), "session2");
  EXPECT_FALSE(DoesTickSend());
}

TEST_F(TokensTest, RoomCodesAreRefreshedEveryTwoHours) {
  web.On("", ScriptedReply{});
  service.StartQHAuthCodeRefresh("d", "code");
  Advance(7'079'999);
  EXPECT_FALSE(DoesTickSend());
  Advance(1);
  EXPECT_TRUE(DoesTickSend());
  ASSERT_TRUE(TickUntil([&] { return CountRunning() == 0; }));
  const ReceivedRequest request = web.Requests().back();
  EXPECT_EQ(request.method + " " + request.target, "POST /api/v1/documents/d/refresh/qh/authcode");
  EXPECT_EQ(request.Header("auth-code"), "code");
  EXPECT_EQ(request.Field("cv"), "6.1 (2)");
  EXPECT_THAT(host.TakeNotes(), testing::IsEmpty());

  Text id;
  ASSERT_TRUE(service.GetOwnerCode({.docId = "d"}, id));
  Hear();
  EXPECT_EQ(web.Requests().back().Header("auth-code"), "code");
  service.StopQHAuthCodeRefresh();
  Advance(7'080'000);
  EXPECT_FALSE(DoesTickSend());
}
