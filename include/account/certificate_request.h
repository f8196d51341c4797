// The user's certificate for end-to-end encrypted chat.
#pragma once

#include <cstdint>

#include "platform/text.h"

class ICertificateRequest {
 public:
  virtual ~ICertificateRequest() = default;
  /// `request` is the certificate request as the crypto utility has made it.
  virtual int MSGSignCert(const Welm::CStringT& request, Welm::CStringT& requestId) = 0;
};

class ICertificateRequestSink {
 public:
  virtual ~ICertificateRequestSink() = default;
  virtual void OnMSGSignCert(const Welm::CStringT& /*id*/, int32_t /*code*/,
                             const Welm::CStringT& /*certificate*/) {}
};
