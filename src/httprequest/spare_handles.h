// libcurl's handles of transfers that have ended, for the next ones. To make and to free one costs
// libcurl a tenth of a small request.
#pragma once

#include <curl/curl.h>

#include <memory>
#include <mutex>
#include <vector>

namespace NV_webservice::httprequest {

struct CurlHandleDeleter {
  void operator()(CURL* handle) const { curl_easy_cleanup(handle); }
};
using CurlHandle = std::unique_ptr<CURL, CurlHandleDeleter>;

/// Any thread may use them.
class SpareHandles {
 public:
  /// As good as new. Null when there is none.
  CurlHandle Take();
  void Keep(CurlHandle handle);

 private:
  std::mutex m_mutex;
  std::vector<CurlHandle> m_handles;
};

}  // namespace NV_webservice::httprequest
