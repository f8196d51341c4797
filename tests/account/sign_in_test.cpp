// How users sign in, and what the host hears of it.
#include "httprequest/request_types.h"
#include "requests/shared_parts.h"
#include "tests/account/accounts.h"
#include "tests/support/test_clock.h"

namespace {

const std::string kKeys =
    "08002a279a04090a0371616b12026b319a040b0a0471616b7412033630309a040a0a04"
    "7173616b12027331";

void AddOption(google::protobuf::RepeatedPtrField<com::norvane::webapp::proto::KeyValOption>& list,
               const std::string& key, const std::string& value) {
  auto& option = *list.Add();
  option.set_key(key);
  option.set_val(value);
}

/// The call with which a host activates an account.
struct Activation : NV_webservice::CallbackableEntity {
  Activation() {
    m_entityType = 50001;
    m_tag = "tag_uuid_activation_login";
  }
  std::shared_ptr<CallbackableEntity> Clone() const override { return nullptr; }
  void Invoke(NV_webservice::httprequest::CHttpRequest*) override {}
};
struct ActivationEmitter : NV_webservice::qBaseEmitter {
  using NV_webservice::qBaseEmitter::qBaseEmitter;
  RequestPtr ConstructRequest(bool& commonHeaders) override {
    commonHeaders = true;
    return std::make_unique<CHttpRequest>(NV_webservice::httprequest::kEmitterRequest, url,
                                          NV_webservice::httprequest::kPost);
  }
  NV_webservice::EmitterResult OnRequestSucceeded(CHttpRequest&) override {
    return NV_webservice::EmitterResult::Done;
  }
  void OnRequestFailed(NV_webservice::EmitterFailure, CHttpRequest*) override {}
  static inline std::string url;
};

}  // namespace

TEST(ServerTimes, ThatNoClockKnowsAreIgnored) {
  const TestClock clock;
  Response reply;
  reply.set_servertime(std::numeric_limits<int64_t>::max());
  TakeServerTime(reply);
  EXPECT_EQ(Welm::Time::MM_Now(), clock.Now());
}

TEST_F(Accounts, KeepCookiesAsLongAsTheServerWantsWhateverTheClockSays) {
  const TestClock clock;
  Response welcome = Welcome("k1");
  welcome.set_servertime((clock.Now() + Welm::TimeDelta::FromSeconds(3600)).ToTimeTInMS());
  web.On("/login", {.headers = {"Set-Cookie: qm_aid=ann; Max-Age=1800; Path=/"},
                    .body = welcome.SerializeAsString()});
  ASSERT_TRUE(Login());
  HearUntil("OnLoginResult(0)");
  EXPECT_GT(core.user.cookies["qm_aid"].cookie.expiry, Welm::Time::MM_Now());
  Welm::Time::SetServerTime({});
}

TEST_F(Accounts, ShowTheAddressOnlyToAServerThatAsksForIt) {
  web.On("/login", {.body = FromHex("08ee07")});
  ASSERT_TRUE(Login());
  EXPECT_THAT(HearUntil("OnLoginReplyHandled"),
              ElementsAre("OnRequestIssue(4, 1006)", "OnUserInfoRecordChanged()",
                          "OnLoginResult(1006)", "OnLoginReplyHandled()"));

  const auto attempts = web.Requests("/login");
  ASSERT_EQ(attempts.size(), 2u);
  EXPECT_EQ(attempts[0].target, "/login?stype=100");
  EXPECT_EQ(attempts[0].Field("hemail"),
            "b7e0d8372a47f54bbefeb251ab9ac1e9e6b2d1983263de10196101be3961ed23");
  EXPECT_EQ(attempts[0].Field("email"), "");
  EXPECT_EQ(attempts[0].Header("Cookie").find("qak"), std::string::npos);
  EXPECT_EQ(attempts[1].Field("hemail"), "");
  EXPECT_EQ(attempts[1].Field("email"), "Ann.Lee@Example.com");
  for (const auto& attempt : attempts) EXPECT_EQ(keys.Unseal(attempt, "password"), "pw");
}

