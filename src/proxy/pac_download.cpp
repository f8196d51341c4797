#include "proxy/pac_download.h"

#include <curl/curl.h>

#include <memory>

#include "httprequest/qbtls/curl.h"
#include "httprequest/transfer_log.h"
#include "network/dns_channel.h"
#include "platform/log.h"
#include "proxy/pac_script.h"
#include "proxy/url_target.h"

namespace QuroProxy {
namespace {

constexpr size_t kLongestScript = 1 << 20;
constexpr int kMostRedirects = 5;

struct CurlFree {
  void operator()(CURL* handle) const { curl_easy_cleanup(handle); }
  void operator()(curl_slist* list) const { curl_slist_free_all(list); }
};

size_t TakeBytes(char* bytes, size_t size, size_t count, void* target) {
  auto& source = *static_cast<std::string*>(target);
  if (source.size() + size * count > kLongestScript) return 0;
  source.append(bytes, size * count);
  return size * count;
}

int IsOver(void* deadline, curl_off_t, curl_off_t, curl_off_t, curl_off_t) {
  return static_cast<const Deadline*>(deadline)->Left().count() == 0;
}

/// "host:port:address,address" for libcurl, whose own look-ups can't be ended in time.
Welm::CStringT LookUp(const UrlTarget& target, const Deadline& deadline) {
  Welm::CStringT entry;
  for (const Welm::CStringT& address : LookUpAddresses(target.host, AF_UNSPEC, deadline)) {
    entry += (entry.empty() ? target.host + ":" + target.port + ":" : ",") + address;
  }
  return entry;
}

/// One request. `url` becomes the one that its answer refers to, or empty.
CURLcode FetchOnce(Welm::CStringT& url, const char* schemes, const Deadline& deadline,
                   std::string& source) {
  std::unique_ptr<curl_slist, CurlFree> addresses;
  const UrlTarget target(url);
  const bool isName = target.scheme != "file" && target.host.find(':') == target.host.npos;
  if (isName) {
    const Welm::CStringT entry = LookUp(target, deadline);
    if (entry.empty()) return CURLE_COULDNT_RESOLVE_HOST;
    addresses.reset(curl_slist_append(nullptr, entry.c_str()));
  }
  const long left = long(deadline.Left().count());
  if (!left) return CURLE_OPERATION_TIMEDOUT;

  qbtls::Curl tls;  // outlives the handle
  const std::unique_ptr<CURL, CurlFree> owner(curl_easy_init());
  CURL* const handle = owner.get();
  if (!handle) return CURLE_FAILED_INIT;
  tls.Configure(handle, {}, false);
  curl_easy_setopt(handle, CURLOPT_URL, url.c_str());
  curl_easy_setopt(handle, CURLOPT_PROTOCOLS_STR, schemes);
  curl_easy_setopt(handle, CURLOPT_FAILONERROR, 1L);
  curl_easy_setopt(handle, CURLOPT_PROXY, "");
  curl_easy_setopt(handle, CURLOPT_RESOLVE, addresses.get());
  curl_easy_setopt(handle, CURLOPT_NOSIGNAL, 1L);
  curl_easy_setopt(handle, CURLOPT_TIMEOUT_MS, left);
  curl_easy_setopt(handle, CURLOPT_WRITEFUNCTION, TakeBytes);
  curl_easy_setopt(handle, CURLOPT_WRITEDATA, &source);
  curl_easy_setopt(handle, CURLOPT_XFERINFOFUNCTION, IsOver);
  curl_easy_setopt(handle, CURLOPT_XFERINFODATA, &deadline);
  curl_easy_setopt(handle, CURLOPT_NOPROGRESS, 0L);
  const int result = tls.ResultOf(curl_easy_perform(handle));
  const char* next = nullptr;
  curl_easy_getinfo(handle, CURLINFO_REDIRECT_URL, &next);
  url = next;
  return CURLcode(result);
}

/// Follows redirects itself, so that their hosts are looked up in time as well.
CURLcode Fetch(Welm::CStringT url, const Deadline& deadline, std::string& source) {
  const char* schemes = "http,https,file";
  for (int i = 0; i <= kMostRedirects; ++i) {
    source.clear();
    const CURLcode result = FetchOnce(url, schemes, deadline, source);
    if (result != CURLE_OK || url.empty()) return result;
    schemes = "http,https";
  }
  return CURLE_TOO_MANY_REDIRECTS;
}

}  // namespace

bool FetchPacScript(const Welm::CStringT& url, std::stop_token stop, std::string& source) {
  const Deadline deadline{std::chrono::steady_clock::now() + PacPatience(), std::move(stop)};
  const CURLcode result = Fetch(url, deadline, source);
  if (result == CURLE_OK) return true;
  Welm::Log(Welm::LogLevel::Info, "[QuroProxy::FetchPacScript] no script from ",
            NV_webservice::httprequest::MaskURL(url), ": ", curl_easy_strerror(result));
  return false;
}

}  // namespace QuroProxy
