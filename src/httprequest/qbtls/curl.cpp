#include "httprequest/qbtls/curl.h"

#include <curl/curl.h>

#include <cstdlib>

namespace qbtls {

void Curl::Configure(void* easyHandle, const Welm::CStringT&, const SSLVerifyInfo& settings, bool,
                     const Welm::CStringT&) {
  curl_easy_setopt(easyHandle, CURLOPT_SSL_VERIFYPEER, long(settings.verify != 0));
  curl_easy_setopt(easyHandle, CURLOPT_SSL_VERIFYHOST, settings.verify ? 2L : 0L);
  if (const char* bundle = getenv("SSL_CERT_FILE")) {
    curl_easy_setopt(easyHandle, CURLOPT_CAINFO, bundle);
    curl_easy_setopt(easyHandle, CURLOPT_PROXY_CAINFO, bundle);
  }
}

Welm::CStringT Curl::GetCertInfo(const Welm::CStringT&) const {
  return {};
}

void Curl::Report(Json::Value&) const {}

}  // namespace qbtls
