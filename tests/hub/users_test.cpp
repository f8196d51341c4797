// Ann leaves while everything is under way for her. Bob must find the client as if she had never
// been there.
#include <gmock/gmock.h>
#include <response.pb.h>

#include "catalogue/tokens.h"
#include "core/call_back.h"
#include "localdb_passphrases.h"
#include "qWebService/hub.h"
#include "tests/support/recording_host.h"
#include "tests/support/session_key_pair.h"
#include "tests/support/started_host.h"
#include "tests/support/web_service.h"

namespace {

using com::norvane::webapp::proto::Response;

struct Hub : CNVWebService {
  using HubCore::client;
  using HubCore::context;
  using HubCore::linkHostURL;
  using HubCore::user;
};

struct UserHost : RecordingHost {
  void OnLoginResult(const LoginResult_s& r) override { Note("OnLoginResult", r.result); }
  void OnRequestCheckOtpNotifyRespond(const Welm::CStringT&, int32_t code) override {
    Note("OnRequestCheckOtpNotifyRespond", code);
  }
  void NotifyLocalAddressChanged(const Welm::CStringT&, const Welm::CStringT&) override {}
};

/// What a server answers when it lets somebody in. His name is in all that belongs to him.
Response Welcome(const std::string& name) {
  Response reply;
  reply.set_result(0);
  reply.set_qurotoken("web-" + name);
  auto& profile = *reply.mutable_profile();
  profile.set_id(name);
  for (const char* const key : {"qak", "nwsQak", "qsak", "pak", "quromailSetupPath"}) {
    auto& option = *profile.add_keyvaloptions67();
    option.set_key(key);
    option.set_val(std::string(key) + "-" + name);
  }
  return reply;
}

/// What only Ann's account has.
Response WelcomeAnn() {
  Response reply = Welcome("ann");
  reply.set_microserviceendpoint("chat-of-ann.example");
  reply.mutable_proxydomain()->set_dasdomain("documents-of-ann.example");
  reply.mutable_proxydomain()->mutable_proxyserverdomain()->set_ucsdomain("people-of-ann.example");
  reply.mutable_serverdomain()->set_ucsdomain("people-of-ann.example");
  reply.mutable_frenloauthinfo()->set_connecturl("https://platform-of-ann.example");
  reply.mutable_workflowproto()->set_boolvalue1(true);
  reply.mutable_workflowproto()->set_shareurlregularexpr("https://ann\\.example/.*");
  reply.mutable_profile()->set_boolvalue182(true);
  reply.mutable_profile()->mutable_serverkey()->set_key("phrase-of-ann");
  reply.mutable_profile()->mutable_serverkey()->set_version("v1");
  return reply;
}

ScriptedReply Bring(const Response& reply) {
  return {.headers = {"Set-Cookie: qm_aid=ann; Path=/"}, .body = reply.SerializeAsString()};
}

ScriptedReply Result(int32_t code) {
  Response reply;
  reply.set_result(code);
  return Bring(reply);
}

class Client : public StartedHost {
 protected:
  Client() {
    Welm::SetDeploymentForTesting(keys.AddTo(R"({"domains": {"development": ["127.0.0.1"]}})"));
    hub.AddSink(&host);
    hub.SetAccountObject(&host);
    hub.SetWebDomain(web.Url());
    hub.NotifyAfterInit();
    web.On("/logout", ScriptedReply{});
  }
  ~Client() override { hub.NotifyBeforeTerm(); }

  void TickUntil(const std::function<bool()>& holds) {
    const auto end = std::chrono::steady_clock::now() + std::chrono::minutes(1);
    while (!holds()) {
      ASSERT_LT(std::chrono::steady_clock::now(), end);
      hub.OnIdle();
      std::this_thread::sleep_for(std::chrono::milliseconds(1));
    }
  }
  void TickUntilQuiet() {
    TickUntil([&] {
      bool isRunning = false;
      hub.client->VisitRunningRequests([&](auto&) { return isRunning = true; });
      return !isRunning;
    });
  }
  void SignIn(const ScriptedReply& reply) {
    web.On("/login", reply);
    Text id;
    ASSERT_TRUE(api.LoginQuroWithToken("token", "", id, "", 100));
    TickUntil([&] { return !host.Notes().empty(); });
    EXPECT_THAT(host.TakeNotes(), testing::ElementsAre("OnLoginResult(0)"));
  }

