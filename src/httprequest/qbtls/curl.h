// Joins the verifier of server certificates to a libcurl handle.
#pragma once

#include <json/value.h>

#include "include/ssl_verify_info.h"
#include "platform/tls.h"

typedef void CURL;

namespace qbtls {

class Curl {
 public:
  /// From now on every handshake of the handle, and of its duplicates, is judged: that of the
  /// server, of one that it redirects to, and of an HTTPS proxy ("host:port", or its URL). The
  /// object must outlive the handle's transfers.
  void Configure(CURL* handle, const SSLVerifyInfo& settings, bool isOwnServer,
                 const Welm::CStringT& proxy = {});

  /// Whether the connection that the handle uses at this moment carries many requests at a time.
  static bool SpeaksHttp2(CURL* handle);

  // About the last handshake since then.

  const ConnStatus& GetConnStatus() const;
  /// libcurl's code for the end of a transfer, unless a server was refused: 60 for its certificate,
  /// 91 for what is known about its revocation. libcurl alone doesn't always see that.
  int32_t ResultOf(int32_t curlCode) const;
  /// 0, 1, 2: TLS 1.0 to 1.2; 10: another or none.
  int32_t GetTLSVersion() const;
  /// The certificate as "key:value;" texts, with libcurl's code as "Error"; empty when the server
  /// hasn't shown any.
  Welm::CStringT GetCertInfo() const;
  /// Adds what is known about a refused certificate to the record of a transfer.
  void Report(Json::Value& diagnostics) const;

 private:
  static int curl_sslctx_function(CURL* handle, void* context, void* self);
  bool SetupContext(CURL* handle, SSL_CTX* context);

  TLSConfig m_server;  // without a name, which each connection has for itself
  TLSConfig m_proxy;
  Welm::CStringT m_name;                 // whom the last handshake was with
  std::shared_ptr<ConnStatus> m_status;  // null before the first one
};

}  // namespace qbtls
