// Loads the module as the host process does, and ends it in the destructor.
#pragma once

#include <functional>
#include <string>

#include "message_queue_client.h"
#include "platform/time.h"

class ModuleHost {
 public:
  /// The module beside the library that holds this class. Check the object before use.
  ModuleHost();
  explicit ModuleHost(const std::string& file);
  ~ModuleHost();
  ModuleHost(const ModuleHost&) = delete;

  explicit operator bool() const { return m_client != nullptr; }
  const std::string& Error() const { return m_error; }

  Welm::IWelmMessageQueueClient& Client() { return *m_client; }

  /// Null when the module has none of that class id.
  template <class Interface>
  Interface* Query(const char* classId) {
    return static_cast<Interface*>(m_client->QueryInterface(classId));
  }
  /// An exported function by its name.
  template <class Function>
  Function* Find(const char* name) {
    return reinterpret_cast<Function*>(FindSymbol(name));
  }

  uint32_t Send(const char* name) { return m_client->SyncMessageReceived(name, nullptr, nullptr); }
  template <class Message>
  uint32_t Send(const Message& message) {
    const std::string body = message.MakeMessage();
    return m_client->SyncMessageReceived(message.GetName(), nullptr, &body);
  }

  /// Ticks until the condition holds; false when it doesn't within `limit`.
  bool TickUntil(const std::function<bool()>& holds,
                 Welm::TimeDelta limit = Welm::TimeDelta::FromSeconds(10));
  void Tick() { m_idle->OnIdle(); }

 private:
  void* FindSymbol(const char* name);

  void* m_library = nullptr;
  Welm::IWelmMessageQueueClient* m_client = nullptr;
  Welm::INVIdleHandler* m_idle = nullptr;
  std::string m_error;
};
