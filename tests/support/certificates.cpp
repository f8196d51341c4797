#include "tests/support/certificates.h"

#include <openssl/ct.h>
#include <openssl/ocsp.h>
#include <openssl/pem.h>
#include <openssl/x509v3.h>

#include <arpa/inet.h>

#include <cstdlib>
#include <filesystem>
#include <stdexcept>
#include <utility>

#include "tests/support/temp_folder.h"

namespace {

constexpr long kDay = 24 * 60 * 60;

template <class T>
T* Must(T* made) {
  if (!made) throw std::runtime_error("OpenSSL can't make a test certificate");
  return made;
}

OpensslPtr<EVP_PKEY> MakeKey() {
  return OpensslPtr<EVP_PKEY>(Must(EVP_EC_gen("P-256")));
}

void AddName(X509_NAME* name, const char* field, const std::string& value) {
  const auto* bytes = reinterpret_cast<const unsigned char*>(value.data());
  X509_NAME_add_entry_by_txt(name, field, MBSTRING_UTF8, bytes, int(value.size()), -1, 0);
}

/// A certificate with all but its issuer and signature.
OpensslPtr<X509> Draft(EVP_PKEY* key, const std::string& name, const std::string& organisation,
                       long first_day, long last_day) {
  OpensslPtr<X509> draft(Must(X509_new()));
  X509_set_version(draft.get(), X509_VERSION_3);
  BIGNUM* serial = BN_new();
  BN_rand(serial, 64, BN_RAND_TOP_ONE, BN_RAND_BOTTOM_ANY);
  BN_to_ASN1_INTEGER(serial, X509_get_serialNumber(draft.get()));
  BN_free(serial);
  X509_gmtime_adj(X509_getm_notBefore(draft.get()), first_day * kDay);
  X509_gmtime_adj(X509_getm_notAfter(draft.get()), last_day * kDay);
  X509_set_pubkey(draft.get(), key);
  AddName(X509_get_subject_name(draft.get()), "CN", name);
  AddName(X509_get_subject_name(draft.get()), "O", organisation);
  return draft;
}

void Extend(X509* certificate, int kind, const std::string& value) {
  X509_EXTENSION* extension = Must(X509V3_EXT_nconf_nid(nullptr, nullptr, kind, value.c_str()));
  X509_add_ext(certificate, extension, -1);
  X509_EXTENSION_free(extension);
}

std::string AlternativeNames(const std::vector<std::string>& names) {
  std::string list;
  for (const auto& name : names) {
    in6_addr address;
    const bool is_address = inet_pton(AF_INET, name.c_str(), &address) == 1 ||
                            inet_pton(AF_INET6, name.c_str(), &address) == 1;
    list += (list.empty() ? "" : ",") + std::string(is_address ? "IP:" : "DNS:") + name;
  }
  return list;
}

void AddLogTimestamp(X509* certificate, uint64_t logged_at) {
  unsigned char filler[32] = {1};
  SCT* timestamp = Must(SCT_new());
  SCT_set_version(timestamp, SCT_VERSION_V1);
  SCT_set1_log_id(timestamp, filler, sizeof(filler));
  SCT_set_timestamp(timestamp, logged_at);
  SCT_set_signature_nid(timestamp, NID_ecdsa_with_SHA256);
  SCT_set1_signature(timestamp, filler, sizeof(filler));
  STACK_OF(SCT)* list = sk_SCT_new_null();
  sk_SCT_push(list, timestamp);
  X509_add1_ext_i2d(certificate, NID_ct_precert_scts, list, 0, 0);
  SCT_LIST_free(list);
}

// The answer about a certificate's revocation lives as long as the context that sends it.
int StapleIndex() {
  static const int index = SSL_CTX_get_ex_new_index(
      0, nullptr, nullptr, nullptr, [](void*, void* staple, CRYPTO_EX_DATA*, int, long, void*) {
        delete static_cast<std::string*>(staple);
      });
  return index;
}

int ChooseHttp2(SSL*, const unsigned char** chosen, unsigned char* length,
                const unsigned char* offered, unsigned offeredLength, void*) {
  static constexpr unsigned char kHttp2[] = "\2h2";
  unsigned char* match = nullptr;
  const bool isOffered = SSL_select_next_proto(&match, length, kHttp2, 3, offered, offeredLength) ==
                         OPENSSL_NPN_NEGOTIATED;
  *chosen = match;
  return isOffered ? SSL_TLSEXT_ERR_OK : SSL_TLSEXT_ERR_ALERT_FATAL;
}

int SendStaple(SSL* connection, void*) {
  const auto* staple =
      static_cast<std::string*>(SSL_CTX_get_ex_data(SSL_get_SSL_CTX(connection), StapleIndex()));
  // The connection frees its copy.
  SSL_set_tlsext_status_ocsp_resp(connection, OPENSSL_memdup(staple->data(), staple->size()),
                                  long(staple->size()));
  return SSL_TLSEXT_ERR_OK;
}

template <class T, class Read>
OpensslPtr<T> ReadPem(const std::string& path, Read read) {
  BIO* file = BIO_new_file(path.c_str(), "r");
  OpensslPtr<T> made(file ? read(file, nullptr, nullptr, nullptr) : nullptr);
  BIO_free(file);
  Must(made.get());
  return made;
}

}  // namespace

