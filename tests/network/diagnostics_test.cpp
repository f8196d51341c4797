// What a host learns about the network when it asks.
#include <gmock/gmock.h>

#include "generic_message_sink.h"
#include "platform/json.h"
#include "qWebService/hub.h"
#include "tests/support/desktop_proxies.h"
#include "tests/support/recording_host.h"
#include "tests/support/started_host.h"
#include "tests/support/test_clock.h"
#include "tests/support/web_service.h"

using testing::Contains;
using testing::ElementsAre;
using testing::IsEmpty;

namespace {

struct Reports : RecordingHost, IGenericMessageSink, INetDiagnosticSink, INetDiagnosticListener {
  void OnGetMessageDone(const Welm::CStringT&, int32_t result) override {
    Note("OnGetMessageDone", result);
  }
  void OnPostMessageDone(const Welm::CStringT&, int32_t) override {}
  void OnDiagnosticRecord(const Welm::CStringT& key, int32_t kind,
                          const Welm::CStringT& record) override {
    Note("OnDiagnosticRecord", key, kind, record);
  }
  void OnDiagnosticReport(const Welm::CStringT& kind, int32_t outcome,
                          const Json::Value& report) override {
    Note("OnDiagnosticReport", kind, outcome, report["st_js_call_id"].asString(),
         report["curl_err_code"].asInt());
  }
};

struct Diagnostics : StartedHost {
  Diagnostics() {
    hub.NotifyAfterInit();
    hub.SetAccountObject(&host);
  }
  std::vector<std::string> NextNotes(TestClock* clock = nullptr) {
    for (int i = 0; i < 60000 && host.Notes().empty(); ++i) {
      if (clock) clock->Advance(Welm::TimeDelta::FromMilliseconds(100));
      hub.OnIdle();
      std::this_thread::sleep_for(std::chrono::milliseconds(1));
    }
    return host.TakeNotes();
  }

  DesktopProxies desktop;
  WebService web;
  Reports host;
  CNVWebService hub;
  IqWebServiceNetDiagnostic& diagnostics = hub;
};

TEST_F(Diagnostics, ReportTransfers) {
  EXPECT_EQ(diagnostics.SendDiagnosticRequest(web.Url("/a"), "x", "7"), "") << "nobody hears of it";
  diagnostics.SetDiagSink(&host);
  EXPECT_EQ(diagnostics.SendDiagnosticRequest("", "x", "7"), "");

  web.On("/a", {.body = "hello"});
  const auto send = [&] { return diagnostics.SendDiagnosticRequest(web.Url("/a"), "x", "7"); };
  EXPECT_NE(send(), "");
  EXPECT_THAT(NextNotes(), ElementsAre("OnDiagnosticReport(x, 2, 7, 0)",
                                       "NotifyLocalAddressChanged(, 127.0.0.1)"));
  EXPECT_EQ(hub.GetLocalAddress(), "127.0.0.1");
  EXPECT_NE(send(), "");
  EXPECT_THAT(NextNotes(), ElementsAre("OnDiagnosticReport(x, 2, 7, 0)"));

  web.On("/a", {.delay_ms = 50});
  const auto cancelled = send();
  send();
  diagnostics.CancelDiagnosticRequest(cancelled);
  EXPECT_THAT(NextNotes(), ElementsAre("OnDiagnosticReport(x, 2, 7, 0)"));
  for (int i = 0; i < 100; ++i) {
    hub.OnIdle();
    std::this_thread::sleep_for(std::chrono::milliseconds(1));
  }
  EXPECT_THAT(host.TakeNotes(), IsEmpty());
}

TEST_F(Diagnostics, ReportTransfersWithoutAnAnswerToo) {
  constexpr int kProxyMandatoryPolicy = 67;
  TestClock clock;
  diagnostics.SetDiagSink(&host);
  web.On("/a", {.silent = true});
  const auto send = [&] { return diagnostics.SendDiagnosticRequest(web.Url("/a"), "x", "7"); };
  EXPECT_NE(send(), "");
  EXPECT_THAT(NextNotes(&clock), ElementsAre("OnDiagnosticReport(x, 3, 7, 0)"));
  SetPolicy(kProxyMandatoryPolicy, "1");
  EXPECT_NE(send(), "");
  EXPECT_THAT(NextNotes(&clock), ElementsAre("OnDiagnosticReport(x, 1, 7, 1)"));
}

TEST_F(Diagnostics, EndForTheMessageSinkToo) {
  diagnostics.SetDiagSink(&host);
  hub.SetHostInterface1(&host);
  web.On("/a", {.status = 404});
  EXPECT_NE(diagnostics.SendDiagnosticRequest(web.Url("/a"), "x", "7"), "");
  EXPECT_THAT(NextNotes(), Contains("OnGetMessageDone(100000404)"));
}

TEST_F(Diagnostics, NeedOnlyTheCertificateWhenThatIsTheQuestion) {
  diagnostics.SetDiagSink(&host);
  EXPECT_NE(diagnostics.SendDiagnosticRequest(web.Url("/a"), "custom", "7"), "");
  EXPECT_THAT(NextNotes(), ElementsAre("OnDiagnosticReport(custom, 1, 7, 0)"));
  EXPECT_THAT(web.Requests(), IsEmpty());
}

TEST_F(Diagnostics, PassOnWhatTheModuleFindsOutItself) {
  HubCore core;
  CQuroNetDiagMgr manager(core);
  const auto run = [&] {
    return core.RunNetDiagHandler("k", INetDiagnosticListener::kStart, "{}");
  };
  EXPECT_FALSE(run());
  manager.SetListener(&host);
  EXPECT_TRUE(core.HasNetDiagHandler());
  EXPECT_TRUE(run());
  manager.ClearListener();
  EXPECT_FALSE(core.HasNetDiagHandler());
  EXPECT_FALSE(run());
  EXPECT_THAT(host.TakeNotes(), ElementsAre("OnDiagnosticRecord(k, 0, {})"));
}

TEST_F(Diagnostics, ReportProxiesWithoutTheirLogins) {
  struct {
    QuroProxy::ClientProxySettings settings;
    const char* report;
  } const cases[] = {
      {{.named_proxy = "secret:pass@a:1"},
       R"({"single_proxy":{"host":"a","port":1,"schema":"http","user_name":"sec..."}})"},
      {{.named_proxy = "https=socks4://b"},
       R"({"https_proxy":{"host":"b","port":1080,"schema":"socket4"}})"},
      {{.pac_url = "http://p/x.pac", .named_proxy = "a"}, R"({"pac":"http://p/x.pac"})"},
      {{.auto_detect = 1}, "null"},
      {{.named_proxy = "socks=b"}, "null"},
  };
  for (const auto& [settings, expected] : cases) {
    hub.SetClientProxySettings(settings);
    Json::Value report;
    const std::string wanted = expected;
    EXPECT_EQ(diagnostics.GetProxyReport(report), wanted != "null");
    EXPECT_EQ(Welm::WriteJson(report), wanted);
  }
}

}  // namespace
