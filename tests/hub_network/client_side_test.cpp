// What the hub answers to the request client.
#include <gmock/gmock.h>
#include <response.pb.h>

#include "client_data.h"
#include "httprequest/request_types.h"
#include "qNet/emitters/response_reader.h"
#include "qWebService/hub.h"
#include "qWebService/web_request_report.h"
#include "tests/support/recording_host.h"
#include "tests/support/started_host.h"
#include "tests/support/test_clock.h"
#include "tests/support/web_service.h"

using testing::ElementsAre;
using testing::IsEmpty;
using testing::Pair;
using testing::SizeIs;
using namespace NV_webservice;
using httprequest::CHttpRequest;

namespace {

struct Host : RecordingHost, IQuroClientData {
  Host() { Welm::SetQuroCommonInterface(kClassId, static_cast<IQuroClientData*>(this)); }
  ~Host() override { Welm::SetQuroCommonInterface(kClassId, nullptr); }

  int32_t GetOriginRegion() override { return region; }
  void GetSSLVerifyInfo(SSLVerifyInfo& info) override { info.caBundlePath = "bundle"; }
  void OnProxyCredentialPrompt(const Welm::CStringT& host, int32_t port,
                               const Welm::CStringT& description) override {
    Note("OnProxyCredentialPrompt", host, port, description);
  }
  void OnProxyDomainInfo(int32_t inMeeting, const ProxyDomainInfo_s& info) override {
    Note("OnProxyDomainInfo", inMeeting, info.webDomain, info.options.at("k"));
  }
  void ConfirmCertItem(const CertQuestion& question) override {
    Note("ConfirmCertItem", question.url);
  }
  void OnRequestIssue(const Welm::CStringT&, int32_t issue, uint32_t) override {
    Note("OnRequestIssue", issue);
  }
  void OnSlowRequest(const TransferStatistics_s& took) override {
    Note("OnSlowRequest", took.totalTime);
  }
  std::vector<CertItem> GetAcceptedCertificates() override { return accepted; }
  void AddAcceptedCertificate(const CertItem& item) override { Note("Accepted", item.fingerPrint); }

  int32_t region = 1;
  std::vector<CertItem> accepted;
};

struct ClientSide : StartedHost {
  ClientSide() {
    core.context.m_pAppInstance = &host;
    core.sinks.Add(&host);
  }
  Host host;
  HubCore core;
  RequestClientSide side{core};
};

TEST_F(ClientSide, SaysWhatMayRace) {
  const struct {
    int32_t type, entityType;
    bool races;
  } kCases[] = {{1, 0, true},       {535, 0, true},     {7, 0, false},      {888, 50015, false},
                {890, 50014, true}, {890, 50017, true}, {890, 50013, false}};
  for (const auto& test : kCases) {
    CHttpRequest request(test.type, "https://h/", httprequest::kGet);
    request.SetTypedRequestId(test.entityType);
    EXPECT_EQ(side.IsRaceRequest(request), test.races) << test.type << " " << test.entityType;
  }
  Start({{{"QuroChat", "com.disable.connection.pk.status"}, "1"}});
  const CHttpRequest module(535, "https://h/", httprequest::kGet);
  EXPECT_FALSE(side.IsRaceRequest(module));
  host.region = 0;
  EXPECT_TRUE(side.IsRaceRequest(module)) << "only asked for in China";

  for (const int policy : {66, 67}) {
    EXPECT_FALSE(side.IsProxyMandatory());
    SetPolicy(policy, "1");
    EXPECT_TRUE(side.IsProxyMandatory());
    SetPolicy(policy, "0");
  }
  EXPECT_FALSE(side.IsProxyMandatory());
}

/// Here it never ends, since nobody ticks.
TEST_F(ClientSide, LetsRequestsGoDuringALongDetectionOfProxiesWhereOnlyRacesUseThem) {
  TestClock clock;
  WebService web;
  SetPolicy(66, "1");
  side.AfterInit();
  clock.Advance(Welm::TimeDelta::FromSeconds(10));
  core.client->SubmitRequest(std::make_unique<CHttpRequest>(7, web.Url("/"), httprequest::kGet));
  for (int i = 0; i < 60'000 && web.Requests().empty(); ++i) {
    std::this_thread::sleep_for(std::chrono::milliseconds(1));
  }
  EXPECT_THAT(web.Requests(), SizeIs(1));
  side.BeforeTerm();
}

TEST_F(ClientSide, NamesTheOtherRegion) {
  Welm::SetDeploymentForTesting(R"({
      "hosts": {"web": "w.main.example", "regional_web": "w.cn.example"},
      "domains": {"government": ["gov.example"], "development": ["dev.example"],
                  "regional": ["cn.example"], "commercial": ["main.example", "cn.example"]}})");
  const std::pair<const char*, const char*> kCases[] = {
      {"https://w.main.example", "https://w.cn.example"},
      {"https://w.cn.example", "https://w.main.example"},
      {"https://w.gov.example", ""},
      {"https://w.dev.example", ""},
      {"https://else.example", ""},
  };
  for (const auto& [server, other] : kCases) {
    core.context.SetWebServer(server);
    host.region = 1;
    EXPECT_EQ(side.GetRaceAlternateURL(0, 2), other) << server;
    EXPECT_EQ(side.GetRaceAlternateURL(0, 1), server);
    host.region = 0;
    EXPECT_EQ(side.GetRaceAlternateURL(0, 2), "");
  }
}

