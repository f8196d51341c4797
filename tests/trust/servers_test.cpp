// What servers learn of the user. Addresses get into the module in many ways; whichever it was,
// only the product's own servers and those that they have announced may know who asks, and nobody
// learns anything in the clear.
#include <gmock/gmock.h>
#include <response.pb.h>

#include "calls/clips.h"
#include "calls/release_notes.h"
#include "catalogue/account.h"
#include "catalogue/tokens.h"
#include "chat/gif_requests.h"
#include "core/call_back.h"
#include "crypto/core/gzip.h"
#include "crypto/encodings.h"
#include "marketplace/marketplace_requests.h"
#include "qWebService/hub.h"
#include "tests/support/recording_host.h"
#include "tests/support/session_key_pair.h"
#include "tests/support/started_host.h"
#include "tests/support/web_service.h"

namespace {

using Text = Welm::CStringT;

struct Hub : CNVWebService {
  using HubCore::client;
  using HubCore::context;
  using HubCore::hostClient;
};

struct Host : RecordingHost {
  using Text = Welm::CStringT;

  Text GetClientGUID() override { return "client-of-ann"; }
  void GetDmToken(Text& token) override { token = "device-of-ann"; }
  Text GetFileServerURL(int32_t, int32_t) override { return fileServer; }
  void NotifyLocalAddressChanged(const Text&, const Text&) override {}
  void OnUserInfoRecordChanged(const Text& id, int32_t, const FrenloAuthInfo&) override {
    Note("OnUserInfoRecordChanged", id);
  }
  Text fileServer, file;
};

/// One way in which an address gets into the module, and what is asked there then.
struct Way {
  const char* name;
  void (*ask)(Hub& hub, Host& host, const Text& server);
  const char* known;       // what a server learns that may know the user
  const char* stranger;    // any other one
  const char* redirected;  // and one that may know him, when another such server leads there
};

template <class Request>
void Send(Hub& hub, const std::function<void(Request&)>& fill) {
  static CallBack<Request> request([](auto&) {});  // it may still be under way
  fill(request);
  hub.SendTypedRequest(&request, 1);
}
template <class Record>
void Call(Hub& hub, const std::function<void(Record&)>& fill) {
  auto call = std::make_shared<NV_webservice::Callbackable2<Record>>([](auto&) {});
  fill(*call);
  hub.hostClient->SendRequestEntity(call);
}

void SwitchCluster(Hub& hub, const Welm::CStringT& server) {
  Send<ClusterSwitchRequest>(
      hub, [&](auto& r) { r.m_clusterUrl = server, r.m_id = "ann", r.m_token = "given"; });
}

constexpr char kAll[] = "client session key", kAllAndGiven[] = "client session key given";

const Way kWays[] = {
    {"TheHostsOwnServers",
     [](Hub& hub, Host& host, const Text& server) {
       Text id;
       host.fileServer = server;
       hub.ListFileAttach({"f", "t", ""}, id);
     },
     kAll, kAll, kAll},
    {"ADownload",
     [](Hub& hub, Host& host, const Text& server) {
       Text id;
       hub.DownloadByUrl(server, host.file, id, {.qmk = "given"});
     },
     kAllAndGiven, "given", kAllAndGiven},
    {"AFileInAChat",
     [](Hub& hub, Host& host, const Text& server) {
       Text id;
       hub.GetFileService()->DownloadFileFromURL(
           {.downloadURL = server, .localPath = host.file, .qmkToken = "given"}, id);
     },
     kAllAndGiven, "", kAllAndGiven},
    {"ASharedFile",
     [](Hub& hub, Host&, const Text& server) {
       Text id;
       CShareFileRequest unshare;
       unshare.shareMode = 1;
       unshare.serverUrl = server;
       unshare.utkCookie = "given";
       hub.ShareFile(unshare, id);
     },
     kAllAndGiven, "given", kAllAndGiven},
    {"ReleaseNotes",
     [](Hub& hub, Host&, const Text& server) {
       Call<qReleaseNoteRequestEntity>(hub, [&](auto& r) { r.m_baseUrl = server; });
     },
     kAll, "", kAll},
    {"Clips",
     [](Hub& hub, Host&, const Text& server) {
       Call<qQuroClipsRequestEntity>(hub, [&](auto& r) { r.m_baseUrl = server, r.m_clipId = "c"; });
     },
     kAll, "", kAll},
    {"Apps",
     [](Hub& hub, Host&, const Text& server) {
       static CallBack<MarketplaceQappGetInstallAppsListInfo> app([](auto&) {});
       app.m_baseUrlOverride = server;
       hub.GetMarketplace().SendRequestDirect(&app);
     },
     "client session", "", "client session"},
    {"TheStartOfAnApp",
     [](Hub& hub, Host&, const Text& server) {
       static CallBack<MarketplaceQappLaunch> start([](auto&) {});
       start.m_appClientId = "app", start.m_baseUrlOverride = server;
       hub.GetMarketplace().SendRequestDirect(&start);
     },
     "client", "", "client"},
    {"AnotherCluster", [](Hub& hub, Host&, const Text& server) { SwitchCluster(hub, server); },
     kAllAndGiven, "given", kAllAndGiven},
    {"ASignInElsewhere",
     [](Hub& hub, Host&, const Text& server) {
       Send<OAuthRefreshTokenRequest>(hub, [&](auto& r) {
         r.m_tokenEndpoint = server, r.m_clientId = "c", r.m_refreshToken = "given";
       });
     },
     "given", "given", ""},
    {"Presence",
     [](Hub& hub, Host&, const Text& server) {
       hub.SubscribePresenceToQpns({.jids = {"bob@x"}}, server, "r", "ann@x");
     },
     kAll, "", kAll},
    {"Documents",
     [](Hub& hub, Host&, const Text& server) {
       Text id;
       auto& documents = *hub.GetCloudDocumentService();
       documents.SetQmkCookie("given");
       documents.GetDCSZList(server, "d", "", id);
     },
     kAllAndGiven, "", kAllAndGiven},
    {"Notes",
     [](Hub& hub, Host&, const Text& server) {
       Text id;
       hub.InitNotesService();
       hub.GetNotesWebService()->SetNotesSettings(false, {.m_notesDomain = server});
       hub.GetNotesWebService()->GetNotesTokenRequest(false, id);
     },
     kAll, kAll, kAll},
    {"Voicemail",
     [](Hub& hub, Host&, const Text& server) {
       Text id;
       hub.GetPBXWebService().ProcessPlayFileURLRequest({.url = server}, id);
     },
     kAll, "", ""},
    {"AMailbox",
     [](Hub& hub, Host&, const Text& server) {
       Text id;
       static IQuroExchangeWebServiceSink sink;
       IQuroExchangeWebService& exchange = *hub.SetExchangeSink(&sink);
       exchange.Init({.ewsUrl = server, .accessToken = "given"}, true);
       exchange.EWS_FindItem("ann@x", id, "");
     },
     "given", "given", ""},
};

class Client : public StartedHost {
 protected:
  Client() {
    Welm::SetDeploymentForTesting(keys.AddTo(R"({"domains": {"development": ["127.0.0.1"]}})"));
    host.file = m_folder / "file";
    hub.AddSink(&host);
    hub.SetAccountObject(&host);
    hub.SetWebDomain(web.Url());
    hub.NotifyAfterInit();
    SignIn();
  }
  ~Client() override { hub.NotifyBeforeTerm(); }

