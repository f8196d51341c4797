#include "crypto/core/ciphers.h"

#include <openssl/evp.h>

#include "crypto/core/openssl_ptr.h"
#include "crypto/core/secret.h"

namespace crypto {

const EVP_CIPHER* Aes256(Welm::EncryptAlg algorithm) {
  switch (algorithm) {
    case Welm::EncryptAlg::Cbc:
      return EVP_aes_256_cbc();
    case Welm::EncryptAlg::Gcm:
      return EVP_aes_256_gcm();
  }
  return nullptr;
}

const EVP_CIPHER* Aes128() {
  return EVP_aes_128_cbc();
}

size_t IvLength(const EVP_CIPHER* cipher) {
  return EVP_CIPHER_get_iv_length(cipher);
}

size_t TagLength(const EVP_CIPHER* cipher) {
  return EVP_CIPHER_get_mode(cipher) == EVP_CIPH_GCM_MODE ? 16 : 0;
}

CipherStream::~CipherStream() {
  EVP_CIPHER_CTX_free(m_context);
}

bool CipherStream::Start(const EVP_CIPHER* cipher, Direction direction, std::string_view key,
                         std::string_view iv) {
  if (!cipher || key.size() < size_t(EVP_CIPHER_get_key_length(cipher)) ||
      iv.size() < IvLength(cipher)) {
    return false;
  }
  if (!m_context) m_context = EVP_CIPHER_CTX_new();
  m_direction = direction;
  m_tagLength = TagLength(cipher);
  m_held.clear();
  return EVP_CipherInit_ex(m_context, cipher, nullptr, Bytes(key), Bytes(iv), direction) == 1;
}

bool CipherStream::Add(std::string_view bytes, std::string& out) {
  if (m_direction == kEncrypt || m_tagLength == 0) return Transform(bytes, out);

  m_held.append(bytes);
  if (m_held.size() <= m_tagLength) return true;
  const size_t ready = m_held.size() - m_tagLength;
  const bool done = Transform(std::string_view(m_held).substr(0, ready), out);
  m_held.erase(0, ready);
  return done;
}

bool CipherStream::Transform(std::string_view bytes, std::string& out) {
  constexpr size_t kStep = 1 << 30;  // OpenSSL counts in `int`
  while (!bytes.empty()) {
    const std::string_view step = bytes.substr(0, kStep);
    const size_t before = out.size();
    int written = 0;
    out.resize(before + step.size() + EVP_MAX_BLOCK_LENGTH);
    const int done =
        EVP_CipherUpdate(m_context, Bytes(out) + before, &written, Bytes(step), int(step.size()));
    out.resize(before + written);
    if (done != 1) return false;
    bytes.remove_prefix(step.size());
  }
  return true;
}

bool CipherStream::Finish(std::string& out) {
  const bool hasTag = m_tagLength > 0;
  if (hasTag && m_direction == kDecrypt) {
    if (m_held.size() != m_tagLength) return false;
    EVP_CIPHER_CTX_ctrl(m_context, EVP_CTRL_AEAD_SET_TAG, int(m_tagLength), m_held.data());
  }

  const size_t before = out.size();
  int written = 0;
  out.resize(before + EVP_MAX_BLOCK_LENGTH);
  const int done = EVP_CipherFinal_ex(m_context, Bytes(out) + before, &written);
  out.resize(before + written);
  if (done != 1) return false;

  if (hasTag && m_direction == kEncrypt) {
    std::string tag(m_tagLength, 0);
    EVP_CIPHER_CTX_ctrl(m_context, EVP_CTRL_AEAD_GET_TAG, int(m_tagLength), tag.data());
    out += tag;
  }
  return true;
}

bool Encrypt(const EVP_CIPHER* cipher, std::string_view key, std::string_view iv,
             std::string_view text, std::string& encrypted) {
  CipherStream stream;
  if (!stream.Start(cipher, CipherStream::kEncrypt, key, iv)) return false;
  std::string result;
  result.reserve(text.size() + 2 * EVP_MAX_BLOCK_LENGTH);
  if (TagLength(cipher) > 0) result = iv.substr(0, IvLength(cipher));
  if (!stream.Add(text, result) || !stream.Finish(result)) return false;
  encrypted = std::move(result);
  return true;
}

bool Decrypt(const EVP_CIPHER* cipher, std::string_view key, std::string_view iv,
             std::string_view encrypted, std::string& text) {
  if (!cipher) return false;
  if (TagLength(cipher) > 0) {
    iv = encrypted.substr(0, IvLength(cipher));
    encrypted.remove_prefix(iv.size());
  }
  CipherStream stream;
  if (!stream.Start(cipher, CipherStream::kDecrypt, key, iv)) return false;
  Secret result;  // bytes that turn out to be forged don't stay in memory
  result.reserve(encrypted.size() + EVP_MAX_BLOCK_LENGTH);
  if (!stream.Add(encrypted, result) || !stream.Finish(result)) return false;
  text.assign(result);
  return true;
}

}  // namespace crypto
