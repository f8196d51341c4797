// Hears of finished requests that the host has sent as plain messages.
#pragma once

#include <cstdint>

#include "platform/text.h"

class IGenericMessageSink {
 public:
  virtual ~IGenericMessageSink() = default;
  virtual void OnGetMessageDone(const Welm::CStringT& requestId, int32_t result) = 0;
  virtual void OnPostMessageDone(const Welm::CStringT& requestId, int32_t result) = 0;
};
