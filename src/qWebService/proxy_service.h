// The host's face of the proxy provider.
#pragma once

#include <tuple>

#include "core/hub_core.h"
#include "proxy_service_api.h"
#include "qNet/url_request_client.h"

class ProxyService : public virtual INVProxyServiceAPI {
 public:
  explicit ProxyService(HubCore& core) : m_core(core) {}

  int32_t GetProxiesForURL(const Text& url, std::vector<ProxyInfo>& proxies) override {
    return Proxies().GetProxiesForURL(url, proxies);
  }
  int32_t GetProxyInfoForURL(const Text& url, int32_t& type, Text& host, int32_t& port, Text& user,
                             Text& password) override {
    ProxyInfo proxy{type, host, port, user, password};
    const int32_t route = Proxies().GetProxyInfoForURL(url, proxy);
    std::tie(type, host, port, user, password) =
        std::tie(proxy.type, proxy.host, proxy.port, proxy.user, proxy.password);
    return route;
  }

  int32_t ProxyAuthFailed(int32_t /*type*/, const Text& host, int32_t port, const Text& user,
                          const Text& password) override {
    return Proxies().ProxyAuthFailed(host, port, user, password);
  }
  void UserInputUsernamePasswordForProxy(const Text& host, int32_t port, const Text& user,
                                         const Text& password, int32_t cancel,
                                         int32_t save) override {
    m_core.hostClient->UserInputUsernamePasswordForProxy(host, port, user, password, cancel, save);
  }
  int32_t GetEscapedProxyCredentials(int32_t /*type*/, const Text& host, int32_t port, Text& user,
                                     Text& password) override {
    return Proxies().GetEscapedProxyCredentials(host, port, user, password);
  }
  void SaveProxyCredentials() override { Proxies().SaveProxyCredentials(); }

  void AddURLs(const std::vector<Text>& urls) override { Proxies().AddURLs(urls); }
  void ExpireDetectTime() override { Proxies().ExpireDetectTime(); }
  void SetClientProxySettings(const QuroProxy::ClientProxySettings& settings) override {
    Proxies().SetClientProxySettings(settings);
  }

  void SetProxyText(const Text& text) override { m_text = text; }
  const Text& GetProxyText() override { return m_text; }

 private:
  qNetProxyManager& Proxies() { return m_core.client->GetProxyManager(); }

  HubCore& m_core;
  Text m_text;
};
