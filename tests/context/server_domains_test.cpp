// What becomes of the web server when servers announce their domains.
#include <gmock/gmock.h>
#include <response.pb.h>

#include "core/endpoints.h"
#include "core/hub_core.h"
#include "platform/stores.h"
#include "tests/support/started_host.h"
#include "web_service_host_app.h"

namespace {

struct Servers : StartedHost {
  static Welm::CStringT Setting(const char* key) {
    Welm::CStringT value;
    Welm::GetAppContext()->Read(key, value);
    return value;
  }
  static ServerDomainInfo WebDomain(const char* domain) {
    ServerDomainInfo info;
    info.webDomain = domain;
    return info;
  }
  Welm::CStringT WebServer() { return core.context.GetWebServerURL(); }

  HubCore core;
};

}  // namespace

TEST_F(Servers, AreRememberedForTheNextStart) {
  core.SetServerDomainInfo(2, WebDomain("v.example"), 102);
  EXPECT_EQ(WebServer(), "https://v.example");
  EXPECT_EQ(Setting("conf.webserver"), "https://v.example");
  EXPECT_EQ(Setting("conf.webserver.vendor.default"), "https://quro.example");

  Welm::CStringT expected;
  for (int i = 0; i < 22; ++i) expected += i == 10 ? "v.example;" : "N/A;";
  const Welm::CStringT kept = Welm::GetQuroAppPropDataApi()->Read("q.config.endpoints");
  EXPECT_EQ(kept, expected);
  ServerDomainInfo info;
  ASSERT_TRUE(ReadEndpoints(kept, info));
  EXPECT_EQ(info.webDomain, "v.example");
  EXPECT_EQ(info.xmpp, "");

  EXPECT_FALSE(ReadEndpoints("1;2;3;4;5;6;7;8;9;10;11;12;13;", info));
  EXPECT_TRUE(ReadEndpoints("1;N/A;3;4;5;6;7;8;9;10;11;12;13;14", info));
  EXPECT_EQ(info.xmpp + info.nosSSL + info.monitorDomain, "1314");
}

/// Also when nothing else tells of them: a policy may have its say about the endpoints.
TEST_F(Servers, OutliveTheProcessUnlessTheHostChoosesOne) {
  core.SetServerDomainInfo(2, WebDomain("v.example"), 102);
  Start();
  EXPECT_EQ(Setting("conf.webserver"), "https://v.example");
  EXPECT_EQ(HubCore().context.GetWebServerURL(), "https://v.example");
  Start({{{"QuroChat", "conf.webserver"}, "https://host.example"}});
  EXPECT_EQ(HubCore().context.GetWebServerURL(), "https://host.example");
}

/// Else no contact could be asked for any more.
TEST_F(Servers, OfContactsStayUntilOthersAreNamed) {
  ServerDomainInfo info = WebDomain("v.example");
  info.ucsDomain = "contacts.example";
  core.SetServerDomainInfo(2, info, 102);
  core.SetServerDomainInfo(2, WebDomain("v.example"), 102);
  EXPECT_EQ(core.context.GetDomainRecord(0).ucsDomain, "") << "nobody is signed in";

  core.session.SetMemo(kWebSessionMemo, "session");
  core.SetServerDomainInfo(2, info, 102);
  core.SetAccountURLSet({.ucsDomain = "fixed.example"});
  core.SetServerDomainInfo(2, WebDomain("v.example"), 102);
  core.SetWebDomain("https://own.example");
  core.SetAccountURLSet({});
  EXPECT_EQ(core.context.GetDomainRecord(0).ucsDomain, "contacts.example");
  EXPECT_EQ(core.user.urls.ucsDomain, "fixed.example");
}

TEST_F(Servers, OfTheLastRunGiveWayToTheSetting) {
  core.SetServerDomainInfo(0, WebDomain("last.example"), 102);
  EXPECT_EQ(WebServer(), "https://last.example");
  EXPECT_EQ(Setting("conf.webserver"), "");

  Welm::GetAppContext()->Write("conf.webserver", "https://set.example");
  ServerDomainInfo other = WebDomain("other.example");
  other.ucsDomain = "contacts.example";
  core.SetServerDomainInfo(0, other, 102);
  EXPECT_EQ(core.context.GetDomainRecord(0).webDomain, "last.example");
  EXPECT_EQ(core.context.GetDomainRecord(0).ucsDomain, "contacts.example");
}

