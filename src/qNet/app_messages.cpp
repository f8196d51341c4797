#include "qNet/app_messages.h"

#include <string_view>

#include "bus_messages.h"

namespace {

constexpr uint32_t kHandled = 0;
constexpr uint32_t kNoName = 4;
constexpr uint32_t kBadBody = 7;

template <class Message, class Pass>
uint32_t Read(const std::string* body, Pass pass) {
  Message message;
  if (!message.ParseMessage(body)) return kBadBody;
  pass(message);
  return kHandled;
}

}  // namespace

uint32_t PassAppMessage(IAppStateListener& listener, const char* name, const std::string* body) {
  if (!name) return kNoName;
  const std::string_view message = name;
  if (message == kNotifyAfterInit) {
    listener.NotifyAfterInit();
  } else if (message == kNotifyBeforeTerm) {
    listener.NotifyBeforeTerm();
  } else if (message == CNVMBMessage_NotifyNetworkStateChanged::kName) {
    return Read<CNVMBMessage_NotifyNetworkStateChanged>(
        body, [&](const auto& m) { listener.OnNetworkStateChanged(m.state, m.flag); });
  } else if (message == CNVMBMessage_NotifyAppActive::kName) {
    return Read<CNVMBMessage_NotifyAppActive>(body, [&](const auto&) { listener.OnAppActive(); });
  } else if (message == CNVMBMessage_NotifyAppInActive::kName) {
    return Read<CNVMBMessage_NotifyAppInActive>(body,
                                                [&](const auto&) { listener.OnAppInActive(); });
  }
  return kHandled;
}
