// What the module asks the host process while it works.
#pragma once

#include "platform/text.h"

class INVWebServiceHostApp {
 public:
  virtual ~INVWebServiceHostApp() = default;
};
