// What the module tells the host. Every operation has a default, so that a sink overrides only what
// it wants to know. All calls come on the host thread.
#pragma once

#include "platform/text.h"

class INVWebServiceSink {
 public:
  virtual ~INVWebServiceSink() = default;
};
