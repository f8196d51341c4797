/*
 * Turns stored or received bytes into OpenSSL keys and back, and computes ECDH secrets from them.
 * The readers hand over ownership in a KeyPtr, and null is their only sign of failure, so callers
 * test the pointer before use.
 */
#include "crypto/core/key_forms.h"

#include <openssl/core_names.h>
#include <openssl/params.h>
#include <openssl/pem.h>

#include <cstring>

namespace crypto {

KeyPtr ReadPublicKey(std::string_view der) {
  // d2i functions move the pointer they are given past what they have read, so they get a local
  // one.
  const unsigned char* at = Bytes(der);
  return KeyPtr(d2i_PUBKEY(nullptr, &at, long(der.size())));
}

KeyPtr ReadRsaKey(std::string_view der) {
  const unsigned char* at = Bytes(der);
  return KeyPtr(d2i_PrivateKey(EVP_PKEY_RSA, nullptr, &at, long(der.size())));
}

KeyPtr ReadEcKey(const char* curve, std::string_view der) {
  // PKCS#8 names the curve outside the key, so the key itself may leave it out.
  const std::unique_ptr<PKCS8_PRIV_KEY_INFO, OpensslFree<PKCS8_PRIV_KEY_INFO_free>> wrapped(
      PKCS8_PRIV_KEY_INFO_new());
  // The wrapper takes over these bytes and frees them with OpenSSL's own function, so it needs a
  // copy from OpenSSL's allocator.
  void* const bytes = OPENSSL_memdup(der.data(), der.size());
  PKCS8_pkey_set0(wrapped.get(), OBJ_nid2obj(NID_X9_62_id_ecPublicKey), 0, V_ASN1_OBJECT,
                  OBJ_txt2obj(curve, 0), static_cast<unsigned char*>(bytes), int(der.size()));
  KeyPtr key(EVP_PKCS82PKEY(wrapped.get()));
  // A key that does name a curve may name another one; this comparison turns it away, along with a
  // null key.
  return IsOnCurve(key.get(), curve) ? std::move(key) : nullptr;
}

KeyPtr ReadPrivateKeyPem(std::string_view pem, std::string_view passPhrase) {
  // The address of the view travels as an untyped pointer and is cast back in GivePassPhrase, so
  // it must point to a string_view and nothing else.
  return KeyPtr(PEM_read_bio_PrivateKey(ReadFrom(pem).get(), nullptr, GivePassPhrase, &passPhrase));
}

KeyPtr KeyFromPoint(const char* curve, std::string_view point) {
  const KeyContextPtr context(EVP_PKEY_CTX_new_from_name(nullptr, "EC", nullptr));
  OSSL_PARAM parameters[] = {
      OSSL_PARAM_construct_utf8_string(OSSL_PKEY_PARAM_GROUP_NAME, const_cast<char*>(curve), 0),
      OSSL_PARAM_construct_octet_string(OSSL_PKEY_PARAM_PUB_KEY, const_cast<char*>(point.data()),
                                        point.size()),
      OSSL_PARAM_construct_end()};
  // Stays null when OpenSSL refuses the point or the curve name, and so becomes the null result.
  EVP_PKEY* key = nullptr;
  EVP_PKEY_fromdata_init(context.get());
  EVP_PKEY_fromdata(context.get(), &key, EVP_PKEY_PUBLIC_KEY, parameters);
  return KeyPtr(key);
}

std::string PointOf(EVP_PKEY* key) {
  unsigned char* point = nullptr;
  const size_t length = EVP_PKEY_get1_encoded_public_key(key, &point);
  std::string bytes(reinterpret_cast<char*>(point), length);
  OPENSSL_free(point);
  return bytes;
}

// Compares the name of the key's group, such as "prime256v1", with `curve`; the spelling must be
// OpenSSL's. Null and keys of other kinds give false.
bool IsOnCurve(const EVP_PKEY* key, const char* curve) {
  char name[64] = "";
  return key && EVP_PKEY_is_a(key, "EC") &&
         EVP_PKEY_get_group_name(key, name, sizeof name, nullptr) == 1 && strcmp(name, curve) == 0;
}

int GivePassPhrase(char* buffer, int size, int, void* passPhrase) {
  const auto* text = static_cast<const std::string_view*>(passPhrase);
  // -1 reports failure to OpenSSL. A phrase longer than the buffer is refused, not cut, since a
  // shortened one would be a different phrase.
  if (!text || text->empty() || text->size() > size_t(size)) return -1;
  memcpy(buffer, text->data(), text->size());
  return int(text->size());
}

bool EcdhSharedSecret(EVP_PKEY* own, EVP_PKEY* peer, std::string& secret) {
  const KeyContextPtr context(EVP_PKEY_CTX_new(own, nullptr));
  size_t length = 0;
  // Deriving without a buffer only asks for the length: 66 bytes on P-521, as 521 bits are rounded
  // up to whole bytes.
  if (!context || EVP_PKEY_derive_init(context.get()) != 1 ||
      EVP_PKEY_derive_set_peer(context.get(), peer) != 1 ||
      EVP_PKEY_derive(context.get(), nullptr, &length) != 1) {
    return false;
  }
  secret.resize(length);
  if (EVP_PKEY_derive(context.get(), Bytes(secret), &length) != 1) return false;
  secret.resize(length);
  return true;
}

}  // namespace crypto
