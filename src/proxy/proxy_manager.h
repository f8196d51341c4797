// Everything that the rest of the module asks of the proxy provider. The default bodies speak for a
// machine without proxies.
#pragma once

#include <vector>

#include "httprequest/proxy_questions.h"
#include "platform/time.h"
#include "proxy/proxy_config.h"

namespace Welm {
class Worker;
}

namespace QuroProxy {

using NV_webservice::httprequest::ProxyInfo;

/// What the provider needs from its surroundings. Called on the host thread.
class IProxyProviderSink {
 public:
  virtual ~IProxyProviderSink() = default;
  /// The user is to give a login for that proxy; it comes back through StoreProxyCredentials.
  virtual int32_t PromptToInputProxyAuth(const Welm::CStringT& /*host*/, int32_t /*port*/,
                                         const Welm::CStringT& /*description*/) {
    return 0;
  }
  /// Where proxies are detected. Null: the provider makes a worker of its own.
  virtual Welm::Worker* GetDetectWorker() { return nullptr; }
};

}  // namespace QuroProxy

/// The engine's questions, which any thread may ask, and the operations of the host thread.
class qNetProxyManager : public NV_webservice::httprequest::IProxyQuestions {
 public:
  using ProxyInfo = NV_webservice::httprequest::ProxyInfo;
  using ProxyRoute = NV_webservice::httprequest::ProxyRoute;

  virtual void Start(QuroProxy::IProxyProviderSink* /*sink*/) {}
  /// The sink is not called any more. Harmless when repeated.
  virtual void Stop() {}
  virtual void HeartBeat(Welm::Time /*now*/) {}

  // The way to a URL.

  ProxyRoute GetRoute(const Welm::CStringT&, std::vector<ProxyInfo>&) override {
    return NV_webservice::httprequest::kNoProxy;
  }
  /// 0: none; 1: found, in the order of trying, "direct" among them; 2: detection is still running.
  virtual int32_t GetProxiesForURL(const Welm::CStringT& /*url*/,
                                   std::vector<ProxyInfo>& /*proxies*/) {
    return NV_webservice::httprequest::kNoProxy;
  }
  /// The first of them, with its login escaped once more.
  virtual int32_t GetProxyInfoForURL(const Welm::CStringT& /*url*/, ProxyInfo& /*proxy*/) {
    return NV_webservice::httprequest::kNoProxy;
  }

  // Detection.

  bool IsDetected() override { return true; }
  /// Whether the settings name a proxy at all.
  virtual bool HasProxyConfig() { return false; }
  /// What the settings say at this moment. Changes nothing.
  virtual QuroProxy::ProxyConfig GetCurrentProxyConfig() { return {}; }
  /// The network has changed: what is known doesn't count any more.
  virtual void RequestDetect() {}
  /// A connection failed: detect again, unless that has just been done.
  virtual void ExpireDetectTime() {}
  /// How often it is done without a reason; 0 or less brings the usual half hour back.
  virtual void SetDetectInterval(int64_t /*seconds*/) {}
  virtual void SetProxyMode(int32_t /*mode*/) {}
  virtual void SetClientProxySettings(const QuroProxy::ClientProxySettings& /*settings*/) {}
  /// URLs whose ways are to be known before anybody asks.
  virtual void AddURLs(const std::vector<Welm::CStringT>& /*urls*/) {}

  // Logins.

  bool GetEscapedProxyCredentials(const Welm::CStringT&, int32_t, Welm::CStringT&,
                                  Welm::CStringT&) override {
    return false;
  }
  int32_t ProxyAuthFailed(const Welm::CStringT&, int32_t, const Welm::CStringT&,
                          const Welm::CStringT&) override {
    return 0;
  }
  virtual void StoreProxyCredentials(const ProxyInfo& /*proxy, with its login as it was typed*/) {}
  virtual void SaveProxyCredentials() {}
};