  void TickUntilQuiet() {
    const auto end = std::chrono::steady_clock::now() + std::chrono::minutes(1);
    for (bool isRunning = true; isRunning;) {
      ASSERT_LT(std::chrono::steady_clock::now(), end);
      hub.OnIdle();
      isRunning = false;
      hub.client->VisitRunningRequests([&](auto&) { return isRunning = true; });
      std::this_thread::sleep_for(std::chrono::milliseconds(1));
    }
  }

  /// Ann's sign-in names a server of her company's own.
  void SignIn(const char* account = "ann", const Text& server = {}) {
    com::norvane::webapp::proto::Response reply;
    reply.set_result(0);
    reply.set_qurotoken("web");
    reply.mutable_profile()->set_id(account);
    for (const char* const key : {"qak", "pak"}) {
      auto& option = *reply.mutable_profile()->add_keyvaloptions67();
      option.set_key(key);
      option.set_val("session-of-ann");
    }
    reply.mutable_serverdomain()->set_file("[::1]");
    web.On("/login", {.body = reply.SerializeAsString()});
    Text id;
    ASSERT_TRUE(hub.LoginQuroWithToken("token", "", id, server, 100));
    TickUntilQuiet();
  }

  std::string At(const std::string& host, const std::string& path) {
    return host + ":" + std::to_string(web.Port()) + path;
  }

