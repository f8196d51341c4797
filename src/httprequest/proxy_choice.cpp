#include "httprequest/proxy_choice.h"

#include <algorithm>

#include "httprequest/transfer_log.h"
#include "platform/host_port.h"
#include "platform/log.h"

namespace NV_webservice::httprequest {
namespace {

constexpr long kAnyScheme = long(CURLAUTH_ANY);

/// Of the schemes that a proxy offers, the one that suits it best.
long BestScheme(long offered) {
  for (long scheme : {long(CURLAUTH_NTLM_WB), long(CURLAUTH_DIGEST_IE), long(CURLAUTH_NTLM),
                      long(CURLAUTH_DIGEST), long(CURLAUTH_BASIC)}) {
    if (offered & scheme) return scheme;
  }
  return offered & ~long(CURLAUTH_NEGOTIATE);
}

curl_proxytype CurlType(int32_t type) {
  switch (type) {
    case kSocks4Proxy:
      return CURLPROXY_SOCKS4;
    case kSocks5Proxy:
      return CURLPROXY_SOCKS5;
    case kHttpsProxy:
      return CURLPROXY_HTTPS;
    default:
      return CURLPROXY_HTTP;
  }
}

Welm::CStringT Address(const ProxyInfo& proxy) {
  return FormatHostPort(proxy.host, uint16_t(proxy.port));
}

void LogProblem(const char* problem, const ProxyInfo& proxy, const HttpRequestInfo& info) {
  Welm::Log(Welm::LogLevel::Info, "[CNVCUrlRequest::AddProxyInfo] ", problem,
            ", m_url.GetCData() = ", MaskURL(info.url), ", m_proxy_host.GetCData() = ", proxy.host,
            ", m_proxy_port = ", proxy.port);
}

}  // namespace

ProxyChoice::Way ProxyChoice::Choose(const HttpRequestInfo& info, IProxyQuestions* proxies) {
  const int32_t mode = info.forcedProxyMode ? info.forcedProxyMode : info.policy.proxyMode;
  const Way direct = mode == ConnectionPolicy::ProxyMandatory ? kRefused : kGo;
  if (!info.explicitProxy.empty()) return kGo;
  if (mode == ConnectionPolicy::NoProxy) return GoDirectly(kGo);

  if (!m_resolved) {
    const ProxyRoute route = proxies ? proxies->GetRoute(info.url, m_candidates) : kNoProxy;
    m_detectionPending = route == kDetectionRunning;
    if (route == kRouteComesLater) return kAskAgain;
    if (m_detectionPending && (m_directWayFailed || direct == kRefused)) return kAskAgain;
    m_directWayFailed = false;
    if (route != kProxiesFound || !SelectNextProxy()) return GoDirectly(direct);
    m_resolved = true;
  } else if (m_connectionFailed.exchange(false)) {
    LogProblem("FailedForProxyConnectionFailed ", m_current, info);
    std::erase_if(m_candidates, [&](const ProxyInfo& proxy) {
      return proxy.host == m_current.host && proxy.port == m_current.port &&
             proxy.type == m_current.type;
    });
    if (!SelectNextProxy()) return GoDirectly(direct);
  } else if (m_authNeeded.exchange(false)) {
    if (m_otherScheme.exchange(false)) {
      LogProblem("NeedPromptProxyAuth and no need to prompt AUTH", m_current, info);
      return kGo;
    }
    LogProblem("NeedPromptProxyAuth and need to prompt AUTH", m_current, info);
    const bool known =
        proxies && proxies->GetEscapedProxyCredentials(m_current.host, m_current.port,
                                                       m_current.user, m_current.password);
    if (!known) return GoDirectly(direct);
  }
  return m_current.type == kDirect ? direct : kGo;
}

void ProxyChoice::Follow(const ProxyChoice& other) {
  if (m_resolved) return;
  m_resolved = other.m_resolved;
  m_candidates = other.m_candidates;
  m_current = other.m_current;
  m_schemes = other.m_schemes;
}

ProxyChoice::Way ProxyChoice::GoDirectly(Way way) {
  m_current = {};
  return way;
}

bool ProxyChoice::SelectNextProxy() {
  m_authNeeded = m_otherScheme = m_schemeTried = false;
  if (m_candidates.empty()) return false;
  m_current = m_candidates.front();
  m_schemes = kAnyScheme;
  return true;
}

void ProxyChoice::Apply(CURL* handle, const HttpRequestInfo& info) const {
  // The choice has heeded the environment's exceptions where they count. Redirects follow it.
  curl_easy_setopt(handle, CURLOPT_NOPROXY, "");
  curl_easy_setopt(handle, CURLOPT_HTTPPROXYTUNNEL,
                   long(info.webSocket || !info.explicitProxy.empty()));
  if (!info.explicitProxy.empty()) {
    curl_easy_setopt(handle, CURLOPT_PROXYTYPE, long(CURLPROXY_HTTPS));
    curl_easy_setopt(handle, CURLOPT_PROXY, info.explicitProxy.c_str());
    return;
  }
  if (m_current.type == kDirect) {
    curl_easy_setopt(handle, CURLOPT_PROXY, "");  // none from the environment either
    return;
  }
  const std::string login =
      m_current.user.empty() ? ":" : m_current.user + ":" + m_current.password;
  curl_easy_setopt(handle, CURLOPT_PROXYTYPE, long(CurlType(m_current.type)));
  curl_easy_setopt(handle, CURLOPT_PROXY, Address(m_current).c_str());
  curl_easy_setopt(handle, CURLOPT_PROXYUSERPWD, login.c_str());
  curl_easy_setopt(handle, CURLOPT_PROXYAUTH, m_schemes);
  if (!Welm::IsLogging(Welm::LogLevel::Info)) return;
  Welm::Log(Welm::LogLevel::Info,
            "[CNVCUrlRequest::AddProxyInfo] Set CURLOPT_PROXY, str_hostport = ", Address(m_current),
            ", url.GetCData() = ", MaskURL(info.url));
}

void ProxyChoice::Judge(const Outcome& outcome, const HttpRequestInfo& info) {
  if (m_current.type == kDirect || !info.explicitProxy.empty()) return;
  if (!outcome.asksForLogin && info.policy.skipProxyProblemCheck) return;
  Welm::Log(Welm::LogLevel::Info,
            "[CNVCUrlRequest::AfterEmitRequest] Got problem:, (uint32_t)proxyConnectionCode = ",
            outcome.connectStatus, ", m_url=", MaskURL(info.url),
            ", (uint32_t)prevAuthType = ", uint32_t(m_schemes),
            ", m_proxy_host.GetCData() = ", m_current.host, ", m_proxy_port = ", m_current.port,
            " OS Error:", outcome.osError);

  const auto answered = [&](long status) {
    return outcome.status == status || outcome.connectStatus == status;
  };
  const bool serverAnswered = outcome.throughTunnel && outcome.status;
  if (serverAnswered && !outcome.asksForProxyLogin) return;

  const bool loginRefused = answered(401) || answered(407);
  const bool proxySpeaks = outcome.asksForProxyLogin || !info.policy.proxyAuthPolicy;
  const bool forbidden = answered(403) && (outcome.asksForLogin || outcome.asksForProxyLogin);
  if (loginRefused ? proxySpeaks : forbidden) {
    if (outcome.loginSchemes != m_schemes && !m_schemeTried) m_otherScheme = m_schemeTried = true;
    m_schemes = BestScheme(outcome.loginSchemes);
    m_authNeeded = true;
    return;
  }
  if (outcome.status == 401) return;  // only servers answer so
  if (outcome.requestLeft && !outcome.mayRepeat && !outcome.status) return;
  MarkConnectionFailed();
}

void ProxyChoice::MarkConnectionFailed() {
  m_connectionFailed = true;
  m_authNeeded = false;
}

}  // namespace NV_webservice::httprequest
