// Texts that the host keeps on this device, encrypted under the secrets that it has set.
#include "crypto/core/ciphers.h"
#include "crypto/core/hashes.h"
#include "crypto/crypto_util_imp.h"
#include "crypto/encodings.h"

namespace NV_webservice {
namespace {

using crypto::Secret;
using Welm::CStringT;
using Welm::EncryptAlg;

constexpr size_t kIvLength = 16;

/// A "1", then zeros up to a whole number of eight characters. The last "1" is where the text ends.
Secret Padded(std::string_view text) {
  constexpr size_t kGroup = 8;
  const size_t length = (text.size() / kGroup + 1) * kGroup;
  Secret padded;
  padded.reserve(length);  // once, so that no copy stays behind
  padded.append(text).append(1, '1').resize(length, '0');
  return padded;
}

}  // namespace

bool QuroCryptoUtilImp::HmacSha256(const CStringT& key, const CStringT& message, CStringT& digest) {
  if (key.empty() || message.empty()) return false;
  digest = crypto::HmacSha256(message, key);
  return true;
}

bool QuroCryptoUtilImp::SetProtectionSecrets(const CStringT& secret, const CStringT& secondSecret) {
  if (!secondSecret.empty()) crypto::Sha256(secondSecret, m_secondKey);
  if (secret.empty()) {
    m_protectionKey = "";
    m_protectionIv = "";
    return true;
  }

  Secret iv;
  crypto::Sha256(secret, m_protectionKey);
  crypto::Sha256(m_protectionKey, iv);
  m_keyFingerprint = crypto::ToBase64(crypto::Sha256(iv));
  m_protectionIv = std::string_view(iv).substr(0, kIvLength);
  return true;
}

bool QuroCryptoUtilImp::IsKeyReady() {
  return m_protectionKey.size() == crypto::kAes256KeyLength && m_protectionIv.size() == kIvLength;
}

std::shared_ptr<quro_data::IDataProtector> QuroCryptoUtilImp::CopyProtector() const {
  const auto copy = std::make_shared<QuroCryptoUtilImp>();
  copy->m_protectionKey = m_protectionKey;
  copy->m_protectionIv = m_protectionIv;
  copy->m_keyFingerprint = m_keyFingerprint;
  copy->m_secondKey = m_secondKey;
  return copy;
}

bool QuroCryptoUtilImp::ProtectData(const CStringT& text, CStringT& out, int mode) {
  if (text.empty()) return false;
  CStringT encrypted, iv;
  const Secret padded = Padded(text);
  const bool done =
      mode == 1
          ? AES256_Encode(padded, m_secondKey, encrypted, iv, 0, EncryptAlg::Gcm)
          : AES256_Encode_1(padded, m_protectionKey, m_protectionIv, encrypted, 0, EncryptAlg::Cbc);
  if (done) out = crypto::ToBase64(encrypted);
  return done;
}

bool QuroCryptoUtilImp::UnprotectData(const CStringT& text, CStringT& out, int mode) {
  CStringT encrypted;
  Secret padded;
  if (text.empty() || !crypto::FromBase64(text, encrypted)) return false;
  const bool done =
      mode == 1
          ? AES256_Decode(encrypted, m_secondKey, {}, padded, 0, EncryptAlg::Gcm)
          : AES256_Decode(encrypted, m_protectionKey, m_protectionIv, padded, 0, EncryptAlg::Cbc);
  const size_t end = padded.rfind('1');
  if (!done || end == padded.npos) return false;
  out.assign(padded, 0, end);
  return true;
}

}  // namespace NV_webservice
