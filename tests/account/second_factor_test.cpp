// Codes and approvals that a server wants beside the password.
#include "tests/account/accounts.h"

namespace {

struct SecondFactors : Accounts {
  /// What comes of asking for a code.
  std::vector<std::string> AskForCode() {
    Welm::CStringT id;
    EXPECT_TRUE(api.MFACode("token", 3, id));
    return HearUntil("OnMFACode");
  }
  bool IsAsking() {
    bool isAsking = false;
    core.client->VisitRunningRequests(
        [&](auto& request) { return isAsking = request.m_type == 623; });
    return isAsking;
  }
  static ScriptedReply Wanted(const std::string& token) {
    Response reply;
    reply.set_result(1245);
    auto& option = *reply.add_keyvaloptions54();
    option.set_key("client_otp_notify_token");
    option.set_val(token);
    return {.body = reply.SerializeAsString()};
  }
};

}  // namespace

TEST_F(SecondFactors, TellTheCodeOfARequestAndNothingElse) {
  web.InTurn("/user/mfa/sendsms", {Result(0), Result(3), {.status = 404}, {.body = "\xff"}});
  EXPECT_THAT(AskForCode(), ElementsAre("OnMFACode(0)"));
  EXPECT_EQ(web.Requests("/user/mfa/sendsms").front().Field("type"), "1");
  EXPECT_THAT(AskForCode(), ElementsAre("OnMFACode(3)"));
  EXPECT_THAT(AskForCode(), ElementsAre("OnMFACode(100000404)"));
  EXPECT_THAT(AskForCode(), ElementsAre("OnMFACode(5)"));
  core.SetWebDomain("https://127.0.0.1:1");
  EXPECT_THAT(AskForCode(), ElementsAre("OnMFACode(11107000)"));
}

TEST_F(SecondFactors, AnApprovalSignsIn) {
  web.On("/login", Wanted("n1"));
  web.InTurn("/login/otp/ask", {Result(1246), {.body = Welcome("k1").SerializeAsString()}});
  web.On("/user/otp/notify/resend", Result(0));
  ASSERT_TRUE(Login());
  HearUntil("OnLoginResult(1245)");
  HearUntil("OnRequestCheckOtpNotifyRespond(1246)");
  api.SetOtpNotifyInfo({.from = "phone", .code = "n2"});  // another device asks meanwhile
  Welm::CStringT id;
  ASSERT_TRUE(api.RequestResendOTPNotification(id));
  EXPECT_THAT(HearUntil("OnLoginReplyHandled"),
              ElementsAre("OnRequestCheckOtpNotifyRespond(0)", "OnAccessKeyResult(0)",
                          "OnAccessKeyChanged(0, s-k1, 600)", "OnUserInfoRecordChanged()",
                          "OnLoginResult(0)", "OnLoginReplyHandled()"));
  for (const auto& question : web.Requests("/login/otp/ask")) {
    EXPECT_EQ(question.Field("code"), "n1");
  }
  EXPECT_EQ(core.user.id, "user-k1");
  ASSERT_TRUE(TickUntilQuiet());
  EXPECT_EQ(web.Requests("/user/otp/notify/resend").back().Field("code"), "n1");
}

TEST_F(SecondFactors, WaitingForAnApprovalEndsWhenItIsStopped) {
  web.On("/login/otp/ask", Result(1246));
  api.SetOtpNotifyInfo({.from = "phone", .code = "n1"});
  ASSERT_TRUE(api.RequestCheckOtpNotifyRespond(0));
  HearUntil("OnRequestCheckOtpNotifyRespond(1246)");
  EXPECT_TRUE(IsAsking());
  api.StopOtpNotifyPolling();
  ASSERT_TRUE(Login());
  EXPECT_FALSE(IsAsking()) << "another sign-in takes its place";

  Welm::CStringT id;
  api.SetOtpNotifyInfo({.from = "phone", .code = "n1"});
  ASSERT_TRUE(api.RequestCheckOtpNotifyRespond(0));
  HearUntil("OnRequestCheckOtpNotifyRespond(1246)");
  EXPECT_TRUE(IsAsking()) << "which the stop doesn't concern";
  api.StopOtpNotifyPolling();
  HearUntil("OnRequestCheckOtpNotifyRespond(1246)");
  EXPECT_FALSE(IsAsking());

  ASSERT_TRUE(api.RequestCheckOtpNotifyRespond(60000));
  ASSERT_TRUE(api.Logout("", id, nullptr));
  EXPECT_FALSE(IsAsking()) << "nobody waits for it after signing out";
}

