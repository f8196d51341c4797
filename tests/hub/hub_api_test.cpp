// The hub as the host reaches it: state, identity, servers and session.
#include <gmock/gmock.h>

#include "client_data.h"
#include "platform/stores.h"
#include "qWebService/hub.h"
#include "tests/support/recording_host.h"
#include "tests/support/started_host.h"
#include "tests/support/test_clock.h"
#include "url_parser.h"

using testing::ElementsAre;
using Welm::CStringT;

namespace {

struct Hub : CNVWebService {
  using HubCore::context;
  using HubCore::EmitRequestToRefreshSessionID;
  using HubCore::hasProxyDetectionEnded;
  using HubCore::ownOrigins;
  using HubCore::session;
};

struct ApiHost : RecordingHost {
  int64_t FilterValue(int32_t kind, int64_t value) override { return value * 2 + kind; }
  void OnClientTexts(CStringT& first, CStringT& second) override {
    Note("OnClientTexts", first, second);
    first = "a";
  }
  void OnRequestIssue(const CStringT& url, int32_t issue, uint32_t code) override {
    Note("OnRequestIssue", url, issue, code);
  }
  void ConfirmCertItem(const CertQuestion& question) override { Note("Confirm", question.url); }
};

struct HubApiTest : StartedHost {
  Hub hub;
  INVWebServiceAPI& api = hub;
  ApiHost host;
};

}  // namespace

TEST_F(HubApiTest, KeepsWhatTheHostGives) {
  EXPECT_EQ(api.PassThroughSinks(1, 5), 5);
  ApiHost second;
  api.AddSink(&host);
  api.AddSink(&second);
  EXPECT_EQ(api.PassThroughSinks(1, 5), 23);

  api.SetAccountObject(&host);
  EXPECT_EQ(api.GetAccountObject(), &host);
  CertQuestion question;
  question.url = "u";
  EXPECT_EQ(api.ForwardToAccountObject(question), 1);
  EXPECT_THAT(host.TakeNotes(), ElementsAre("Confirm(u)"));

  EXPECT_EQ(api.GetDataProtector(), nullptr);
  api.SetProtectionSecrets("one", "two");
  EXPECT_NE(api.GetDataProtector(), nullptr);
  CStringT hidden, text;
  EXPECT_TRUE(api.LocalDBEncode("t", hidden, 1));
  EXPECT_TRUE(api.GetCryptoUtil()->LocalDBDecode(hidden, text, 1));
  EXPECT_EQ(text, "t");

  CStringT device;
  EXPECT_TRUE(api.GetDeviceID(device));
  EXPECT_EQ(api.GetEscapedDeviceID().find_first_of("+/="), CStringT::npos);
}

TEST_F(HubApiTest, TellsTheStateOfTheSession) {
  TestClock clock;
  int64_t expiry = -1;
  const auto stateWith = [&](const char* id, int64_t seconds) {
    hub.session.SetMemo(kWebSessionMemo, id, seconds);
    return api.GetWebSessionState();
  };
  EXPECT_EQ(api.GetWebSessionState(), 0);
  EXPECT_EQ(stateWith("a", 181), 1);
  EXPECT_EQ(stateWith("a", 180), 2);
  EXPECT_EQ(stateWith("a", -10), 2);
  EXPECT_EQ(api.GetWebSessionID(expiry), Welm::CSensitiveStringT("a"));
  EXPECT_EQ(expiry, (clock.Now() - Welm::TimeDelta::FromSeconds(10)).ToMicroseconds());
  hub.session.GetMemo(kWebSessionMemo).m_expiry = {};
  EXPECT_EQ(api.GetWebSessionState(), 1);
  api.UpdateWebSessionStateFromMemo();
  EXPECT_EQ(api.GetWebSessionState(), 3);

  hub.session.GetMemo(kWebSessionMemo).m_value.Clear();
  EXPECT_EQ(api.GetWebSessionState(), 0);
  EXPECT_EQ(api.GetLastWebSessionID(), Welm::CSensitiveStringT("a"));
}

TEST_F(HubApiTest, RenewsTheSessionOnlyRightAfterADetection) {
  int renewals = 0;
  hub.EmitRequestToRefreshSessionID = [&] { return ++renewals; };
  hub.session.SetMemo(kWebSessionMemo, "a");
  api.UpdateWebSessionStateFromMemo();
  EXPECT_EQ(renewals, 1);
  CQuroSessionMemo& memo = hub.session.GetMemo(kWebSessionMemo);
  memo.m_refreshRunning = 0;
  memo.m_lastRefreshAttempt = {};
  hub.hasProxyDetectionEnded = true;  // in an earlier tick
  hub.OnIdle();
  EXPECT_EQ(renewals, 1);
}

TEST_F(HubApiTest, NamesServersAndEnvironments) {
  Welm::SetDeploymentForTesting(R"({"hosts": {"web": "w.example", "german": ["d1", "d2"],
      "web_suffixes": [".cn.example", ".quro.example"]}, "domains": {"development": ["dev.example"]}})");
  const std::pair<const char*, const char*> kCases[] = {
      {"", "aw1"},
      {"https://us4.quro.example", "us4"},
      {"https://us4.quro.example/", "aw1"},
      {"http://us4.quro.example", "aw1"},
      {"https://.quro.example", "aw1"},
      {"https://a.dev.example", "dev"},
  };
  for (const auto& [url, expected] : kCases) {
    CStringT name;
    api.GetEnvironmentName(url, name);
    EXPECT_EQ(name, expected) << url;
  }
  std::vector<CStringT> hosts = {"old"};
  api.GetDeDomainList(hosts);
  EXPECT_THAT(hosts, ElementsAre("d1", "d2"));

  EXPECT_EQ(api.GetNWSServerURL(), "");
  api.SetNWSDomain("nws.example");
  EXPECT_EQ(api.GetNWSServerURL(), "https://nws.example");
  EXPECT_EQ(api.GetWebServerURL(1, 0), "https://w.example");
  EXPECT_EQ(api.GetWebServerURL(1, 1), "");
  api.SetAccountURLSet({.webDomain = "fixed.example"});
  EXPECT_EQ(api.GetWebServerURL(1, 1), "fixed.example");
}

