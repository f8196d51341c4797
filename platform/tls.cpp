#include "platform/tls.h"

#include <openssl/err.h>
#include <openssl/ssl.h>
#include <openssl/x509v3.h>

#include <mutex>

#include "platform/host_lists.h"
#include "platform/log.h"

using Welm::CStringT;

namespace {

/// The certificates that vouch for all others. They are read when the first connection needs them:
/// that takes as long as the rest of a start.
class Roots {
 public:
  void Choose(const char* bundle) {
    const std::lock_guard lock(m_mutex);
    m_bundle = bundle ? bundle : "";
    m_store.reset();
  }

  std::shared_ptr<X509_STORE> Get() {
    const std::lock_guard lock(m_mutex);
    if (!m_store) m_store = Read();
    return m_store;
  }

  bool AreSystems() const {
    const std::lock_guard lock(m_mutex);
    return m_bundle.empty();
  }

 private:
  std::shared_ptr<X509_STORE> Read() const {
    std::shared_ptr<X509_STORE> store(X509_STORE_new(), X509_STORE_free);
    const bool read = m_bundle.empty() ? X509_STORE_set_default_paths(store.get())
                                       : X509_STORE_load_file(store.get(), m_bundle.c_str());
    // Without roots every server is refused. The system's must not stand in for a bundle.
    if (!read) Welm::Log(Welm::LogLevel::Error, "[kx] no trusted certificates in ", m_bundle);
    return store;
  }

  mutable std::mutex m_mutex;
  std::string m_bundle;
  std::shared_ptr<X509_STORE> m_store;
};

Roots& TrustedRoots() {
  static Roots& roots = *new Roots;  // lives as long as any thread
  return roots;
}

}  // namespace

void kx_init(const char* caBundle, const char* /*ciphers*/) {
  TrustedRoots().Choose(caBundle);
}

void kx_uninit() {
  TrustedRoots().Choose(nullptr);
}

namespace qbtls {
namespace {

/// Sets the name that the certificate must bear. False when there is none to compare with: OpenSSL
/// would then accept any server that has a certificate at all.
bool ExpectName(X509_VERIFY_PARAM* rules, CStringT name) {
  if (name.starts_with('[') && name.ends_with(']')) name = name.substr(1, name.size() - 2);
  if (name.ends_with('.')) name.pop_back();
  if (name.empty()) return false;
  if (X509_VERIFY_PARAM_set1_ip_asc(rules, name.c_str()) == 1) return true;
  X509_VERIFY_PARAM_set_hostflags(rules, X509_CHECK_FLAG_NO_PARTIAL_WILDCARDS);
  return X509_VERIFY_PARAM_set1_host(rules, name.data(), name.size()) == 1;
}

/// What the user has accepted from one server says nothing about another one that shows the same.
bool IsAccepted(const TLSConfig& config, const CStringT& fingerprint) {
  if (config.strict) return false;
  const CStringT entry = fingerprint + "@" + config.serverName;
  return (";" + config.acceptedCertificates + ";").find(";" + entry + ";") != entry.npos;
}

/// Judges the handshake of one connection. The connection owns the judge: it may live longer than
/// the transfer that opened it, and serve others.
class Judge {
 public:
  Judge(const TLSConfig& config, std::shared_ptr<ConnStatus> status,
        std::shared_ptr<IVerifyListener> listener)
      : m_config(config), m_status(std::move(status)), m_listener(std::move(listener)) {}

  bool AsksForRevocation() const {
    return m_config.askRevoked && !m_config.insecureSkipVerify &&
           !regex_match_pattern_list(m_config.serverName, m_config.noRevocationCheckHostnames);
  }

  bool AcceptChain(X509_STORE_CTX* context, const SSL* connection) {
    m_status->version = Version(SSL_version(connection));
    m_status->cipher = SSL_CIPHER_get_name(SSL_get_pending_cipher(connection));

    bool valid = ExpectName(X509_STORE_CTX_get0_param(context), m_config.serverName);
    if (!valid) X509_STORE_CTX_set_error(context, X509_V_ERR_HOSTNAME_MISMATCH);
    valid = valid && X509_verify_cert(context) == 1;
    m_status->trustedChain = valid;
    m_status->systemRooted = valid && TrustedRoots().AreSystems();
    KeepChain(X509_STORE_CTX_get0_chain(context), X509_STORE_CTX_get0_cert(context));
    if (valid) return true;

    m_status->trustedByFingerprint =
        IsAccepted(m_config, m_status->chain.LeafCertificate()->FingerPrint());
    if (!m_status->trustedByFingerprint && !m_config.insecureSkipVerify) {
      Refuse(X509_STORE_CTX_get_error(context));
      return false;
    }
    X509_STORE_CTX_set_error(context, X509_V_OK);  // libcurl looks at it, too
    return true;
  }

