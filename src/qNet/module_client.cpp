#include "qNet/module_client.h"

#include "commuter/library.h"
#include "proxy/proxy_manager_impl.h"
#include "qNet/app_messages.h"

namespace qNet {

uint32_t CNetModuleClient::SyncMessageReceived(const char* name, const void* /*sender*/,
                                               const std::string* body) {
  return PassAppMessage(*this, name, body);
}

void* CNetModuleClient::QueryInterface(const char* classId) {
  const std::pair<std::string_view, void*> kInterfaces[] = {
      {"qurous.class.IQNetAPI", static_cast<IUrlRequestClient*>(this)},
      {"qurous.class.Internal.IQNetAPI", static_cast<IUrlRequestClientInternal*>(this)},
      {"qurous.class.CLASS_ID_INVIdleHandler", static_cast<Welm::INVIdleHandler*>(this)},
      {"qurous.class.AppListener.IQNetAPI", static_cast<IAppStateListener*>(this)},
      {"qurous.class.IMemLogEntryptor", static_cast<IMemLogEncryptor*>(&m_crypto)},
  };
  for (const auto& [name, object] : kInterfaces) {
    if (classId && name == classId) return object;
  }
  return nullptr;
}

Welm::IWelmMessageQueueClient* InitModule() {
  return new CNetModuleClient(std::make_unique<qNetProxyMgr_Impl>(),
                              std::make_unique<commuter::TransferLibrary>());
}

int32_t TermModule(Welm::IWelmMessageQueueClient* module) {
  if (!module) return -1;
  delete module;
  return 0;
}

}  // namespace qNet
