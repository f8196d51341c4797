#include "httprequest/url_parts.h"

#include <curl/curl.h>
#include <strings.h>

#include <memory>

#include "platform/utf8_locale.h"

namespace NV_webservice::httprequest {
namespace {

struct CurlFree {
  void operator()(CURLU* url) const { curl_url_cleanup(url); }
  void operator()(char* text) const { curl_free(text); }
};

void TakePart(CURLU* url, CURLUPart part, Welm::CStringT& target, unsigned flags = 0) {
  char* text = nullptr;
  if (curl_url_get(url, part, &text, flags) != CURLUE_OK) return;
  const std::unique_ptr<char, CurlFree> owner(text);
  target = text;
}

}  // namespace

bool IsSameOrBelow(std::string_view host, std::string_view domain) {
  return !domain.empty() && host.ends_with(domain) &&
         (host.size() == domain.size() || host[host.size() - domain.size() - 1] == '.');
}

bool SplitURL(const Welm::CStringT& url, Welm::CStringT& scheme, Welm::CStringT& host,
              Welm::CStringT& path, Welm::CStringT& query) {
  const size_t afterScheme = url.find("://");
  if (afterScheme == std::string::npos || url.find('?') < afterScheme) return false;

  const std::unique_ptr<CURLU, CurlFree> parsed(curl_url());
  if (!parsed || curl_url_set(parsed.get(), CURLUPART_URL, url.c_str(), CURLU_NON_SUPPORT_SCHEME)) {
    return false;
  }
  TakePart(parsed.get(), CURLUPART_SCHEME, scheme);
  TakePart(parsed.get(), CURLUPART_HOST, host);
  TakePart(parsed.get(), CURLUPART_QUERY, query);
  Welm::CStringT fullPath;
  TakePart(parsed.get(), CURLUPART_PATH, fullPath);
  if (!fullPath.empty()) path = fullPath.substr(fullPath.front() == '/');
  return true;
}

Welm::CStringT CertifiedHost(const Welm::CStringT& url) {
  Welm::CStringT host;
  const std::unique_ptr<CURLU, CurlFree> parsed(curl_url());
  if (parsed && curl_url_set(parsed.get(), CURLUPART_URL, url.c_str(), 0) == CURLUE_OK) {
    const Welm::Utf8Locale utf8;
    TakePart(parsed.get(), CURLUPART_HOST, host, CURLU_PUNYCODE);
    Welm::welm_astr_lwr(host);  // people type capitals, and redirects have none
  }
  return host;
}

Welm::CStringT WithScheme(const Welm::CStringT& address) {
  const size_t scheme = address.find("://");
  const bool hasScheme = scheme != address.npos && scheme < address.find_first_of("/?#");
  const bool isPath = address.starts_with('/');  // its first part would be taken for a server
  return hasScheme || isPath || address.empty() ? address : "https://" + address;
}

bool IsHttps(const Welm::CStringT& url) {
  return strncasecmp(url.c_str(), "https:", 6) == 0;
}

}  // namespace NV_webservice::httprequest
