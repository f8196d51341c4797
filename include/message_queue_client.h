// How the host process talks to a loaded module: names, interfaces by class id, bus messages and
// idle ticks. The host thread is the one that calls InitModule.
#pragma once

#include <cstdint>
#include <string>

namespace Welm {

class IWelmMessageQueueClient {
 public:
  virtual ~IWelmMessageQueueClient() = default;

  virtual void Notify() = 0;
  /// 0: handled, or of no interest; 4: no name; 7: the body isn't what the name promises.
  virtual uint32_t SyncMessageReceived(const char* name, const void* sender,
                                       const std::string* body) = 0;
  virtual const char* GetModuleName() = 0;
  /// The interface of that class id, valid as long as the module; null for any other text.
  virtual void* QueryInterface(const char* classId) = 0;
};

class INVIdleHandler {
 public:
  virtual ~INVIdleHandler() = default;
  /// The module's heartbeat, called on the host thread every 10 to 50 ms: all replies wait for it.
  virtual void OnIdle() = 0;
};

}  // namespace Welm