  /// What the server has been told at this path.
  std::string Learned(const std::string& path) {
    std::string all;
    for (const ReceivedRequest& request : web.Requests()) {
      if (!request.target.starts_with(path)) continue;
      all += request.target + request.body;
      for (const std::string& line : request.headers) all += line;
    }
    const std::pair<const char*, const char*> kSigns[] = {{"client", "client-of-ann"},
                                                          {"session", "session-of-ann"},
                                                          {"key", "QM-SESS-KEY="},
                                                          {"given", "given"}};
    std::string learned;
    for (const auto& [name, sign] : kSigns) {
      if (all.find(sign) != all.npos) learned += (learned.empty() ? "" : " ") + std::string(name);
    }
    return learned;
  }

  static inline const SessionKeyPair keys;
  WebService web;
  Host host;
  Hub hub;
};

struct Ways : Client, testing::WithParamInterface<Way> {};

}  // namespace

TEST_P(Ways, TellNobodyMoreThanHeMayKnow) {
  const Way& way = GetParam();
  const bool isHostsChoice = way.stranger == std::string(kAll);
  const struct {
    const char* host;
    bool isKnown;
  } kServers[] = {{"127.0.0.1", true}, {"[::1]", true}, {"localhost", false}};
  int number = 0;
  for (const auto& [server, isKnown] : kServers) {
    for (const bool isPrivate : {true, false}) {
      const std::string scheme = isPrivate ? "https://" : "http://";
      SCOPED_TRACE(scheme + server);
      const std::string place = "/" + std::to_string(++number) + "/";
      way.ask(hub, host, scheme + At(server, place));
      TickUntilQuiet();
      EXPECT_EQ(Learned(place), !isPrivate ? "" : isKnown ? way.known : way.stranger);

      const std::string from = "/from" + place, to = "/to" + place;
      web.On("", {.status = 302, .headers = {"Location: " + scheme + At(server, to)}});
      web.On(to, ScriptedReply{});
      const bool isFirst = server == std::string("127.0.0.1");
      way.ask(hub, host, "https://" + At(isFirst ? "[::1]" : "127.0.0.1", from));
      TickUntilQuiet();
      EXPECT_EQ(Learned(from), way.known);
      EXPECT_EQ(Learned(to), isPrivate && (isKnown || isHostsChoice) ? way.redirected : "");
      web.On("", ScriptedReply{});
    }
  }
}

INSTANTIATE_TEST_SUITE_P(, Ways, testing::ValuesIn(kWays),
                         [](const auto& info) { return info.param.name; });

/// Replies name the servers that are asked next, and bring the keys that they get.
TEST_F(Client, BelievesOnlyServersThatMayKnowTheUser) {
  com::norvane::webapp::proto::Response reply;
  reply.set_result(0);
  reply.mutable_serverdomain()->set_webdomain("next.example");
  auto& key = *reply.mutable_profile()->add_keyvaloptions67();
  key.set_key("qak");
  key.set_val("another");
  web.On("", {.body = reply.SerializeAsString()});
  const std::string server = hub.context.GetWebServerURL();
  const std::string strange = "https://" + At("localhost", "");
  web.On("/moved/clusterswitch", {.status = 302, .headers = {"Location: " + strange}});

  const std::pair<std::string, bool> kClusters[] = {{strange, false},
                                                    {"http://" + At("127.0.0.1", ""), false},
                                                    {"https://" + At("127.0.0.1", "/moved"), false},
                                                    {"https://" + At("[::1]", ""), true}};
  for (const auto& [cluster, isBelieved] : kClusters) {
    SwitchCluster(hub, cluster);
    TickUntilQuiet();
    EXPECT_EQ(hub.context.GetWebServerURL(), isBelieved ? "https://next.example" : server);
    EXPECT_EQ((*hub.context.m_memos)[kWebSessionMemo].m_value == "another", isBelieved) << cluster;
  }
}

