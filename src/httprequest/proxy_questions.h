// What the engine asks about proxies, and the form of the answers.
#pragma once

#include <cstdint>
#include <vector>

#include "proxy_info.h"

namespace NV_webservice::httprequest {

enum ProxyRoute : int32_t {
  kNoProxy = 0,           // go directly
  kProxiesFound = 1,      // try them in their order
  kDetectionRunning = 2,  // go directly; when that fails, ask again
  kRouteComesLater = 3,   // being decided: don't send, ask again
};

/// Asked by the worker, so every answer is given at once, under a lock of its own.
class IProxyQuestions {
 public:
  virtual ~IProxyQuestions() = default;

  virtual ProxyRoute GetRoute(const Welm::CStringT& url, std::vector<ProxyInfo>& proxies) = 0;

  /// The stored login of a proxy, URL-escaped. False when there is none.
  virtual bool GetEscapedProxyCredentials(const Welm::CStringT& host, int32_t port,
                                          Welm::CStringT& user, Welm::CStringT& password) = 0;

  virtual bool IsDetected() = 0;

  /// Called on the host thread. 1: newer credentials are stored already, so the request can try
  /// again. 0: the login is forgotten and the user is asked; the answer reaches the runner through
  /// OnProxyCredentialInput.
  virtual int32_t ProxyAuthFailed(const Welm::CStringT& host, int32_t port,
                                  const Welm::CStringT& user, const Welm::CStringT& password) = 0;
};

}  // namespace NV_webservice::httprequest
