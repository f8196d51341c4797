/*
 * Encrypts and decrypts with RSA-OAEP and converts RSA keys to DER. Both directions run through
 * Oaep, which differs only in the two OpenSSL functions it is given; the overload for DER keys
 * reads the key first and relies on Oaep to refuse null.
 */
#include "crypto/core/rsa.h"

#include <openssl/pem.h>
#include <openssl/rsa.h>

#include "crypto/core/key_forms.h"
#include "crypto/core/secret.h"

namespace crypto {
namespace {

/// EVP_PKEY_encrypt and EVP_PKEY_decrypt are used alike.
using Start = int (*)(EVP_PKEY_CTX*);
using Transform = int (*)(EVP_PKEY_CTX*, unsigned char*, size_t*, const unsigned char*, size_t);

bool Oaep(EVP_PKEY* key, Start start, Transform transform, std::string_view in, std::string& out) {
  if (!key || !EVP_PKEY_is_a(key, "RSA")) return false;
  const KeyContextPtr context(EVP_PKEY_CTX_new(key, nullptr));
  size_t length = 0;
  // The padding can be set only after the start function has chosen the operation. The call
  // without output then asks for the room needed.
  if (!context || start(context.get()) != 1 ||
      EVP_PKEY_CTX_set_rsa_padding(context.get(), RSA_PKCS1_OAEP_PADDING) != 1 ||
      transform(context.get(), nullptr, &length, Bytes(in), in.size()) != 1) {
    return false;
  }
  // Holds the plain text when decrypting, hence a Secret. `out` is touched only after success.
  Secret result;
  result.resize(length);
  if (transform(context.get(), Bytes(result), &length, Bytes(in), in.size()) != 1) return false;
  // The first length was an upper bound. With a 2048-bit key, decrypting a 32-byte secret asks for
  // 256 bytes; the second call sets `length` to 32, and only those are copied.
  out.assign(result, 0, length);
  return true;
}

/// Runs an i2d function, which is asked for the length first.
template <class Write>
bool WriteDer(const EVP_PKEY* key, Write write, std::string& der) {
  const int length = write(key, nullptr);
  if (length <= 0) return false;
  der.resize(length);
  // i2d moves this pointer to the end of what it wrote, so it can't be used afterwards to find the
  // start.
  unsigned char* at = Bytes(der);
  return write(key, &at) == length;
}

}  // namespace

bool RsaEncrypt(EVP_PKEY* publicKey, std::string_view text, std::string& encrypted) {
  return Oaep(publicKey, EVP_PKEY_encrypt_init, EVP_PKEY_encrypt, text, encrypted);
}

bool RsaDecrypt(EVP_PKEY* privateKey, std::string_view encrypted, std::string& text) {
  return Oaep(privateKey, EVP_PKEY_decrypt_init, EVP_PKEY_decrypt, encrypted, text);
}

bool RsaEncrypt(std::string_view publicKey, std::string_view text, std::string& encrypted) {
  return RsaEncrypt(ReadPublicKey(publicKey).get(), text, encrypted);
}

Welm::CStringT PublicKeyFromPem(std::string_view pem) {
  // With null as its argument GivePassPhrase answers -1, so an encrypted PEM fails instead of
  // prompting.
  const KeyPtr key(PEM_read_bio_PUBKEY(ReadFrom(pem).get(), nullptr, GivePassPhrase, nullptr));
  Welm::CStringT der;
  if (key) WriteDer(key.get(), i2d_PUBKEY, der);
  return der;
}

bool MakeRsaKeys(int bits, std::string& publicKey, std::string& privateKey) {
  // EVP_RSA_gen takes an unsigned size; a negative count would turn into a huge one.
  const KeyPtr key(bits > 0 ? EVP_RSA_gen(bits) : nullptr);
  return key && WriteDer(key.get(), i2d_PUBKEY, publicKey) &&
         WriteDer(key.get(), i2d_PrivateKey, privateKey);
}

}  // namespace crypto
