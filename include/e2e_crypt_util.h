// End-to-end encryption of chat: messages between two devices, and data items for one reader or for
// a group. Both sides derive the same key from the same information record.
#pragma once

#include <cstdint>

#include "platform/text.h"

namespace NV_webservice {

struct E2EMessageKeyInfo {
  uint32_t roundBase = 0;  // how much work the derivation takes; 0 is refused
  Welm::CStringT numberA;  // decimal
  Welm::CStringT senderIdentity;
  Welm::CStringT senderCertificate;
  Welm::CStringT numberB;  // decimal
  Welm::CStringT receiverCertificate;
  Welm::CStringT receiverIdentity;
  Welm::CStringT contextPrefix;
  Welm::CStringT contextSuffix;

  // To open a message with another key than the device's own; PEM under the pass phrase.
  Welm::CStringT receiverPrivateKey;
  Welm::CStringT receiverPassPhrase;
};

/// A message for one device. Each further one needs a record of its own, or can't read it.
struct E2EMessageRecord {
  Welm::CStringT sharedSecret;  // filled by the first call that needs it, and used again
  Welm::CStringT plaintext;
  Welm::CStringT iv;
  Welm::CStringT ciphertext;
};

struct E2EDataKeyInfo {
  uint32_t roundBase = 0;
  Welm::CStringT senderIdentity;
  Welm::CStringT senderCertificate;
  Welm::CStringT itemSeed;
  Welm::CStringT itemTag;
  Welm::CStringT itemKey;

  int32_t groupKind = 0;       // 1: for a group; 0 or less: for none
  int32_t groupOnly = 0;       // not 0: for nobody but the group
  Welm::CStringT groupSecret;  // Base64
  Welm::CStringT groupSeed;
  Welm::CStringT groupTag;

  int32_t variant = 0;  // 1 takes the two fields below into the derivation
  Welm::CStringT variantKey;
  Welm::CStringT variantSeed;
};

struct E2EDataRecord {
  Welm::CStringT plaintext;
  Welm::CStringT iv;
  Welm::CStringT ciphertext;
  Welm::CStringT firstSignature;   // of the cipher text
  Welm::CStringT secondSignature;  // of cipher text, IV, sender certificate and item tag
  Welm::CStringT groupIv;
  Welm::CStringT groupCiphertext;
};

class IE2ECryptUtil {
 public:
  virtual ~IE2ECryptUtil() = default;

  virtual bool EncryptE2EMessage(const E2EMessageKeyInfo& info, E2EMessageRecord& record) = 0;
  virtual bool DecryptE2EMessage(const E2EMessageKeyInfo& info, E2EMessageRecord& record) = 0;

  virtual bool EncryptAndSignE2EData(const E2EDataKeyInfo& info, E2EDataRecord& record) = 0;
  /// The group's form is preferred when the group secret is there. It carries no signature.
  virtual bool VerifyAndDecryptE2EData(const E2EDataKeyInfo& info, E2EDataRecord& record) = 0;

  /// The key alone, and with `makeIv` a random IV.
  virtual bool DeriveE2EKey(const E2EDataKeyInfo& info, Welm::CStringT& key, Welm::CStringT& iv,
                            bool makeIv) = 0;
};

}  // namespace NV_webservice
