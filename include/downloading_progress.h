// How far a transfer has come. Called on the host thread.
#pragma once

#include <cstdint>

#include "platform/text.h"

class IQPAdvDownloadingProgress {
 public:
  virtual ~IQPAdvDownloadingProgress() = default;

  /// Bytes of a download or of an upload; the total is 0 while it isn't known. After an upload come
  /// those of its reply. What it returns is ignored.
  virtual int32_t OnProgress(const Welm::CStringT& requestId, double total, double now) = 0;
  virtual int32_t OnPartProgress(const Welm::CStringT& /*requestId*/, double /*total*/,
                                 double /*now*/) {
    return 0;
  }
  /// Non-zero: a transfer that failed is not tried again.
  virtual int32_t ShouldStop() { return 0; }
};