TEST_F(ClientSide, LimitsTheWaitForAnAnswer) {
  const struct {
    int32_t type, typedRequest;
    int64_t seconds;  // 0: no limit
  } kCases[] = {{7, 0, 30},     {535, 0, 30},  {250, 0, 15},    {252, 0, 60},
                {82, 0, 0},     {83, 0, 60},   {888, 100, 30},  {888, 42, 15},
                {888, 201, 60}, {888, 158, 0}, {888, 12012, 0}, {890, 50015, 0}};
  for (const auto& test : kCases) {
    CHttpRequest request(test.type, "https://h/", httprequest::kGet);
    request.SetTypedRequestId(test.typedRequest);
    const auto isLateAfter = [&](int64_t seconds) {
      return side.CheckRequestTimeout(request, seconds);
    };
    EXPECT_EQ(isLateAfter(test.seconds ? test.seconds : 10000), test.seconds != 0) << test.type;
    EXPECT_FALSE(isLateAfter(test.seconds - 1)) << test.type << " " << test.typedRequest;
    request.SetDelay(1000);
    EXPECT_FALSE(isLateAfter(10000)) << "not sent yet";
  }
}

TEST_F(ClientSide, TellsWhomToTrust) {
  SSLVerifyInfo info;
  side.AddTrustedCertificate("AA;");
  EXPECT_TRUE(side.GetSSLVerifyInfo(info, 1));
  EXPECT_EQ(info.caBundlePath, "bundle");
  EXPECT_EQ(info._legacyFingerprintWhitelist, "AA;");
  core.context.m_pAppInstance = nullptr;
  EXPECT_FALSE(side.GetSSLVerifyInfo(info, 1));

  Welm::HostData secure;
  secure.securityMode = true;
  secure.resourceFolder = "/res";
  Welm::StartHost(secure);
  EXPECT_TRUE(side.GetSSLVerifyInfo(info, 1));
  EXPECT_EQ(info.caBundlePath, "/res/qcacert.pem");
}

TEST_F(ClientSide, KeepsCertificatesThatAreAcceptedForGood) {
  CNVWebService hub;
  CertItem item;
  item.fingerPrint = "AA";
  item.issuer = "I";
  hub.VTLSConfirmCertItem(item, 1, 1);
  EXPECT_THAT(host.TakeNotes(), IsEmpty()) << "it has no names";
  item.dnsNames = "h";
  hub.VTLSConfirmCertItem(item, 1, 0);
  hub.VTLSConfirmCertItem(item, 0, 1);
  EXPECT_THAT(host.TakeNotes(), IsEmpty());
  hub.VTLSConfirmCertItem(item, 1, 1);
  EXPECT_THAT(host.TakeNotes(), ElementsAre("Accepted(AA)"));
}