/// It may be a customer's own, anywhere. One that signs nobody in stays a stranger.
TEST_F(Client, SignsInAtTheServerThatTheHostNames) {
  const std::string server = "https://" + At("localhost", "");
  const auto ask = [&](const std::string& path) {
    Call<qReleaseNoteRequestEntity>(hub, [&](auto& r) { r.m_baseUrl = server + path; });
    TickUntilQuiet();
    return Learned(path);
  };
  Text id;
  com::norvane::webapp::proto::Response refusal;
  refusal.set_result(1001);
  refusal.mutable_serverdomain()->set_file("localhost");
  web.On("/login", {.body = refusal.SerializeAsString()});
  hub.SetCookies("qm_session=secret-of-ann");
  hub.context.SetFeatureInfo("secret-of-ann", std::numeric_limits<int64_t>::max());
  ASSERT_TRUE(hub.Login("ann@x", "password", server, "", 0, id));
  TickUntilQuiet();
  const ReceivedRequest refused = web.Requests("/login").back();
  EXPECT_EQ(keys.Unseal(refused, "password"), "password");
  EXPECT_THAT(refused.Header("Cookie"), testing::Not(testing::HasSubstr("secret-of-ann")));
  EXPECT_EQ(ask("/before/"), "");

  SignIn("ann at work", server);
  EXPECT_EQ(ask("/after/"), kAll);
  EXPECT_EQ(hub.context.GetDomainRecord(0).file, "[::1]");

  SignIn("somebody", "http://" + At("localhost", ""));
  EXPECT_EQ(hub.context.user.id, "ann at work") << "in the clear, anybody may answer";
}

/// Also when the server doesn't know the account by its hashed address, and wants the plain one.
TEST_F(Client, ShowsThePasswordToNoOtherServerThanTheHostNames) {
  com::norvane::webapp::proto::Response unknown;
  unknown.set_result(1006);
  web.On("/login", {.body = unknown.SerializeAsString()});
  const size_t before = web.Requests("/login").size();
  Text id;
  ASSERT_TRUE(hub.Login("ann@x", "password", "https://" + At("localhost", ""), "", 0, id));
  TickUntilQuiet();
  const auto attempts = web.Requests("/login");
  ASSERT_EQ(attempts.size(), before + 2);
  EXPECT_EQ(attempts.back().Field("email"), "ann@x");
  EXPECT_EQ(keys.Unseal(attempts.back(), "password"), "password");
  EXPECT_EQ(attempts.back().Header("Host"), At("localhost", ""));
}

/// A company may have several, and the first one says where the account is.
TEST_F(Client, SignsInAtTheServerThatACustomersOwnOneNames) {
  com::norvane::webapp::proto::Response elsewhere;
  elsewhere.set_result(0);
  elsewhere.mutable_serverdomain()->set_webdomain(At("[::1]", ""));
  web.On("/login", {.body = elsewhere.SerializeAsString()});
  Text id;
  ASSERT_TRUE(hub.Login("ann@x", "password", "https://" + At("localhost", ""), "", 0, id));
  TickUntilQuiet();
  const ReceivedRequest second = web.Requests("/login").back();
  EXPECT_EQ(second.Field("email"), "ann@x");
  EXPECT_EQ(second.Header("Host"), At("[::1]", ""));
}

/// Nor the other way round, after somebody has used a customer's own server.
TEST_F(Client, ShowsThePasswordForTheProductToNoCustomersServer) {
  hub.SetWebDomain("https://" + At("localhost", ""));
  com::norvane::webapp::proto::Response unknown;
  unknown.set_result(1006);
  web.On("/login", {.body = unknown.SerializeAsString()});
  const size_t before = web.Requests("/login").size();
  Text id;
  ASSERT_TRUE(hub.Login("ann@x", "password", "https://" + At("127.0.0.1", ""), "", 0, id));
  TickUntilQuiet();
  const auto attempts = web.Requests("/login");
  ASSERT_EQ(attempts.size(), before + 2);
  EXPECT_EQ(attempts.back().Header("Host"), At("127.0.0.1", ""));
}

