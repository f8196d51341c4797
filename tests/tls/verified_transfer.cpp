#include "tests/tls/verified_transfer.h"

#include <curl/curl.h>
#include <openssl/ssl.h>

namespace {

struct Transfer : qbtls::IVerifyListener {
  void OnVerifyComplete(bool accepted) override { reports.push_back(accepted); }

  qbtls::TLSConfig server, proxy;
  std::shared_ptr<qbtls::ConnStatus> connection = std::make_shared<qbtls::ConnStatus>();
  std::vector<bool> reports;
};

// libcurl doesn't say whose handshake begins. But it hands on the newest TLS version that was asked
// for, and only for proxies one was.
constexpr long kMarkedVersion = long(CURL_SSLVERSION_TLSv1_2) | CURL_SSLVERSION_MAX_TLSv1_3;

CURLcode OnContext(CURL*, void* context, void* data) {
  auto* tls = static_cast<SSL_CTX*>(context);
  auto& transfer = *static_cast<Transfer*>(data);
  const bool is_proxy = SSL_CTX_get_max_proto_version(tls) == TLS1_3_VERSION;
  transfer.connection = std::make_shared<qbtls::ConnStatus>();
  const std::shared_ptr<qbtls::IVerifyListener> listener(std::shared_ptr<void>(), &transfer);
  return qbtls::Verifier::Setup(tls, is_proxy ? transfer.proxy : transfer.server,
                                transfer.connection, listener)
             ? CURLE_OK
             : CURLE_FAILED_INIT;
}

std::string HostOf(const std::string& url) {
  CURLU* parsed = curl_url();
  char* host = nullptr;
  curl_url_set(parsed, CURLUPART_URL, url.c_str(), 0);
  curl_url_get(parsed, CURLUPART_HOST, &host, 0);
  const std::string text = host;
  curl_free(host);
  curl_url_cleanup(parsed);
  return text;
}

size_t Ignore(char*, size_t size, size_t count, void*) {
  return size * count;
}

}  // namespace

Verdict Fetch(const std::string& url, qbtls::TLSConfig config, const Route& route, int times) {
  Transfer transfer;
  transfer.server = config;
  if (config.serverName.empty()) transfer.server.serverName = HostOf(url);
  transfer.proxy.serverName = route.proxy_server_name;

  CURL* handle = curl_easy_init();
  curl_easy_setopt(handle, CURLOPT_URL, url.c_str());
  curl_easy_setopt(handle, CURLOPT_WRITEFUNCTION, Ignore);
  curl_easy_setopt(handle, CURLOPT_TIMEOUT, 120L);
  // libcurl reads no certificates of its own, but keeps an eye on the verdict.
  for (const auto option : {CURLOPT_CAINFO, CURLOPT_PROXY_CAINFO}) {
    curl_easy_setopt(handle, option, nullptr);
  }
  for (const auto option : {CURLOPT_CAPATH, CURLOPT_PROXY_CAPATH}) {
    curl_easy_setopt(handle, option, "judged by the verifier");
  }
  curl_easy_setopt(handle, CURLOPT_SSL_VERIFYHOST, 0L);
  curl_easy_setopt(handle, CURLOPT_PROXY_SSL_VERIFYHOST, 0L);
  curl_easy_setopt(handle, CURLOPT_PROXY_SSLVERSION, kMarkedVersion);
  curl_easy_setopt(handle, CURLOPT_SSL_CTX_FUNCTION, OnContext);
  curl_easy_setopt(handle, CURLOPT_SSL_CTX_DATA, &transfer);
  curl_easy_setopt(handle, CURLOPT_PROXY, route.proxy.c_str());
  curl_slist* targets = nullptr;
  if (!route.connect_to.empty()) targets = curl_slist_append(nullptr, route.connect_to.c_str());
  curl_easy_setopt(handle, CURLOPT_CONNECT_TO, targets);

  Verdict verdict;
  curl_easy_setopt(handle, CURLOPT_FORBID_REUSE, 1L);
  while (times-- > 0) verdict.code = curl_easy_perform(handle);
  long status = 0;
  curl_easy_getinfo(handle, CURLINFO_RESPONSE_CODE, &status);
  verdict.status = int(status);
  verdict.connection = *transfer.connection;
  verdict.reports = transfer.reports;
  curl_easy_cleanup(handle);
  curl_slist_free_all(targets);
  return verdict;
}
