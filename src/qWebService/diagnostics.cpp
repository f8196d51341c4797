#include "qWebService/diagnostics.h"

#include "httprequest/transfer_log.h"
#include "qNet/url_request_client.h"

using namespace NV_webservice::httprequest;
using QuroProxy::ProxyConfig;
using QuroProxy::ProxyServerSpec;

namespace {

/// False for one that isn't set.
bool Describe(const ProxyServerSpec& proxy, Json::Value& json) {
  constexpr struct {
    QuroProxy::ProxyScheme scheme;
    const char* name;
  } kNames[] = {{QuroProxy::kDirectScheme, "direct"},
                {QuroProxy::kHttpScheme, "http"},
                {QuroProxy::kSocks4Scheme, "socket4"},
                {QuroProxy::kSocks5Scheme, "socket5"},
                {QuroProxy::kHttpsScheme, "https"}};
  for (const auto& [scheme, name] : kNames) {
    if (proxy.scheme != scheme) continue;
    json["schema"] = name;
    json["host"] = std::string(proxy.host);
    json["port"] = proxy.port;
    if (!proxy.user.empty()) json["user_name"] = std::string(TruncateHalfForLog(proxy.user));
    return true;
  }
  return false;
}

}  // namespace

Welm::CStringT CQuroNetDiagMgr::SendDiagnosticRequest(const Text& url, const Text& kind,
                                                      const Text& callId) {
  constexpr int32_t kWhole = 252, kUntilCertificate = 253;
  const bool isHeard = m_core.diagnosticSink && m_core.context.m_pAppInstance;
  if (!isHeard || !m_core.client || url.empty()) return {};

  auto request = std::make_unique<CHttpRequest>(kind == "custom" ? kUntilCertificate : kWhole, url,
                                                int32_t(kGet));
  ConnectionPolicy policy = ConnectionPolicy::ForBuilders();
  policy.diagnostics = 1;
  request->SetConnectionPolicy(policy);
  request->SetUserData(Text(kind + ";" + callId));
  const Text id = request->GetRequestID();
  return m_core.client->SubmitRequest(std::move(request)) ? id : Text();
}

int32_t CQuroNetDiagMgr::CancelDiagnosticRequest(const Text& requestId) {
  constexpr int32_t kCancelled = 1;
  if (m_core.hostClient) m_core.hostClient->CancelRequest(requestId, kCancelled);
  return 1;
}

void CQuroNetDiagMgr::GetKeyServiceDiagnosticDescription(Json::Value& description) {
  description["id"] = "webservice";
  description["description"] = "quro's key service diagnostic";
  Json::Value& outline = description["outline"] = Json::arrayValue;
  for (const char* name : {"curl_err_code", "curl_err_msg"}) outline.append(name);
}

int32_t CQuroNetDiagMgr::GetProxyReport(Json::Value& report) {
  if (!m_core.client) return 0;
  const ProxyConfig config = m_core.client->GetProxyManager().GetCurrentProxyConfig();
  if (!config.pac_url.empty()) {
    report["pac"] = std::string(config.pac_url);
    return 1;
  }
  constexpr struct {
    int32_t rules;
    const char* name;
    ProxyServerSpec ProxyConfig::*proxy;
  } kProxies[] = {{ProxyConfig::kOneProxy, "single_proxy", &ProxyConfig::single_proxy},
                  {ProxyConfig::kByScheme, "http_proxy", &ProxyConfig::proxy_for_http},
                  {ProxyConfig::kByScheme, "https_proxy", &ProxyConfig::proxy_for_https},
                  {ProxyConfig::kByScheme, "ftp_proxy", &ProxyConfig::proxy_for_ftp}};
  int32_t found = 0;
  for (const auto& [rules, name, proxy] : kProxies) {
    Json::Value described;
    if (config.rules_type != rules || !Describe(config.*proxy, described)) continue;
    report[name] = described;
    found = 1;
  }
  return found;
}
