#include "qWebService/hub_api.h"

#include <cstring>

#include "client_data.h"
#include "crypto/core/hashes.h"
#include "crypto/encodings.h"
#include "httprequest/own_domains.h"
#include "httprequest/user_agent.h"
#include "platform/capabilities.h"
#include "platform/deployment.h"
#include "platform/host.h"
#include "platform/quarantine.h"
#include "qNet/url_request_client.h"
#include "requests/log_files.h"
#include "web_service_host_app.h"

// The host.

int HubApi::AddSink(INVWebServiceSink* sink) {
  m_core.sinks.Add(sink);
  return 1;
}

int HubApi::RemoveSink(INVWebServiceSink* sink) {
  m_core.sinks.Remove(sink);
  return 1;
}

int64_t HubApi::PassThroughSinks(int32_t kind, int64_t value) {
  m_core.sinks.ForEach([&](INVWebServiceSink& sink) { value = sink.FilterValue(kind, value); });
  return value;
}

int HubApi::ForwardToAccountObject(const CertQuestion& question) {
  if (auto* const app = GetAccountObject()) app->ConfirmCertItem(question);
  return 1;
}

// Identity and keys.

HubApi::Text HubApi::GetHttpUserAgent() {
  return NV_webservice::httprequest::GetHttpUserAgent();
}

HubApi::Text HubApi::GetEscapedClientGUIDText() {
  return crypto::UrlEscape(GetClientGUID());
}

bool HubApi::GetDeviceID(Text& id) {
  id = Context().GetDeviceID();
  return !id.empty();
}

HubApi::Text HubApi::GetEscapedDeviceID() {
  return crypto::UrlEscape(Context().GetDeviceID());
}

int HubApi::SetProtectionSecrets(const Text& secret, const Text& secondSecret) {
  m_core.crypto.SetProtectionSecrets(secret, secondSecret);
  return 1;
}

quro_data::IDataProtector* HubApi::GetDataProtector() {
  return m_core.crypto.IsKeyReady() ? &m_core.crypto : nullptr;
}

int HubApi::HmacSha256Base64(const Text& message, const Text& key, char* text, int& length) {
  if (message.empty() || key.empty()) return 0;
  const Text code = crypto::ToBase64(crypto::HmacSha256(message, key));
  memcpy(text, code.c_str(), code.size() + 1);
  length = int(code.size());
  return 1;
}

// Servers.

HubApi::Text HubApi::GetWebServerURL(int32_t forMeetings, int32_t useFixed) {
  constexpr int32_t kMeetingKind = 6;
  return useFixed ? m_core.user.urls.webDomain
                  : Context().GetWebServerURL(forMeetings ? kMeetingKind : 0);
}

HubApi::Text HubApi::GetNWSServerURL() {
  constexpr int32_t kServiceKind = 148;
  return Context().GetWebServerURL(kServiceKind);
}

bool HubApi::GetServerDomainInfo(int32_t ofMeetings, ServerDomainInfo& info) {
  info = Context().GetDomainRecord(ofMeetings);
  return true;
}

HubApi::Text HubApi::GetLogFilesURLCopy() {
  return GetRegionalLogFilesURL(Context());
}

void HubApi::GetDeDomainList(std::vector<Text>& hosts) {
  hosts = Welm::DeploymentList("hosts", "german");
}

void HubApi::GetEnvironmentName(const Text& url, Text& name) {
  name = NV_webservice::httprequest::IsDevDomainURL(url) ? "dev" : "aw1";
  const size_t scheme = url.find("https://");
  if (name == "dev" || scheme == url.npos) return;
  const std::string_view host = std::string_view(url).substr(scheme + 8);
  for (const Text& suffix : Welm::DeploymentList("hosts", "web_suffixes")) {
    if (!host.ends_with(suffix)) continue;
    if (host.size() > suffix.size()) name = host.substr(0, host.size() - suffix.size());
    return;
  }
}

int HubApi::GetCollectionOption(int32_t channel, MonitorLogCollectorConfig& option) {
  option = Context().GetCollectionOption(channel);
  return 1;
}

int HubApi::SetCollectionOption(int32_t channel, const MonitorLogCollectorConfig& option) {
  Context().SetCollectionOption(channel, option);
  return 1;
}

int32_t HubApi::SetStandaloneCollectionOption(const MonitorLogCollectorConfig& option) {
  Context().SetStandaloneCollectionOption(option);
  return option.m_extra2;
}

