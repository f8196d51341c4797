/*
 * Derives key bytes with OpenSSL's HKDF, whose inputs are passed as an array of named parameters.
 */
#include "crypto/core/hkdf.h"

#include <openssl/core_names.h>
#include <openssl/kdf.h>
#include <openssl/params.h>

#include "crypto/core/openssl_ptr.h"

namespace {

using crypto::OpensslFree;

// Keeps a pointer and no copy, so the bytes must live until the derivation is done. The cast only
// satisfies the signature; the derivation reads them.
OSSL_PARAM Octets(const char* name, std::string_view bytes) {
  // Null would not stand for an empty salt, but for a mistake.
  const char* const data = bytes.empty() ? "" : bytes.data();
  return OSSL_PARAM_construct_octet_string(name, const_cast<char*>(data), bytes.size());
}

}  // namespace

bool HkdfSha256(std::string_view secret, std::string_view salt, std::string_view info,
                unsigned char* key, size_t length) {
  if (secret.empty()) return false;

  // Fetched at the first call and kept for later ones. If that fails, no context can be made from
  // it and the check below returns false.
  static const std::unique_ptr<EVP_KDF, OpensslFree<EVP_KDF_free>> hkdf(
      EVP_KDF_fetch(nullptr, "HKDF", nullptr));
  const std::unique_ptr<EVP_KDF_CTX, OpensslFree<EVP_KDF_CTX_free>> context(
      EVP_KDF_CTX_new(hkdf.get()));
  if (!context) return false;

  // An array, since the parameter takes a writable char*. The length 0 given with it makes OpenSSL
  // measure the text.
  char digest[] = "SHA256";
  const OSSL_PARAM parameters[] = {
      OSSL_PARAM_construct_utf8_string(OSSL_KDF_PARAM_DIGEST, digest, 0),
      Octets(OSSL_KDF_PARAM_KEY, secret),
      Octets(OSSL_KDF_PARAM_SALT, salt),
      Octets(OSSL_KDF_PARAM_INFO, info),
      OSSL_PARAM_construct_end(),
  };
  return EVP_KDF_derive(context.get(), key, length, parameters) == 1;
}