TEST_F(HubApiTest, ChecksInputAndParsesUrls) {
  Welm::SetDeploymentForTesting(R"({"domains": {"production": ["quro.example"]}})");
  const int32_t good = 102, bad = 98;
  const struct {
    const char* text;
    const int32_t* number;
    int32_t kind;
    bool passes;
  } kCases[] = {
      {"https://quro.example/x", nullptr, 1, true},
      {"https://other.example", nullptr, 1, false},
      {"123", nullptr, 2, true},
      {"1 3", nullptr, 2, false},
      {"", nullptr, 2, false},
      {"chrome", nullptr, 3, true},
      {"Chrome", nullptr, 3, false},
      {"", &good, 4, true},
      {"", &bad, 4, false},
      {"", nullptr, 4, false},
      {"123", &good, 5, false},
  };
  for (const auto& c : kCases) {
    EXPECT_EQ(api.CheckInputUrl(c.text, c.number, c.kind), c.passes) << c.kind << " " << c.text;
  }
  IUrlParser* parser = nullptr;
  EXPECT_FALSE(api.CreateUrlParser(nullptr));
  ASSERT_TRUE(api.CreateUrlParser(&parser));
  EXPECT_EQ(parser->SetURL("https://h.example/a"), 0);
  EXPECT_EQ(parser->GetHost(), "h.example");
  EXPECT_EQ(parser->release(), 0);
}

TEST_F(HubApiTest, RestoresItsServersAtTheStart) {
  const auto restart = [&](const char* endpoints) {
    Start({{{"QuroChat", "com.quro.equal.domain"}, "https://a.example;;https://b.example"}});
    Welm::GetQuroAppPropDataApi()->Write("q.config.endpoints", endpoints);
    Hub started;
    started.AddSink(&host);
    started.NotifyAfterInit();
    started.NotifyAfterInit();
    EXPECT_THAT(started.ownOrigins, ElementsAre("https://a.example", "https://b.example"));
    ServerDomainInfo info;
    static_cast<INVWebServiceAPI&>(started).GetServerDomainInfo(0, info);
    started.NotifyBeforeTerm();
    return info.xmpp + "|" + info.webDomain;
  };
  EXPECT_EQ(restart("x;2;3;4;5;6;7;8;9;10;v.example;N/A;13;14;"), "x|v.example");
  EXPECT_EQ(restart("x;2;3;4;5;6;7;8;9;10;v.example;N/A;13;"), "|");
  SetPolicy(60, "servers");
  EXPECT_EQ(restart("x;2;3;4;5;6;7;8;9;10;v.example;N/A;13;14;"), "|");
  EXPECT_THAT(host.TakeNotes(),
              ElementsAre("OnClientTexts(, )", "OnClientTexts(, )", "OnClientTexts(, )"));
}

TEST_F(HubApiTest, FindsTheServersOfTheLastSignInAgain) {
  ServerDomainInfo info;
  info.webDomain = "v.example";
  api.SetServerDomainInfo(2, info, 102);
  Hub next;
  next.NotifyAfterInit();
  ServerDomainInfo restored;
  static_cast<INVWebServiceAPI&>(next).GetServerDomainInfo(0, restored);
  EXPECT_EQ(restored.webDomain, "v.example");
}

TEST(HubCore, ReportsRequestsThatWentWrong) {
  using NV_webservice::httprequest::CHttpRequest;
  HubCore core;
  ApiHost host;
  core.sinks.Add(&host);
  core.context.SetWebServer("https://w.example");
  const struct {
    int32_t type, status;
    bool failed;
    const char* note;
  } kCases[] = {
      {7, 200, false, ""}, {7, 302, false, "OnRequestIssue(u, 2, 100000302)"},
      {1, 302, false, ""}, {1, 0, true, "OnRequestIssue(u, 3, 100000000)"},
      {7, 404, false, ""}, {17, 0, true, ""},
  };
  for (const auto& c : kCases) {
    CHttpRequest request(c.type, "u", 0);
    NV_webservice::httprequest::HttpReply reply;
    reply.status = c.status;
    const CStringT cookie = "set-cookie: qm_aid=" + std::to_string(c.status) + "; Path=/";
    reply.headerLines = {cookie, "Set-Cookie: other=2"};
    reply.redirectedTo = "https://w.example";  // others set no cookies
    request.EnableResponseHeaders();
    request.SetReply(reply);
    core.OnHttpRequestFinished(request, c.failed);
    const auto notes = host.TakeNotes();
    EXPECT_EQ(notes.empty() ? "" : notes[0], c.note) << c.type << " " << c.status;
  }
  EXPECT_EQ(core.context.GetCookieString(), "qm_aid=200;");
}

TEST(SinkList, MayChangeWhileItIsCalled) {
  int first = 1, second = 2, third = 3;
  SinkList<int> sinks;
  for (int* each : {&first, &second, &third}) sinks.Add(each);
  std::vector<int> called;
  for (int i = 0; i < 2; ++i) {
    sinks.ForEach([&](int& sink) {
      called.push_back(sink);
      if (&sink != &first) return;
      sinks.Remove(&first);
      sinks.Remove(&second);
      sinks.Add(&second);
    });
  }
  EXPECT_THAT(called, ElementsAre(1, 3, 3, 2));
}
