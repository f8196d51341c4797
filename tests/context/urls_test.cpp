#include "core/context.h"
#include "tests/support/started_host.h"

namespace {

using Urls = StartedHost;

ServerDomainInfo Announced(const char* suffix) {
  ServerDomainInfo info;
  info.meetingDomain = Welm::CStringT("meeting.") + suffix;
  info.monitorDomain = Welm::CStringT("monitor.") + suffix;
  info.logDomain = Welm::CStringT("log.") + suffix;
  info.nwsDomain = Welm::CStringT("nws.") + suffix;
  return info;
}

}  // namespace

TEST_F(Urls, DependOnTheKindOfRequest) {
  const struct {
    int32_t kind;
    const char* byDefault;
    const char* onOwnServer;  // of a customer
    const char* announcedToUser;
    const char* announcedInMeeting;
    const char* announcedTwice;
  } kCases[] = {
      {0, "quro.example", "w.example", "w.example", "w.example", "w.example"},
      {1, "quro.example", "w.example", "w.example", "w.example", "w.example"},
      {888, "quro.example", "w.example", "w.example", "w.example", "w.example"},
      {3, "second.example", "w.example", "meeting.user", "meeting.meeting", "meeting.meeting"},
      {35, "second.example", "w.example", "meeting.user", "meeting.meeting", "meeting.meeting"},
      {25, "log.example", "w.example", "monitor.user", "monitor.meeting", "monitor.user"},
      {22, "files.example", "w.example", "log.user", "log.meeting", "log.user"},
      {147, "", "", "nws.user", "", "nws.user"},
  };
  const ServerDomainInfo user = Announced("user"), meeting = Announced("meeting");
  for (const auto& c : kCases) {
    const auto expect = [&](const char* host, bool isOwn, bool toUser, bool inMeeting) {
      CNVWebServiceContext context;
      if (isOwn) context.SetWebServer("https://w.example");
      if (toUser) context.SetDomainRecord(0, user);
      if (inMeeting) context.SetDomainRecord(1, meeting);
      EXPECT_EQ(context.GetWebServerURL(c.kind), WithHttps(host)) << "kind " << c.kind;
    };
    expect(c.byDefault, false, false, false);
    expect(c.onOwnServer, true, false, false);
    expect(c.announcedToUser, true, true, false);
    expect(c.announcedInMeeting, true, false, true);
    expect(c.announcedTwice, true, true, true);
  }
}

TEST_F(Urls, StartFromSettingPolicyOrDefault) {
  const struct {
    const char* setting;
    const char* policy3;
    const char* policy4;
    const char* expected;
  } kCases[] = {
      {"HTTP://W.example/", " x.gov.example", "", "HTTP://W.example/"},
      {"", " WWW.Gov.Example\n", "", "https://gov.example"},
      {"", "", "https://a.gov.example/x", "https://gov.example"},
      {"", "a.gov.example", "elsewhere.example", "https://quro.example"},
      {"", "gov.example", "", "https://quro.example"},
  };
  for (const auto& c : kCases) {
    Start({{{"QuroChat", "conf.webserver"}, c.setting}});
    SetPolicy(3, c.policy3);
    SetPolicy(4, c.policy4);
    EXPECT_EQ(CNVWebServiceContext().GetWebServerURL(), c.expected) << c.policy3;
  }
}

TEST_F(Urls, AreCompletedInTheirRecord) {
  CNVWebServiceContext context;
  EXPECT_EQ(context.GetPBXWebServerURL(), "");
  EXPECT_EQ(context.GetPollingServerURL(), "https://poll.example");
  ServerDomainInfo info;
  info.pbxWebDomain = "pbx.example";
  info.xaigDomain = "http://mail.example";
  info.onQuroDomain = "lobby.example";
  info.dasJoinDomain = "docs.example";
  context.SetDomainRecord(0, info);
  EXPECT_EQ(context.GetPBXWebServerURL(), "https://pbx.example");
  EXPECT_EQ(context.GetPBXWebServerURL(), "https://pbx.example");
  EXPECT_EQ(context.GetDomainRecord(0).pbxWebDomain, "https://pbx.example");
  EXPECT_EQ(context.GetMailServerURL(), "https://http://mail.example") << "callers rely on it";
  EXPECT_EQ(context.GetDocsServerURL(), "https://docs.example");
  EXPECT_EQ(context.GetNWSWebServerURL(62), "https://lobby.example");
  EXPECT_EQ(context.GetNWSWebServerURL(70), "https://quro.example");
}

TEST_F(Urls, AreCutToTheirServer) {
  CNVWebServiceContext context;
  Welm::CStringT base;
  EXPECT_TRUE(context.GetBaseURLFromURL("https://l.example:8443/a?b=c", 62, base));
  EXPECT_EQ(base, "https://l.example");
  EXPECT_TRUE(context.GetBaseURLFromURL("", 62, base));
  EXPECT_EQ(base, "https://quro.example");
  EXPECT_FALSE(context.GetBaseURLFromURL("l.example", 62, base));
}

TEST_F(Urls, OfCollectorsOutliveTheirMeeting) {
  CNVWebServiceContext context;
  context.SetCollectionOption(4, {.m_url = "meeting", .m_collectionOn = 1});
  context.SetCollectionOption(3, {.m_url = "", .m_imPerfLogOff = 1});
  context.SetDomainRecord(1, {});
  EXPECT_EQ(context.GetCollectionOption(4).m_url, "");
  EXPECT_EQ(context.GetCollectionOption(3).m_url, "meeting");
  EXPECT_EQ(context.GetCollectionOption(3).m_imPerfLogOff, 0);
  context.SetStandaloneCollectionOption({});
  EXPECT_EQ(context.GetCollectionOption(3).m_imPerfLogOff, 1);
  context.SetCollectionOption(3, {.m_url = "user"});
  EXPECT_EQ(context.GetCollectionOption(3).m_url, "user");
  EXPECT_EQ(context.GetCollectionOption(5).m_url, "");
}
