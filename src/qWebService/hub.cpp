#include "qWebService/hub.h"

#include <ranges>

#include "areas/calls/calls.h"
#include "areas/catalogue/catalogue.h"
#include "client_data.h"
#include "core/endpoints.h"
#include "core/identity.h"
#include "httprequest/capabilities.h"
#include "platform/capabilities.h"
#include "platform/deployment.h"
#include "platform/host.h"
#include "platform/log.h"
#include "platform/perf.h"
#include "platform/settings.h"
#include "platform/stores.h"
#include "requests/http_call.h"
#include "telemetry/metrics_names.h"

/// All parts want the core, which is the first of them.
CNVWebService::CNVWebService() : CNVWebService(static_cast<HubCore&>(*this)) {}

CNVWebService::CNVWebService(HubCore& core)
    : AccountApi(core),
      BizApi(core),
      ChatFiles(core),
      ChatServices(core),
      ClientLogs(core),
      ClientServices(core),
      CloudDocuments(core),
      EncodingsApi(core),
      FileServices(core),
      HubApi(core),
      Links(core),
      Marketplaces(core),
      MeetingApi(core),
      ModelFactory(core),
      ModuleRequests(core),
      MonitorLogApi(core),
      Notes(core),
      PhoneApi(core),
      ProviderClients(core),
      ProxyService(core),
      CQuroNetDiagMgr(core),
      m_requestClient(*this),
      m_detectionNotice(*this),
      m_clientLogs(*this) {
  constexpr uint64_t kFirstCapabilities = 0x73318A97534057B7;
  qNetUtils_InitDefaultClientCap(DefaultClientCapabilities);
  qNetUtils_InitClientCapCurrent(kFirstCapabilities);

  AddCatalogue(typedRequests);
  ServeCalls(*this);
  ServeHttpCalls(*this);
  SetServices([&core](std::weak_ptr<qWebRequestAgent> agent) {
    return std::make_shared<BizServices>(core, std::move(agent));
  });
  m_networkMonitor.AddListener(m_detectionNotice);
  // Those of the areas are there already, and have their turn later.
  services.insert(services.begin(),
                  {&m_requestClient, &m_networkMonitor, &m_detectionNotice, &m_dnsLookups,
                   &m_clientLogs, &session, &GetMonitorLogs(), &m_agentsOfUser});
  services.push_back(&GetPBXWebService());
  GetPBXWebService().SetFileService(&PhoneFileService());
}

CNVWebService::~CNVWebService() {
  NotifyBeforeTerm();
  qNetUtils_UnitDefaultClientCap();
}

void CNVWebService::NotifyAfterInit() {
  const CWelmPerfTelemetryStacks scope("webservice", "CNVWebService::NotifyAfterInit");
  if (m_running) return;
  m_running = true;
  worker = Welm::QuroWorkerFactory::MakeWorker();
  if (!worker->Start()) {
    Welm::Log(Welm::LogLevel::Info,
              "[CNVWebService::NotifyAfterInit] failed to start general worker.");
  }
  // A new installation stores them now, and not with the user's first request.
  worker->Post([] {
    ClientIdentity identity;
    identity.GetDeviceID();
    identity.GetClientId2();
    identity.GetClientGUID(nullptr);
  });
  ReadOwnOrigins();
  RestoreServerDomains();
  context.UpdateServerKeyInfo();
  AskHost();
  for (HubService* service : services) service->AfterInit();
  WebRequestAgents::Connect(hostClient);
}

void CNVWebService::ReadOwnOrigins() {
  Welm::CStringT list, origin;
  if (const auto* settings = Welm::GetAppContext()) settings->Read("com.quro.equal.domain", list);
  for (int next = list.Tokenize(';', 0, origin); next; next = list.Tokenize(';', next, origin)) {
    if (!origin.empty()) ownOrigins.push_back(origin);
  }
  for (const Welm::CStringT& fixed : Welm::DeploymentList("hosts", "own_origins")) {
    ownOrigins.push_back(fixed);
  }
}

/// Unless a policy names the servers.
void CNVWebService::RestoreServerDomains() {
  constexpr int kServersPolicy = 60;
  auto* const store = Welm::GetQuroAppPropDataApi();
  if (!store || !Welm::QueryStringPolicyValueFromMemory(kServersPolicy).empty()) return;
  ServerDomainInfo info;
  if (!ReadEndpoints(store->Read("q.config.endpoints"), info)) return;
  HubCore::SetServerDomainInfo(0, info, 102);
}

void CNVWebService::AskHost() {
  Welm::CStringT first, second;
  sinks.ForEach([&](INVWebServiceSink& sink) { sink.OnClientTexts(first, second); });
  auto* const data =
      static_cast<IQuroClientData*>(Welm::GetQuroCommonInterface(IQuroClientData::kClassId));
  if (!data) return;
  const std::vector<CertItem> accepted = data->GetAcceptedCertificates();
  if (!accepted.empty()) SetHostEntryList(accepted);
}

void CNVWebService::NotifyBeforeTerm() {
  sinks.Clear();  // first, so that none is called while everything stops
  if (!m_running) return;
  m_running = false;
  WebRequestAgents::Disconnect();
  typedRequests.BeforeTerm();
  m_requestClient.BeforeTerm();  // before the others wait for the worker, which may detect proxies
  for (HubService* service : std::views::reverse(services)) service->BeforeTerm();
  EndCaptcha(*this);  // nobody hears of its downloads any more
  ownOrigins.clear();
  worker.reset();
  // What the worker's last jobs posted refers to code that may be unloaded soon.
  Welm::QuroWorkerFactory::GetDefaultMessageLoop().Drain();
}

void CNVWebService::NotifyAppActive() {
  for (HubService* service : services) service->AppActive();
}

void CNVWebService::NotifyAppInActive() {
  for (HubService* service : services) service->AppInActive();
}

bool CNVWebService::NotifyNetworkStateChanged(uint32_t state, uint32_t /*flag*/) {
  const bool isNetworkUp = state == 0;
  for (HubService* service : services) service->NetworkChanged(isNetworkUp);
  return isNetworkUp;
}

void CNVWebService::OnIdle() {
  constexpr auto kTick = e_quro_perfmetrics_Perfmetrics_heartbeat_event_webservice_heartbeat;
  const CWelmPerfTelemetryEventWStack scope("webservice", MetricsHeartBeatEventToString(kTick),
                                            {.heartbeat = kTick});
  Welm::QuroWorkerFactory::GetDefaultMessageLoop().Drain();
  hasProxyDetectionEnded = false;
  for (HubService* service : services) service->OnIdle(Welm::Time::Now());
  Welm::FlushLog();
}
