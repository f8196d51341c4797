#include "crypto/cert_context.h"

#include <openssl/pem.h>
#include <openssl/x509_vfy.h>

#include "crypto/core/key_forms.h"
#include "crypto/crypto_util_imp.h"
#include "crypto/encodings.h"
#include "platform/deployment.h"
#include "platform/time.h"

namespace crypto {
namespace {

time_t SecondsFromNow(int64_t seconds) {
  return Welm::Time::Now().ToTimeT() + seconds;
}

/// Compares whole names: "alice@x" is not the owner of a name that goes on behind a zero byte.
bool HasCommonName(const X509_NAME* name, std::string_view expected) {
  const int index = X509_NAME_get_index_by_NID(name, NID_commonName, -1);
  if (index < 0 || expected.empty()) return false;
  const ASN1_STRING* const value = X509_NAME_ENTRY_get_data(X509_NAME_get_entry(name, index));
  return expected == std::string_view(reinterpret_cast<const char*>(ASN1_STRING_get0_data(value)),
                                      ASN1_STRING_length(value));
}

/// Each cloud has an authority of its own; the peer's address tells to which one he belongs.
Welm::CStringT ExpectedIssuer(std::string_view identity) {
  const Welm::CStringT suffix = Welm::DeploymentText("peer_certificates", "government_domain");
  const bool government = !suffix.empty() && identity.find(suffix) != identity.npos;
  return Welm::DeploymentText("peer_certificates", government ? "government_issuer" : "issuer");
}

bool IsTrusted(X509* certificate, const std::vector<CertificatePtr>& trusted) {
  const std::unique_ptr<X509_STORE, OpensslFree<X509_STORE_free>> store(X509_STORE_new());
  const std::unique_ptr<X509_STORE_CTX, OpensslFree<X509_STORE_CTX_free>> context(
      X509_STORE_CTX_new());
  for (const CertificatePtr& anchor : trusted) X509_STORE_add_cert(store.get(), anchor.get());
  if (X509_STORE_CTX_init(context.get(), store.get(), certificate, nullptr) != 1) return false;

  // A peer whose clock is ahead may have received his certificate in our future.
  constexpr int64_t kClockTolerance = 3600;
  X509_VERIFY_PARAM* const rules = X509_STORE_CTX_get0_param(context.get());
  X509_VERIFY_PARAM_set_time(rules, SecondsFromNow(kClockTolerance));
  // Trusted intermediates count without the root above them.
  X509_VERIFY_PARAM_set_flags(rules, X509_V_FLAG_PARTIAL_CHAIN);
  return X509_verify_cert(context.get()) == 1;
}

}  // namespace

CertificatePtr ParseCertificatePem(std::string_view pem) {
  return CertificatePtr(PEM_read_bio_X509(ReadFrom(pem).get(), nullptr, GivePassPhrase, nullptr));
}

CertificatePtr ParseCertificate(std::string_view text) {
  std::string der;
  if (FromBase64(text, der)) {
    const unsigned char* at = Bytes(der);
    CertificatePtr certificate(d2i_X509(nullptr, &at, long(der.size())));
    if (certificate) return certificate;
  }
  return ParseCertificatePem("-----BEGIN CERTIFICATE-----\n" + std::string(text) +
                             "\n-----END CERTIFICATE-----");
}

bool CertContext::Trust(const std::vector<std::string>& texts) {
  for (const std::string& text : texts) {
    trusted.push_back(ParseCertificatePem(text));
    if (trusted.back()) continue;
    trusted.clear();
    return false;
  }
  return true;
}

int CertContext::LoadKeyAndCertificate(std::string_view certificateText, std::string_view keyText,
                                       std::string_view passPhrase, bool skipExpiryCheck) {
  constexpr int kIncomplete = 1;
  if (key || certificate) return kIncomplete;
  if (!keyText.empty()) key = ReadPrivateKeyPem(keyText, passPhrase);
  if (certificateText.empty()) return kIncomplete;
  certificate = ParseCertificate(certificateText);

  constexpr int64_t kDay = 86400;
  time_t tomorrow = SecondsFromNow(kDay);
  if (!skipExpiryCheck &&
      (!certificate || X509_cmp_time(X509_get0_notAfter(certificate.get()), &tomorrow) <= 0)) {
    key.reset();
    certificate.reset();
    return kExpiring;
  }
  return key && certificate ? 0 : kIncomplete;
}

bool CertContext::IsReadyForPeers() const {
  return (kind == WelmCryptoUtil::kEcP521 || kind == WelmCryptoUtil::kRsaKey) && key &&
         certificate && !trusted.empty();
}

KeyPtr CertContext::VerifyPeerCertificate(std::string_view text, std::string_view identity) const {
  if (text.empty() || identity.empty()) return nullptr;
  const CertificatePtr peer = ParseCertificate(text);
  if (!peer || !HasCommonName(X509_get_issuer_name(peer.get()), ExpectedIssuer(identity)) ||
      !HasCommonName(X509_get_subject_name(peer.get()), identity) ||
      !IsTrusted(peer.get(), trusted)) {
    return nullptr;
  }
  return KeyPtr(X509_get_pubkey(peer.get()));
}

bool CertContext::DerivePeerSharedSecret(std::string_view peerCertificate,
                                         std::string_view identity, std::string& secret) const {
  if (!IsReadyForPeers() || kind != WelmCryptoUtil::kEcP521) return false;
  const KeyPtr peer = VerifyPeerCertificate(peerCertificate, identity);
  return peer && EcdhSharedSecret(key.get(), peer.get(), secret);
}

}  // namespace crypto

namespace NV_webservice {

// Here, where the contexts that the object owns are known.
QuroCryptoUtilImp::QuroCryptoUtilImp() = default;
QuroCryptoUtilImp::~QuroCryptoUtilImp() = default;

bool QuroCryptoUtilImp::InitCertContext(int keyKind, const std::vector<std::string>& trusted) {
  if (m_context) return false;
  m_contextKind = keyKind;
  m_trusted = trusted;
  m_context = std::make_unique<crypto::CertContext>(keyKind);
  return m_context->Trust(trusted);
}

bool QuroCryptoUtilImp::ReleaseCertContext() {
  if (!m_context) return true;
  m_context.reset();
  m_trusted.clear();
  m_receivers.clear();
  return true;
}

bool QuroCryptoUtilImp::LoadLocalCertAndKey(const CStringT& certificate, const CStringT& privateKey,
                                            const CStringT& passPhrase, bool& expiring) {
  if (!m_context) return false;
  const int code = m_context->LoadKeyAndCertificate(certificate, privateKey, passPhrase, false);
  expiring = code == crypto::CertContext::kExpiring;
  return code == 0;
}

}  // namespace NV_webservice