TEST_F(Servers, OfAMeetingStandInForMissingOnes) {
  Welm::SetDeploymentForTesting(R"({"domains": {"regional": ["cn.example"]},
                                    "hosts": {"web": "quro.example"}})");
  struct : INVWebServiceHostApp {
    int32_t GetLocaleRegion() override { return region; }
    int region = 0;
  } host;
  core.context.m_pAppInstance = &host;
  core.SetServerDomainInfo(1, WebDomain("w.cn.example"), 102);
  EXPECT_EQ(WebServer(), "https://quro.example");
  host.region = 1;
  core.SetServerDomainInfo(1, WebDomain("w.cn.example"), 102);
  EXPECT_EQ(WebServer(), "https://w.cn.example");

  core.SetWebDomain("https://own.example");
  core.SetServerDomainInfo(1, WebDomain("m.example"), 102);
  EXPECT_EQ(WebServer(), "https://own.example");
  EXPECT_EQ(core.context.GetDomainRecord(1).webDomain, "m.example");

  ServerDomainInfo logs;
  logs.logDomain = "log1.example";
  core.SetServerDomainInfo(1, logs, 102);
  EXPECT_EQ(core.user.logFilesServer, "https://log1.example");
  logs.logDomain = "log2.example";
  core.SetServerDomainInfo(2, logs, 102);
  logs.logDomain = "log3.example";
  core.SetServerDomainInfo(1, logs, 102);
  EXPECT_EQ(core.user.logFilesServer, "https://log2.example");
  EXPECT_EQ(WebServer(), "https://own.example") << "they named no other";
}

/// Nobody could sign in again there, also after a restart.
TEST_F(Servers, ThatLeadNowhereAreNotUsed) {
  core.SetWebDomain("https://own.example");
  for (const char* const nowhere : {"web example", "http://w.example", "https://"}) {
    ServerDomainInfo info = WebDomain(nowhere);
    info.logDomain = info.pollingService = nowhere;
    core.SetServerDomainInfo(2, info, 102);
    EXPECT_EQ(WebServer(), "https://own.example") << nowhere;
    EXPECT_EQ(core.user.logFilesServer + core.user.pollingServer, "") << nowhere;
  }
  core.SetServerDomainInfo(2, WebDomain("https://w.example"), 102);
  EXPECT_EQ(WebServer(), "https://w.example");
}

TEST_F(Servers, OfGovernmentsAreRememberedWithConsent) {
  const struct {
    int32_t mode, loginKind;
    const char* stays;
    bool isRemembered;
  } kCases[] = {
      {2, 102, "0", true}, {2, 100, "0", false}, {2, 100, "1", true}, {1, 102, "1", false}};
  for (const auto& c : kCases) {
    core.SetWebDomain("https://before.example");
    core.context.SetDomainRecord(0, {});
    Welm::GetAppContext()->Write("conf.webserver", "old");
    Welm::GetQuroAppPropDataApi()->Write("com.quro.account.rememberQuro", c.stays);
    core.SetServerDomainInfo(c.mode, WebDomain("gov.example"), c.loginKind);
    EXPECT_EQ(WebServer(), "https://gov.example");
    EXPECT_EQ(Setting("conf.webserver") != "old", c.isRemembered) << c.mode << " " << c.loginKind;
  }
}

TEST_F(Servers, ComeWithRepliesAndReachTheSinks) {
  struct : INVWebServiceSink {
    void OnServerDomainInfo(int32_t inMeeting, const ServerDomainInfo& info) override {
      seen += std::to_string(inMeeting) + info.webDomain + " ";
    }
    std::string seen;
  } sink;
  core.sinks.Add(&sink);
  com::norvane::webapp::proto::Response reply;
  ServerDomainInfo info;
  const CNVWebServiceContext::CHttpRequest request(7, "https://gov.example/", 1);
  core.ApplyServerDomainFromResponse(&request, reply, 0, info);
  reply.mutable_serverdomain()->set_webdomain("r.example");
  reply.mutable_profile()->mutable_e2ekmsinfo()->set_serviceurl("https://keys.example/");
  reply.mutable_serverdomain()->mutable_collectionoption()->set_collectionurl("c.example");
  reply.set_microserviceendpoint("chat.example");
  core.ApplyServerDomainFromResponse(&request, reply, 1, info);
  EXPECT_EQ(core.context.GetCollectionOption(4).m_url, "c.example");
  EXPECT_EQ(core.user.microServiceEndpoint, "") << "that of a meeting isn't the user's own";
  core.ApplyServerDomainFromResponse(&request, reply, 0, info);
  EXPECT_EQ(core.user.microServiceEndpoint, "chat.example");
  EXPECT_EQ(sink.seen, "1r.example 0r.example ");
  EXPECT_EQ(core.context.GetDomainRecord(0).webDomain, "r.example");
  EXPECT_TRUE(core.context.MayKnowUser("https://keys.example/getkey")) << "keeps the keys of chats";
}
