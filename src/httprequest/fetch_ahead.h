// Requests change hands between two threads, and their memory follows from one processor's cache to
// the other's. Each first touch waits for that, unless the memory was asked for in time.
#pragma once

#include "httprequest/curl_request.h"
#include "httprequest/http_request.h"

namespace NV_webservice::httprequest {

template <class T>
void FetchObject(const T& object) {
  constexpr size_t kCacheLine = 64;
  const auto* const begin = reinterpret_cast<const char*>(&object);
  for (size_t at = 0; at < sizeof object; at += kCacheLine) __builtin_prefetch(begin + at);
}

/// Asks for a request whose turn comes next.
inline void FetchAhead(CHttpRequest& request) {
  FetchObject(request);
  FetchObject(request.Transfer());
}

}  // namespace NV_webservice::httprequest
