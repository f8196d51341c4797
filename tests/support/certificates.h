// Certificates for servers on loopback: a certificate authority of the tests' own, and what it
// signs.
#pragma once

#include <openssl/ssl.h>

#include <memory>
#include <string>
#include <vector>

/// Frees what OpenSSL made, by its type.
struct OpensslFree {
  void operator()(EVP_PKEY* p) const { EVP_PKEY_free(p); }
  void operator()(X509* p) const { X509_free(p); }
  void operator()(SSL_CTX* p) const { SSL_CTX_free(p); }
};
template <class T>
using OpensslPtr = std::unique_ptr<T, OpensslFree>;

/// What a server shows of itself.
struct ServerIdentity {
  /// Host names and addresses that the certificate stands for; the first is its subject, too.
  std::vector<std::string> names = {"localhost", "web.example", "127.0.0.1", "::1"};
  std::string organisation = "Loopback Service";
  bool expired = false;
  bool foreign_authority = false;  // signed by an authority that nobody trusts
  int intermediates = 0;           // authorities between the root and the server

  /// The answer about its revocation that the server sends along. The last three say "good", but
  /// somebody else has signed them, or they are about another certificate, or of last week.
  enum class Staple { None, Good, Revoked, Forged, OfAnother, Outdated } staple = Staple::None;

  /// When a certificate log has seen it, in milliseconds since 1970; 0 leaves that out.
  uint64_t logged_at = 0;

  int newest_tls = TLS1_3_VERSION;
  bool http2 = false;  // the only protocol that the server agrees to
};

/// An authority with one key for itself and one for all servers that it signs.
class CertificateAuthority {
 public:
  /// The authority that this process trusts, and all that it starts later: from the first call on,
  /// which must come before the first connection, SSL_CERT_FILE names its certificate.
  static const CertificateAuthority& Trusted();

  /// Takes the authority that lives in `folder`, or makes one there.
  explicit CertificateAuthority(const std::string& folder);

  /// The settings of a server with this identity.
  OpensslPtr<SSL_CTX> ServerContext(ServerIdentity identity) const;

  /// Certificate and key in one file, for a server that is a program of its own.
  void WriteIdentity(const ServerIdentity& identity, const std::string& path) const;

 private:
  /// In memory only. It signs itself when there is none above it.
  explicit CertificateAuthority(const CertificateAuthority* above = nullptr,
                                const std::string& name = "Test Authority");
  /// Under the same name as the trusted one, as a forger would have it.
  static const CertificateAuthority& Foreign();

  OpensslPtr<X509> Sign(const ServerIdentity& identity) const;
  std::string Staple(X509* certificate, ServerIdentity::Staple kind) const;

  OpensslPtr<EVP_PKEY> m_key, m_server_key;
  OpensslPtr<X509> m_certificate;
};