/// Nor does it get his keys: what it says concerns somebody else.
TEST_F(Client, StaysTheSameWhenACustomersServerRefusesSomebody) {
  hub.context.user.keyService.url = "https://keys.example";
  hub.InitNotesService();
  com::norvane::webapp::proto::Response refusal;
  refusal.mutable_profile()->set_id("bob");
  refusal.mutable_profile()->mutable_e2ekmsinfo()->set_serviceurl("https://" + At("localhost", ""));
  refusal.mutable_quronotesproto()->set_notesdomain(At("localhost", ""));
  refusal.mutable_workflowproto()->set_boolvalue1(true);
  refusal.mutable_workflowproto()->set_shareurlregularexpr(".*");
  refusal.set_servertime(1500);
  host.TakeNotes();
  for (const int wantsCode = 1243, unknown = 1006; const int result : {wantsCode, unknown}) {
    refusal.set_result(result);
    web.On("/login", {.body = refusal.SerializeAsString()});
    Text id;
    ASSERT_TRUE(hub.Login("bob@x", "password", "https://" + At("localhost", ""), "", 0, id));
    TickUntilQuiet();
    EXPECT_EQ(hub.context.user.id, "ann");
    EXPECT_EQ(hub.context.user.keyService.url, "https://keys.example");
    EXPECT_EQ((*hub.context.m_memos)[kWebSessionMemo].m_value, "session-of-ann");
    EXPECT_FALSE(hub.GetNotesWebService()->GetNotesTokenRequest(false, id));
    EXPECT_EQ(hub.context.user.linkPattern, "");
    EXPECT_EQ(hub.context.user.keys[kWebSessionMemo].m_state, CQuroSessionMemo::kNew);
    EXPECT_GT(Welm::Time::MM_Now(), Welm::Time::FromTimeT(1'000'000));
    EXPECT_THAT(host.TakeNotes(), testing::IsEmpty());
  }
}

/// What it sets goes back to it with the answer, and nowhere else.
TEST_F(Client, SharesNoCookiesWithACustomersServerThatWantsACaptcha) {
  com::norvane::webapp::proto::Response captcha;
  captcha.set_result(7300);
  captcha.mutable_client_recapcha()->set_recapcha_image_url(web.Url("/image"));
  captcha.mutable_client_recapcha()->set_recapcha_audio_url(web.Url("/audio"));
  web.On("/login",
         {.headers = {"Set-Cookie: qm_session=its-own"}, .body = captcha.SerializeAsString()});
  for (const char* const file : {"/image", "/audio"}) web.On(file, {.body = "file"});
  const std::string ofAnn = "qm_other=secret-of-ann;qm_session=secret-of-ann;";
  hub.SetCookies(ofAnn);
  Text id;
  const auto signInElsewhere = [&] {
    ASSERT_TRUE(hub.Login("bob@x", "password", "https://" + At("localhost", ""), "", 0, id));
    TickUntilQuiet();
    hub.ConfirmRecaptchaChallenge("answer", 0);
    TickUntilQuiet();
    const std::string cookies = web.Requests("/login").back().Header("Cookie");
    EXPECT_THAT(cookies, testing::HasSubstr("qm_session=its-own"));
    EXPECT_THAT(cookies, testing::Not(testing::HasSubstr("secret-of-ann")));
  };
  signInElsewhere();
  EXPECT_EQ(hub.GetCookieString(), ofAnn);
  hub.context.user.keys = {};  // her session has ended, and her cookies are still there
  signInElsewhere();
}

TEST_F(Client, SignsNobodyInWithANewPasswordInTheClear) {
  hub.SetWebDomain("http://" + At("127.0.0.1", ""));
  com::norvane::webapp::proto::Response reply;
  reply.set_result(0);
  reply.mutable_profile()->set_id("somebody");
  web.On("/user/setpwd", {.body = reply.SerializeAsString()});
  Text id;
  ASSERT_TRUE(hub.SetPassword(0, "ann@x", "password", "code", "", "", id));
  TickUntilQuiet();
  EXPECT_EQ(web.Requests("/user/setpwd").size(), 1u);
  EXPECT_EQ(hub.context.user.id, "ann") << "she hasn't left";
}

struct Updates : IQuroUpdatePolicy {
  bool IsAU2Configured() override { return true; }
  bool IsAU2Enabled() override { return true; }
  bool IsUpdateSpecificVersion() override { return false; }
  Text GetUpdateSpecificVersion() override { return {}; }
  Text GetAU2UpdatingChannel() override { return {}; }
  bool IsLimitManualUpdateVersion() override { return false; }
};

