#include "qWebService/module_client.h"

#include <string_view>

#include "bus_messages.h"
#include "platform/perf.h"
#include "qNet/app_messages.h"

uint32_t CNVWebServiceModuleClient::SyncMessageReceived(const char* name, const void* /*sender*/,
                                                        const std::string* body) {
  const CWelmPerfTelemetryStacks scope("webservice",
                                       "CNVWebServiceModuleClient::SyncMessageReceived");
  return PassAppMessage(*this, name, body);
}

void* CNVWebServiceModuleClient::QueryInterface(const char* classId) {
  const std::string_view wanted = classId ? classId : "";
  if (wanted == kWebServiceAPI) return static_cast<INVWebServiceAPI*>(this);
  if (wanted == kIdleHandler) return static_cast<Welm::INVIdleHandler*>(this);
  if (wanted == kNetDiagnostic) return static_cast<IqWebServiceNetDiagnostic*>(this);
  return nullptr;
}