TEST_F(Accounts, HearWhatCameOfASignIn) {
  const struct {
    std::string reply;
    std::vector<std::string> heard;
  } kCases[] = {
      {kKeys,
       {"OnAccessKeyResult(0)", "OnAccessKeyChanged(0, s1, 600)", "OnUserInfoRecordChanged()",
        "OnLoginResult(0)", "OnLoginReplyHandled()"}},
      {kKeys + "4001",
       {"OnAccessKeyResult(0)", "OnAccessKeyChanged(0, s1, 600)", "OnUserInfoRecordChanged()",
        "OnLoginResult(407)", "OnReplyFlag(0)"}},
      {"08d90f",
       {"OnRequestIssue(4, 2009)", "OnUserInfoRecordChanged()", "OnLoginResult(2009)",
        "OnLoginReplyHandled()"}},
      {"ff", {"OnLoginResult(100)", "OnRequestIssue(5, 200)"}},
  };
  for (const auto& c : kCases) {
    web.On("/login", {.body = FromHex(c.reply)});
    ASSERT_TRUE(Login());
    EXPECT_EQ(HearUntil(c.heard.back().substr(0, 14)), c.heard) << c.reply;
  }
  web.On("/login", {.status = 503});
  ASSERT_TRUE(Login());
  EXPECT_THAT(HearUntil("OnRequestIssue"),
              ElementsAre("OnLoginResult(100000503)", "OnRequestIssue(4, 503)"));
}

TEST_F(Accounts, HearOfASignInThatALaterOneHasOvertaken) {
  const auto isAnswered = std::make_shared<std::atomic<bool>>(false);
  const ScriptedReply late{.headers = {"Set-Cookie: qm_aid=late; Path=/"},
                           .body = Welcome("late").SerializeAsString(),
                           .after = isAnswered};
  for (const char* path : {"/login", "/user/setpwd"}) web.On(path, late);
  Welm::CStringT overtaken, id;
  ASSERT_TRUE(api.SetPassword(0, "bob@example.com", "pw", "code", "", "", id));
  ASSERT_TRUE(api.Login("ann@example.com", "pw", "", "", 0, overtaken));
  ASSERT_TRUE(TickUntil([&] { return web.Requests().size() == 2; }));
  web.On("/login", {.body = Welcome("k1").SerializeAsString()});
  ASSERT_TRUE(Login());
  HearUntil("OnLoginReplyHandled");
  *isAnswered = true;
  EXPECT_THAT(HearUntil("OnLoginResult"), ElementsAre("OnLoginResult(100009000)"));
  EXPECT_EQ(host.result.requestId, overtaken);
  ASSERT_TRUE(TickUntilQuiet());
  EXPECT_EQ(core.user.id, "user-k1");
  EXPECT_EQ(api.GetCookieString(), "");

  ASSERT_TRUE(api.SetPassword(0, "bob@example.com", "pw", "code", "", "", id));
  HearUntil("OnLoginResult(0)");
  EXPECT_EQ(api.GetCookieString(), "qm_aid=late;") << "now he takes the place";
}

TEST_F(Accounts, LearnFromTheReplyWhatTheyMayDo) {
  web.On("/login", [](const ReceivedRequest& request) {
    Response reply = Welcome("k1");
    auto& options = *reply.mutable_keyvaloptions54();
    AddOption(options, "google_access_token", keys.SealFor(request, "google"));
    AddOption(options, "facebook_access_token", "not sealed");
    AddOption(options, "tw_name", "tw_zh");
    AddOption(options, "show_privacy_window", "1");
    AddOption(options, "s2j_options", "s2j");
    reply.mutable_multifactorauth()->set_mfatypes(0b01010);
    reply.mutable_readableerrorresp()->set_link("https://elsewhere.example/help");
    reply.mutable_readableerrorresp()->set_title("title");
    reply.mutable_workflowproto()->set_boolvalue1(true);
    reply.mutable_workflowproto()->set_shareurlregularexpr("https://flow\\.example/.*");
    reply.mutable_meeting()->set_int32value53(1);
    for (const char* name : {"bob", " Ann", "Cy"}) reply.add_althosts()->set_firstname(name);
    auto& region = *reply.mutable_maximumdialincountry();
    region.add_pstndcwithcountries("DC1 : US, DE ,,");
    region.add_pstndcwithcountries("none");
    region.add_pstncountrywithdcs("US: DC1&DC2 ,DC3");
    reply.set_recommendsubject("subject");
    auto& profile = *reply.mutable_profile();
    profile.set_int32value7(101);
    profile.mutable_brandinginfo()->set_backgroundimgurl("background");
    profile.mutable_serverkey()->set_key("phrase");
    profile.mutable_serverkey()->set_version("v1");
    profile.set_boolvalue182(true);
    return ScriptedReply{.body = reply.SerializeAsString()};
  });
  ASSERT_TRUE(Login());
  HearUntil("OnLoginReplyHandled");

  const LoginResult_s& r = host.result;
  EXPECT_EQ(r.googleAccessToken.View(), "google");
  EXPECT_TRUE(r.facebookAccessToken.IsEmpty());
  EXPECT_EQ(r.webToken.View(), "web-k1");
  EXPECT_THAT((std::vector{r.mfaMethod0, r.mfaMethod1, r.mfaMethod2, r.mfaMethod3, r.mfaMethod4}),
              ElementsAre(0, 1, 0, 1, 0));
  EXPECT_THAT((std::vector{r.twName, r.showPrivacyWindow, r.s2jOptionsEnabled, r.meetingFlag53}),
              testing::Each(1));
  EXPECT_EQ(r.readableErrorTitle + r.readableErrorLink, "title");
  EXPECT_EQ(r.brandingBackgroundUrl, "background");
  ASSERT_EQ(r.altHosts.size(), 3u);
  EXPECT_EQ(r.altHosts[0].firstName + r.altHosts[1].firstName + r.altHosts[2].firstName,
            " AnnbobCy");

  ASSERT_TRUE(r.profile);
  EXPECT_EQ(r.profile->GetRecommendSubject(), "subject");
  EXPECT_EQ(r.profile->GetMeetingField53Flag(), 1);
  const MaximumDialinCountryRecord& countries = r.profile->GetMaximumdialincountry();
  ASSERT_EQ(countries.pstnDcWithCountries.size(), 1u);
  EXPECT_EQ(countries.pstnDcWithCountries[0].first, "DC1");
  EXPECT_THAT(countries.pstnDcWithCountries[0].second, ElementsAre("US", "DE"));
  EXPECT_THAT(countries.pstnCountryWithDCs.at("US").second,
              ElementsAre(ElementsAre("DC1", "DC2"), ElementsAre("DC3")));
  EXPECT_EQ(core.user.linkPattern, "https://flow\\.example/.*");
  EXPECT_EQ(core.user.passphrases.m_current.id, "v1");
}