TEST_F(ClientSide, TrustsWhatWasAcceptedForGoodAfterARestart) {
  struct Hub : CNVWebService {
    using HubCore::client;
  };
  WebService foreign({.foreign_authority = true});
  Welm::CStringT certificate;
  const auto statusAfterStart = [&] {
    Hub hub;
    hub.NotifyAfterInit();
    CHttpRequest request(7, foreign.Url("/"), httprequest::kGet);
    hub.client->PerformRequestSync(request);
    certificate = request.GetCertInfo();
    return request.GetHttpStatus();
  };
  EXPECT_EQ(statusAfterStart(), 0);
  const size_t start = certificate.find(':') + 1;
  CertItem item;
  item.fingerPrint = certificate.substr(start, certificate.find(';') - start);
  item.requestHost = "127.0.0.1";
  host.accepted = {item};
  EXPECT_EQ(statusAfterStart(), 404);
}

TEST_F(ClientSide, PassesOnPromptsAndProxyDomains) {
  side.PromptToInputProxyAuth("p", 8080, "d");
  EXPECT_THAT(core.events.GetAll(), SizeIs(1));

  com::norvane::webapp::proto::Response reply;
  ProxyDomainInfo_s info;
  const CNVWebServiceContext::CHttpRequest request(1, "https://127.0.0.1/", 1);
  core.OnProxyDomainReceived(request, reply, 0, info);
  reply.mutable_proxydomain()->mutable_proxyserverdomain()->set_webdomain("w");
  const auto add = [&](const char* key, const char* value) {
    auto* const option = reply.mutable_proxydomain()->add_keyvaloptions();
    option->set_key(key);
    if (value) option->set_val(value);
  };
  add("k", "first");
  add("k", "v");
  add("k", nullptr);
  add("empty", "");
  core.SetAccountURLSet({.options = {{"of the last account", "x"}}});
  core.OnProxyDomainReceived(request, reply, 1, info);
  EXPECT_EQ(core.user.urls.webDomain, "w");
  EXPECT_THAT(core.user.urls.options, ElementsAre(Pair("empty", ""), Pair("k", "v")));
  EXPECT_THAT(host.TakeNotes(),
              ElementsAre("OnProxyCredentialPrompt(p, 8080, d)", "OnProxyDomainInfo(1, w, v)"));
}

TEST_F(ClientSide, ReportsCommentsThatComeSlowly) {
  for (const auto& [typedId, seconds] : {std::pair(1021, 5.0), {1021, 5.1}, {1020, 5.1}}) {
    CHttpRequest request(httprequest::kTypedRequest, "https://h/", httprequest::kGet);
    request.SetTypedRequestId(typedId);
    httprequest::HttpReply reply;
    reply.statistics.totalTime = seconds;
    request.SetReply(std::move(reply));
    side.DebugLogForRequest(request, false);
  }
  EXPECT_THAT(host.TakeNotes(), ElementsAre("OnSlowRequest(5.1)"));
}

TEST(WebRequestReport, NeedsBothPartsOfItsTag) {
  struct Sink : INetDiagnosticSink {
    void OnDiagnosticReport(const Welm::CStringT& kind, int32_t outcome,
                            const Json::Value& report) override {
      seen.push_back(kind + " " + std::to_string(outcome) + " " +
                     report["st_js_call_id"].asString() + " " + report["domain"].asString());
    }
    std::vector<std::string> seen;
  } sink;
  for (const char* tag : {"custom;7;8", "custom", ";7", "custom;"}) {
    CHttpRequest request(252, "https://h/", httprequest::kGet);
    httprequest::HttpReply reply;
    reply.diagnostics = std::make_shared<Json::Value>(Json::objectValue);
    request.SetReply(std::move(reply));
    request.SetUserData(Welm::CStringT(tag));
    ReportWebRequest(sink, request, INetDiagnosticSink::kAnswered);
  }
  EXPECT_THAT(sink.seen, ElementsAre("custom 2 7;8 https://h/"));
}

