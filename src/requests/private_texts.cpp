#include "requests/private_texts.h"

#include "crypto/core/ciphers.h"
#include "crypto/core/hashes.h"
#include "crypto/encodings.h"

namespace {

const EVP_CIPHER* Cipher() {
  return crypto::Aes256(Welm::EncryptAlg::Gcm);
}

}  // namespace

Welm::CStringT Seal(std::string_view text, const Welm::CSensitiveStringT& key) {
  std::string iv, sealed;
  if (text.empty() || !crypto::RandomBytes(crypto::IvLength(Cipher()), iv) ||
      !crypto::Encrypt(Cipher(), key.View(), iv, text, sealed)) {
    return {};
  }
  return crypto::ToBase64(sealed);
}

Welm::CSensitiveStringT Unseal(std::string_view sealed, const Welm::CSensitiveStringT& key) {
  std::string bytes, text;
  Welm::CSensitiveStringT secret;
  if (crypto::FromBase64(sealed, bytes) && crypto::Decrypt(Cipher(), key.View(), {}, bytes, text)) {
    secret = text;
  }
  Welm::Cleanse(text);
  return secret;
}

Welm::CStringT HashOfEmail(const Welm::CStringT& email) {
  Welm::CStringT lower = email;
  Welm::welm_astr_lwr(lower);
  return crypto::ToHex(crypto::Sha256(lower));
}
