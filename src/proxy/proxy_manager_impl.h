// The proxy provider as the rest of the module holds it, with the logins that belong to it.
#pragma once

#include "httprequest/posted_queue.h"
#include "proxy/proxy_credentials.h"
#include "proxy/proxy_manager.h"
#include "proxy/proxy_provider.h"

namespace qNet {

class qNetProxyMgr_Impl final : public qNetProxyManager {
 public:
  ~qNetProxyMgr_Impl() override { Stop(); }

  void Start(QuroProxy::IProxyProviderSink* sink) override;
  void Stop() override;
  void HeartBeat(Welm::Time now) override;

  ProxyRoute GetRoute(const Welm::CStringT& url, std::vector<ProxyInfo>& proxies) override;
  int32_t GetProxiesForURL(const Welm::CStringT& url, std::vector<ProxyInfo>& proxies) override;
  int32_t GetProxyInfoForURL(const Welm::CStringT& url, ProxyInfo& proxy) override;

  bool IsDetected() override { return m_provider->IsDetected(); }
  bool HasProxyConfig() override { return m_provider->HasProxyConfig(); }
  QuroProxy::ProxyConfig GetCurrentProxyConfig() override {
    return m_provider->GetCurrentProxyConfig();
  }
  void RequestDetect() override { m_provider->RequestDetect(); }
  void ExpireDetectTime() override { m_provider->ExpireDetectTime(); }
  void SetDetectInterval(int64_t seconds) override { m_provider->SetDetectInterval(seconds); }
  void SetProxyMode(int32_t mode) override { m_provider->SetProxyMode(mode); }
  void SetClientProxySettings(const QuroProxy::ClientProxySettings& settings) override {
    m_provider->SetClientProxySettings(settings);
  }
  void AddURLs(const std::vector<Welm::CStringT>& urls) override { m_provider->AddURLs(urls); }

  bool GetEscapedProxyCredentials(const Welm::CStringT& host, int32_t port, Welm::CStringT& user,
                                  Welm::CStringT& password) override;
  int32_t ProxyAuthFailed(const Welm::CStringT& host, int32_t port, const Welm::CStringT& user,
                          const Welm::CStringT& password) override;
  void StoreProxyCredentials(const ProxyInfo& proxy) override;
  void SaveProxyCredentials() override { m_credentials.Save(); }

 private:
  ProxyRoute FindRoute(const Welm::CStringT& url, bool mayWait, std::vector<ProxyInfo>& proxies);
  ProxyInfo WithLogin(const QuroProxy::ProxyServerSpec& proxy);

  const std::shared_ptr<QuroProxy::ProxyProvider> m_provider =
      std::make_shared<QuroProxy::ProxyProvider>();
  QuroProxy::ProxyCredentials m_credentials;
  QuroProxy::IProxyProviderSink* m_sink = nullptr;
  std::unique_ptr<Welm::Worker> m_ownWorker;  // when the sink has none

  struct Refusal {
    Welm::CStringT host;
    int32_t port;
  };
  NV_webservice::httprequest::PostedQueue<Refusal> m_refusals;  // that the user has to hear of
};

}  // namespace qNet
