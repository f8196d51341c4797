// The module's public interface. Each area has a face of its own, which this one joins. Call it
// on the host thread, the one that has called InitModule, unless a comment says otherwise.
#pragma once

#include <functional>
#include <map>
#include <memory>
#include <vector>

#include "base_request.h"
#include "biz/web_services.h"
#include "calendar_mail/providers/provider_clients.h"
#include "callbackable_entity.h"
#include "cert_item.h"
#include "chat/chat_files_api.h"
#include "chat/chat_services.h"
#include "chat/rich_message.h"
#include "client/client_services.h"
#include "client/log_api.h"
#include "crypto_util.h"
#include "data_protector.h"
#include "documents/cloud_document_service.h"
#include "domain_util.h"
#include "e2e_crypt_util.h"
#include "file_service/file_service_api.h"
#include "localdb_passphrases.h"
#include "marketplace/marketplace_api.h"
#include "meeting/moderation_api.h"
#include "meeting/poll_api.h"
#include "notes/notes_service.h"
#include "phone/phone_service_api.h"
#include "proxy_service_api.h"
#include "records/name_tag.h"
#include "records/server_domains.h"
#include "serialize_util.h"
#include "web_request_agent.h"
#include "web_service_factory.h"
#include "web_service_meeting_api.h"
#include "web_service_room_api.h"
#include "web_service_user_api.h"

class IGenericMessageSink;
class INVWebServiceHostApp;
class INVWebServiceSink;
class IQuroLaunchWebSink;

