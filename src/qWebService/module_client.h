// The module as the host holds it.
#pragma once

#include "app_state_listener.h"
#include "httprequest/process_libraries.h"
#include "message_queue_client.h"
#include "qWebService/hub.h"

class CNVWebServiceModuleClient final : ProcessLibraries,
                                        public Welm::IWelmMessageQueueClient,
                                        public CNVWebService,
                                        IAppStateListener {
 public:
  void Notify() override {}
  uint32_t SyncMessageReceived(const char* name, const void* sender,
                               const std::string* body) override;
  const char* GetModuleName() override { return "com.Norvane.module.WebService"; }
  void* QueryInterface(const char* classId) override;

 private:
  void NotifyAfterInit() override { CNVWebService::NotifyAfterInit(); }
  void NotifyBeforeTerm() override { CNVWebService::NotifyBeforeTerm(); }
  void OnAppActive() override { NotifyAppActive(); }
  void OnAppInActive() override { NotifyAppInActive(); }
  void OnNetworkStateChanged(uint32_t state, uint32_t flag) override {
    NotifyNetworkStateChanged(state, flag);
  }
};