const CertificateAuthority& CertificateAuthority::Trusted() {
  // A process that a test starts finds the same authority.
  static constexpr char kFolder[] = "LOOPBACK_AUTHORITY";
  static const CertificateAuthority authority = [] {
    if (const char* folder = getenv(kFolder)) return CertificateAuthority(folder);
    static const TempFolder own;
    setenv(kFolder, own.Path().c_str(), 1);
    setenv("SSL_CERT_FILE", (own / "authority.pem").c_str(), 1);
    return CertificateAuthority(own.Path());
  }();
  return authority;
}

CertificateAuthority::CertificateAuthority(const CertificateAuthority* above,
                                           const std::string& name)
    : m_key(MakeKey()),
      m_server_key(MakeKey()),
      m_certificate(Draft(m_key.get(), name, "Tests", -1, 3650)) {
  const CertificateAuthority& signer = above ? *above : *this;
  X509_set_issuer_name(m_certificate.get(), X509_get_subject_name(signer.m_certificate.get()));
  Extend(m_certificate.get(), NID_basic_constraints, "critical,CA:TRUE");
  X509_sign(m_certificate.get(), signer.m_key.get(), EVP_sha256());
}

CertificateAuthority::CertificateAuthority(const std::string& folder) : CertificateAuthority() {
  const std::string key = folder + "/authority.key", certificate = folder + "/authority.pem";
  if (std::filesystem::exists(certificate)) {
    m_key = ReadPem<EVP_PKEY>(key, PEM_read_bio_PrivateKey);
    m_certificate = ReadPem<X509>(certificate, PEM_read_bio_X509);
    return;
  }
  BIO* file = Must(BIO_new_file(key.c_str(), "w"));
  PEM_write_bio_PrivateKey(file, m_key.get(), nullptr, nullptr, 0, nullptr, nullptr);
  BIO_free(file);
  file = Must(BIO_new_file(certificate.c_str(), "w"));
  PEM_write_bio_X509(file, m_certificate.get());
  BIO_free(file);
}

OpensslPtr<X509> CertificateAuthority::Sign(const ServerIdentity& identity) const {
  OpensslPtr<X509> made = Draft(m_server_key.get(), identity.names.front(), identity.organisation,
                                identity.expired ? -30 : -1, identity.expired ? -2 : 30);
  X509_set_issuer_name(made.get(), X509_get_subject_name(m_certificate.get()));
  Extend(made.get(), NID_subject_alt_name, AlternativeNames(identity.names));
  if (identity.logged_at) AddLogTimestamp(made.get(), identity.logged_at);
  X509_sign(made.get(), m_key.get(), EVP_sha256());
  return made;
}

