// One proxy on the way to a URL.
#pragma once

#include <cstdint>

#include "platform/text.h"

namespace NV_webservice::httprequest {

enum ProxyType : int32_t {
  kDirect = 0,
  kHttpProxy = 1,
  kSocks4Proxy = 2,
  kSocks5Proxy = 3,
  kHttpsProxy = 4,
};

struct ProxyInfo {
  int32_t type = kDirect;
  Welm::CStringT host;
  int32_t port = 0;
  Welm::CStringT user;  // both URL-escaped
  Welm::CStringT password;

  bool operator==(const ProxyInfo&) const = default;
};

}  // namespace NV_webservice::httprequest
