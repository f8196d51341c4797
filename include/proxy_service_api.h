// Which proxies the client goes through, and the logins for them.
#pragma once

#include <vector>

#include "proxy_info.h"

namespace QuroProxy {

/// The client's own settings, which take the place of the system's.
struct ClientProxySettings {
  int32_t auto_detect = 0;
  Welm::CStringT pac_url;
  Welm::CStringT named_proxy;  // "p:8080" for everything, or "http=p:8080;socks=s:1080"
  Welm::CStringT bypass_list;  // hosts that need no proxy: "10.0.0.0/8;*.example"
};

}  // namespace QuroProxy

/// The type of a proxy is a `ProxyType`.
class INVProxyServiceAPI {
 public:
  using Text = Welm::CStringT;
  using ProxyInfo = NV_webservice::httprequest::ProxyInfo;

  virtual ~INVProxyServiceAPI() = default;

  /// 0: none; 1: found, in the order of trying, "direct" among them; 2: proxies are still being
  /// detected, ask again later. May take up to two seconds.
  virtual int32_t GetProxiesForURL(const Text& url, std::vector<ProxyInfo>& proxies) = 0;
  /// The first of them, with its login escaped twice. 0 also while proxies are being detected.
  virtual int32_t GetProxyInfoForURL(const Text& url, int32_t& type, Text& host, int32_t& port,
                                     Text& user, Text& password) = 0;

  /// 1: a newer login is stored, try again with that. 0: the user is asked.
  virtual int32_t ProxyAuthFailed(int32_t type, const Text& host, int32_t port, const Text& user,
                                  const Text& password) = 0;
  /// The user's answer. `save` keeps all logins for the next start.
  virtual void UserInputUsernamePasswordForProxy(const Text& host, int32_t port, const Text& user,
                                                 const Text& password, int32_t cancel,
                                                 int32_t save) = 0;
  /// The stored login of a proxy, URL-escaped. 0: there is none.
  virtual int32_t GetEscapedProxyCredentials(int32_t type, const Text& host, int32_t port,
                                             Text& user, Text& password) = 0;
  virtual void SaveProxyCredentials() = 0;

  /// URLs whose ways are to be known before anybody asks.
  virtual void AddURLs(const std::vector<Text>& urls) = 0;
  /// Detects again, unless that has just been done.
  virtual void ExpireDetectTime() = 0;
  virtual void SetClientProxySettings(const QuroProxy::ClientProxySettings& settings) = 0;

  /// The host keeps a text here.
  virtual void SetProxyText(const Text& text) = 0;
  virtual const Text& GetProxyText() = 0;

  // Hosts call these too, and nothing comes of it.

  virtual Text GetSpareProxyText() { return {}; }
  virtual int32_t SetSpareProxyText(const Text& /*text*/) { return 0; }
};
