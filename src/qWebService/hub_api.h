// The part of the public interface that needs no area: the host, the client's identity and keys,
// the servers, the session, and the requests under way.
#pragma once

#include "core/hub_core.h"
#include "web_service_api.h"

class HubApi : public virtual INVWebServiceAPI {
 public:
  explicit HubApi(HubCore& core) : m_core(core) {}

  int AddSink(INVWebServiceSink* sink) override;
  int RemoveSink(INVWebServiceSink* sink) override;
  int64_t PassThroughSinks(int32_t kind, int64_t value) override;
  void SetAccountObject(INVWebServiceHostApp* app) override { Context().m_pAppInstance = app; }
  INVWebServiceHostApp* GetAccountObject() override { return Context().m_pAppInstance; }
  void SetHostInterface1(IGenericMessageSink* sink) override { m_core.messageSink = sink; }
  void SetHostInterface2(IQuroLaunchWebSink* sink) override { m_core.launchSink = sink; }
  int ForwardToAccountObject(const CertQuestion& question) override;

  Text GetPlatformName() override { return "mac"; }
  Text GetPlatformProductName() override { return "Mac.Quro"; }
  Text GetHttpUserAgent() override;
  Text GetClientGUID() override { return Context().GetClientGUID(); }
  Text GetEscapedClientGUIDText() override;
  bool GetDeviceID(Text& id) override;
  Text GetEscapedDeviceID() override;
  const Text& GetLocalAddress() override { return m_core.localAddress; }
  Text GetTnsPublicKey() override { return ReadTnsPublicKey(); }

  Welm::IQuroCryptoUtil* GetCryptoUtil() override { return &m_core.crypto; }
  NV_webservice::IE2ECryptUtil* GetE2ECryptUtil() override { return &m_core.crypto; }
  IQuroSerializeUtil* GetSerializeUtil() override { return &m_core.crypto; }
  int SetProtectionSecrets(const Text& secret, const Text& secondSecret) override;
  quro_data::IDataProtector* GetDataProtector() override;
  quro_data::LocaldbPassphraseMgr* GetLocaldbPassphraseMgr() override {
    return &m_core.user.passphrases;
  }
  int HmacSha256Base64(const Text& message, const Text& key, char* text, int& length) override;

  Text GetWebServerURL(int32_t forMeetings, int32_t useFixed) override;
  void SetWebDomain(const Text& url) override { m_core.SetWebDomain(url); }
  void SetServerDomainInfo(int32_t mode, const ServerDomainInfo& info, int32_t loginKind) override {
    m_core.SetServerDomainInfo(mode, info, loginKind);
  }
  bool GetServerDomainInfo(int32_t ofMeetings, ServerDomainInfo& info) override;
  void SetAccountURLSet(const ProxyDomainInfo_s& urls) override { m_core.SetAccountURLSet(urls); }
  Text GetNWSServerURL() override;
  void SetNWSDomain(const Text& domain) override { Context().SetNWSDomain(domain); }
  Text GetPBXWebServerURL() override { return Context().GetPBXWebServerURL(); }
  Text GetQdmDomain() override { return Domains().qdmDomain; }
  Text GetSecondaryQdmDomain() override { return Context().GetDomainRecord(1).qdmDomain; }
  Text GetLogFilesURL() override { return Context().GetLogFilesUrl(); }
  Text GetLogFilesURLCopy() override;
  Text GetOpenCalendarDomain() override { return Domains().openCalendarDomain; }
  Text GetNlpDomain() override { return Domains().nlpDomain; }
  Text GetQccDomain() override { return Domains().qccDomain; }
  Text GetXhtsDomain() override { return Domains().xhtsDomain; }
  void GetDeDomainList(std::vector<Text>& hosts) override;
  void GetEnvironmentName(const Text& url, Text& name) override;

  int GetCollectionOption(int32_t channel, MonitorLogCollectorConfig& option) override;
  int SetCollectionOption(int32_t channel, const MonitorLogCollectorConfig& option) override;
  int32_t SetStandaloneCollectionOption(const MonitorLogCollectorConfig& option) override;

  int32_t GetWebSessionState() override;
  const Secret& GetWebSessionID(int64_t& expiry) override;
  const Secret& GetLastWebSessionID() override;
  const Secret& GetSessionMemo2() override { return Key(kFileReadMemo); }
  const Secret& GetSessionMemo3() override { return Key(kFileMemo); }
  const Secret& GetSessionMemo4() override { return Key(kNwsMemo); }
  const Secret& GetSessionMemo5() override { return Key(kDsMemo); }
  const Secret& GetSessionMemo6() override { return Key(kOtherMemo); }
  int UpdateWebSessionState(const Secret& id) override;
  int UpdateWebSessionStateFromMemo() override {
    return UpdateWebSessionState(Secret(Key(kWebSessionMemo)));
  }
  void RefreshE2EKmsToken() override { m_core.session.SendE2EKmsRefreshTokenRequest(); }
  bool GenerateSessionKey(Secret& key, Text& wrapped) override {
    return Context().GenerateSessionKey(key, wrapped);
  }
  void SetContextAccountValues(const Text& featureInfo, int64_t expiryMs) override {
    Context().SetFeatureInfo(featureInfo, expiryMs);
  }

  int32_t SendTypedRequest(BaseRequest* request, int32_t option) override;
  BaseRequest* CancelTypedRequest(const Text& requestId, int32_t mode) override;
  std::vector<Text> FindPendingRequestIDs(
      const std::function<bool(const BaseRequest&)>& isMeant) override;
  int32_t EmitRequest(std::shared_ptr<NV_webservice::CallbackableEntity> entity) override;
  int32_t CancelRequestsByTag(const Text& tag, int32_t keep) override;
  void VTLSConfirmCertItem(const CertItem& item, int32_t accept, int32_t permanent) override;
  void SetHostEntryList(const std::vector<CertItem>& accepted) override;
  void SetRunnerFlags(uint64_t flags) override;
  void PostToClientThread(const Text& requestId, int32_t reason) override;
  void QueueTransferCommand(const Text& requestId, int32_t reason) override;
  void SetWorkersFlag() override;
  void ClearWorkersFlag() override;
  void SetWorkersSecondFlag() override;

  void SetExtraWebURLs(const std::vector<Text>&) override {}  // nothing depends on them
  void SetUseStoredServerURL(int32_t flag) override { m_core.useStoredServerURL = flag; }
  int32_t GetNetworkFlag() override { return m_core.useStoredServerURL; }

  void AddClientCap(uint32_t capability) override;
  void RemoveClientCap(uint32_t capability) override;
  Text GetDefaultClientCap() override;

  int QuarantineFile1(const Text& path) override;
  int QuarantineFile2(const Text& path) override { return HubApi::QuarantineFile1(path); }

  void AddEventRecord(int32_t type, const Text& text) override { m_core.events.Add(type, text); }
  void SetHostText(const Text& text) override { m_core.latestVersion = text; }
  const Text& GetHostText() override { return m_core.latestVersion; }
  void SetStoredText157(const Text& text) override { m_core.dtHelpUrl = text; }
  const Text& GetStoredText157() override { return m_core.dtHelpUrl; }
  void SetStoredText158(const Text& text) override { m_core.dtResultUrl = text; }
  const Text& GetStoredText158() override { return m_core.dtResultUrl; }

 private:
  CNVWebServiceContext& Context() { return m_core.context; }
  const ServerDomainInfo& Domains() { return Context().GetDomainRecord(0); }
  const Secret& Key(SessionMemoIndex memo) { return m_core.session.GetMemo(memo).m_value; }

  HubCore& m_core;
};
