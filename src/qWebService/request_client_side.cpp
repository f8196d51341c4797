#include "qWebService/request_client_side.h"

#include <response.pb.h>

#include <algorithm>

#include "commuter/library.h"
#include "core/constants.h"
#include "httprequest/own_domains.h"
#include "httprequest/request_types.h"
#include "platform/files.h"
#include "platform/host.h"
#include "platform/log.h"
#include "platform/perf.h"
#include "platform/settings.h"
#include "proxy/proxy_manager_impl.h"
#include "qNet/emitters/response_reader.h"
#include "qWebService/time_limits.h"
#include "qWebService/web_request_report.h"
#include "telemetry/metrics_names.h"
#include "web_service_host_app.h"

using NV_webservice::EmitterFailure;
using NV_webservice::qBaseEmitter;

namespace {

constexpr int kProxyMandatoryInRacesPolicy = 66, kProxyMandatoryPolicy = 67;

constexpr auto kTypedReply =
    e_quro_perfmetrics_Perfmetrics_fetch_handler_event_base_request_handler;
constexpr auto kReply = e_quro_perfmetrics_Perfmetrics_fetch_handler_event_http_switch_handler;
constexpr Welm::PerfEvent kTypedRequestMeasure{.fetchHandler = kTypedReply};

template <size_t Count>
bool IsOneOf(int32_t type, const int32_t (&types)[Count]) {
  return std::ranges::find(types, type) != std::end(types);
}

}  // namespace

RequestClientSide::RequestClientSide(HubCore& core)
    : m_core(core),
      m_client(std::make_unique<qNet::qNetProxyMgr_Impl>(),
               std::make_unique<commuter::TransferLibrary>()) {
  m_client.SetInternalSink(this);
  m_client.SetUrlRequestSink(this);
  m_client.SetConnectionPKSink(this);
  m_client.SetEmitterFactory(&m_emitters);
  core.client = &m_client;
  core.hostClient = &m_client;
  core.emitters = &m_emitters;
}

void RequestClientSide::AfterInit() {
  m_client.NotifyAfterInit();
  if (Welm::IsPolicyOn(kProxyMandatoryPolicy)) m_client.WaitForProxyDetection();
}

// Requests on their way out and back.

void RequestClientSide::OnTypedRequestStart(BaseRequest&, const CHttpRequest& request) {
  constexpr const char* kTypeTag = "8";
  CWelmPerfTelemetry::AddPerfTelemetryStartWithID(
      kTypedRequestMeasure, {{kTypeTag, std::to_string(request.m_type)}}, request.GetRequestID());
}

bool RequestClientSide::OnTypedRequestDone(CHttpRequest& request, bool failed, BaseRequest& typed) {
  CWelmPerfTelemetry::AddPerfTelemetryEndWithID(kTypedRequestMeasure, {}, request.GetRequestID());
  static const char* const label = MetricsFetchHandlerEventToString(kTypedReply);
  const CWelmPerfTelemetryEventWStack scope("webservice", label, kTypedRequestMeasure);
  Reply reply(request, failed);
  m_core.typedRequests.Read(typed, reply);
  return true;
}

bool RequestClientSide::RequestDone(CHttpRequest& request, bool failed) {
  static const char* const label = MetricsFetchHandlerEventToString(kReply);
  const CWelmPerfTelemetryEventWStack scope("webservice", label, {.fetchHandler = kReply});
  return m_core.completions.Call(request, failed);
}

bool RequestClientSide::DecorateEmitterRequest(CHttpRequest& request, qBaseEmitter& emitter) {
  const bool isDecorated = m_core.context.AddCommonHeaders(request);
  if (!isDecorated) emitter.OnRequestFailed(EmitterFailure::NoCommonHeaders, &request);
  return isDecorated;
}

/// Activating an account signs its user in.
bool RequestClientSide::OnDelayedRequestDone(CHttpRequest& request, bool failed,
                                             qBaseEmitter& emitter, EmitterResult& result) {
  const bool isActivation = emitter.Entity().m_tag == "tag_uuid_activation_login";
  if (!isActivation || !m_core.ReadActivation) return false;
  if (m_core.ReadActivation(request, failed)) result = EmitterResult::SentAgain;
  return true;
}

void RequestClientSide::RequestDoneForEmitterRequest(CHttpRequest& request, bool failed,
                                                     qBaseEmitter&, int32_t pendingMode) {
  if (!(pendingMode & qBaseEmitter::kNoCommonHandling)) {
    m_core.OnHttpRequestFinished(request, failed);
  }
}

bool RequestClientSide::RequestDoneForEmitterEntity(CHttpRequest& request, qBaseEmitter& emitter,
                                                    int32_t pendingMode, EmitterResult& result) {
  const int32_t type = emitter.GetRequestType();
  const bool isOfTheModule = type > 50000 && type < 60000;
  auto* const reader = dynamic_cast<NV_webservice::qWebserviceBaseEmitterInterface*>(&emitter);
  if (!isOfTheModule || !reader || !emitter.Entity().m_protoReply) return false;
  if (!request.GetResponseDataSize()) {
    emitter.OnRequestFailed(EmitterFailure::EmptyReply, &request);
    return true;
  }
  com::norvane::webapp::proto::Response response;
  if (!response.ParseFromArray(request.GetResponseData(), int(request.GetResponseDataSize()))) {
    emitter.Entity().m_resultCode = ResultCode::kUnreadable;
    emitter.OnRequestFailed(EmitterFailure::UnreadableReply, &request);
    return true;
  }
  const bool isChecked = !(pendingMode & qBaseEmitter::kNoSessionCheck);
  if (isChecked && m_core.session.ResendForResultCode(request, response.result())) {
    result = EmitterResult::SentAgain;
  } else {
    result = reader->HandleResponse(request, response);
  }
  return true;
}