  /// The answer about revocation comes after the certificate, with TLS 1.2 in a message of its own.
  bool AcceptRevocation(SSL* connection) {
    if (SSL_session_reused(connection)) return true;  // without certificate there is no answer
    const char* answer = nullptr;
    const long length = SSL_get_tlsext_status_ocsp_resp(connection, &answer);
    m_status->revocation = Revocation::NoAnswer;
    if (!answer) return true;

    X509_STORE* roots = nullptr;
    SSL_CTX_get0_verify_cert_store(SSL_get_SSL_CTX(connection), &roots);
    m_status->revocation = ReadAnswer({answer, size_t(length)}, m_status->chain, roots);
    if (m_status->revocation == Revocation::Revoked) {
      Refuse(X509_V_ERR_CERT_REVOKED);
    } else if (m_status->revocation == Revocation::Unverified && m_config.strict) {
      Refuse(X509_V_ERR_OCSP_VERIFY_FAILED);
    }
    return !m_status->error;
  }

  void Finish(const SSL* connection) {
    if (SSL_session_reused(connection)) RecallSession(connection);
    m_status->handshakeComplete = true;
    if (m_listener) m_listener->OnVerifyComplete(true);
    // Should the server ask for another handshake, it is judged as well, but concerns nobody.
    m_status = std::make_shared<ConnStatus>();
    m_listener.reset();
  }

 private:
  void Refuse(int error) {
    m_status->error = std::make_shared<VerifierError>(error, X509_verify_cert_error_string(error));
    Welm::Log(Welm::LogLevel::Warning, "[qbtls] refused ", m_config.serverName, ": ",
              m_status->error->GetMessage());
    if (m_listener) m_listener->OnVerifyComplete(false);
  }

  void KeepChain(const STACK_OF(X509) * chain, X509* leaf) {
    std::vector<Certificate> certificates;
    for (int i = 0; i < sk_X509_num(chain); ++i) {
      certificates.emplace_back(sk_X509_value(chain, i));
    }
    if (certificates.empty() && leaf) certificates.emplace_back(leaf);
    m_status->chain = CertificateChain(std::move(certificates));
  }

  /// A session that goes on brings its certificates along, but shows them to nobody.
  void RecallSession(const SSL* connection) {
    m_status->continued = true;
    m_status->version = Version(SSL_version(connection));
    m_status->cipher = SSL_CIPHER_get_name(SSL_get_current_cipher(connection));
    KeepChain(SSL_get_peer_cert_chain(connection), SSL_get0_peer_certificate(connection));
  }

  const TLSConfig m_config;
  std::shared_ptr<ConnStatus> m_status;
  std::shared_ptr<IVerifyListener> m_listener;
};

int JudgeIndex() {
  static const int index = SSL_CTX_get_ex_new_index(
      0, nullptr, nullptr, nullptr, [](void*, void* judge, CRYPTO_EX_DATA*, int, long, void*) {
        delete static_cast<Judge*>(judge);
      });
  return index;
}

Judge& JudgeOf(const SSL* connection) {
  return *static_cast<Judge*>(SSL_CTX_get_ex_data(SSL_get_SSL_CTX(connection), JudgeIndex()));
}

int OnCertificate(X509_STORE_CTX* context, void*) {
  const auto* connection = static_cast<const SSL*>(
      X509_STORE_CTX_get_ex_data(context, SSL_get_ex_data_X509_STORE_CTX_idx()));
  const bool accepted = JudgeOf(connection).AcceptChain(context, connection);
  // libcurl judges a failure by the oldest error. That must be the refusal, not its cause.
  ERR_clear_error();
  return accepted;
}

int OnRevocationAnswer(SSL* connection, void*) {
  return JudgeOf(connection).AcceptRevocation(connection);
}

void OnProgress(const SSL* connection, int where, int) {
  if (where & SSL_CB_HANDSHAKE_DONE) JudgeOf(connection).Finish(connection);
}

}  // namespace

bool Verifier::Setup(SSL_CTX* context, const TLSConfig& config, std::shared_ptr<ConnStatus> status,
                     std::shared_ptr<IVerifyListener> listener) {
  auto judge = std::make_unique<Judge>(config, std::move(status), std::move(listener));
  const bool asks = judge->AsksForRevocation();
  if (SSL_CTX_set_ex_data(context, JudgeIndex(), judge.get()) != 1) return false;
  judge.release();

  // Not as the context's own store: libcurl still changes that one during the handshake, and this
  // one serves all threads.
  SSL_CTX_set1_verify_cert_store(context, TrustedRoots().Get().get());
  SSL_CTX_set_verify(context, SSL_VERIFY_PEER, nullptr);
  SSL_CTX_set_cert_verify_callback(context, OnCertificate, nullptr);
  SSL_CTX_set_info_callback(context, OnProgress);
  if (asks) {
    SSL_CTX_set_tlsext_status_type(context, TLSEXT_STATUSTYPE_ocsp);
    SSL_CTX_set_tlsext_status_cb(context, OnRevocationAnswer);
  }
  // The caller may have asked for more already.
  const long oldest = std::max(long(config.minVersion), SSL_CTX_get_min_proto_version(context));
  return SSL_CTX_set_min_proto_version(context, oldest) == 1;
}

}  // namespace qbtls
