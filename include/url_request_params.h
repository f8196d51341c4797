// A request that the host wants to have sent as it is.
#pragma once

#include <cstdint>
#include <map>

#include "platform/text.h"

struct UrlRequestParams_s {
  int32_t post = 0;
  Welm::CStringT url;
  Welm::CStringT body;
  Welm::CStringT requestId;
  std::map<Welm::CStringT, Welm::CStringT> headers;
  std::map<Welm::CStringT, Welm::CStringT> tunnelHeaders;  // for the proxy only
  Welm::CStringT proxy;
};
