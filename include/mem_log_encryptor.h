// Seals log files before they leave the device.
#pragma once

#include "platform/text.h"

class IMemLogEncryptor {
 public:
  virtual ~IMemLogEncryptor() = default;

  /// Writes an encrypted copy that only the holder of the log key can read. The target appears when
  /// it is whole. Without a path there is nothing to do, which is no failure.
  virtual bool EncryptLogFile(const Welm::CStringT& source, const Welm::CStringT& target) = 0;
};
