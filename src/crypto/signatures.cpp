#include "crypto/signatures.h"

#include "crypto/core/openssl_ptr.h"
#include "crypto_util.h"

namespace crypto {
namespace {

using KeyKind = Welm::IQuroCryptoUtil::KeyKind;

bool IsOfKind(int kind, const EVP_PKEY* key) {
  const bool isEc = kind == KeyKind::kEcP521 || kind == KeyKind::kEcP256;
  const char* const type = kind == KeyKind::kRsaKey ? "RSA" : isEc ? "EC" : nullptr;
  return key && type && EVP_PKEY_is_a(key, type);
}

}  // namespace

bool SignDigest(int kind, EVP_PKEY* key, std::string_view data, size_t room,
                std::string& signature) {
  if (data.empty() || kind == KeyKind::kEcP256 || !IsOfKind(kind, key)) return false;
  const DigestContextPtr context(EVP_MD_CTX_new());
  size_t length = EVP_PKEY_get_size(key);
  if (length > room) return false;
  signature.resize(length);
  if (EVP_DigestSignInit(context.get(), nullptr, EVP_sha256(), nullptr, key) != 1 ||
      EVP_DigestSign(context.get(), Bytes(signature), &length, Bytes(data), data.size()) != 1) {
    return false;
  }
  signature.resize(length);
  return true;
}

bool VerifyDigestSignature(int kind, EVP_PKEY* key, std::string_view data,
                           std::string_view signature) {
  if (data.empty() || signature.empty() || !IsOfKind(kind, key)) return false;
  const DigestContextPtr context(EVP_MD_CTX_new());
  return EVP_DigestVerifyInit(context.get(), nullptr, EVP_sha256(), nullptr, key) == 1 &&
         EVP_DigestVerify(context.get(), Bytes(signature), signature.size(), Bytes(data),
                          data.size()) == 1;
}

}  // namespace crypto