// Business calls through the hub.

struct Call : CallbackableEntity {
  std::shared_ptr<CallbackableEntity> Clone() const override { return nullptr; }
  void Invoke(CHttpRequest*) override { ++answers; }
  int answers = 0;
};

struct ReadingEmitter : qBaseEmitter, qWebserviceBaseEmitterInterface {
  ReadingEmitter(std::shared_ptr<CallbackableEntity> entity, std::string url)
      : qBaseEmitter(std::move(entity)), url(std::move(url)) {}
  RequestPtr ConstructRequest(bool& commonHeaders) override {
    commonHeaders = true;
    return std::make_unique<CHttpRequest>(httprequest::kEmitterRequest, url, httprequest::kGet);
  }
  EmitterResult OnRequestSucceeded(CHttpRequest&) override { return EmitterResult::Done; }
  void OnRequestFailed(EmitterFailure reason, CHttpRequest*) override {
    Entity().m_success = -int32_t(reason);
  }
  EmitterResult HandleResponse(CHttpRequest&,
                               const com::norvane::webapp::proto::Response& response) override {
    Entity().m_resultCode = response.result();
    Entity().m_success = 1;
    return EmitterResult::Done;
  }
  const std::string url;
};

struct BusinessCall : ClientSide {
  BusinessCall() {
    SetType(50007);
    call->m_protoReply = 1;
    side.AfterInit();
  }
  ~BusinessCall() override { side.BeforeTerm(); }
  void SetType(int32_t type) {
    call->m_entityType = type;
    core.emitters->Add(type, [this](auto entity) {
      return std::make_unique<ReadingEmitter>(entity, web.Url("/a"));
    });
  }
  static std::string Reply(int32_t result) {
    com::norvane::webapp::proto::Response response;
    response.set_result(result);
    return response.SerializeAsString();
  }
  void TickUntil(const std::function<bool()>& condition) {
    for (int i = 0; i < 60'000 && !condition(); ++i) {
      side.OnIdle(Welm::Time::Now());
      std::this_thread::sleep_for(std::chrono::milliseconds(1));
    }
    ASSERT_TRUE(condition());
  }

  WebService web;
  std::shared_ptr<Call> call = std::make_shared<Call>();
};

TEST_F(BusinessCall, GetsItsParsedReplyOrTheReasonWhyNot) {
  const struct {
    std::string body;
    int32_t success, result;
  } kCases[] = {{Reply(5), 1, 5}, {"", -7, 5}, {"\xff\xff", -6, 100}};
  int answers = 0;
  for (const auto& test : kCases) {
    web.On("/a", {.body = test.body});
    ASSERT_EQ(core.hostClient->SendRequestEntity(call), 1);
    TickUntil([&] { return call->answers > answers; });
    ++answers;
    EXPECT_EQ(call->m_success, test.success);
    EXPECT_EQ(call->m_resultCode, test.result);
  }
}

TEST_F(BusinessCall, TellsTheHostWhatWentWrong) {
  web.On("/a", {.status = 302});
  core.hostClient->SendRequestEntity(call);
  TickUntil([&] { return call->answers > 0; });
  EXPECT_THAT(host.TakeNotes(), testing::Contains("OnRequestIssue(2)"));

  WebService foreign({.foreign_authority = true});
  core.client->SubmitRequest(
      std::make_unique<CHttpRequest>(7, foreign.Url("/a"), httprequest::kGet));
  TickUntil([&] { return !host.Notes().empty(); });
  EXPECT_THAT(host.TakeNotes(), ElementsAre("ConfirmCertItem(" + foreign.Url("/a") + ")"));
}

