// The navigation bar as the user has arranged it.
#pragma once

#include <cstdint>

#include "platform/text.h"

class INavigation {
 public:
  virtual ~INavigation() = default;
  /// `icons` is the host's own description of the bar. Without one, `reset` is needed.
  virtual int SubmitNavIconList(const Welm::CStringT& icons, int32_t reset) = 0;
};

class INavigationSink {
 public:
  virtual ~INavigationSink() = default;
  virtual void OnSubmitNavIconList(const Welm::CStringT& /*id*/, int32_t /*code*/,
                                   const Welm::CStringT& /*message*/) {}
};