bool RequestClientSide::CheckRequestTimeout(const CHttpRequest& request, int64_t seconds) {
  const int64_t limit = TimeLimitOf(request);
  return limit && request.IsReadyToSend() && seconds >= limit;
}

/// The client has already written its lines to the log.
void RequestClientSide::DebugLogForRequest(const CHttpRequest& request, bool failed) {
  constexpr int32_t kCommentsOfThread = 1021;
  constexpr double kSlowSeconds = 5;
  const TransferStatistics_s& took = request.GetTransferStats();
  const bool isSlow =
      request.GetTypedRequestId() == kCommentsOfThread && took.totalTime > kSlowSeconds;
  if (isSlow && m_core.context.m_pAppInstance) m_core.context.m_pAppInstance->OnSlowRequest(took);

  if (!m_core.diagnosticSink) return;
  const auto outcome = request.GetHttpStatus() == 200 ? INetDiagnosticSink::kAnswered
                       : failed                       ? INetDiagnosticSink::kFailed
                                                      : INetDiagnosticSink::kRefused;
  ReportWebRequest(*m_core.diagnosticSink, request, outcome);
}

void RequestClientSide::OnRequestConnected(const CHttpRequest& request, bool failed) {
  const Welm::CStringT& address = request.GetLocalIP();
  if (failed || address.empty() || address == m_core.localAddress) return;
  const Welm::CStringT previous = std::exchange(m_core.localAddress, address);
  const CWelmPerfTelemetryStacks scope("webservice", "m_pAppInstance->NotifyLocalAddressChanged");
  INVWebServiceHostApp* const app = m_core.context.m_pAppInstance;
  if (app) app->NotifyLocalAddressChanged(previous, address);
}

// Trust and logins.

bool RequestClientSide::GetSSLVerifyInfo(SSLVerifyInfo& info, int32_t /*kind*/) {
  const CWelmPerfTelemetryStacks scope("webservice", "CNVWebService::GetSSLVerifyInfo");
  if (Welm::BAASecurity_IsEnabled()) {
    info.verify = 1;
    info.caBundlePath = Welm::CFileName::GetQuroResourcePath() + "/qcacert.pem";
    return true;
  }
  INVWebServiceHostApp* const app = m_core.context.m_pAppInstance;
  if (!app) return false;
  app->GetSSLVerifyInfo(info);
  info._legacyFingerprintWhitelist = m_trustedFingerprints;
  Welm::Log(Welm::LogLevel::Info, "[CNVWebService::GetSSLVerifyInfo] _legacyFingerprintWhitelist: ",
            m_trustedFingerprints);
  return true;
}

bool RequestClientSide::ConfirmCertItem(const CertQuestion& question) {
  INVWebServiceHostApp* const app = m_core.context.m_pAppInstance;
  if (app) app->ConfirmCertItem(question);
  return app != nullptr;
}

int32_t RequestClientSide::PromptToInputProxyAuth(const Welm::CStringT& host, int32_t port,
                                                  const Welm::CStringT& description) {
  constexpr int32_t kProxyLogin = 11;
  m_core.events.Add(kProxyLogin, "PromptToInputProxyAuth; [" + host + ":" + std::to_string(port) +
                                     "];description:" + description);
  m_core.sinks.Notify(&INVWebServiceSink::OnProxyCredentialPrompt, host, port, description);
  return 1;
}

// Races.

bool RequestClientSide::IsInChina() const {
  INVWebServiceHostApp* const app = m_core.context.m_pAppInstance;
  return app && app->GetOriginRegion() == 1;
}

bool RequestClientSide::IsRaceRequest(const CHttpRequest& request) {
  int32_t isSwitchedOff = 0;
  if (const auto* settings = Welm::GetAppContext(); settings && IsInChina()) {
    settings->Read("com.disable.connection.pk.status", isSwitchedOff);
  }
  if (isSwitchedOff) return false;

  constexpr int32_t kTypes[] = {1, 5, 6, 156, 421, 516, 535};
  constexpr int32_t kEntityTypes[] = {50010, 50014, 50015, 50016, 50017};
  return IsOneOf(request.m_type, kTypes) ||
         (request.m_type == NV_webservice::httprequest::kEmitterRequest &&
          IsOneOf(request.GetTypedRequestId(), kEntityTypes));
}

bool RequestClientSide::IsProxyMandatory() {
  return Welm::IsPolicyOn(kProxyMandatoryInRacesPolicy) || Welm::IsPolicyOn(kProxyMandatoryPolicy);
}

Welm::CStringT RequestClientSide::GetRaceAlternateURL(int32_t urlKind, int32_t raceKind) {
  using namespace NV_webservice::httprequest;
  constexpr int32_t kBetweenRegions = 2;
  if (!m_core.context.m_pAppInstance) return {};
  const Welm::CStringT url = m_core.context.GetWebServerURL(urlKind);
  if (raceKind != kBetweenRegions) return url;
  if (!IsInChina() || IsGovDomainURL(url) || IsDevDomainURL(url)) return {};
  if (IsRegionalDomainURL(url)) return g_CommercialWebHost;
  return IsCommercialDomainURL(url) ? g_RegionalWebHost : Welm::CStringT();
}
