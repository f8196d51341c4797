// Who is allowed to be a server. Every TLS handshake is judged here and nowhere else: the chain of
// certificates up to a trusted root, the host name, and what is known of a revocation. A server
// that is refused gets no request.
#pragma once

#include <memory>

#include "platform/revocation.h"

typedef struct ssl_ctx_st SSL_CTX;

/// Sets up TLS for the process. `caBundle` names the only roots to be trusted; null: the system's.
/// The list of ciphers is taken, but not handed to connections: its suites all need RSA, which
/// would lock out servers with other keys.
void kx_init(const char* caBundle, const char* ciphers);
void kx_uninit();

namespace qbtls {

/// Numbers as they stand in a handshake.
enum class Version : int32_t {
  None = 0,
  TLS1_0 = 0x0301,
  TLS1_1 = 0x0302,
  TLS1_2 = 0x0303,
  TLS1_3 = 0x0304
};

/// How one server is to be judged.
struct TLSConfig {
  Welm::CStringT serverName = {};  // a host name or an address, with or without brackets
  Version minVersion = Version::TLS1_2;
  bool insecureSkipVerify = false;
  /// An answer about revocation that can't be verified refuses the server, and no certificate is
  /// accepted in spite of its faults.
  bool strict = false;
  bool askRevoked = true;  // whether the server shall send such an answer
  /// Patterns such as "*.example" with ";" between them. These hosts aren't asked for one.
  Welm::CStringT noRevocationCheckHostnames = {};
  /// Texts like "fingerprint@host" with ";" between them. From that host, the certificate is
  /// accepted whatever is wrong with it, unless it is revoked.
  Welm::CStringT acceptedCertificates = {};
};

/// Why a server was refused.
class VerifierError {
 public:
  VerifierError(int32_t type, Welm::CStringT message)
      : m_type(type), m_message(std::move(message)) {}

  int32_t get_type() const { return m_type; }  // OpenSSL's number (X509_V_ERR_…)
  const Welm::CStringT& GetMessage() const { return m_message; }

 private:
  int32_t m_type;
  Welm::CStringT m_message;
};

/// What is known of a handshake, as far as it came.
struct ConnStatus {
  CertificateChain chain;
  Version version = Version::None;
  Welm::CStringT cipher;
  std::shared_ptr<const VerifierError> error;  // null unless the server was refused
  Revocation revocation = Revocation::NotAsked;
  bool continued = false;     // an earlier session goes on, in which the certificate was judged
  bool trustedChain = false;  // chain and name are right
  bool trustedByFingerprint = false;
  bool systemRooted = false;  // the system's roots vouch for it, not a bundle of our own
  bool handshakeComplete = false;
};

class IVerifyListener {
 public:
  virtual ~IVerifyListener() = default;
  /// Called once for a handshake, on its thread: when the server is refused, or at the end.
  virtual void OnVerifyComplete(bool accepted) = 0;
};

class Verifier {
 public:
  /// Judges every handshake made with the context, which must be new. The connection keeps its
  /// shares of the other objects until its handshake is over. False when the context is unusable;
  /// no connection may be made with it then.
  static bool Setup(SSL_CTX* context, const TLSConfig& config, std::shared_ptr<ConnStatus> status,
                    std::shared_ptr<IVerifyListener> listener = {});
};

}  // namespace qbtls
