// The module as the host holds it.
#pragma once

#include "message_queue_client.h"
#include "qWebService/hub.h"
#include "qWebService/process_libraries.h"

class CNVWebServiceModuleClient final : ProcessLibraries,
                                        public Welm::IWelmMessageQueueClient,
                                        public CNVWebService {
 public:
  void Notify() override {}
  uint32_t SyncMessageReceived(const char* name, const void* sender,
                               const std::string* body) override;
  const char* GetModuleName() override { return "com.Norvane.module.WebService"; }
  void* QueryInterface(const char* classId) override;
};
