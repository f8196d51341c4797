// A server's certificate that was refused, as the user sees it.
#pragma once

#include <cstdint>

#include "platform/text.h"

struct CertItem {
  Welm::CStringT subject, subjectOrgName;
  Welm::CStringT serialNumber;
  Welm::CStringT issuer, issuerOrgName;
  Welm::CStringT validStart, validExpiry;
  Welm::CStringT fingerPrint, caFingerPrint;
  Welm::CStringT requestHost;
  Welm::CStringT error;
  Welm::CStringT dnsNames;
  int32_t errorCode = 0;  // the host's; the module leaves it 0

  /// False: too little is known of it to ask the user.
  bool IsConfirmable() const {
    return !fingerPrint.empty() && !issuer.empty() && !dnsNames.empty();
  }
};

/// What the user is asked.
struct CertQuestion {
  CertItem item;
  Welm::CStringT requestId;
  Welm::CStringT url;
  Welm::CStringT description;  // everything that is known of the certificate
};