  /// All that is known of the user.
  std::string Known() {
    const User& user = hub.user;
    std::string text = user.id + " " + user.webToken.Reveal() + " " + user.phoneKey.Reveal() + " " +
                       user.quromailSetupPath + " " + user.microServiceEndpoint + " " +
                       user.urls.dasDomain + " " + user.linkPattern + " " + api.GetCookieString() +
                       " " + hub.context.GetWebServerURL() + " " +
                       hub.context.GetUserRecord().accessToken.Reveal() + " " +
                       hub.context.GetDomainRecord(1).qccDomain + " " +
                       hub.context.GetPollingServerURL() + " " + hub.context.GetLogFilesUrl();
    text += " " + hub.context.GetCollectionOption(3).m_url;
    text += " " + user.urls.ucsDomain + " " + hub.context.GetDomainRecord(0).ucsDomain;
    text += " " + hub.linkHostURL;
    for (const CQuroSessionMemo& key : user.keys) text += " " + key.m_value.Reveal();
    quro_data::LocaldbPassphraseMgr::Passphrases phrases;
    api.GetLocaldbPassphraseMgr()->FindPassphrase({}, phrases);
    return text + " " + phrases.current.passphrase.Reveal();
  }

  using Text = Welm::CStringT;
  static inline const SessionKeyPair keys;
  WebService web;
  UserHost host;
  Hub hub;
  INVWebServiceAPI& api = hub;
};

struct UnderWay {
  const char* path;
  ScriptedReply reply;
  void (*ask)(INVWebServiceAPI& api, Welm::CStringT& id);
};

struct Users : Client, testing::WithParamInterface<bool> {};

}  // namespace

TEST_F(Client, KeepsWhatWaitsForAUserWhoSignsInAgain) {
  web.On("/user/getqak", Result(7));
  web.InTurn("/acc/r", {Result(201), Result(0)});
  SignIn(Bring(WelcomeAnn()));
  Text id;
  ASSERT_TRUE(api.GetAccountInfo(id));
  TickUntil([&] { return !web.Requests("/user/getqak").empty(); });
  SignIn(Bring(WelcomeAnn()));
  TickUntil([&] { return web.Requests("/acc/r").size() == 2; });
}

TEST_F(Client, KeepsWhatWaitsForTheFirstSignInWhateverTheHostCallsTheUser) {
  web.InTurn("/acc/r", {Result(201), Result(0)});
  api.SetUserRecord({.text3 = "somebody", .text4 = "some account"});
  Text id;
  ASSERT_TRUE(api.GetAccountInfo(id));
  TickUntil([&] { return web.Requests("/acc/r").size() == 1; });
  TickUntilQuiet();
  SignIn(Bring(WelcomeAnn()));
  TickUntil([&] { return web.Requests("/acc/r").size() == 2; });
}

TEST_F(Client, KeepsNothingOfASessionThatTheHostHasBroughtBackForSomebodyElse) {
  const UserRecord_s ann{.text3 = "ann", .webToken = "web-ann"};
  for (const bool isDescribed : {true, false}) {
    if (isDescribed) hub.SetUserRecord(ann);
    hub.SetWebSessionID("qak-ann", isDescribed ? nullptr : &ann, {});
    hub.SetNwsQak("nwsQak-ann", {});
    Response bob = Welcome("bob");
    bob.mutable_profile()->clear_keyvaloptions67();
    bob.set_result(1243);  // a code is wanted, too
    web.On("/login", {.body = bob.SerializeAsString()});
    Text id;
    ASSERT_TRUE(api.LoginQuroWithToken("token", "", id, "", 100));
    TickUntil([&] { return !host.TakeNotes().empty(); });
    bob.set_result(0);
    SignIn({.body = bob.SerializeAsString()});
    EXPECT_EQ(Known().find("ann"), std::string::npos);
    ASSERT_TRUE(api.Logout("", id, nullptr));
  }
}

TEST_F(Client, SendsWhatAUserAskedForAtLastButNotMuchLater) {
  const auto gate = std::make_shared<std::atomic<bool>>(false);
  web.On("/acc/r", Result(0));
  web.On("/profile/r", {.after = gate});
  SignIn(Bring(WelcomeAnn()));
  Text id;
  ASSERT_TRUE(api.GetAccountInfo(id));
  ASSERT_TRUE(api.Logout("", id, nullptr));
  TickUntilQuiet();
  EXPECT_EQ(web.Requests("/acc/r").size(), 1u);

  SignIn(Bring(WelcomeAnn()));
  constexpr size_t kAtOnce = 20;
  for (size_t i = 0; i < 2 * kAtOnce; ++i) ASSERT_TRUE(api.GetUserInfo("u", id));
  TickUntil([&] { return web.Requests("/profile/r").size() == kAtOnce; });
  ASSERT_TRUE(api.Logout("", id, nullptr));
  *gate = true;
  TickUntilQuiet();
  EXPECT_EQ(web.Requests("/profile/r").size(), kAtOnce);
  EXPECT_EQ(web.Requests("/logout").size(), 2u);
}

