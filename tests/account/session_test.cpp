// The signed-in user's session: its renewal, its end, and the user after him.
#include <future>

#include "platform/log.h"
#include "requests/draft.h"
#include "tests/account/accounts.h"
#include "tests/support/test_clock.h"

namespace {

constexpr int32_t kOrdinaryCall = 79;

struct Sessions : Accounts {
  Sessions() {
    AddCalls(core, kCalls);
    web.On("/call", [](const ReceivedRequest& request) {
      const bool isOld = request.Header("Cookie").find("qak=k1") != std::string::npos;
      return Result(isOld ? 201 : 0);
    });
  }

  void SignIn(const std::string& key) {
    web.On("/login", {.body = Welcome(key).SerializeAsString()});
    ASSERT_TRUE(Login());
    HearUntil("OnLoginResult(0)");
  }
  void Call(const char* path = "call", int32_t delayMs = 0) {
    Welm::CStringT id;
    ASSERT_TRUE(Submit(
        core, id,
        Post(core.context, core.context.GetWebServerURL(), path, kOrdinaryCall).After(delayMs)));
  }

  /// Their sink operation stands for that of any call.
  static constexpr ClassicRow kCalls[] = {
      {kOrdinaryCall, "call", kUsual, TellCode<&INVWebServiceSink::OnMFACode>}};
};

/// Answers only when it is opened.
struct Gate {
  WebService::Answer Before(ScriptedReply reply) {
    return [future = opened.get_future().share(), reply](const ReceivedRequest&) {
      future.wait();
      return reply;
    };
  }
  void Open() { opened.set_value(); }
  std::promise<void> opened;
};

/// Signs out as soon as it hears of something.
struct Leaver : INVWebServiceSink {
  enum Occasion { kNone, kNewKeys, kNewId, kPlatform, kRefusal, kResult, kRenewal, kServers };

  Leaver(AccountApi& api, AccountHost& host, Occasion occasion)
      : api(api), host(host), occasion(occasion) {}
  void OnAccessKeyResult(int32_t) override { Hear(kNewKeys); }
  void OnWebSessionIDChanged(const Welm::CSensitiveStringT&) override { Hear(kNewId); }
  void OnUserInfoRecordChanged(const Welm::CStringT& user, int32_t,
                               const FrenloAuthInfo&) override {
    const Welm::CStringT before = user;
    Hear(kPlatform);
    EXPECT_EQ(user, before) << "the next sink is told the same";
  }
  void OnRequestIssue(const Welm::CStringT&, int32_t, uint32_t) override { Hear(kRefusal); }
  void OnLoginResult(const LoginResult_s&) override { Hear(kResult); }
  void OnWebSessionTokens(int32_t, const SessionTokenSet_s&,
                          const Welm::CSensitiveStringT&) override {
    Hear(kRenewal);
  }
  void OnServerDomainInfo(int32_t, const ServerDomainInfo&) override { Hear(kServers); }
  void Hear(Occasion heard) {
    if (heard != occasion) return;
    occasion = kNone;  // the sign-out tells of servers, too
    host.TakeNotes();
    Welm::CStringT id;
    EXPECT_TRUE(api.Logout("", id, nullptr));
  }
  AccountApi& api;
  AccountHost& host;
  Occasion occasion;
};

}  // namespace

