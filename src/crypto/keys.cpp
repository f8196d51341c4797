// Signing with a key at hand, and the way of a certificate: request, check, issue.
#include <openssl/pem.h>
#include <openssl/rand.h>
#include <openssl/rsa.h>
#include <openssl/x509v3.h>

#include "crypto/cert_context.h"
#include "crypto/core/hashes.h"
#include "crypto/core/key_forms.h"
#include "crypto/crypto_util_imp.h"
#include "crypto/signatures.h"
#include "platform/time.h"

namespace NV_webservice {
namespace {

using crypto::Bytes;
using crypto::CertificatePtr;
using crypto::KeyPtr;
using crypto::OpensslFree;
using Welm::CStringT;
using RequestPtr = std::unique_ptr<X509_REQ, OpensslFree<X509_REQ_free>>;

KeyPtr ReadVerifyingKey(int kind, const CStringT& text) {
  if (kind == WelmCryptoUtil::kRsaKey) return crypto::ReadPublicKey(text);
  return crypto::KeyFromPoint(kind == WelmCryptoUtil::kEcP521 ? crypto::kP521 : crypto::kP256,
                              text);
}

KeyPtr ReadSigningKey(int kind, const CStringT& text) {
  return kind == WelmCryptoUtil::kRsaKey ? crypto::ReadRsaKey(text)
                                         : crypto::ReadEcKey(crypto::kP521, text);
}

KeyPtr MakeKey(int kind) {
  constexpr int kRsaBits = 2048;
  if (kind == WelmCryptoUtil::kEcP521) return KeyPtr(EVP_EC_gen(crypto::kP521));
  return KeyPtr(kind == WelmCryptoUtil::kRsaKey ? EVP_RSA_gen(kRsaBits) : nullptr);
}

/// Longer texts don't fit into what receivers have ready for them.
template <class Write>
bool WritePem(CStringT& pem, Write write) {
  constexpr long kLongest = 4095;
  const crypto::BioPtr bio(BIO_new(BIO_s_mem()));
  if (write(bio.get()) != 1) return false;
  char* text = nullptr;
  const long length = BIO_get_mem_data(bio.get(), &text);
  if (length > kLongest) return false;
  pem.assign(text, length);
  return true;
}

bool NameSubject(X509_REQ* request, const CStringT& commonName) {
  const std::pair<const char*, std::string_view> parts[] = {
      {"C", "US"}, {"O", "QURO"}, {"CN", commonName}};
  X509_NAME* const subject = X509_REQ_get_subject_name(request);
  for (const auto& [field, value] : parts) {
    if (X509_NAME_add_entry_by_txt(subject, field, MBSTRING_UTF8, Bytes(value), int(value.size()),
                                   -1, 0) != 1) {
      return false;
    }
  }
  return true;
}

bool SetSerialNumber(X509* certificate) {
  std::string bytes;
  if (!crypto::RandomBytes(16, bytes)) return false;
  const std::unique_ptr<BIGNUM, OpensslFree<BN_free>> number(
      BN_bin2bn(Bytes(bytes), int(bytes.size()), nullptr));
  return BN_to_ASN1_INTEGER(number.get(), X509_get_serialNumber(certificate)) != nullptr;
}

bool SetValidity(X509* certificate) {
  constexpr long kYear = 31536000;
  time_t now = Welm::Time::Now().ToTimeT();
  return X509_time_adj_ex(X509_getm_notBefore(certificate), 0, 0, &now) &&
         X509_time_adj_ex(X509_getm_notAfter(certificate), 0, kYear, &now);
}

bool AddExtensions(X509* certificate) {
  const std::pair<int, const char*> extensions[] = {
      {NID_basic_constraints, "critical,CA:FALSE"},
      {NID_key_usage,
       "critical,digitalSignature,nonRepudiation,keyEncipherment,dataEncipherment,keyAgreement"},
      {NID_subject_key_identifier, "hash"},
  };
  X509V3_CTX context;
  X509V3_set_ctx_nodb(&context);
  X509V3_set_ctx(&context, nullptr, certificate, nullptr, nullptr, 0);
  for (const auto& [id, value] : extensions) {
    const std::unique_ptr<X509_EXTENSION, OpensslFree<X509_EXTENSION_free>> extension(
        X509V3_EXT_nconf_nid(nullptr, &context, id, value));
    if (!extension || X509_add_ext(certificate, extension.get(), -1) != 1) return false;
  }
  return true;
}

}  // namespace

bool QuroCryptoUtilImp::SignData(const CStringT& data, const CStringT& privateKey, int keyKind,
                                 CStringT& signature) {
  return crypto::SignDigest(keyKind, ReadSigningKey(keyKind, privateKey).get(), data,
                            crypto::kSignatureRoom, signature);
}

bool QuroCryptoUtilImp::VerifySignature(const CStringT& data, const CStringT& signature,
                                        const CStringT& publicKey, int keyKind) {
  return crypto::VerifyDigestSignature(keyKind, ReadVerifyingKey(keyKind, publicKey).get(), data,
                                       signature);
}

bool QuroCryptoUtilImp::GenerateKeyPairAndCSR(int keyKind, const CStringT& commonName,
                                              const CStringT& passPhrase, CStringT& request,
                                              CStringT& key) {
  // OpenSSL reads no key with a longer pass phrase.
  if (commonName.empty() || passPhrase.empty() || passPhrase.size() > PEM_BUFSIZE) return false;
  RAND_seed(commonName.data(), int(commonName.size()));
  RAND_seed(passPhrase.data(), int(passPhrase.size()));

  const KeyPtr made = MakeKey(keyKind);
  const RequestPtr draft(X509_REQ_new());
  return made && NameSubject(draft.get(), commonName) &&
         X509_REQ_set_pubkey(draft.get(), made.get()) == 1 &&
         X509_REQ_sign(draft.get(), made.get(), EVP_sha256()) > 0 &&
         WritePem(request, [&](BIO* to) { return PEM_write_bio_X509_REQ(to, draft.get()); }) &&
         WritePem(key, [&](BIO* to) {
           return PEM_write_bio_PrivateKey(to, made.get(), EVP_aes_256_cbc(), Bytes(passPhrase),
                                           int(passPhrase.size()), nullptr, nullptr);
         });
}

bool QuroCryptoUtilImp::SignCSR(const CStringT& issuerKey, const CStringT& passPhrase,
                                const CStringT& request, const CStringT& issuerCertificate,
                                CStringT& certificate) {
  if (passPhrase.empty()) return false;
  const KeyPtr key = crypto::ReadPrivateKeyPem(issuerKey, passPhrase);
  const RequestPtr wish(PEM_read_bio_X509_REQ(crypto::ReadFrom(request).get(), nullptr,
                                              crypto::GivePassPhrase, nullptr));
  const CertificatePtr issuer = crypto::ParseCertificatePem(issuerCertificate);
  if (!key || !wish || !issuer) return false;

  // The signature shows that whoever asks owns the key.
  EVP_PKEY* const subjectKey = X509_REQ_get0_pubkey(wish.get());
  if (!subjectKey || X509_REQ_verify(wish.get(), subjectKey) != 1) return false;

  const CertificatePtr issued(X509_new());
  return X509_set_version(issued.get(), X509_VERSION_3) && SetSerialNumber(issued.get()) &&
         X509_set_subject_name(issued.get(), X509_REQ_get_subject_name(wish.get())) &&
         X509_set_issuer_name(issued.get(), X509_get_subject_name(issuer.get())) &&
         SetValidity(issued.get()) && X509_set_pubkey(issued.get(), subjectKey) &&
         AddExtensions(issued.get()) && X509_sign(issued.get(), key.get(), EVP_sha256()) > 0 &&
         WritePem(certificate, [&](BIO* to) { return PEM_write_bio_X509(to, issued.get()); });
}

}  // namespace NV_webservice
