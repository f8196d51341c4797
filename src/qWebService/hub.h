// The one object behind the module's interfaces. Areas implement their faces over HubCore, and the
// hub inherits them; what happens in time is done by its services.
#pragma once

#include "areas/account/account_api.h"
#include "areas/biz/services.h"
#include "areas/calendar_mail/calendar_mail.h"
#include "areas/calendar_mail/providers/provider_clients.h"
#include "areas/chat/chat_api.h"
#include "areas/chat/file_storage.h"
#include "areas/chat/files/chat_files.h"
#include "areas/chat/rich_message.h"
#include "areas/client/client_services.h"
#include "areas/client/log_uploads.h"
#include "areas/documents/service.h"
#include "areas/file_service/file_services.h"
#include "areas/marketplace/marketplaces.h"
#include "areas/meeting/meeting_api.h"
#include "areas/notes/notes.h"
#include "areas/phone/phone_api.h"
#include "core/hub_core.h"
#include "message_queue_client.h"
#include "model/factory.h"
#include "qNet/web_request_agents.h"
#include "qWebService/client_log_queue.h"
#include "qWebService/detection_notice.h"
#include "qWebService/diagnostics.h"
#include "qWebService/domain_checks.h"
#include "qWebService/encodings_api.h"
#include "qWebService/hub_api.h"
#include "qWebService/links.h"
#include "qWebService/module_requests.h"
#include "qWebService/monitor_log_api.h"
#include "qWebService/proxy_service.h"
#include "qWebService/request_client_side.h"

class CNVWebService : protected HubCore,
                      public AccountApi,
                      public BizApi,
                      public ChatFiles,
                      public ChatServices,
                      public ClientLogs,
                      public ClientServices,
                      public CloudDocuments,
                      public DomainChecks,
                      public EncodingsApi,
                      public FileServices,
                      public HubApi,
                      public Links,
                      public Marketplaces,
                      public MeetingApi,
                      public ModelFactory,
                      public ModuleRequests,
                      public MonitorLogApi,
                      public Notes,
                      public PhoneApi,
                      public ProviderClients,
                      public ProxyService,
                      public RichMessages,
                      public WebRequestAgents,
                      public Welm::INVIdleHandler,
                      public CQuroNetDiagMgr {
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

  using HubApi::SetServerDomainInfo;
  using HubApi::SetWebDomain;

 private:
  explicit CNVWebService(HubCore& core);
  void ReadOwnOrigins();
  void RestoreServerDomains();
  void AskHost();

  /// The host's calls end with the user for whom they were made.
  struct AgentsOfUser : HubService {
    explicit AgentsOfUser(WebRequestAgents& agents) : agents(agents) {}
    void SignedOut() override { agents.CancelCallsOfUser(); }
    WebRequestAgents& agents;
  };

  FileStorage m_fileStorage{*this};
  CalendarMail m_calendarMail{*this};
  RequestClientSide m_requestClient;
  QuroNetworkMonitor m_networkMonitor;
  ProxyDetectionNotice m_detectionNotice;
  ClientLogQueue m_clientLogs;
  AgentsOfUser m_agentsOfUser{*this};
  bool m_running = false;  // between after-init and before-term
};
