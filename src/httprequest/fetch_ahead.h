// Requests change hands between two threads, and their memory follows from one processor's cache to
// the other's. Each first touch waits for that, unless the memory was asked for in time.
#pragma once

#include <vector>

#include "httprequest/curl_request.h"
#include "httprequest/http_request.h"

namespace NV_webservice::httprequest {

template <class T>
void FetchAhead(const T& object) {
  constexpr size_t kCacheLine = 64;
  const auto* const begin = reinterpret_cast<const char*>(&object);
  for (size_t at = 0; at < sizeof object; at += kCacheLine) __builtin_prefetch(begin + at);
}

/// Asks for what comes after the request at `now`.
inline void FetchAhead(const std::vector<CHttpRequest*>& requests, size_t now) {
  if (now + 1 == requests.size()) return;
  FetchAhead(*requests[now + 1]);
  FetchAhead(requests[now + 1]->Transfer());
}
inline void FetchAhead(const CHttpRequest* request) {
  FetchAhead(*request);
  FetchAhead(const_cast<CHttpRequest*>(request)->Transfer());
}

}  // namespace NV_webservice::httprequest
