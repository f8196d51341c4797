#pragma once

#include "account/certificate_request.h"
#include "core/hub_core.h"

class CertificateRequest : public virtual ICertificateRequest {
 public:
  explicit CertificateRequest(HubCore& hub);
  int MSGSignCert(const Welm::CStringT& request, Welm::CStringT& requestId) override;

 private:
  HubCore& m_hub;
};
