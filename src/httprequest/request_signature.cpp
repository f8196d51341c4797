// Escaping, and the signature of a request's parameters.
#include <curl/curl.h>
#include <openssl/evp.h>
#include <openssl/hmac.h>

#include "httprequest/http_request.h"

namespace NV_webservice::httprequest {

bool CHttpRequest::Escape(const Welm::CStringT& text, Welm::CStringT& escaped) const {
  escaped = "";
  if (text.empty()) return true;
  char* result = curl_easy_escape(nullptr, text.data(), int(text.size()));
  if (!result) return false;
  escaped = result;
  curl_free(result);
  return true;
}

bool CHttpRequest::SignParams(std::map<Welm::CStringT, Welm::CStringT>& sorted,
                              Welm::CStringT& names, Welm::CStringT& signature,
                              const Welm::CStringT& key, const Welm::CStringT& requestUri) const {
  if (key.empty() || requestUri.empty()) return false;
  for (const auto& [name, value] : m_info.params) sorted[name] = value;

  std::string text = "request-uri=" + requestUri + "&";
  const char* separator = "";
  const char* comma = "";
  for (const auto& [name, value] : sorted) {
    text += separator + name + "=" + value;
    names += comma + name;
    separator = "&";
    comma = ",";
  }

  uint8_t digest[32];
  HMAC(EVP_sha256(), key.data(), int(key.size()), reinterpret_cast<const uint8_t*>(text.data()),
       text.size(), digest, nullptr);
  uint8_t encoded[45];
  EVP_EncodeBlock(encoded, digest, sizeof digest);
  signature += reinterpret_cast<const char*>(encoded);
  return true;
}

}  // namespace NV_webservice::httprequest