/// The client may sign in again meanwhile.
TEST_F(SecondFactors, AnotherDeviceIsAnsweredWheneverTheUserDecides) {
  web.On("/login", {.body = Welcome("k1").SerializeAsString()});
  web.On("/user/otp/notify", Result(0));
  Welm::CStringT id;
  ASSERT_TRUE(Login());
  HearUntil("OnLoginReplyHandled");
  api.SetOtpNotifyInfo({.from = "phone", .code = "n1"});
  ASSERT_TRUE(Login());
  HearUntil("OnLoginReplyHandled");
  ASSERT_TRUE(api.RequestOtpNotificationConfirm(1, id, "", ""));
  ASSERT_TRUE(TickUntilQuiet());
  const ReceivedRequest answer = web.Requests("/user/otp/notify").back();
  EXPECT_EQ(answer.Field("code") + answer.Field("from"), "n1phone");

  web.On("/login", Wanted("own"));
  ASSERT_TRUE(Login());
  HearUntil("OnLoginResult(1245)");
  ASSERT_TRUE(api.RequestOtpNotificationConfirm(1, id, "", ""));
  ASSERT_TRUE(TickUntil([&] { return web.Requests("/user/otp/notify").size() == 2; }));
  EXPECT_EQ(web.Requests("/user/otp/notify").back().Field("code"), "n1")
      << "he wasn't asked about his own sign-in";

  ASSERT_TRUE(api.Logout("", id, nullptr));
  EXPECT_FALSE(api.RequestOtpNotificationConfirm(1, id, "", "")) << "the next user wasn't asked";
}

TEST_F(SecondFactors, ANewCodeTakesThePlaceOfAnApproval) {
  Response reply;
  reply.set_result(0);
  auto& option = *reply.add_keyvaloptions54();
  option.set_key("client_otp_token");
  web.On("/login", {.body = Welcome("k1").SerializeAsString()});
  Welm::CStringT id;
  EXPECT_FALSE(api.VerifyOtpNotifyByCode());
  EXPECT_FALSE(api.LoginWithOTPCode("123", id)) << "there is no token for it yet";

  api.SetOtpNotifyInfo({.code = "n%201&x"});
  for (const char* const token : {"o1", "o2"}) {
    option.set_val(token);
    web.On("/user/otp/notify/verify_via_otp", {.body = reply.SerializeAsString()});
    ASSERT_TRUE(api.VerifyOtpNotifyByCode());
    ASSERT_TRUE(TickUntilQuiet());
  }
  ASSERT_TRUE(api.LoginWithOTPCode("123", id));
  HearUntil("OnLoginResult(0)");
  EXPECT_EQ(web.Requests("/user/otp/notify/verify_via_otp").front().target,
            "/user/otp/notify/verify_via_otp?code=n%201%26x");
  EXPECT_EQ(web.Requests("/login").front().Field("otp_token"), "o2") << "the newest";
}

TEST_F(SecondFactors, ALateTokenIsNoneForTheNextSignIn) {
  constexpr char kPath[] = "/user/otp/notify/verify_via_otp";
  const auto gate = std::make_shared<std::atomic<bool>>(false);
  Response reply;
  reply.set_result(0);
  auto& option = *reply.add_keyvaloptions54();
  option.set_key("client_otp_token");
  option.set_val("o1");
  web.On(kPath, {.body = reply.SerializeAsString(), .after = gate});
  api.SetOtpNotifyInfo({.code = "n1"});
  ASSERT_TRUE(api.RequestCheckOtpNotifyRespond(60000));
  ASSERT_TRUE(api.VerifyOtpNotifyByCode());
  ASSERT_TRUE(TickUntil([&] { return web.Requests(kPath).size() == 1; }));

  web.On("/login", Result(1243));
  ASSERT_TRUE(Login());
  HearUntil("OnLoginResult(1243)");
  EXPECT_FALSE(IsAsking()) << "nor does anybody wait for the approval";
  *gate = true;
  ASSERT_TRUE(TickUntilQuiet());
  Welm::CStringT id;
  EXPECT_FALSE(api.LoginWithOTPCode("123", id));
}