TEST_F(Sessions, AreRenewedInTimeAndNoCallIsLost) {
  constexpr int kCallCount = 50;
  TestClock clock;
  Response welcome = Welcome("k1");
  welcome.mutable_profile()->mutable_keyvaloptions67(1)->set_val("200");
  web.On("/login", {.body = welcome.SerializeAsString()});
  web.On("/user/getqak", {.body = Welcome("k2").SerializeAsString()});
  ASSERT_TRUE(Login());
  HearUntil("OnLoginResult(0)");
  Tick();
  EXPECT_THAT(web.Requests("/user/getqak"), IsEmpty());

  clock.Advance(Welm::TimeDelta::FromSeconds(21));
  for (int i = 0; i < kCallCount; ++i) Call();
  ASSERT_TRUE(
      TickUntil([&] { return std::ranges::count(host.Notes(), "OnMFACode(0)") == kCallCount; }));
  EXPECT_EQ(std::ranges::count(host.Notes(), "OnWebSessionTokens(0, k2)"), 1);
  EXPECT_EQ(std::ranges::count(host.Notes(), "OnWebTokenChanged(web-k2)"), 1);
  EXPECT_EQ(
      std::ranges::count_if(host.Notes(),
                            [](const std::string& note) { return note.starts_with("OnMFACode"); }),
      kCallCount);
  const auto renewals = web.Requests("/user/getqak");
  ASSERT_EQ(renewals.size(), 1u);
  EXPECT_EQ(renewals[0].Field("tk"), "web-k1");
  EXPECT_NE(renewals[0].Header("Cookie").find("qak=k1"), std::string::npos);
}

TEST_F(Sessions, RestBetweenRenewalsWhenKeysLastOnlyShortly) {
  TestClock clock;
  Response reply = Welcome("k1");
  reply.mutable_profile()->mutable_keyvaloptions67(1)->set_val("100");
  for (const char* path : {"/login", "/user/getqak"}) {
    web.On(path, {.body = reply.SerializeAsString()});
  }
  ASSERT_TRUE(Login());
  HearUntil("OnWebSessionTokens(0, k1)");
  const int32_t& isRunning = core.session.GetMemo(kWebSessionMemo).m_refreshRunning;
  Tick();
  EXPECT_FALSE(isRunning);
  clock.Advance(Welm::TimeDelta::FromSeconds(15));
  Tick();
  EXPECT_TRUE(isRunning);
}

/// The reply to a renewal from before it doesn't count any more.
TEST_F(Sessions, AreRenewedAlsoAfterASignInThatBringsNoNewKey) {
  SignIn("k1");
  Gate renewal;
  web.On("/user/getqak", renewal.Before({.body = Welcome("late").SerializeAsString()}));
  ASSERT_TRUE(api.RefreshWebSessionIDIfDue());
  ASSERT_TRUE(TickUntil([&] { return !web.Requests("/user/getqak").empty(); }));
  Response again = Welcome("k1");
  again.mutable_profile()->clear_keyvaloptions67();
  web.On("/login", {.body = again.SerializeAsString()});
  ASSERT_TRUE(Login());
  HearUntil("OnLoginResult(0)");
  renewal.Open();
  ASSERT_TRUE(TickUntilQuiet());

  web.On("/user/getqak", {.body = Welcome("k2").SerializeAsString()});
  core.session.GetMemo(kWebSessionMemo).m_lastRefreshAttempt = {};
  ASSERT_TRUE(api.RefreshWebSessionIDIfDue());
  ASSERT_TRUE(TickUntilQuiet());
  EXPECT_EQ(core.session.GetMemo(kWebSessionMemo).m_value.View(), "k2");
}

