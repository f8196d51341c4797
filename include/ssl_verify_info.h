// How the host wants server certificates to be judged.
#pragma once

#include <cstdint>

#include "platform/text.h"

struct SSLVerifyInfo {
  int32_t verify = 1;  // 0: accept any certificate
  Welm::CStringT caBundlePath;
  int32_t strict = 0;                // not 0: no certificate is accepted in spite of its faults
  Welm::CStringT noRevocationHosts;  // hosts whose revocation state is not asked for
  int32_t ocsp = 1;                  // 0: no host is asked for its revocation state
  /// Certificates that are accepted as they are, each from one server only: "fingerprint@host;".
  /// The module fills it.
  Welm::CStringT _legacyFingerprintWhitelist;

  bool operator==(const SSLVerifyInfo&) const = default;
};