TEST_P(Users, LeaveNothingToTheNextOne) {
  Response elsewhere;
  elsewhere.set_result(0);
  elsewhere.mutable_serverdomain()->set_webdomain("server-of-ann.example");
  static CallBack<EwsTokenRequest> typed([](auto&) {});
  static CallBack<ClusterSwitchRequest> otherCluster([](auto&) {});
  otherCluster.m_id = "ann", otherCluster.m_token = "t", otherCluster.m_clusterUrl = web.Url();

  const UnderWay kCases[] = {
      {"/login", Bring(WelcomeAnn()),
       [](auto& api, auto& id) { api.LoginQuroWithToken("again", "", id, "", 100); }},
      {"/login", Result(1006),
       [](auto& api, auto& id) { api.LoginQuroWithToken("wrong", "", id, "", 100); }},
      {"/login/otp/ask", Bring(WelcomeAnn()),
       [](auto& api, auto&) {
         api.SetOtpNotifyInfo({.code = "n1"});
         api.RequestCheckOtpNotifyRespond(0);
       }},
      {"/user/getqak", Bring(WelcomeAnn()),
       [](auto& api, auto&) { api.RefreshWebSessionIDIfDue(); }},
      {"/user/setpwd", Bring(WelcomeAnn()),
       [](auto& api, auto& id) { api.SetPassword(0, "ann@x", "pw", "c", "", "", id); }},
      {"/profile/get", Bring(WelcomeAnn()),
       [](auto& api, auto& id) { api.GetProfileOptionKey(id, "TelemetrySampling"); }},
      {"/routewebdm", Bring(elsewhere),
       [](auto& api, auto& id) { api.QuerySSOVanityURL("ann@x", id); }},
      {"/xmpp/token", Bring(elsewhere),
       [](auto& api, auto& id) { api.MM_RefreshXmppToken("t", id); }},
      {"/clusterswitch", Bring(WelcomeAnn()),
       [](auto& api, auto&) { api.SendTypedRequest(&otherCluster, 1); }},
      // These would be sent again.
      {"/acc/r", Result(201), [](auto& api, auto& id) { api.GetAccountInfo(id); }},
      {"/conf/rs", Result(210),
       [](auto& api, auto& id) { api.GetMeetingStatus({.meetingNumber = 7}, id); }},
      {"/ews_token/get", Result(201), [](auto& api, auto&) { api.SendTypedRequest(&typed, 1); }},
  };

  SignIn({.body = Welcome("bob").SerializeAsString()});
  const std::string expected = Known();
  for (const auto& [path, reply, ask] : kCases) {
    SCOPED_TRACE(path);
    SignIn(Bring(WelcomeAnn()));
    ASSERT_NE(Known().find("phrase-of-ann"), std::string::npos);
    ServerDomainInfo ofMeeting;
    ofMeeting.qccDomain = ofMeeting.pollingService = ofMeeting.logDomain = "ann.example";
    ofMeeting.collectionOption.m_url = "ann.example";
    api.SetServerDomainInfo(1, ofMeeting, 102);
    const bool signsOut = GetParam();
    if (signsOut) api.SetUserRecord({.accessToken = "meetings-of-ann"});
    const auto gate = std::make_shared<std::atomic<bool>>(false);
    ScriptedReply late = reply;
    late.after = gate;
    web.On(path, late);
    const size_t before = web.Requests(path).size();
    Text id;
    ask(api, id);
    TickUntil([&] { return web.Requests(path).size() > before; });

    if (signsOut) {
      ASSERT_TRUE(api.Logout("", id, nullptr));
    }
    size_t sent = web.Requests().size();
    SignIn({.body = Welcome("bob").SerializeAsString()});
    if (!signsOut) sent = web.Requests().size();  // he has asked while she was there
    EXPECT_EQ(Known(), expected);
    *gate = true;
    TickUntilQuiet();
    for (int i = 0; i < 5; ++i) hub.OnIdle();
    TickUntilQuiet();
    EXPECT_EQ(Known(), expected) << "the late reply has changed something";
    EXPECT_THAT(host.TakeNotes(), testing::Not(testing::Contains("OnLoginResult(0)")));
    const auto all = web.Requests();
    for (size_t i = sent; i < all.size(); ++i) {
      if (all[i].target.starts_with("/logout")) continue;
      EXPECT_THAT(all[i].Header("Cookie"), testing::Not(testing::ContainsRegex("[=-]ann")))
          << all[i].target;
      EXPECT_TRUE(all[i].target.starts_with("/login?")) << all[i].target << " was sent again";
    }
  }
}

INSTANTIATE_TEST_SUITE_P(, Users, testing::Bool(), [](const auto& info) {
  return info.param ? "WhoSignOut" : "WhosePlaceIsTaken";
});
