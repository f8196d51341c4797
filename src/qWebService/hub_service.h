// Something that lives with the hub and takes part in its days.
#pragma once

#include "platform/time.h"

struct HubService {
  virtual ~HubService() = default;

  virtual void AfterInit() {}
  virtual void BeforeTerm() {}
  /// `now` is the same for everybody in one tick.
  virtual void OnIdle(Welm::Time /*now*/) {}
  virtual void NetworkChanged(bool /*up*/) {}
  virtual void AppActive() {}
  virtual void AppInActive() {}
};
