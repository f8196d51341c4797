// One proxy server, and the text that stands for it in settings, PAC answers and stored logins:
//   [scheme://][user[:password]@]host[:port]
#pragma once

#include <string_view>

#include "proxy_info.h"

namespace QuroProxy {

enum ProxyScheme : int32_t {
  kInvalidScheme = 1,
  kDirectScheme = 2,
  kHttpScheme = 4,
  kSocks4Scheme = 8,
  kSocks5Scheme = 16,
  kHttpsScheme = 32,
};

/// The numbers by which everybody else tells proxies apart: NV_webservice::httprequest::ProxyType.
int32_t ToProxyType(ProxyScheme scheme);

struct ProxyServerSpec {
  ProxyScheme scheme = kInvalidScheme;
  Welm::CStringT host;  // empty without a proxy
  uint16_t port = 0;
  Welm::CStringT user;
  Welm::CStringT password;

  bool IsValid() const { return scheme != kInvalidScheme; }
  bool operator==(const ProxyServerSpec&) const = default;
};

/// Without a port the usual one of the scheme counts. Invalid for what can't be read.
ProxyServerSpec ParseProxyServer(std::string_view text, ProxyScheme defaultScheme);

/// A host and a port (0: the usual one) that stand apart.
ProxyServerSpec MakeProxyServer(ProxyScheme scheme, const Welm::CStringT& host, int32_t port);

/// Never tells a login. Empty for an invalid one.
Welm::CStringT ProxyServerToURI(const ProxyServerSpec& proxy);

}  // namespace QuroProxy
