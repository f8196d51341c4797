// Who hears of network diagnostics.
#pragma once

#include <json/value.h>

#include <cstdint>

#include "platform/text.h"

/// Who hears of finished diagnostic requests.
class INetDiagnosticSink {
 public:
  virtual ~INetDiagnosticSink() = default;

  enum Outcome : int32_t {
    kRefused = 1,   // by its status, or the server can't be reached
    kAnswered = 2,  // with status 200
    kFailed = 3,    // time has run out
  };
  /// `kind` is what was given with the request; `report` is the record of its transfer.
  virtual void OnDiagnosticReport(const Welm::CStringT& kind, int32_t outcome,
                                  const Json::Value& report) = 0;
};

/// Who hears of what the module does on its own account.
class INetDiagnosticListener {
 public:
  virtual ~INetDiagnosticListener() = default;

  enum RecordKind : int32_t { kStart = 0, kUpdate = 2 };
  /// `record` is JSON; `key` belongs to all records of one matter.
  virtual void OnDiagnosticRecord(const Welm::CStringT& key, int32_t kind,
                                  const Welm::CStringT& record) = 0;
};
