#include "proxy/url_target.h"

#include <curl/curl.h>

#include <memory>

#include "httprequest/url_parts.h"
#include "platform/deployment.h"

namespace QuroProxy {
namespace {

Welm::CStringT Part(CURLU* url, CURLUPart part, unsigned flags = 0) {
  char* text = nullptr;
  if (curl_url_get(url, part, &text, flags) != CURLUE_OK) return {};
  const std::unique_ptr<char, decltype(&curl_free)> owner(text, curl_free);
  return text;
}

}  // namespace

UrlTarget::UrlTarget(const Welm::CStringT& url) {
  const std::unique_ptr<CURLU, decltype(&curl_url_cleanup)> owner(curl_url(), curl_url_cleanup);
  CURLU* const parts = owner.get();
  const Welm::CStringT whole = NV_webservice::httprequest::WithScheme(url);
  if (!parts || curl_url_set(parts, CURLUPART_URL, whole.c_str(), CURLU_NON_SUPPORT_SCHEME)) return;

  scheme = Part(parts, CURLUPART_SCHEME);
  port = Part(parts, CURLUPART_PORT, CURLU_DEFAULT_PORT);
  host = Part(parts, CURLUPART_HOST);
  Welm::welm_astr_lwr(host);
  shownHost = host;
  // Rules for the product's main address are written for its longer name.
  if (scheme == "https" && host == Welm::DeploymentText("hosts", "web")) shownHost = "www." + host;
  curl_url_set(parts, CURLUPART_HOST, shownHost.c_str(), 0);
  if (scheme != "http") {
    curl_url_set(parts, CURLUPART_PATH, "/", 0);
    curl_url_set(parts, CURLUPART_QUERY, nullptr, 0);
  }
  for (const CURLUPart secret : {CURLUPART_USER, CURLUPART_PASSWORD, CURLUPART_FRAGMENT}) {
    curl_url_set(parts, secret, nullptr, 0);
  }
  shown = Part(parts, CURLUPART_URL);
  if (host.starts_with('[')) host = shownHost = host.substr(1, host.size() - 2);
}

}  // namespace QuroProxy
