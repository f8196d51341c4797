// The one object behind the module's interfaces. Areas implement their faces over HubCore, and the
// hub inherits them; what happens in time is done by its services.
#pragma once

#include <vector>

#include "message_queue_client.h"
#include "net_diagnostic.h"
#include "qWebService/hub_core.h"
#include "qWebService/hub_service.h"
#include "web_service_api.h"

class CNVWebService : protected HubCore,
                      public INVWebServiceAPI,
                      public Welm::INVIdleHandler,
                      public IqWebServiceNetDiagnostic {
 public:
  CNVWebService();
  ~CNVWebService() override;

  void NotifyAfterInit();
  /// Harmless when repeated, and without an after-init before it.
  void NotifyBeforeTerm();
  void NotifyAppActive();
  void NotifyAppInActive();
  /// State 0 means that the network is up. Returns whether it is.
  bool NotifyNetworkStateChanged(uint32_t state, uint32_t flag);

  void OnIdle() override;

  int AddSink(INVWebServiceSink* sink) override;
  int RemoveSink(INVWebServiceSink* sink) override;
  Welm::CStringT GetPlatformName() override;
  Welm::CStringT GetPlatformProductName() override;

 protected:
  /// The order of the services is the order of the tick.
  void AddService(HubService& service) { m_services.push_back(&service); }

 private:
  std::vector<HubService*> m_services;
  bool m_running = false;  // between after-init and before-term
};
