// Who hears of finished diagnostic requests.
#pragma once

#include <json/value.h>

#include <cstdint>

#include "platform/text.h"

class INetDiagnosticSink {
 public:
  virtual ~INetDiagnosticSink() = default;

  enum Outcome : int32_t { kRefused = 1, kAnswered = 2, kFailed = 3 };
  /// `kind` is what was given with the request; `report` is the record of its transfer.
  virtual void OnDiagnosticReport(const Welm::CStringT& kind, int32_t outcome,
                                  const Json::Value& report) = 0;
};
