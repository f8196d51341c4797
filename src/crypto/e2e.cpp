// End-to-end encryption of chat. Keys come from chains of HMAC rounds; how many rounds depends on
// the records too, so that a key is found only by those who know all of its ingredients.
#include "crypto/cert_context.h"
#include "crypto/core/hashes.h"
#include "crypto/crypto_util_imp.h"
#include "crypto/encodings.h"
#include "crypto/signatures.h"
#include "platform/numbers.h"

namespace NV_webservice {
namespace {

using crypto::CertContext;
using crypto::HmacChain;
using crypto::KeyPtr;
using crypto::kSignatureRoom;
using crypto::Secret;
using Welm::CStringT;
using Welm::EncryptAlg;

constexpr auto kEcP521 = WelmCryptoUtil::kEcP521;

template <class... Texts>
bool AreGiven(const Texts&... texts) {
  return !(texts.empty() || ...);
}

/// `base` and what A × B leaves when divided by it. The product wraps around in 64 bits and may be
/// negative, as may the remainder.
uint32_t MessageRounds(uint32_t base, const CStringT& numberA, const CStringT& numberB) {
  int64_t a = 1, b = 1;
  Welm::StringToInt64(numberA, a);
  Welm::StringToInt64(numberB, b);
  const int64_t product = int64_t(uint64_t(a) * uint64_t(b));
  return uint32_t(base + product % int64_t(base));
}

/// The digest as one big number, the first byte the highest, modulo n.
uint32_t ReduceDigestModulo(std::string_view digest, uint32_t n) {
  uint64_t rest = 0;
  for (const unsigned char byte : digest) rest = (rest << 8 | byte) % n;
  return uint32_t(rest);
}

bool DeriveItemKey(const E2EDataKeyInfo& info, std::string& key) {
  const bool isForGroup = info.groupKind > 0;
  const bool hasVariant = info.variant == 1;
  if (info.roundBase == 0 || (info.variant != 0 && !hasVariant) ||
      !AreGiven(info.senderIdentity, info.senderCertificate, info.itemKey) ||
      (!isForGroup && !AreGiven(info.itemTag, info.itemSeed)) ||
      (isForGroup && !AreGiven(info.groupSeed, info.groupSecret, info.groupTag)) ||
      (hasVariant && !AreGiven(info.variantKey, info.variantSeed))) {
    return false;
  }

  crypto::Sha256Stream ingredients;
  ingredients.Add(info.senderIdentity);
  if (hasVariant) ingredients.Add(info.variantKey);
  ingredients.Add(info.itemTag);
  std::string digest;
  ingredients.Finish(digest);
  const uint32_t rounds = info.roundBase + ReduceDigestModulo(digest, info.roundBase);
  const CStringT start = info.senderIdentity + info.itemTag + info.senderCertificate;

  Secret first, second;
  if (!hasVariant) {
    return HmacChain(info.itemKey, start, rounds, first) &&
           HmacChain(first, info.itemSeed, rounds, key);
  }
  return HmacChain(info.variantKey, start, rounds, first) &&
         HmacChain(first, info.variantSeed, rounds, second) &&
         HmacChain(second, info.itemSeed, rounds, key);
}

bool DeriveGroupKey(const E2EDataKeyInfo& info, std::string& key) {
  constexpr uint32_t kRounds = 50;
  Secret first, secret;
  return info.groupKind == 1 && HmacChain(info.senderIdentity, info.groupSeed, kRounds, first) &&
         crypto::FromBase64(info.groupSecret, secret) && HmacChain(first, secret, kRounds, key);
}

/// What the second signature covers.
CStringT SignedText(const E2EDataKeyInfo& info, const E2EDataRecord& record) {
  return record.ciphertext + record.iv + info.senderCertificate + info.itemTag;
}

bool HasValidSignature(const CertContext& context, const E2EDataKeyInfo& info,
                       const E2EDataRecord& record) {
  // Only EC contexts can check these signatures.
  if (context.kind != kEcP521 || context.trusted.empty()) return false;
  const KeyPtr sender = context.VerifyPeerCertificate(info.senderCertificate, info.senderIdentity);
  if (!sender) return false;
  return record.secondSignature.empty()
             ? crypto::VerifyDigestSignature(kEcP521, sender.get(), record.ciphertext,
                                             record.firstSignature)
             : crypto::VerifyDigestSignature(kEcP521, sender.get(), SignedText(info, record),
                                             record.secondSignature);
}

}  // namespace

const CertContext* QuroCryptoUtilImp::ReceiverContext(const E2EMessageKeyInfo& info) {
  if (!AreGiven(info.receiverPrivateKey, info.receiverPassPhrase)) return m_context.get();

  const auto known = m_receivers.find(info.receiverCertificate);
  if (known != m_receivers.end()) return known->second.get();
  auto context = std::make_unique<CertContext>(m_contextKind);
  constexpr bool kSkipExpiryCheck = true;  // old messages stay readable
  if (!context->Trust(m_trusted) ||
      context->LoadKeyAndCertificate(info.receiverCertificate, info.receiverPrivateKey,
                                     info.receiverPassPhrase, kSkipExpiryCheck) != 0) {
    return nullptr;
  }
  return (m_receivers[info.receiverCertificate] = std::move(context)).get();
}

bool QuroCryptoUtilImp::DeriveMessageKey(const E2EMessageKeyInfo& info, E2EMessageRecord& record,
                                         Secret& key) {
  if (!m_context || info.roundBase == 0 ||
      !AreGiven(info.numberA, info.senderIdentity, info.senderCertificate, info.numberB,
                info.receiverCertificate, info.receiverIdentity, info.contextPrefix,
                info.contextSuffix)) {
    return false;
  }
  const uint32_t rounds = MessageRounds(info.roundBase, info.numberA, info.numberB);
  Secret chainKey;
  if (!HmacChain(
          crypto::Sha256(info.senderCertificate + info.receiverCertificate),
          info.contextPrefix + info.senderIdentity + info.receiverIdentity + info.contextSuffix,
          rounds, chainKey)) {
    return false;
  }

  if (record.sharedSecret.empty()) {
    const bool isReceived = AreGiven(record.iv, record.ciphertext);
    const CertContext* const own = isReceived ? ReceiverContext(info) : m_context.get();
    const CStringT& peer = isReceived ? info.senderCertificate : info.receiverCertificate;
    const CStringT& identity = isReceived ? info.senderIdentity : info.receiverIdentity;
    if (!own || !own->DerivePeerSharedSecret(peer, identity, record.sharedSecret)) return false;
  }
  return HmacChain(chainKey, record.sharedSecret, rounds, key);
}

bool QuroCryptoUtilImp::EncryptE2EMessage(const E2EMessageKeyInfo& info, E2EMessageRecord& record) {
  Secret key;
  return !record.plaintext.empty() && DeriveMessageKey(info, record, key) &&
         AES256_Encode(record.plaintext, key, record.ciphertext, record.iv, 0, EncryptAlg::Cbc);
}

bool QuroCryptoUtilImp::DecryptE2EMessage(const E2EMessageKeyInfo& info, E2EMessageRecord& record) {
  Secret key;
  return AreGiven(record.iv, record.ciphertext) && DeriveMessageKey(info, record, key) &&
         AES256_Decode(record.ciphertext, key, record.iv, record.plaintext, 0, EncryptAlg::Cbc);
}

bool QuroCryptoUtilImp::EncryptAndSignE2EData(const E2EDataKeyInfo& info, E2EDataRecord& record) {
  if (!m_context || record.plaintext.empty()) return false;
  Secret key;
  if (info.groupKind > 0) {
    if (!DeriveGroupKey(info, key) || !AES256_Encode(record.plaintext, key, record.groupCiphertext,
                                                     record.groupIv, 1, EncryptAlg::Cbc)) {
      return false;
    }
    if (info.groupOnly) return true;
  }

  EVP_PKEY* const own = m_context->key.get();
  return DeriveItemKey(info, key) &&
         AES256_Encode(record.plaintext, key, record.ciphertext, record.iv, 1, EncryptAlg::Cbc) &&
         m_context->kind == kEcP521 && m_context->IsReadyForPeers() &&
         crypto::SignDigest(kEcP521, own, record.ciphertext, kSignatureRoom,
                            record.firstSignature) &&
         crypto::SignDigest(kEcP521, own, SignedText(info, record), kSignatureRoom,
                            record.secondSignature);
}

bool QuroCryptoUtilImp::VerifyAndDecryptE2EData(const E2EDataKeyInfo& info, E2EDataRecord& record) {
  const bool hasItem = AreGiven(record.iv, record.ciphertext) &&
                       !(record.firstSignature.empty() && record.secondSignature.empty());
  if (!m_context || (!hasItem && !AreGiven(record.groupIv, record.groupCiphertext))) return false;

  Secret key;
  if (info.groupKind > 0 && !info.groupSecret.empty()) {
    return DeriveGroupKey(info, key) && AES256_Decode(record.groupCiphertext, key, record.groupIv,
                                                      record.plaintext, 1, EncryptAlg::Cbc);
  }
  const bool done =
      hasItem && DeriveItemKey(info, key) && HasValidSignature(*m_context, info, record) &&
      AES256_Decode(record.ciphertext, key, record.iv, record.plaintext, 1, EncryptAlg::Cbc);
  if (!done) record.plaintext.clear();
  return done;
}

bool QuroCryptoUtilImp::DeriveE2EKey(const E2EDataKeyInfo& info, CStringT& key, CStringT& iv,
                                     bool makeIv) {
  constexpr size_t kIvLength = 16;
  const bool derived = info.groupKind > 0 ? DeriveGroupKey(info, key) : DeriveItemKey(info, key);
  return derived && (!makeIv || crypto::RandomBytes(kIvLength, iv));
}

}  // namespace NV_webservice
