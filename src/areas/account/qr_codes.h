#pragma once

#include "account/qr_codes.h"
#include "core/hub_core.h"

class QrCodes : public virtual IQrCodes {
 public:
  explicit QrCodes(HubCore& hub);

  int GetQrData(const Text& t, const Text& ein, Text& requestId) override;
  int PostQrAction(const Text& t, const Text& ein, Text& requestId) override;
  int EncyrptQrInfo(const Text& type, const Text& oriInfo, Text& requestId) override;
  int DecryptQrInfo(const Text& type, const Text& encInfo, Text& requestId) override;

 private:
  HubCore& m_hub;
};
