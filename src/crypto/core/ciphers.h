// AES, for texts at hand and for those that come in pieces.
#pragma once

#include <openssl/types.h>

#include <string>
#include <string_view>

#include "crypto_util.h"

namespace crypto {

constexpr size_t kAes256KeyLength = 32;

/// Null for a number that names none.
const EVP_CIPHER* Aes256(Welm::EncryptAlg algorithm);
/// CBC, for what older peers have encrypted.
const EVP_CIPHER* Aes128();

size_t IvLength(const EVP_CIPHER* cipher);
/// What GCM adds to the encrypted bytes; 0 for CBC.
size_t TagLength(const EVP_CIPHER* cipher);

/// Encrypts or decrypts in pieces. The IV is the caller's; the tag of GCM stands at the end.
class CipherStream {
 public:
  enum Direction { kDecrypt, kEncrypt };

  CipherStream() = default;
  ~CipherStream();
  CipherStream(const CipherStream&) = delete;

  /// Starts, or starts anew. What is too long of key and IV is cut; false when one is too short.
  bool Start(const EVP_CIPHER* cipher, Direction direction, std::string_view key,
             std::string_view iv);

  /// Appends to `out` what is ready by now.
  bool Add(std::string_view bytes, std::string& out);
  /// Appends the rest. False when decrypted bytes had a wrong padding or tag: none of them counts.
  bool Finish(std::string& out);

 private:
  bool Transform(std::string_view bytes, std::string& out);

  EVP_CIPHER_CTX* m_context = nullptr;
  Direction m_direction = kEncrypt;
  size_t m_tagLength = 0;
  std::string m_held;  // the last bytes of a text to decrypt, which may be its tag
};

/// Whole texts. With GCM the encrypted form begins with the IV, and `iv` is not read to decrypt.
bool Encrypt(const EVP_CIPHER* cipher, std::string_view key, std::string_view iv,
             std::string_view text, std::string& encrypted);
bool Decrypt(const EVP_CIPHER* cipher, std::string_view key, std::string_view iv,
             std::string_view encrypted, std::string& text);

}  // namespace crypto
