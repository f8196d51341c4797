// The request client as a module of its own, for a host that wants nothing else.
#pragma once

#include "crypto/crypto_util_imp.h"
#include "httprequest/process_libraries.h"
#include "qNet/client.h"

namespace qNet {

class CNetModuleClient final : ProcessLibraries,
                               public Welm::IWelmMessageQueueClient,
                               public UrlRequestClient {
 public:
  using UrlRequestClient::UrlRequestClient;

  void Notify() override {}
  uint32_t SyncMessageReceived(const char* name, const void* sender,
                               const std::string* body) override;
  const char* GetModuleName() override { return "com.quro.module.qNet"; }
  void* QueryInterface(const char* classId) override;

 private:
  NV_webservice::QuroCryptoUtilImp m_crypto;
};

// The two functions that such a host looks up by name.
#pragma GCC visibility push(default)

/// The caller's, until it is given to `TermModule`.
Welm::IWelmMessageQueueClient* InitModule();
/// -1 without a module.
int32_t TermModule(Welm::IWelmMessageQueueClient* module);

#pragma GCC visibility pop

}  // namespace qNet