TEST_F(Accounts, HaveThePlatformThatTheLastGoodReplyNames) {
  Response employee = Welcome("k1"), refusal;
  employee.mutable_frenloauthinfo()->set_connecturl("https://connect.example/start");
  refusal.set_result(2009);
  const std::pair<Response, std::string> kReplies[] = {
      {employee, "https://connect.example/start"},
      {refusal, "https://connect.example/start"},
      {Welcome("k1"), ""},
  };
  for (const auto& [reply, platform] : kReplies) {
    web.On("/login", {.body = reply.SerializeAsString()});
    ASSERT_TRUE(Login());
    HearUntil("OnLoginReplyHandled");
    EXPECT_EQ(core.linkHostURL, platform) << reply.result();
  }
}

TEST_F(Accounts, ShowNoLinkOfOthersBesideAnError) {
  Response reply;
  reply.mutable_readableerrorresp()->set_link("https://elsewhere.example/help");
  for (const int32_t result : {0, 1006, 2009}) {
    reply.set_result(result);
    web.On("/login", {.body = reply.SerializeAsString()});
    ASSERT_TRUE(Login());
    HearUntil("OnLoginResult");
    EXPECT_EQ(host.result.readableErrorLink, "") << result;
  }
}

TEST_F(Accounts, AreAskedForTheirSecondClientIdThreeTimesAtMost) {
  Response reply;
  reply.set_result(210);
  web.On("/login", {.body = reply.SerializeAsString()});
  ASSERT_TRUE(Login());
  EXPECT_THAT(HearUntil("OnLoginResult"),
              ElementsAre("OnRequestIssue(4, 210)", "OnLoginResult(5006)"));
  EXPECT_EQ(web.Requests("/login").size(), 4u);
}

TEST_F(Accounts, AreSignedInWhenTheyAreActivated) {
  web.On("/activate", {.body = Welcome("k1").SerializeAsString()});
  ActivationEmitter::url = web.Url("/activate");
  core.emitters->Add(50001,
                     [](auto entity) { return std::make_unique<ActivationEmitter>(entity); });
  ASSERT_TRUE(core.hostClient->SendRequestEntity(std::make_shared<Activation>()));
  HearUntil("OnLoginResult(0)");
  EXPECT_EQ(core.session.GetMemo(kWebSessionMemo).m_value.View(), "k1");
}

TEST_F(Accounts, AreMadeBySigningUp) {
  web.InTurn("/user/c", {Result(0), Result(1), {.body = "\xff"}});
  for (const std::vector<std::string>& heard :
       std::vector<std::vector<std::string>>{{"OnSignup(0)"},
                                             {"OnRequestIssue(4, 1)", "OnSignup(1)"},
                                             {"OnSignup(100000200)", "OnRequestIssue(5, 200)"}}) {
    Welm::CStringT id;
    ASSERT_TRUE(api.Signup("Ann", "Lee", "a@b.example", "", "", id, "1990-01-01"));
    EXPECT_EQ(HearUntil("OnSignup"), heard);
  }
}