TEST_F(Sessions, AreRenewedWithTheWebTokenThatCameLast) {
  Response bare = Welcome("k1");
  bare.clear_qurotoken();
  bare.mutable_profile()->clear_keyvaloptions67();
  const auto setPassword = [this](const Response& reply) {
    web.On("/user/setpwd", {.body = reply.SerializeAsString()});
    Welm::CStringT id;
    ASSERT_TRUE(api.SetPassword(0, "ann@example.com", "pw", "code", "", "", id));
    HearUntil("OnLoginResult(0)");
  };
  setPassword(Welcome("k1"));
  setPassword(bare);
  EXPECT_EQ(core.user.id, "user-k1");
  Response refusal = Welcome("of somebody else");
  refusal.set_result(1243);  // a code is wanted, too
  web.On("/login", {.body = refusal.SerializeAsString()});
  ASSERT_TRUE(Login());
  HearUntil("OnLoginResult(1243)");
  setPassword(bare);
  for (const auto& [key, token] : {std::pair("k2", "web-k1"), std::pair("k3", "web-k2")}) {
    web.On("/user/getqak", {.body = Welcome(key).SerializeAsString()});
    core.session.GetMemo(kWebSessionMemo).m_lastRefreshAttempt = {};
    ASSERT_TRUE(api.RefreshWebSessionIDIfDue());
    HearUntil("OnWebTokenChanged");
    EXPECT_EQ(web.Requests("/user/getqak").back().Field("tk"), token);
  }

  Gate renewal;
  web.On("/user/getqak", renewal.Before({.body = Welcome("late").SerializeAsString()}));
  core.session.GetMemo(kWebSessionMemo).m_lastRefreshAttempt = {};
  ASSERT_TRUE(api.RefreshWebSessionIDIfDue());
  const UserRecord_s newer{.webToken = "newer"};
  api.SetWebSessionID("k4", &newer, {});
  renewal.Open();
  HearUntil("OnWebTokenChanged");
  EXPECT_EQ(core.user.webToken.View(), "newer");
}

TEST_F(Sessions, EndWhatWaitsForAKeyAlsoWhenNobodyKnowsTheNextAddress) {
  TestClock clock;
  SignIn("k1");
  web.On("/user/getqak", Result(7));
  Call();
  HearUntil("OnWebSessionTokens(7");
  web.On("/login", Result(1006));
  ASSERT_TRUE(Login());
  HearUntil("OnLoginResult(1006)");
  clock.Advance(Welm::TimeDelta::FromSeconds(301));
  EXPECT_THAT(HearUntil("OnMFACode"), testing::Contains("OnMFACode(5003)"));
}

TEST_F(Sessions, TellHowARenewalHasFailed) {
  SignIn("k1");
  const struct {
    ScriptedReply reply;
    const char* heard;
  } kCases[] = {{{.status = 500}, "OnWebSessionTokens(100000500, )"},
                {{.body = "\xff"}, "OnWebSessionTokens(100, )"},
                {Result(7), "OnWebSessionTokens(7, )"}};
  for (const auto& c : kCases) {
    web.On("/user/getqak", c.reply);
    core.session.GetMemo(kWebSessionMemo).m_lastRefreshAttempt = {};
    ASSERT_TRUE(api.RefreshWebSessionIDIfDue());
    EXPECT_THAT(HearUntil("OnWebSessionTokens"), testing::Contains(c.heard));
    EXPECT_EQ(core.session.GetMemo(kWebSessionMemo).m_value.View(), "k1");
  }
}

TEST_F(Sessions, LeaveNothingToTheNextUser) {
  SignIn("k1");
  Gate renewal, call, signIn;
  web.On("/user/getqak", renewal.Before({.body = Welcome("k1again").SerializeAsString()}));
  web.On("/call", call.Before(Result(201)));
  web.On("/login", signIn.Before({.body = Welcome("k1late").SerializeAsString()}));
  ASSERT_TRUE(api.RefreshWebSessionIDIfDue());
  Call();
  ASSERT_TRUE(Login());
  ASSERT_TRUE(TickUntil([&] {
    return !web.Requests("/user/getqak").empty() && !web.Requests("/call").empty() &&
           web.Requests("/login").size() == 2;
  }));

  Welm::CStringT id;
  ASSERT_TRUE(api.Logout("", id, nullptr));
  EXPECT_EQ(core.user.id, "");
  HearUntil("OnLogout(0)");
  SignIn("k2");
  const size_t before = web.Requests().size();
  renewal.Open(), call.Open(), signIn.Open();
  ASSERT_TRUE(TickUntilQuiet());
  EXPECT_THAT(host.TakeNotes(), ElementsAre("OnRequestIssue(4, 201)", "OnMFACode(201)"));
  EXPECT_EQ(core.user.id, "user-k2");

  web.On("/call", Result(0));
  Call();
  HearUntil("OnMFACode(0)");
  const auto all = web.Requests();
  for (size_t i = before; i < all.size(); ++i) {
    EXPECT_NE(all[i].Header("Cookie").find("qak=k2"), std::string::npos) << all[i].target;
  }
}

