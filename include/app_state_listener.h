// What a part of the module is told about the life of the client. All calls come on the host
// thread.
#pragma once

#include <cstdint>

class IAppStateListener {
 public:
  virtual ~IAppStateListener() = default;
  virtual void NotifyAfterInit() {}
  virtual void NotifyBeforeTerm() {}
  virtual void OnAppActive() {}
  virtual void OnAppInActive() {}
  /// State 0 means that the network is up. The flag changes nothing.
  virtual void OnNetworkStateChanged(uint32_t /*state*/, uint32_t /*flag*/) {}
};