// The session.

int32_t HubApi::GetWebSessionState() {
  const CQuroSessionMemo& session = m_core.session.GetMemo(kWebSessionMemo);
  if (session.m_value.IsEmpty()) return 0;
  if (session.m_state == CQuroSessionMemo::kInUse) return 3;
  if (session.m_state != CQuroSessionMemo::kNew) return 0;
  return session.IsExpiringSoon(Welm::Time::Now()) ? 2 : 1;
}

const HubApi::Secret& HubApi::GetWebSessionID(int64_t& expiry) {
  const CQuroSessionMemo& session = m_core.session.GetMemo(kWebSessionMemo);
  expiry = session.m_expiry.ToMicroseconds();
  return session.m_value;
}

const HubApi::Secret& HubApi::GetLastWebSessionID() {
  const CQuroSessionMemo& session = m_core.session.GetMemo(kWebSessionMemo);
  return session.m_value.IsEmpty() ? session.m_lastValue : session.m_value;
}

int HubApi::UpdateWebSessionState(const Secret& id) {
  return m_core.session.UpdateWebSessionState(id);
}

// Requests under way.

int32_t HubApi::SendTypedRequest(BaseRequest* request, int32_t option) {
  return m_core.client->SendTypedRequest(request, option);
}

BaseRequest* HubApi::CancelTypedRequest(const Text& requestId, int32_t mode) {
  return m_core.client->CancelTypedRequest(requestId, mode);
}

std::vector<HubApi::Text> HubApi::FindPendingRequestIDs(
    const std::function<bool(const BaseRequest&)>& isMeant) {
  return m_core.client->GetOpenRequests().ListSent(isMeant);
}

int32_t HubApi::EmitRequest(std::shared_ptr<NV_webservice::CallbackableEntity> entity) {
  return m_core.hostClient->SendRequestEntity(std::move(entity));
}

int32_t HubApi::CancelRequestsByTag(const Text& tag, int32_t keep) {
  return m_core.hostClient->CancelRequestsByTag(tag, keep);
}

void HubApi::VTLSConfirmCertItem(const CertItem& item, int32_t accept, int32_t permanent) {
  constexpr int32_t kCertificateDecision = 16;
  m_core.events.Add(kCertificateDecision,
                    "VTLSEnd; SN:" + item.serialNumber + ";ISSUER:" + item.issuer +
                        ";CAFP:" + item.caFingerPrint + ";FP:" + item.fingerPrint +
                        ";Host:" + item.requestHost + ";Accept:" + std::to_string(accept) +
                        ";Permanent:" + std::to_string(permanent));
  auto* const data =
      static_cast<IQuroClientData*>(Welm::GetQuroCommonInterface(IQuroClientData::kClassId));
  if (data && accept && permanent && item.IsConfirmable()) data->AddAcceptedCertificate(item);
  m_core.hostClient->VTLS_ConfirmAcceptCertItem(item, accept, permanent);
}

void HubApi::SetHostEntryList(const std::vector<CertItem>& accepted) {
  m_core.client->AddAcceptedCertificates(accepted);
}

void HubApi::SetRunnerFlags(uint64_t flags) {
  m_core.client->SetRunnerOptions(uint32_t(flags));
}

void HubApi::PostToClientThread(const Text& requestId, int32_t reason) {
  m_core.hostClient->CancelRequest(requestId, reason);
}

void HubApi::QueueTransferCommand(const Text& requestId, int32_t reason) {
  m_core.hostClient->CancelRunnerRequest(requestId, reason);
}

void HubApi::SetWorkersFlag() {
  m_core.hostClient->PauseAllRequests();
}

void HubApi::ClearWorkersFlag() {
  m_core.hostClient->ResumeAllRequests();
}

void HubApi::SetWorkersSecondFlag() {
  m_core.hostClient->WaitForProxyDetection();
}

int HubApi::QuarantineFile1(const Text& path) {
  return Welm::SetQuarantineAttribute(path) == Welm::kMarked;
}

// Capabilities.

void HubApi::AddClientCap(uint32_t capability) {
  qNetUtils_AddCapToClientCapMap(capability);
}

void HubApi::RemoveClientCap(uint32_t capability) {
  qNetUtils_RemoveCapFromClientCapMap(capability);
}

HubApi::Text HubApi::GetDefaultClientCap() {
  return qNetUtils_GetDefaultClientCap(0);
}
