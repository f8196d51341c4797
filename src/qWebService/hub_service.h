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
  /// In every tick until a new web session id has been seen in use: send what waits for it.
  virtual void SessionRenewed() {}
  /// No new id has come in time: give up what waits for it.
  virtual void SessionRefreshFailed() {}
  virtual void AppActive() {}
  virtual void AppInActive() {}
};