const CertificateAuthority& CertificateAuthority::Foreign() {
  static const CertificateAuthority foreign;
  return foreign;
}

std::string CertificateAuthority::Staple(X509* certificate, ServerIdentity::Staple kind) const {
  using Kind = ServerIdentity::Staple;
  const CertificateAuthority& signer = kind == Kind::Forged ? Foreign() : *this;
  X509* const subject = kind == Kind::OfAnother ? m_certificate.get() : certificate;
  const int status = kind == Kind::Revoked ? V_OCSP_CERTSTATUS_REVOKED : V_OCSP_CERTSTATUS_GOOD;

  OCSP_BASICRESP* answer = Must(OCSP_BASICRESP_new());
  OCSP_CERTID* id = OCSP_cert_to_id(EVP_sha1(), subject, m_certificate.get());
  ASN1_TIME* past = X509_gmtime_adj(nullptr, -7 * kDay);
  ASN1_TIME* next = X509_gmtime_adj(nullptr, kind == Kind::Outdated ? -kDay : kDay);
  OCSP_basic_add1_status(answer, id, status, OCSP_REVOKED_STATUS_KEYCOMPROMISE, past, past, next);
  OCSP_basic_sign(answer, signer.m_certificate.get(), signer.m_key.get(), EVP_sha256(), nullptr, 0);
  OCSP_RESPONSE* response = OCSP_response_create(OCSP_RESPONSE_STATUS_SUCCESSFUL, answer);

  unsigned char* bytes = nullptr;
  const int length = i2d_OCSP_RESPONSE(response, &bytes);
  const std::string staple(reinterpret_cast<char*>(bytes), size_t(length));
  OPENSSL_free(bytes);
  OCSP_RESPONSE_free(response);
  ASN1_TIME_free(next);
  ASN1_TIME_free(past);
  OCSP_CERTID_free(id);
  OCSP_BASICRESP_free(answer);
  return staple;
}

OpensslPtr<SSL_CTX> CertificateAuthority::ServerContext(ServerIdentity identity) const {
  if (std::exchange(identity.foreign_authority, false)) return Foreign().ServerContext(identity);
  if (identity.intermediates > 0) {
    const std::string name = "Intermediate " + std::to_string(identity.intermediates--);
    OpensslPtr<SSL_CTX> context = CertificateAuthority(this, name).ServerContext(identity);
    SSL_CTX_add1_chain_cert(context.get(), m_certificate.get());
    return context;
  }

  const OpensslPtr<X509> certificate = Sign(identity);
  OpensslPtr<SSL_CTX> context(Must(SSL_CTX_new(TLS_server_method())));
  SSL_CTX_use_certificate(context.get(), certificate.get());
  SSL_CTX_use_PrivateKey(context.get(), m_server_key.get());
  SSL_CTX_add1_chain_cert(context.get(), m_certificate.get());
  SSL_CTX_set_max_proto_version(context.get(), identity.newest_tls);
  if (identity.http2) SSL_CTX_set_alpn_select_cb(context.get(), ChooseHttp2, nullptr);

  if (identity.staple != ServerIdentity::Staple::None) {
    SSL_CTX_set_ex_data(context.get(), StapleIndex(),
                        new std::string(Staple(certificate.get(), identity.staple)));
    SSL_CTX_set_tlsext_status_cb(context.get(), SendStaple);
  }
  return context;
}

void CertificateAuthority::WriteIdentity(const ServerIdentity& identity,
                                         const std::string& path) const {
  BIO* file = Must(BIO_new_file(path.c_str(), "w"));
  PEM_write_bio_X509(file, Sign(identity).get());
  PEM_write_bio_PrivateKey(file, m_server_key.get(), nullptr, nullptr, 0, nullptr, nullptr);
  BIO_free(file);
}
