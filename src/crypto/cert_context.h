// The device's own certificate and key, and the certificates by which it trusts its peers.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "crypto/core/openssl_ptr.h"
#include "platform/text.h"

namespace crypto {

struct CertContext {
  CertificatePtr certificate;  // null until loaded, as is the key
  KeyPtr key;
  std::vector<CertificatePtr> trusted;
  int32_t kind = 0;  // 1 to 3 as in IQuroCryptoUtil::KeyKind

  explicit CertContext(int32_t keyKind) : kind(keyKind >= 1 && keyKind <= 3 ? keyKind : 0) {}

  /// PEM texts; all of them are taken, or none.
  bool Trust(const std::vector<std::string>& texts);

  /// 0, or the reason why the context has no key and certificate now. Only one reason has a
  /// meaning outside: kExpiring.
  static constexpr int kExpiring = 24;
  int LoadKeyAndCertificate(std::string_view certificateText, std::string_view keyText,
                            std::string_view passPhrase, bool skipExpiryCheck);

  /// Own key and certificate are there, somebody is trusted, and the kind of key is one that peers
  /// use.
  bool IsReadyForPeers() const;

  /// The peer's public key; null unless the certificate is trusted, valid and says that he is who
  /// he claims to be.
  KeyPtr VerifyPeerCertificate(std::string_view text, std::string_view identity) const;

  /// The secret shared with that peer; only EC keys have one.
  bool DerivePeerSharedSecret(std::string_view peerCertificate, std::string_view identity,
                              std::string& secret) const;
};

/// A certificate as Base64 of its DER form, or as the body of a PEM text.
CertificatePtr ParseCertificate(std::string_view text);
/// A whole PEM text.
CertificatePtr ParseCertificatePem(std::string_view pem);

}  // namespace crypto
