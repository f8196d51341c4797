// Against what a request runs. The direct request always takes part.
#pragma once

#include <cstdint>
#include <vector>

#include "platform/text.h"

namespace qNet {

struct ConnectionPKOptions_s {
  struct ExtraPart {
    int32_t delayMs = 0;
    Welm::CStringT host;  // or its whole address
  };
  std::vector<ExtraPart> extraParts = {};
  bool alternateRegion = false;  // the product's servers on the other side of the world
  bool throughProxy = false;
};

}  // namespace qNet
