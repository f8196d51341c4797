// What each way to sign in tells the server.
#include "areas/account/sign_in_requests.h"
#include "requests/private_texts.h"
#include "tests/account/accounts.h"

namespace {

constexpr char kHash[] = "b7e0d8372a47f54bbefeb251ab9ac1e9e6b2d1983263de10196101be3961ed23";

struct Ways : Accounts {
  SignInPlace At(const char* server = "") {
    return {core.context, {.pn = "1", .deviceId = "d", .roomEmail = "r"}, server};
  }

  /// The address and what not every sign-in sends; sealed fields as "<text>". "-" without a
  /// request.
  std::string Written(const RequestPtr& request) {
    if (!request) return "-";
    const auto common = CreateLoginWithDeviceIDRequest(At())->GetRequestInfo().params;
    std::string text = request->GetURL().substr(web.Url().size());
    for (const auto& [name, value] : request->GetRequestInfo().params) {
      if (common.contains(name) && common.at(name) == value) continue;
      const auto secret = Unseal(value, request->GetSessionKey());
      text += " " + name + "=" + (secret.IsEmpty() ? value : "<" + secret.Reveal() + ">");
    }
    return text;
  }
};

}  // namespace

TEST_F(Ways, TellWhatTheServerNeeds) {
  const SignInTokens access{"a", "", ""}, launch{"", "l", "v"}, nothing{"", "l", ""};
  NV_webservice::OAuthLoginParams_s oauth{.appId = "app", .openId = "open", .snsType = 24};
  const std::string incomplete = Written(CreateLoginWithOAuthTokenRequest(At(), oauth));
  oauth.idToken = "id";
  oauth.pn = "2";
  const struct {
    RequestPtr request;
    std::string expected;
  } kCases[] = {
      {CreateLoginRequest(At(), "Ann.Lee@Example.com", "p w", true),
       std::string("/login?stype=100 fr=signup hemail=") + kHash + " password=<p w>"},
      {CreateLoginRequest(At(), "ann.lee@example.com", "", false),
       std::string("/login?stype=100 hemail=") + kHash},
      {CreateLoginWithTokenRequest(At(), "t", 28), "/login?stype=28 accesstoken=t"},
      {CreateLoginWithTokenRequest(At(), "t", 5), "/login?stype=100 accesstoken=t"},
      {CreateLoginWithSSOTokenRequest(At(), access, ""), "/login?stype=101 accesstoken=a"},
      {CreateLoginWithSSOTokenRequest(At(), access, "as"), "/login?stype=101 astoken=as"},
      {CreateLoginWithSSOTokenRequest(At(), launch, ""),
       "/login?stype=101 code_verifier=v launch_token=l"},
      {CreateLoginWithSSOTokenRequest(At(), nothing, ""), "-"},
      {CreateLoginWithFBRequest(At(), access, true), "/login?stype=0 accesstoken=a agreed=1"},
      {CreateLoginWithFBRequest(At(), nothing, true), "-"},
      {CreateLoginWithGoogleRequest(At(), access, "e", false),
       "/login?stype=2 accesstoken=a email=e"},
      {CreateLoginMicrosoftRequest(At(), "t"), "/login?stype=27 accesstoken=<t>"},
      {CreateLoginMicrosoftRequest(At(), ""), "-"},
      {CreateLoginWithOAuthTokenRequest(At(), oauth),
       "/login?stype=24 appid=app id_tk=id openid=open pn=2 stype=24"},
      {CreateLoginWithPhoneRequest(At(), {.smsCode = "9", .password = "p", .phoneNumber = "5"}),
       "/login?stype=11 lpn=5 password=<p> smscode=9"},
      {CreateLoginWithPhoneRequest(At(), {.phoneNumber = "5"}), "-"},
      {CreateLoginWithPhoneRequest(At(), {.smsCode = "9"}), "-"},
      {CreateLoginWithDeviceIDRequest({core.context}), "-"},
      {CreateLoginWithMFACodeRequest(At(), {"t", "c", 3}),
       "/login?stype=100 mfa_code=c mfa_token=t mfa_type=2"},
      {CreateLoginWithMFACodeRequest(At(), {"t", "c", 5}),
       "/login?stype=100 mfa_code=c mfa_token=t"},
      {CreateLoginWithOTPCodeRequest(At(), "c", "t"), "/login?stype=100 otp_code=c otp_token=t"},
      {CreateLoginWithOTPCodeRequest(At(), "c", ""), "-"},
      {CreateQHLoginRequest(core.context, {1, "d"}, ""), "/login?stype=100&cv=6.1%20%282%29&cdv="},
      {CreateQHLoginRequest(core.context, {2, "d"}, ""), "-"},
  };
  EXPECT_EQ(incomplete, "-");
  for (const auto& c : kCases) EXPECT_EQ(Written(c.request), c.expected);
}

TEST_F(Ways, LeadToTheServerOfTheAccount) {
  const SignInTokens access{"a", "", ""};
  const auto ofRegion = CreateLoginWithFBRequest(At("https://region.example"), access, false);
  EXPECT_EQ(ofRegion->GetURL(), "https://region.example/login?stype=0");
  const auto ofGovernment = CreateLoginWithSSOTokenRequest(At("https://a.gov.example"), access, "");
  EXPECT_EQ(ofGovernment->GetURL(), "https://gov.example/login?stype=101");
}

TEST_F(Ways, AskNobodyWhoHasLeftMeanwhile) {
  struct Leaver : INVWebServiceHostApp {
    using Text = Welm::CStringT;
    Leaver(CNVWebServiceContext& context, int questions) : context(context), questions(questions) {
      context.m_pAppInstance = this;
    }
    void Asked() {
      EXPECT_GT(questions, 0);
      if (--questions == 0) context.m_pAppInstance = nullptr;
    }
    void GetLoginDeviceTexts(Text&, Text&) override { Asked(); }
    Text GetDeviceId() override { return Asked(), "d"; }
    Text GetMacAddressHash() override { return Asked(), "h"; }
    void GetDmToken(Text&) override { Asked(); }
    void GetImResValue(Text&) override { Asked(); }
    void GetDeviceName(Text&) override { Asked(); }
    bool NeedJoinMeetingPolicy() override { return Asked(), true; }
    CNVWebServiceContext& context;
    int questions;
  };
  for (int questions = 1; questions <= 7; ++questions) {
    Leaver leaver(core.context, questions);
    const SignInPlace place{core.context, FillLoginDeviceParams(core.context)};
    EXPECT_TRUE(CreateLoginRequest(place, "ann@example.com", "pw", false));
    EXPECT_EQ(leaver.questions, 0);
  }
}