class INVWebServiceAPI : public Welm::IQuroCryptoUtil_Old,
                         public virtual INVWebServiceFactory,
                         public virtual INVWebServiceModelBytes,
                         public virtual INVWebServiceMeetingAPI,
                         public virtual INVWebServiceChatModerationAPI,
                         public virtual IModerationPolicies,
                         public virtual IMeetingApp,
                         public virtual INVWebServiceUserAPI,
                         public virtual INVWebServiceFileAPI,
                         public virtual INVWebServiceFiles,
                         public virtual INVWebServiceLogAPI,
                         public virtual IClientServices,
                         public virtual IRichMessages,
                         public virtual INVProxyServiceAPI,
                         public virtual INVWebServiceRoomAPI,
                         public virtual IChatServices,
                         public virtual IPhoneApi,
                         public virtual INVWebServiceDomainUtilInterface,
                         public virtual INVCloudDocuments,
                         public virtual INVMarketplaces,
                         public virtual INVNotes,
                         public virtual INVProviderClients,
                         public virtual qWebRequestAgentFactory,
                         public virtual INVBizServices,
                         public IBaseRequestRunner {
 public:
  using Text = Welm::CStringT;
  using Secret = Welm::CSensitiveStringT;

  // The host: who is told, and who is asked.

  /// A sink is listed once, and stays the caller's: remove it before it is destroyed, also from
  /// within a call. Both return 1, whatever they find.
  virtual int AddSink(INVWebServiceSink* sink) = 0;
  virtual int RemoveSink(INVWebServiceSink* sink) = 0;
  /// Each sink may change the value for the next one. The host gives `kind` its meaning.
  virtual int64_t PassThroughSinks(int32_t kind, int64_t value) = 0;
  virtual void SetAccountObject(INVWebServiceHostApp* app) = 0;
  virtual INVWebServiceHostApp* GetAccountObject() = 0;
  virtual void SetHostInterface1(IGenericMessageSink* sink) = 0;
  virtual void SetHostInterface2(IQuroLaunchWebSink* sink) = 0;
  /// Puts the question to the account object.
  virtual int ForwardToAccountObject(const CertQuestion& question) = 0;

  // The client and the device that it runs on.

  /// "mac", whatever the system: so the client introduces itself to all servers.
  virtual Text GetPlatformName() = 0;
  virtual Text GetPlatformProductName() = 0;
  virtual Text GetHttpUserAgent() = 0;
  virtual Text GetClientGUID() = 0;
  virtual Text GetEscapedClientGUIDText() = 0;
  /// False, and an empty text, when there is none.
  virtual bool GetDeviceID(Text& id) = 0;
  virtual Text GetEscapedDeviceID() = 0;
  virtual const Text& GetLocalAddress() = 0;
  virtual Text GetTnsPublicKey() = 0;

  // Cryptography.

  virtual Welm::IQuroCryptoUtil* GetCryptoUtil() = 0;
  virtual NV_webservice::IE2ECryptUtil* GetE2ECryptUtil() = 0;
  virtual IQuroSerializeUtil* GetSerializeUtil() = 0;
  /// The keys under which texts are kept on this device.
  virtual int SetProtectionSecrets(const Text& secret, const Text& secondSecret) = 0;
  /// Null until there are such keys.
  virtual quro_data::IDataProtector* GetDataProtector() = 0;
  virtual quro_data::LocaldbPassphraseMgr* GetLocaldbPassphraseMgr() = 0;
  /// `text` has room for 45 bytes. 0, and nothing written, when message or key is empty.
  virtual int HmacSha256Base64(const Text& message, const Text& key, char* text, int& length) = 0;

  // Servers. URLs begin with "https://", domains are often bare hosts; an empty one means that
  // there is none.

  /// `useFixed` not 0: the account's own fixed one.
  virtual Text GetWebServerURL(int32_t forMeetings, int32_t useFixed) = 0;
  virtual void SetWebDomain(const Text& url) = 0;
  /// Mode 0: from the last run, 1: from a meeting, 2: from a sign-in of that kind (see
  /// UserRecord_s).
  virtual void SetServerDomainInfo(int32_t mode, const ServerDomainInfo& info,
                                   int32_t loginKind) = 0;
  virtual bool GetServerDomainInfo(int32_t ofMeetings, ServerDomainInfo& info) = 0;
  virtual void SetAccountURLSet(const ProxyDomainInfo_s& urls) = 0;
  virtual Text GetNWSServerURL() = 0;
  virtual void SetNWSDomain(const Text& domain) = 0;
  virtual Text GetPBXWebServerURL() = 0;
  virtual Text GetQdmDomain() = 0;
  virtual Text GetSecondaryQdmDomain() = 0;
  /// Takes logs; the second one in the region for which the client was started.
  virtual Text GetLogFilesURL() = 0;
  virtual Text GetLogFilesURLCopy() = 0;
  virtual Text GetOpenCalendarDomain() = 0;
  virtual Text GetNlpDomain() = 0;
  virtual Text GetQccDomain() = 0;
  virtual Text GetXhtsDomain() = 0;
  virtual void GetDeDomainList(std::vector<Text>& hosts) = 0;
  /// "dev", the name of the server's environment, or "aw1".
  virtual void GetEnvironmentName(const Text& url, Text& name) = 0;

  // Where telemetry is collected, by channel (3 or 4).

  virtual int GetCollectionOption(int32_t channel, MonitorLogCollectorConfig& option) = 0;
  virtual int SetCollectionOption(int32_t channel, const MonitorLogCollectorConfig& option) = 0;
  virtual int32_t SetStandaloneCollectionOption(const MonitorLogCollectorConfig& option) = 0;

  // The monitor log, and which telemetry events are collected.

  /// Logs what has these numbers, with texts by their keys (see IMonitorLogItem). False when it
  /// isn't wanted.
  virtual bool LogMonitorEvent(int32_t clientType, int32_t location, int32_t event,
                               int32_t subEvent, const std::map<int32_t, Text>& values) = 0;

  /// False when none is stored.
  virtual bool GetTelemetrySamplingVersion(Text& version) = 0;
  /// The same of the server's own number, passed on as it is.
  virtual bool GetTelemetrySamplingAccountType(int32_t& accountType) = 0;
  /// What one process gives another. False when there is none.
  virtual bool GetTelemetrySamplingConfig(Text& config) = 0;
  /// False when it changes nothing. With `keep` it replaces none that is there.
  virtual bool UpdateTelemetrySamplingConfig(const Text& config, int32_t keep) = 0;
  /// `force` not 0: also replaces one that is there. `save` not 0: the main client stores it, too.
  virtual bool UpdateTelemetrySamplingConfigEx(const Text& config, int32_t save, int32_t force) = 0;

  // The web session.

  /// 0: there is none; 1: there is one; 2: it ends soon; 3: a server has refused it.
  virtual int32_t GetWebSessionState() = 0;
  /// `expiry` is in microseconds since 1970; 0: not known.
  virtual const Secret& GetWebSessionID(int64_t& expiry) = 0;
  /// The last one when there is none any more.
  virtual const Secret& GetLastWebSessionID() = 0;
  virtual const Secret& GetSessionMemo2() = 0;
  virtual const Secret& GetSessionMemo3() = 0;
  virtual const Secret& GetSessionMemo4() = 0;
  virtual const Secret& GetSessionMemo5() = 0;
  virtual const Secret& GetSessionMemo6() = 0;
  /// Of a request that was refused with this session id, or with the present one. 0: a new one
  /// can't be asked for.
  virtual int UpdateWebSessionState(const Secret& id) = 0;
  using ISessionKeys::UpdateWebSessionState;
  virtual int UpdateWebSessionStateFromMemo() = 0;
  virtual void RefreshE2EKmsToken() = 0;
  /// A key for replies, and its wrapped form for the web server.
  virtual bool GenerateSessionKey(Secret& key, Text& wrapped) = 0;
  /// What requests tell the servers about the client's features until that moment.
  virtual void SetContextAccountValues(const Text& featureInfo, int64_t expiryMs) = 0;

  // Requests under way.

  virtual std::vector<Text> FindPendingRequestIDs(
      const std::function<bool(const BaseRequest&)>& isMeant) = 0;
  /// 0: nothing was sent.
  virtual int32_t EmitRequest(std::shared_ptr<NV_webservice::CallbackableEntity> entity) = 0;
  /// Nobody is told, and transfers that are under way go on. `keep` not 0: cancels nothing, and
  /// returns 1.
  virtual int32_t CancelRequestsByTag(const Text& tag, int32_t keep) = 0;
  /// Sends or cancels a request that the host words itself, as Base64 of the message. The reply
  /// comes through OnModuleReply. False: the text asks for nothing that can be done.
  virtual bool HandleQBRequest(const Text& envelope) = 0;
  /// What the user decides about a certificate that ConfirmCertItem has shown. A no ends all
  /// requests that wait for such a decision; a yes sends them again.
  virtual void VTLSConfirmCertItem(const CertItem& item, int32_t accept, int32_t permanent) = 0;
  /// Certificates that the user has accepted before. They join those that are known.
  virtual void SetHostEntryList(const std::vector<CertItem>& accepted) = 0;
  /// Only 4 counts: large transfers go on where they stopped.
  virtual void SetRunnerFlags(uint64_t flags) = 0;
  /// Cancels the request, from any thread. Typed requests and calls to Microsoft hear of it; no one
  /// else does. Reason 2, 3 or 4: a large transfer can go on later; any other: it can't.
  virtual void PostToClientThread(const Text& requestId, int32_t reason) = 0;
  /// Ends its transfer, with the same reasons; the result comes as usual.
  virtual void QueueTransferCommand(const Text& requestId, int32_t reason) = 0;
  virtual void SetWorkersFlag() = 0;        // transfers pause
  virtual void ClearWorkersFlag() = 0;      // and go on
  virtual void SetWorkersSecondFlag() = 0;  // requests wait while proxies are detected

  /// Sends the request and waits for its reply. 0: it failed.
  virtual int SendRawRequestSync(const Text& url, const Text* lines, int32_t count,
                                 const Text& body, Text& reply) = 0;

  // Links and texts.

  virtual bool CheckURLCommand(const Text& url) = 0;
  virtual bool IsJsAppURL(const Text& url) = 0;

  enum WebLinkKind : int32_t { kLinkHost = 1, kClip = 2, kAppTab = 3, kPatternLink = 5 };
  /// False, and no kind, for a link that isn't the product's.
  virtual bool GetWebLinkKind(const Text& url, int32_t& kind) = 0;
  /// Until a sign-in or a renewed session names another one, or none.
  virtual void SetLinkHostURL(const Text& url) = 0;
  virtual bool IsLinkHost(const Text& host) = 0;

  /// A pattern that can't be understood matches nothing.
  virtual bool RegexMatch(const Text& text, const Text& pattern) = 0;
  /// What the group with that index has matched; 0 is the whole pattern. False also when it has no
  /// part in one of the matches.
  virtual bool RegexFindAll(const Text& text, const Text& pattern, std::vector<Text>& found,
                            int32_t index) = 0;
  virtual bool ParseNameTag(const Text& bytes, NameTagInfo_s& tag) = 0;
  virtual int SerializeNameTag(const NameTagInfo_s& tag, Text& bytes) = 0;

  /// The user is asked before such a file is opened. 0: it couldn't be marked.
  virtual int QuarantineFile1(const Text& path) = 0;
  virtual int QuarantineFile2(const Text& path) = 0;

  // What the host keeps here, and finds here.

  /// For TakePendingLogRecords, from any thread. The module's own types are 2: a sign-in or a
  /// meeting was answered; 10: proxies are detected again; 11: a proxy wants a login; 16: the user
  /// has judged a certificate.
  virtual void AddEventRecord(int32_t type, const Text& text) = 0;
  /// The client's latest version, as the last meeting that was started or joined has told it.
  virtual void SetHostText(const Text& text) = 0;
  virtual const Text& GetHostText() = 0;
  virtual void SetStoredText157(const Text& text) = 0;
  virtual const Text& GetStoredText157() = 0;
  virtual void SetStoredText158(const Text& text) = 0;
  virtual const Text& GetStoredText158() = 0;

  // Hosts call these too, and nothing comes of it.

  virtual int NoOpTrue() { return 1; }
  virtual void NoOp() {}
  virtual void SetKeptText(const Text& /*text*/) {}
  virtual Text GetSpareText() { return {}; }
  virtual void* GetResolverHandle() { return nullptr; }  // the resolver is no library of its own
};