/// Whoever has the token can speak for the device.
TEST_F(Client, ShowsTheTokenOfTheDeviceOnlyToServersThatMayKnowTheUser) {
  Updates updates;
  Welm::SetQuroCommonInterface(Updates::kClassId, &updates);
  const std::string known = At("127.0.0.1", "/"), strange = At("localhost", "/");
  const std::pair<std::string, const char*> kServers[] = {
      {"https://" + known, "device-of-ann"}, {"http://" + known, ""}, {"https://" + strange, ""}};
  for (const auto& [server, token] : kServers) {
    Call<qReleaseNoteRequestEntity>(hub, [&](auto& r) { r.m_baseUrl = server; });
    TickUntilQuiet();
    EXPECT_EQ(web.Requests("/releasenotes").back().Field("dm-token"), token) << server;
  }
  EXPECT_EQ(web.Requests("/releasenotes").size(), std::size(kServers));
  Welm::SetQuroCommonInterface(Updates::kClassId, nullptr);

  EXPECT_EQ(web.Requests("/login").back().Field("dm-token"), "device-of-ann");
  SignIn("somebody", "http://" + known);
  EXPECT_EQ(web.Requests("/login").back().Field("dm-token"), "");
}

/// Whoever reads along could use them first.
TEST_F(Client, SendsNoCodesForASignInInTheClear) {
  Text id;
  for (const bool isPrivate : {true, false}) {
    hub.SetWebDomain((isPrivate ? "https://" : "http://") + At("127.0.0.1", ""));
    EXPECT_EQ(hub.LoginQuroWithPhone({.smsCode = "1234", .phoneNumber = "5550100"}, id) != 0,
              isPrivate);
    EXPECT_EQ(hub.PhoneVerifyCode("5550100", "device", "1234", id), isPrivate);
    EXPECT_EQ(hub.RequestOAuthTokenWithCode({.snsType = 24, .code = "1234"}, id) != 0, isPrivate);
    EXPECT_EQ(hub.LaunchChatOnWeb("", "nonce"), isPrivate);
  }
}

/// A customer's web server is one, though it lies in none of the product's domains.
TEST_F(Client, RenewsTheSessionForServersThatMayKnowTheUser) {
  com::norvane::webapp::proto::Response refusal, keys;
  refusal.set_result(201);
  keys.set_result(0);
  auto& key = *keys.mutable_profile()->add_keyvaloptions67();
  key.set_key("qak");
  key.set_val("renewed");
  web.On("/user/getqak", {.body = keys.SerializeAsString()});
  for (const auto& [server, asks] : {std::pair("localhost", 1u), std::pair("[::1]", 2u)}) {
    const std::string path = "/" + std::string(server) + "/releasenotes";
    web.InTurn(path, {{.body = refusal.SerializeAsString()}, {}});
    Call<qReleaseNoteRequestEntity>(
        hub, [&](auto& r) { r.m_baseUrl = "https://" + At(server, "/" + std::string(server)); });
    TickUntilQuiet();
    for (int i = 0; i < 10; ++i) hub.OnIdle();
    TickUntilQuiet();
    EXPECT_EQ(web.Requests(path).size(), asks);
  }
}

/// Such a text may come from anybody, too.
TEST_F(Client, TakesNoNewServersFromTheTextOfAMeeting) {
  com::norvane::webapp::proto::Response reply;
  reply.mutable_meeting();
  reply.mutable_serverdomain()->set_meetingdomain("stranger.example");
  reply.mutable_serverdomain()->set_logdomain("stranger.example");
  reply.mutable_serverdomain()->set_file("[::1]");
  std::string packed;
  crypto::Gzip(reply.SerializeAsString(), packed);
  MeetingResponseBlobInfo_s info;
  ASSERT_TRUE(hub.DecodeMeetingResponseBlob(crypto::ToBase64(packed), info));
  EXPECT_EQ(info.serverDomain.file, "[::1]");
  EXPECT_EQ(info.serverDomain.meetingDomain + hub.context.GetDomainRecord(1).meetingDomain, "");
  EXPECT_EQ(hub.context.GetLogFilesUrl().find("stranger"), Welm::CStringT::npos);
}
