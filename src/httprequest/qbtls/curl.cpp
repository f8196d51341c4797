#include "httprequest/qbtls/curl.h"

#include <curl/curl.h>
#include <openssl/ssl.h>

#include "httprequest/doubtful_connections.h"
#include "httprequest/url_parts.h"

namespace qbtls {
namespace {

using NV_webservice::httprequest::CertifiedHost;

// libcurl doesn't say whose handshake begins. But it hands on the newest TLS version that was asked
// for, and only for proxies one is.
constexpr long kMarkedVersion = long(CURL_SSLVERSION_TLSv1_2) | CURL_SSLVERSION_MAX_TLSv1_3;

/// Connections that were judged differently have different texts, and so have those that may be
/// dead.
Welm::CStringT TextOf(const TLSConfig& config) {
  const Welm::CStringT& hosts = config.noRevocationCheckHostnames;
  const Welm::CStringT& accepted = config.acceptedCertificates;
  Welm::CStringT text;
  text.reserve(70 + hosts.size() + accepted.size());
  text += "judged ";
  text += std::to_string(int(config.minVersion));
  if (config.strict) text += " strictly";
  if (!config.askRevoked) text += " without revocation";
  text += "|";
  text += hosts;
  text += "|";
  text += accepted;
  text += "|";
  text += std::to_string(NV_webservice::httprequest::ConnectionKey());
  return text;
}

struct Options {
  CURLoption verifyPeer, verifyHost, caInfo, caPath;
};
constexpr Options kForServer = {CURLOPT_SSL_VERIFYPEER, CURLOPT_SSL_VERIFYHOST, CURLOPT_CAINFO,
                                CURLOPT_CAPATH};
constexpr Options kForProxy = {CURLOPT_PROXY_SSL_VERIFYPEER, CURLOPT_PROXY_SSL_VERIFYHOST,
                               CURLOPT_PROXY_CAINFO, CURLOPT_PROXY_CAPATH};

/// libcurl judges nothing itself, but shares connections and sessions only where these options are
/// equal. The path is never read, since the verifier brings its own roots.
void Separate(CURL* handle, const Options& options, const TLSConfig& config) {
  curl_easy_setopt(handle, options.verifyPeer, long(!config.insecureSkipVerify));
  curl_easy_setopt(handle, options.verifyHost, 0L);
  curl_easy_setopt(handle, options.caInfo, nullptr);
  curl_easy_setopt(handle, options.caPath, TextOf(config).c_str());
}

}  // namespace

void Curl::Configure(CURL* handle, const SSLVerifyInfo& settings, bool isOwnServer,
                     const Welm::CStringT& proxy) {
  m_status.reset();
  m_server = {.minVersion = isOwnServer ? Version::TLS1_2 : Version::TLS1_0,
              .insecureSkipVerify = settings.verify == 0,
              .strict = settings.strict != 0,
              .askRevoked = settings.ocsp != 0,
              .noRevocationCheckHostnames = settings.noRevocationHosts,
              .acceptedCertificates = settings._legacyFingerprintWhitelist};
  Separate(handle, kForServer, m_server);
  curl_easy_setopt(handle, CURLOPT_SSL_CTX_FUNCTION, curl_sslctx_function);
  curl_easy_setopt(handle, CURLOPT_SSL_CTX_DATA, this);
  if (proxy.empty()) return;

  m_proxy = m_server;
  const bool hasScheme = proxy.find("://") != proxy.npos;
  m_proxy.serverName = CertifiedHost(hasScheme ? proxy : "https://" + proxy);
  Separate(handle, kForProxy, m_proxy);
  curl_easy_setopt(handle, CURLOPT_PROXY_SSLVERSION, kMarkedVersion);
}

int Curl::curl_sslctx_function(CURL* handle, void* context, void* self) {
  const bool isReady =
      static_cast<Curl*>(self)->SetupContext(handle, static_cast<SSL_CTX*>(context));
  return isReady ? CURLE_OK : CURLE_FAILED_INIT;
}

bool Curl::SpeaksHttp2(CURL* handle) {
  const curl_tlssessioninfo* session = nullptr;
  curl_easy_getinfo(handle, CURLINFO_TLS_SSL_PTR, &session);
  if (!session || !session->internals) return false;
  const unsigned char* name = nullptr;
  unsigned length = 0;
  SSL_get0_alpn_selected(static_cast<const SSL*>(session->internals), &name, &length);
  return std::string_view(reinterpret_cast<const char*>(name), length) == "h2";
}

bool Curl::SetupContext(CURL* handle, SSL_CTX* context) {
  const bool isProxy = SSL_CTX_get_max_proto_version(context) == TLS1_3_VERSION;
  TLSConfig config = isProxy ? m_proxy : m_server;
  if (!isProxy) {
    // After a redirect this is no longer the URL that was asked for.
    const char* url = nullptr;
    curl_easy_getinfo(handle, CURLINFO_EFFECTIVE_URL, &url);
    config.serverName = CertifiedHost(url);
  }
  // libcurl lets each connection allocate its buffers anew for every read and write.
  SSL_CTX_clear_mode(context, SSL_MODE_RELEASE_BUFFERS);
  m_name = config.serverName;
  m_status = std::make_shared<ConnStatus>();
  return Verifier::Setup(context, config, m_status);
}

const ConnStatus& Curl::GetConnStatus() const {
  static const ConnStatus kNone;
  return m_status ? *m_status : kNone;
}

int32_t Curl::ResultOf(int32_t curlCode) const {
  const ConnStatus& status = GetConnStatus();
  if (curlCode == CURLE_OK || !status.error) return curlCode;
  const bool byRevocation = status.trustedChain || status.trustedByFingerprint;
  return byRevocation ? CURLE_SSL_INVALIDCERTSTATUS : CURLE_PEER_FAILED_VERIFICATION;
}

int32_t Curl::GetTLSVersion() const {
  switch (GetConnStatus().version) {
    case Version::TLS1_0:
      return 0;
    case Version::TLS1_1:
      return 1;
    case Version::TLS1_2:
      return 2;
    default:
      return 10;
  }
}

Welm::CStringT Curl::GetCertInfo() const {
  const ConnStatus& status = GetConnStatus();
  const int32_t error = status.error ? ResultOf(CURLE_SSL_CONNECT_ERROR) : 0;
  return status.chain.LegacyLeafStringFormat(m_name, error);
}

void Curl::Report(Json::Value& diagnostics) const {
  const ConnStatus& status = GetConnStatus();
  if (!status.error) return;
  diagnostics["tls_error_type"] = status.error->get_type();
  diagnostics["tls_error_msg"] = std::string(status.error->GetMessage());

  Json::Value& items = diagnostics["cert_info"] = Json::objectValue;
  const Welm::CStringT info = GetCertInfo();
  Welm::CStringT item;
  for (int next = 0; (next = info.Tokenize(';', next, item));) {
    const size_t colon = item.find(':');
    if (colon != item.npos && colon > 0) items[item.substr(0, colon)] = item.substr(colon + 1);
  }

  const Certificate* leaf = status.chain.LeafCertificate();
  diagnostics["cert_pem"] = leaf ? std::string(leaf->ToPEM()) : "";
  std::string timestamps;
  if (leaf) {
    for (const auto& each : leaf->Timestamps()) timestamps += each.FormattedTimestamp() + " , ";
  }
  diagnostics["scts"] = timestamps;

  const bool isChecked =
      status.revocation != Revocation::NotAsked && status.revocation != Revocation::NoAnswer;
  diagnostics["cipher"] = std::string(status.cipher);
  diagnostics["tls_version"] = int32_t(status.version);
  diagnostics["revocation_checked"] = int32_t(isChecked);
  diagnostics["ocsp_response"] = ToText(status.revocation);
  diagnostics["handshake_complete"] = status.handshakeComplete;
  diagnostics["is_trusted_chain"] = status.trustedChain;
  diagnostics["is_trusted_via_lfw"] = status.trustedByFingerprint;
  diagnostics["is_system_rooted"] = status.systemRooted;
  diagnostics["is_ct_enabled"] = false;  // the verifier asks for no promises of certificate logs
  diagnostics["is_trusted_via_tlc"] = false;
}

}  // namespace qbtls
