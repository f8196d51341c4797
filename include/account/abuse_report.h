// Reporting abuse to the people who look after trust and safety.
#pragma once

#include "platform/text.h"

class IAbuseReport {
 public:
  virtual ~IAbuseReport() = default;
  /// Nobody hears what has become of the report.
  virtual int SubmitTNSReport(const Welm::CStringT& reporterEmail,
                              const Welm::CStringT& reporterName) = 0;
};
