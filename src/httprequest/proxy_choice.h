// Which way a request goes: directly, or through which proxy, and with which login.
#pragma once

#include <curl/curl.h>

#include <atomic>
#include <vector>

#include "httprequest/proxy_questions.h"
#include "httprequest/request_info.h"

namespace NV_webservice::httprequest {

class ProxyChoice {
 public:
  enum Way {
    kGo,
    kAskAgain,  // the route isn't known yet: nothing may be sent
    kRefused,   // a proxy is mandatory, and there is none
  };

  /// Before each attempt. `proxies` may be null: then there is none.
  Way Choose(const HttpRequestInfo& info, IProxyQuestions* proxies);
  /// Takes the way that another request has found, with its login. Once; later calls do nothing.
  void Follow(const ProxyChoice& other);
  void Apply(CURL* handle, const HttpRequestInfo& info) const;

  /// What the proxy did to an attempt that ended without success.
  struct Outcome {
    long status = 0;
    long connectStatus = 0;          // the proxy's answer to CONNECT
    bool throughTunnel = false;      // the proxy can't read what passes
    bool requestLeft = false;        // the connection stood, and the request was sent on it
    bool mayRepeat = true;           // sending it twice does no harm
    bool asksForProxyLogin = false;  // "Proxy-Authenticate" in the reply
    bool asksForLogin = false;       // "WWW-Authenticate"
    long loginSchemes = 0;           // that the proxy offers, in libcurl's mask
    int32_t osError = 0;
  };
  void Judge(const Outcome& outcome, const HttpRequestInfo& info);

  /// The proxy in use; type 0 when there is none.
  const ProxyInfo& Current() const { return m_current; }

  void MarkConnectionFailed();
  /// Nobody answered while proxies are being detected: what comes next waits for the result.
  void MarkDirectWayFailed() { m_directWayFailed = true; }

  // Read by the owner while the request is under way.
  bool IsAuthNeeded() const { return m_authNeeded; }
  bool IsPromptNeeded() const { return !m_otherScheme; }
  bool IsConnectionFailed() const { return m_connectionFailed; }
  bool IsDetectionPending() const { return m_detectionPending; }

 private:
  bool SelectNextProxy();
  Way GoDirectly(Way way);

  bool m_resolved = false;
  bool m_directWayFailed = false;
  std::vector<ProxyInfo> m_candidates;
  ProxyInfo m_current;
  long m_schemes = long(CURLAUTH_ANY);

  std::atomic<bool> m_authNeeded = false;
  std::atomic<bool> m_otherScheme = false;  // try another login scheme before anybody is asked
  std::atomic<bool> m_schemeTried = false;
  std::atomic<bool> m_connectionFailed = false;
  std::atomic<bool> m_detectionPending = false;
};

}  // namespace NV_webservice::httprequest
