// The cloud phone between host and server.
//
// A request that was accepted is under way, or held: because there were too many, or until the
// phone key is renewed.
#pragma once

#include <functional>
#include <map>

#include "areas/phone/flow_control.h"
#include "areas/phone/phone_files.h"
#include "areas/phone/record_texts.h"
#include "core/hub_service.h"
#include "core/typed_requests.h"
#include "qNet/url_request_client.h"

class PBXWebService : public PBXWebServiceAPI,
                      public PhoneFiles,
                      public PhoneRecordTexts,
                      public HubService,
                      public TypedRequestService {
 public:
  using Text = Welm::CStringT;

  explicit PBXWebService(HubCore& hub);

  RequestOutputBase ProcessPBXBaseRequest(PBXWebRequestBase* request, int32_t sendMode) override;
  void CancelWaitingRequest(const Text& requestId) override;
  void CancelAllRunningRequests(bool beforeTerm) override;
  void Release(bool beforeTerm) override;
  const IRequestTracker* GetRequestTracker(const PBXWebRequestBase& request) override {
    return FindTracker(request);
  }

  void UpdateToken(const Text& phoneKey) override;
  void UpdatePbxDomain(const Text& domain) override;
  Text GetPbxWebServerURL() override { return m_hub.context.GetPBXWebServerURL(); }
  void SetPhoneCapabilities(uint64_t bits) override { m_hub.context.m_phoneCapabilities = bits; }
  const Welm::CSensitiveStringT& GetStoredText() override { return m_sessionId; }
  Text GetPreSignature(bool regenerate) override {
    return m_hub.context.GetPreSigValue(regenerate);
  }
  Text SetEncryptIPInfo(const Text& realIp, const Text& key) override;

  void AfterInit() override { m_isRunning = true; }
  void BeforeTerm() override { Release(true); }
  void OnIdle(Welm::Time now) override;
  void SessionRenewed() override;
  void SessionRefreshFailed() override;
  void SignedOut() override;
  void KeysRenewed(const SessionTokenSet_s& keys, const Welm::CSensitiveStringT& phoneKey) override;

  RequestPtr BuildRequest(BaseRequest& typed) override;
  void ReadReply(BaseRequest& typed, Reply& reply) override;

 private:
  enum Reason { kTooMany, kForKey };
  using TrackerKey = std::pair<int32_t, Text>;  // kind of the request, and a key of its own

  static TrackerKey KeyOf(const PBXWebRequestBase& request);
  RequestTracker* FindTracker(const PBXWebRequestBase& request);
  /// kSent: it may leave.
  int32_t MayLeave(PBXWebRequestBase& request);
  int32_t HoldBack(PBXWebRequestBase& request);
  const qNet::OpenRequest* FindHeld(const TrackerKey& key);
  Text GiveBackHeld(const TrackerKey& key);

  bool PerformNow(PBXWebRequestBase& request);
  bool Hold(PBXWebRequestBase& request, Reason reason);
  bool WaitForKey(PBXWebRequestBase& request, const Reply& reply);
  void SendHeld(const qNet::OpenRequests::Filter& isDue);
  qNet::OpenRequests& Open() { return m_hub.client->GetOpenRequests(); }

  HubCore& m_hub;
  bool m_isRunning = false;  // between after-init and before-term
  std::map<TrackerKey, RequestTracker> m_trackers;
  Welm::CSensitiveStringT m_sessionId;
};
