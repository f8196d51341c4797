// Escaping, and the signature of a request's parameters.
#include "crypto/core/hashes.h"
#include "crypto/encodings.h"
#include "httprequest/http_request.h"

namespace NV_webservice::httprequest {

bool CHttpRequest::SignParams(std::map<Welm::CStringT, Welm::CStringT>& sorted,
                              Welm::CStringT& names, Welm::CStringT& signature,
                              const Welm::CStringT& key, const Welm::CStringT& requestUri) const {
  if (key.empty() || requestUri.empty()) return false;
  for (const auto& [name, value] : m_info.params) sorted[name] = value;

  std::string text = "request-uri=" + requestUri + "&";
  bool isFirst = true;
  for (const auto& [name, value] : sorted) {
    text += (isFirst ? "" : "&") + name + "=" + value;
    names += (isFirst ? "" : ",") + name;
    isFirst = false;
  }
  signature += crypto::ToBase64(crypto::HmacSha256(text, key));
  return true;
}

}  // namespace NV_webservice::httprequest
