// Certificates that servers have shown, as texts for people, logs and the user's decisions.
#pragma once

#include <memory>
#include <vector>

#include "platform/text.h"
#include "platform/time.h"

typedef struct x509_st X509;

namespace qbtls {

/// A certificate log's promise that it has seen the certificate.
struct SignedCertificateTimestamp {
  Welm::Time time;

  Welm::CStringT FormattedTimestamp() const;
};

class Certificate {
 public:
  /// Takes a share of the certificate.
  explicit Certificate(X509* certificate);

  X509* Get() const { return m_certificate.get(); }

  /// SHA-256 as hexadecimal text in upper case: the name under which a user accepts it.
  Welm::CStringT FingerPrint() const;
  Welm::CStringT ToPEM() const;
  /// One line for the log.
  Welm::CStringT DebugSummary() const;
  std::vector<SignedCertificateTimestamp> Timestamps() const;

 private:
  std::shared_ptr<X509> m_certificate;
};

class CertificateChain {
 public:
  CertificateChain() = default;
  /// The server's own certificate comes first.
  explicit CertificateChain(std::vector<Certificate> certificates)
      : m_certificates(std::move(certificates)) {}

  /// Null when the server hasn't shown any.
  const Certificate* LeafCertificate() const { return At(0); }
  /// The authority that signed it; null when the server didn't show it and nobody here knows it.
  const Certificate* IssuerCertificate() const { return At(1); }
  /// From the server's own towards the root; null behind the last.
  const Certificate* At(size_t i) const {
    return i < m_certificates.size() ? &m_certificates[i] : nullptr;
  }

  /// The server's certificate as "key:value;" texts, for questions to the user. Empty without one.
  Welm::CStringT LegacyLeafStringFormat(const Welm::CStringT& serverName, int32_t error) const;

 private:
  std::vector<Certificate> m_certificates;
};

}  // namespace qbtls