TEST_F(Sessions, EndWhateverHasNotLeftInOneWay) {
  constexpr size_t kCallCount = 40, kAtATime = 20;
  constexpr int32_t kDelayMs = 100;
  TestClock clock;
  SignIn("k1");
  Gate call;
  web.On("/call", call.Before(Result(0)));
  for (size_t i = 0; i < kCallCount; ++i) Call();
  Call("later", kDelayMs);
  ASSERT_TRUE(TickUntil([&] {
    size_t held = 0;  // since their server is busy with others
    core.client->VisitRunningRequests([&](const auto& request) {
      held += request.WasQueued();
      return false;
    });
    return held == kCallCount - kAtATime;
  }));
  Welm::CStringT id;
  ASSERT_TRUE(api.Logout("", id, nullptr));
  call.Open();
  clock.Advance(Welm::TimeDelta::FromMilliseconds(kDelayMs));
  ASSERT_TRUE(TickUntilQuiet());
  EXPECT_THAT(web.Requests("/later"), IsEmpty());
  const size_t left = web.Requests("/call").size();
  const auto notes = host.TakeNotes();
  EXPECT_LT(left, kCallCount);
  EXPECT_EQ(std::ranges::count(notes, "OnMFACode(0)"), left);
  EXPECT_EQ(std::ranges::count(notes, "OnMFACode(100009000)"), kCallCount - left + 1);
}

TEST_F(Sessions, StayEndedWhenTheHostSignsOutWhileTheirKeysCome) {
  web.On("/login", {.body = Welcome("k1").SerializeAsString()});
  web.On("/user/setpwd", {.body = Welcome("k1").SerializeAsString()});
  web.On("/user/getqak", {.body = Welcome("k2").SerializeAsString()});
  const auto signIn = [this] { return Login(); };
  const auto setPassword = [this] {
    Welm::CStringT id;
    return api.SetPassword(0, "ann@example.com", "pw", "code", "", "", id);
  };
  const auto takePlace = [&] {
    SignIn("k0");
    return setPassword();
  };
  const auto renew = [this] {
    SignIn("k1");
    return api.RefreshWebSessionIDIfDue();
  };
  const std::pair<Leaver::Occasion, std::function<bool()>> kCases[] = {
      {Leaver::kNewKeys, signIn},   {Leaver::kNewKeys, setPassword},
      {Leaver::kNewKeys, renew},    {Leaver::kNewId, setPassword},
      {Leaver::kPlatform, signIn},  {Leaver::kPlatform, renew},
      {Leaver::kResult, signIn},    {Leaver::kRenewal, renew},
      {Leaver::kServers, takePlace}};
  for (const auto& [occasion, begin] : kCases) {
    ASSERT_TRUE(begin());
    Leaver leaver(api, host, occasion);
    core.sinks.Add(&leaver);
    EXPECT_THAT(HearUntil("OnLogout(0)"), ElementsAre("OnLogout(0)")) << occasion;
    core.sinks.Remove(&leaver);
    EXPECT_TRUE(core.session.GetMemo(kWebSessionMemo).m_value.IsEmpty());
    EXPECT_EQ(core.user.id, "");
    EXPECT_TRUE(core.user.webToken.IsEmpty());
    EXPECT_FALSE(api.RefreshWebSessionIDIfDue());
  }
}

