#include "proxy/proxy_manager_impl.h"

#include "crypto/encodings.h"
#include "httprequest/transfer_log.h"
#include "platform/host_port.h"
#include "platform/log.h"

namespace qNet {

using namespace NV_webservice::httprequest;
using QuroProxy::ProxyProvider;

void qNetProxyMgr_Impl::Start(QuroProxy::IProxyProviderSink* sink) {
  m_sink = sink;
  m_credentials.Load();
  Welm::Worker* worker = sink ? sink->GetDetectWorker() : nullptr;
  if (!worker) {
    if (!m_ownWorker) m_ownWorker = Welm::QuroWorkerFactory::MakeWorker();
    worker = m_ownWorker.get();
    worker->Start();
  }
  m_provider->Start(*worker);
}

void qNetProxyMgr_Impl::Stop() {
  m_provider->Stop();
  m_ownWorker.reset();
  m_sink = nullptr;
  m_refusals.TakeAll();
}

void qNetProxyMgr_Impl::HeartBeat(Welm::Time now) {
  for (const Refusal& refusal : m_refusals.TakeAll()) {
    if (m_sink) m_sink->PromptToInputProxyAuth(refusal.host, refusal.port, {});
  }
  m_provider->HeartBeat(now);
}

// The way to a URL.

ProxyRoute qNetProxyMgr_Impl::GetRoute(const Welm::CStringT& url, std::vector<ProxyInfo>& proxies) {
  return FindRoute(url, false, proxies);
}

int32_t qNetProxyMgr_Impl::GetProxiesForURL(const Welm::CStringT& url,
                                            std::vector<ProxyInfo>& proxies) {
  return FindRoute(url, true, proxies);
}

ProxyRoute qNetProxyMgr_Impl::FindRoute(const Welm::CStringT& url, bool mayWait,
                                        std::vector<ProxyInfo>& proxies) {
  proxies.clear();
  QuroProxy::ProxyWay way;
  switch (m_provider->FindWay(url, mayWait, way)) {
    case ProxyProvider::kDetecting:
      return kDetectionRunning;
    case ProxyProvider::kDeciding:
      return kRouteComesLater;
    case ProxyProvider::kFound:
      break;
  }
  bool hasDirect = false;
  for (const QuroProxy::ProxyServerSpec& proxy : way) {
    const bool isDirect = proxy.scheme == QuroProxy::kDirectScheme;
    if (isDirect && &proxy == &way.front()) continue;
    hasDirect |= isDirect;
    proxies.push_back(WithLogin(proxy));
  }
  if (proxies.empty()) return kNoProxy;
  if (!hasDirect) proxies.emplace_back();  // the last resort
  if (Welm::IsLogging(Welm::LogLevel::Info)) {
    Welm::Log(Welm::LogLevel::Info, "[ProxyProvider::GetProxyForURL] GetProxyForURL, return proxy:",
              FormatHostPort(proxies.front().host, uint16_t(proxies.front().port)),
              " for URL:", MaskURL(url));
  }
  return kProxiesFound;
}

ProxyInfo qNetProxyMgr_Impl::WithLogin(const QuroProxy::ProxyServerSpec& proxy) {
  ProxyInfo info{QuroProxy::ToProxyType(proxy.scheme), proxy.host, proxy.port};
  if (info.type == kDirect) return info;
  if (!proxy.user.empty() && !m_credentials.Find(info.host, info.port)) {
    m_credentials.Store(info.host, info.port, {proxy.user, proxy.password});
  }
  GetEscapedProxyCredentials(info.host, info.port, info.user, info.password);
  return info;
}

int32_t qNetProxyMgr_Impl::GetProxyInfoForURL(const Welm::CStringT& url, ProxyInfo& proxy) {
  std::vector<ProxyInfo> proxies;
  const int32_t route = GetProxiesForURL(url, proxies);
  if (proxies.empty()) return kNoProxy;
  proxy = proxies.front();
  proxy.user = crypto::UrlEscape(proxy.user);
  proxy.password = crypto::UrlEscape(proxy.password);
  return route;
}

// Logins.

bool qNetProxyMgr_Impl::GetEscapedProxyCredentials(const Welm::CStringT& host, int32_t port,
                                                   Welm::CStringT& user, Welm::CStringT& password) {
  const auto login = m_credentials.Find(host, port);
  if (!login) return false;
  user = crypto::UrlEscape(login->user);
  password = crypto::UrlEscape(login->password);
  return true;
}

int32_t qNetProxyMgr_Impl::ProxyAuthFailed(const Welm::CStringT& host, int32_t port,
                                           const Welm::CStringT& user,
                                           const Welm::CStringT& password) {
  Welm::Log(Welm::LogLevel::Info, "ProxyAuthFailed, host.GetCData() = ", host, ", port = ", port);
  if (!m_credentials.Forget(host, port, {user, password})) return 1;
  m_refusals.Post({host, port});
  return 0;
}

void qNetProxyMgr_Impl::StoreProxyCredentials(const ProxyInfo& proxy) {
  if (proxy.type == kDirect) return;
  m_credentials.Store(proxy.host, proxy.port, {proxy.user, proxy.password});
}

}  // namespace qNet
