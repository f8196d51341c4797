// The answer to a request that the host has worded itself, in the form in which the host gets it.
#pragma once

#include <map>
#include <vector>

#include "platform/text.h"

struct UrlRequestResult_s {
  enum Kind { kHttp = 1, kDnsTxt = 2 } kind = kHttp;
  Welm::CStringT requestId;
  Welm::CStringT error;  // empty: none

  int32_t status = -1;
  std::map<std::string, std::string> headers;
  std::string body;

  std::vector<std::string> records;  // of a DNS lookup
};

/// Base64 of the message.
Welm::CStringT EncodeUrlRequestResult(const UrlRequestResult_s& result);