TEST_F(BusinessCall, OfAnotherModuleReadsItsReplyItself) {
  web.On("/a", {.body = Reply(5)});
  int answers = 0;
  for (const auto& [type, result] : {std::pair(50000, 0), {50001, 5}, {59999, 5}, {60000, 0}}) {
    SetType(type);
    call->m_resultCode = 0;
    core.hostClient->SendRequestEntity(call);
    TickUntil([&] { return call->answers > answers; });
    ++answers;
    EXPECT_EQ(call->m_resultCode, result) << type;
  }
}

TEST_F(BusinessCall, OutlivesTheSessionThatItWasSentWith) {
  const auto isRenewed = std::make_shared<std::atomic<bool>>(false);
  web.InTurn("/a", {{.body = Reply(201), .after = isRenewed}, {.body = Reply(0)}});
  core.session.SetMemo(kWebSessionMemo, "old");
  core.hostClient->SendRequestEntity(call);
  TickUntil([&] { return web.Requests().size() == 1; });
  core.session.SetMemo(kWebSessionMemo, "new");
  *isRenewed = true;
  TickUntil([&] { return call->answers > 0; });
  EXPECT_EQ(call->answers, 1);
  EXPECT_EQ(call->m_success, 1);
  EXPECT_THAT(web.Requests(), SizeIs(2));
  EXPECT_THAT(web.Requests()[1].Header("Cookie"), testing::HasSubstr("qak=new"));
}

TEST_F(BusinessCall, OfAForeignServerSaysNothingAboutTheSession) {
  Welm::SetDeploymentForTesting("{}");
  web.On("/a", {.body = Reply(201)});
  core.session.SetMemo(kWebSessionMemo, "id");
  core.hostClient->SendRequestEntity(call);
  TickUntil([&] { return call->answers > 0; });
  EXPECT_THAT(web.Requests(), SizeIs(1));
}

TEST_F(BusinessCall, AgentsCancelTheirOwnAndSurviveTheHub) {
  web.On("/a", {.silent = true});
  WebRequestAgents agents;
  agents.Connect(core.hostClient);
  auto agent = agents.GetWebRequestAgent("one");
  EXPECT_EQ(agents.GetWebRequestAgent("one"), agent);
  EXPECT_EQ(agents.ReleaseWebRequestAgent("two"), 0);
  EXPECT_EQ(agent->SendRequest(call), 1);
  EXPECT_EQ(call->m_tag, "one");
  const auto other = std::make_shared<Call>();
  other->m_entityType = 50007;
  core.hostClient->SendRequestEntity(other);

  EXPECT_EQ(agents.ReleaseWebRequestAgent("one"), 1);
  EXPECT_NE(core.client->FindEmitter(call->m_requestId), nullptr) << "the host still has the agent";
  agent.reset();
  EXPECT_EQ(core.client->FindEmitter(call->m_requestId), nullptr);
  EXPECT_NE(core.client->FindEmitter(other->m_requestId), nullptr);

  agent = agents.GetWebRequestAgent("three");
  agents.Disconnect();
  EXPECT_EQ(agent->SendRequest(call), 0);
  EXPECT_EQ(agent->CancelRequests(0), 1);
}

TEST_F(BusinessCall, OfAnAgentEndsWithTheUserUnlessTheHostKeepsIt) {
  web.On("/a", {.silent = true});
  WebRequestAgents agents;
  agents.Connect(core.hostClient);
  const auto agent = agents.GetWebRequestAgent("one");
  ASSERT_EQ(agent->SendRequest(call), 1);
  agent->SetOption(0);
  agents.CancelCallsOfUser();
  EXPECT_NE(core.client->FindEmitter(call->m_requestId), nullptr);
  agent->SetOption(1);
  agents.CancelCallsOfUser();
  EXPECT_EQ(core.client->FindEmitter(call->m_requestId), nullptr);
}

}  // namespace
