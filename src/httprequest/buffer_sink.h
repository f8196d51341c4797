// The listener of a download into memory.
#pragma once

#include <cstddef>
#include <cstdint>

#include "platform/text.h"

namespace NV_webservice::httprequest {

class IBufferSink {
 public:
  virtual ~IBufferSink() = default;
  /// The size of the whole file, of which a range is coming; 0 when the server didn't say.
  virtual void OnBufferTotalSize(const Welm::CStringT& requestId, uint64_t total) = 0;
  /// The count of bytes taken; fewer than given end the transfer.
  virtual uint32_t OnBufferData(const Welm::CStringT& requestId, const char* data,
                                uint32_t length) = 0;
};

}  // namespace NV_webservice::httprequest
