// Messages for one peer. With EC keys both sides compute the same secret from their own key and the
// other's certificate, and cut the key and the IV of the cipher from it.
#include "crypto/cert_context.h"
#include "crypto/core/ciphers.h"
#include "crypto/core/key_forms.h"
#include "crypto/core/rsa.h"
#include "crypto/crypto_util_imp.h"
#include "crypto/signatures.h"

namespace NV_webservice {
namespace {

using crypto::KeyPtr;
using crypto::Secret;
using Welm::CStringT;
using Welm::EncryptAlg;

// What peers have ready for encrypted texts and signatures, and for texts. A cipher asks for room
// for one block more than it gets.
constexpr size_t kEncryptedRoom = 4096, kTextRoom = 1024;
constexpr size_t kBlock = 16;

/// The cipher under a shared secret, whose first bytes are the key and the next ones the IV.
using Transform = decltype(&crypto::Encrypt);
bool UnderSecret(Transform transform, std::string_view secret, std::string_view in,
                 std::string& out) {
  const EVP_CIPHER* const cipher = crypto::Aes256(EncryptAlg::Cbc);
  if (secret.size() < crypto::kAes256KeyLength || in.empty()) return false;
  return transform(cipher, secret, secret.substr(crypto::kAes256KeyLength), in, out);
}

bool EncryptUnder(std::string_view secret, std::string_view text, std::string& encrypted) {
  return text.size() + kBlock - 1 <= kEncryptedRoom &&
         UnderSecret(crypto::Encrypt, secret, text, encrypted);
}

bool DecryptUnder(std::string_view secret, std::string_view encrypted, std::string& text) {
  return encrypted.size() + kBlock <= kTextRoom &&
         UnderSecret(crypto::Decrypt, secret, encrypted, text);
}

}  // namespace

bool QuroCryptoUtilImp::EncryptAndSignForPeer(const CStringT& peerCertificate,
                                              const CStringT& peerIdentity, const CStringT& text,
                                              CStringT& encrypted, CStringT& signature,
                                              CStringT& sharedSecret) {
  if (!m_context || !m_context->IsReadyForPeers() || text.empty()) return false;
  const KeyPtr peer = m_context->VerifyPeerCertificate(peerCertificate, peerIdentity);
  if (!peer) return false;

  Secret secret;
  EVP_PKEY* const own = m_context->key.get();
  const bool done = m_context->kind == kEcP521
                        ? crypto::EcdhSharedSecret(own, peer.get(), secret) &&
                              EncryptUnder(secret, text, encrypted)
                        : crypto::RsaEncrypt(peer.get(), text, encrypted);
  if (!done || encrypted.size() > kEncryptedRoom ||
      !crypto::SignDigest(m_context->kind, own, encrypted, kEncryptedRoom, signature)) {
    return false;
  }
  sharedSecret = secret;
  return true;
}

bool QuroCryptoUtilImp::VerifyAndDecryptFromPeer(const CStringT& peerCertificate,
                                                 const CStringT& peerIdentity,
                                                 const CStringT& encrypted,
                                                 const CStringT& signature, CStringT& text,
                                                 CStringT& sharedSecret) {
  text.clear();
  if (!m_context || !m_context->IsReadyForPeers()) return false;
  const KeyPtr peer = m_context->VerifyPeerCertificate(peerCertificate, peerIdentity);
  if (!peer || !crypto::VerifyDigestSignature(m_context->kind, peer.get(), encrypted, signature)) {
    return false;
  }

  Secret secret;
  EVP_PKEY* const own = m_context->key.get();
  const bool done = m_context->kind == kEcP521
                        ? crypto::EcdhSharedSecret(own, peer.get(), secret) &&
                              DecryptUnder(secret, encrypted, text)
                        : encrypted.size() <= kTextRoom && crypto::RsaDecrypt(own, encrypted, text);
  if (done) sharedSecret = secret;
  return done;
}

bool QuroCryptoUtilImp::EncryptWithSharedSecret(const CStringT& text, const CStringT& sharedSecret,
                                                CStringT& encrypted) {
  return m_context && m_context->kind == kEcP521 && EncryptUnder(sharedSecret, text, encrypted);
}

bool QuroCryptoUtilImp::DecryptWithSharedSecret(const CStringT& encrypted,
                                                const CStringT& sharedSecret, CStringT& text) {
  return m_context && m_context->kind == kEcP521 && DecryptUnder(sharedSecret, encrypted, text);
}

bool QuroCryptoUtilImp::DerivePeerSharedSecret(const CStringT& peerCertificate,
                                               const CStringT& peerIdentity,
                                               CStringT& sharedSecret) {
  return m_context &&
         m_context->DerivePeerSharedSecret(peerCertificate, peerIdentity, sharedSecret);
}

}  // namespace NV_webservice
