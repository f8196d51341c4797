#include "qWebService/module_client.h"

#include <string_view>

#include "bus_messages.h"
#include "platform/perf.h"

namespace {

constexpr uint32_t kHandled = 0;
constexpr uint32_t kNoName = 4;
constexpr uint32_t kBadBody = 7;

template <class Message, class Handle>
uint32_t WithMessage(const std::string* body, Handle handle) {
  Message message;
  if (!message.ParseMessage(body)) return kBadBody;
  handle(message);
  return kHandled;
}

}  // namespace

uint32_t CNVWebServiceModuleClient::SyncMessageReceived(const char* name, const void* /*sender*/,
                                                        const std::string* body) {
  const CWelmPerfTelemetryStacks scope("webservice",
                                       "CNVWebServiceModuleClient::SyncMessageReceived");
  if (!name) return kNoName;
  const std::string_view message = name;
  if (message == kNotifyAfterInit) {
    NotifyAfterInit();
  } else if (message == kNotifyBeforeTerm) {
    NotifyBeforeTerm();
  } else if (message == CNVMBMessage_NotifyNetworkStateChanged::kName) {
    return WithMessage<CNVMBMessage_NotifyNetworkStateChanged>(
        body, [this](const auto& m) { NotifyNetworkStateChanged(m.state, m.flag); });
  } else if (message == CNVMBMessage_NotifyAppActive::kName) {
    return WithMessage<CNVMBMessage_NotifyAppActive>(body,
                                                     [this](const auto&) { NotifyAppActive(); });
  } else if (message == CNVMBMessage_NotifyAppInActive::kName) {
    return WithMessage<CNVMBMessage_NotifyAppInActive>(
        body, [this](const auto&) { NotifyAppInActive(); });
  }
  return kHandled;
}

void* CNVWebServiceModuleClient::QueryInterface(const char* classId) {
  const std::string_view wanted = classId ? classId : "";
  if (wanted == kWebServiceAPI) return static_cast<INVWebServiceAPI*>(this);
  if (wanted == kIdleHandler) return static_cast<Welm::INVIdleHandler*>(this);
  if (wanted == kNetDiagnostic) return static_cast<IqWebServiceNetDiagnostic*>(this);
  return nullptr;
}