TEST_F(Sessions, KeepNothingOfARefusalAtWhichTheHostSignsOut) {
  Response refusal;
  refusal.set_result(1245);
  auto& token = *refusal.add_keyvaloptions54();
  token.set_key("client_otp_token");
  token.set_val("one-time");
  refusal.mutable_workflowproto()->set_boolvalue1(true);
  refusal.mutable_workflowproto()->set_shareurlregularexpr("https://flow\\.example/.*");
  web.On("/login", {.body = refusal.SerializeAsString()});
  Leaver leaver(api, host, Leaver::kRefusal);
  core.sinks.Add(&leaver);
  ASSERT_TRUE(Login());
  HearUntil("OnLogout(0)");
  core.sinks.Remove(&leaver);
  Welm::CStringT id;
  EXPECT_FALSE(api.LoginWithOTPCode("1", id));
  EXPECT_EQ(core.user.linkPattern, "");
}

TEST_F(Sessions, EndWhateverTheServerSays) {
  const LogoutDeviceInfo_s device{"d1", "r1"};
  Welm::CStringT id;
  SignIn("k1");
  web.On("/logout", {.status = 500});
  ASSERT_TRUE(api.Logout("4&x", id, &device));
  EXPECT_TRUE(core.session.GetMemo(kWebSessionMemo).m_value.IsEmpty());
  EXPECT_THAT(HearUntil("OnLogout"), testing::Contains("OnLogout(0)"));
  const ReceivedRequest request = web.Requests("/logout").front();
  EXPECT_EQ(request.target, "/logout?cv=6.1%20%282%29&code=4%26x");
  EXPECT_EQ(request.Field("deviceid") + request.Field("resource"), "d1r1");
  EXPECT_NE(request.Header("Cookie").find("qak=k1"), std::string::npos);
  EXPECT_FALSE(api.RefreshWebSessionIDIfDue());

  web.On("/logout", {.body = "cut off", .break_after = 3});
  ASSERT_TRUE(api.Logout("", id, nullptr));
  EXPECT_THAT(HearUntil("OnLogout"), testing::Contains("OnLogout(5003)"));
  core.SetWebDomain("https://127.0.0.1:1");
  ASSERT_TRUE(api.Logout("", id, nullptr));
  EXPECT_THAT(HearUntil("OnLogout"), testing::Contains("OnLogout(5003)"));
}

TEST_F(Sessions, StayOutOfTheLog) {
  Welm::ResetLog();
  Response welcome = Welcome("session-key-1");
  welcome.mutable_profile()->set_email("ann.lee@example.com");
  auto& option = *welcome.add_keyvaloptions54();
  option.set_key("client_otp_token");
  option.set_val("otp-token-1");
  web.InTurn("/login", {Result(1006), {.body = welcome.SerializeAsString()}});
  Welm::CStringT id;
  ASSERT_TRUE(api.Login("Ann.Lee@Example.com", "pass-word-1", "", "", 0, id));
  HearUntil("OnLoginResult(0)");
  ASSERT_TRUE(api.LoginWithOTPCode("code-1", id));
  HearUntil("OnLoginResult(0)");
  const std::string log = Welm::DumpLog();
  EXPECT_NE(log.find("RequestDoneForLogin"), log.npos);
  for (const char* secret : {"session-key-1", "otp-token-1", "pass-word-1", "code-1", "Ann.Lee",
                             "ann.lee", "b7e0d8372a47f54b"}) {
    EXPECT_EQ(log.find(secret), log.npos) << secret;
  }
}

TEST_F(Sessions, GiveTheHostItsKeys) {
  UserRecord_s user;
  user.webToken = "web";
  int32_t isExpiring = 0;
  api.SetWebSessionID("k1", &user, {});
  api.SetNwsQak("n1", {});
  EXPECT_EQ(core.session.GetMemo(kNwsMemo).m_value.View(), "n1");
  api.SetSessionMemo7("e1", 181);
  api.SetSessionMemo7("", 181);
  EXPECT_EQ(api.GetEak(isExpiring).View(), "e1");
  web.On("/user/getqak", {.body = Welcome("k2").SerializeAsString()});
  ASSERT_TRUE(api.RefreshWebSessionIDIfDue());
  HearUntil("OnWebSessionTokens(0, k2)");
  EXPECT_EQ(web.Requests("/user/getqak").front().Field("tk"), "web");
}
