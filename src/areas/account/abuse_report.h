#pragma once

#include "account/abuse_report.h"
#include "core/hub_core.h"

class AbuseReport : public virtual IAbuseReport {
 public:
  explicit AbuseReport(HubCore& hub);
  int SubmitTNSReport(const Welm::CStringT& reporterEmail,
                      const Welm::CStringT& reporterName) override;

 private:
  HubCore& m_hub;
};
