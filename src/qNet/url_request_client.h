// The one road between the code that writes requests and the engine that performs them.
//
//   client.SubmitRequest(std::move(request));
//
// The client owns every request from then on. Its result reaches the hub with one of the next idle
// ticks. Except where it is said, all operations belong to the host thread.
#pragma once

#include <functional>

#include "chat/websocket_api.h"
#include "qNet/open_requests.h"
#include "qNet/url_request_client_sink.h"

namespace qNet {

/// For what a parked request waits.
enum WaitKind : int32_t {
  kForSession = 1,      // belongs to the signed-in account, and to no other
  kForItsTurn = 2,      // one is sent after the other
  kForNextTick = 3,     // is sent with the next tick
  kForCertificate = 5,  // the user decides about a server's certificate
  kForCaptcha = 7,
  kForItsFile = 8,  // until whoever writes the file takes it back
};

/// The id by which the caller knows the request. Parts of a race have ids of their own.
inline const Welm::CStringT& ReportedId(const NV_webservice::httprequest::CHttpRequest& request) {
  const auto& policy = request.GetConnectionPolicy();
  return policy.racePart ? policy.raceId : request.GetRequestID();
}

class IUrlRequestRunner {
 public:
  virtual ~IUrlRequestRunner() = default;

  /// Sends what the entity asks for. 0: nothing was sent, and `Invoke` is not called.
  virtual int32_t SendRequestEntity(std::shared_ptr<NV_webservice::CallbackableEntity> entity) = 0;
  /// Nobody waits any more for the calls of that tag; their transfers go on. Nothing happens when
  /// `keep` is set.
  virtual int32_t CancelRequestsByTag(const Welm::CStringT& tag, int32_t keep = 0) = 0;

  /// From any thread. The request is ended wherever it is, also when it is parked, and the hub gets
  /// no result. A typed request or a business call hears that it was cancelled.
  virtual void CancelRequest(const Welm::CStringT& requestId, int32_t reason) = 0;
  /// Ends the transfer; its result is delivered.
  virtual void CancelRunnerRequest(const Welm::CStringT& requestId, int32_t reason) = 0;
  virtual void PauseAllRequests() = 0;
  virtual void ResumeAllRequests() = 0;
  /// From now on no request starts while proxies are being detected.
  virtual void WaitForProxyDetection() = 0;
};

class IUrlRequestClient : public IUrlRequestRunner {
 public:
  virtual void SetUrlRequestSink(IUrlRequestSink* sink) = 0;
  virtual void SetConnectionPKSink(qConnectionPKSink* sink) = 0;

  // The user's answers.

  /// One answer serves all requests that wait for one.
  virtual void VTLS_ConfirmAcceptCertItem(const CertItem& item, int32_t accept,
                                          int32_t permanent) = 0;
  virtual void UserInputUsernamePasswordForProxy(const Welm::CStringT& host, int32_t port,
                                                 const Welm::CStringT& user,
                                                 const Welm::CStringT& password, int32_t cancel,
                                                 int32_t save) = 0;

  // What the proxy provider knows; its header describes these.

  virtual void AddProxyDetectURLs(const std::vector<Welm::CStringT>& urls) = 0;
  virtual int32_t GetProxyInfoForURL(const Welm::CStringT& url,
                                     qNetProxyManager::ProxyInfo& proxy) = 0;
  virtual int32_t GetProxiesForURL(const Welm::CStringT& url,
                                   std::vector<qNetProxyManager::ProxyInfo>& proxies) = 0;
  virtual int32_t IsProxyDetected() = 0;

  // Channels of the host's own.

  virtual void InitWebSocketService(IWebSocketSink* sink) = 0;
  virtual IWebSocketService* GetWebSocketService() = 0;
  /// Nobody hears of it.
  virtual void CloseAllWebSocketChannels() = 0;
};

/// The same client as the hub and its areas see it.
class IUrlRequestClientInternal : public IBaseRequestRunner {
 public:
  using CHttpRequest = NV_webservice::httprequest::CHttpRequest;
  using RequestPtr = std::unique_ptr<CHttpRequest>;
  using qBaseEmitter = NV_webservice::qBaseEmitter;

  virtual void SetInternalSink(IUrlRequestClientInternalSink* sink) = 0;
  virtual void SetEmitterFactory(IEmitterFactory* factory) = 0;

  /// From any thread. 0: refused, and the request is gone. `verifyKind` 0: the server is verified
  /// without the host's settings.
  virtual int32_t SubmitRequest(RequestPtr request, int32_t verifyKind = 1) = 0;
  /// Performs the request before it returns, on this thread. Nobody else hears of it.
  virtual int32_t PerformRequestSync(CHttpRequest& request) = 0;
  /// True from the visitor ends the walk.
  virtual void VisitRunningRequests(const std::function<bool(CHttpRequest&)>& visitor) = 0;

  // Requests that wait.

  /// To send a finished request once more, park its clone.
  virtual void AddPendingRequest(RequestPtr request, WaitKind kind) = 0;
  /// Null when it was cancelled meanwhile.
  virtual RequestPtr TakePendingRequest(const Welm::CStringT& requestId) = 0;
  /// Sends the requests of that kind, or delivers them as they are. Those that the filter rejects
  /// go on waiting.
  virtual void FlushPendingRequests(WaitKind kind, bool deliver,
                                    const std::function<bool(CHttpRequest&)>& filter = {}) = 0;
  /// Sends the next one of `kForItsTurn`. The functions see it before and after.
  virtual void SendNextSerialRequest(const std::function<void(CHttpRequest&)>& onPicked = {},
                                     const std::function<void(CHttpRequest&)>& onSent = {}) = 0;
  /// Whether a reply with that result asks for another attempt, twice at most for each request.
  virtual int32_t ShouldResendForResultCode(const CHttpRequest& request, int32_t resultCode) = 0;
  /// Delivers those of `kForSession` as failed.
  virtual void CancelAccountPendingRequests() = 0;
  /// Nobody is signed in any more: the same, and the typed requests that wait.
  virtual void ResetRequestState() = 0;

  // Typed requests.

  virtual OpenRequests& GetOpenRequests() = 0;
  /// Holds it for the web session until the next flush, at most twice. False: it isn't held.
  virtual bool AddWaitingTypedRequest(BaseRequest& typed) = 0;
  /// Sends those that wait for the session, or gives them up.
  virtual void FlushWaitingTypedRequests(bool resubmit) = 0;

  // Business calls.

  virtual qBaseEmitter* FindEmitter(const Welm::CStringT& requestId) = 0;

  // Races.

  /// Makes another request for the same, to that base address.
  using RequestMaker = std::function<RequestPtr(const Welm::CStringT& url)>;
  /// Gets the one result, under the id of the first request.
  using RaceCallback = std::function<void(CHttpRequest&, bool failed)>;
  struct PlainRace : ConnectionPKOptions_s {
    Welm::CStringT proxyUrl = {};  // what the maker is given for the part through the proxy
    int32_t urlKind = 0;           // of which the other region's address is wanted
  };
  /// Submits the request, and others that run against it. One that may not race goes alone.
  virtual int32_t EmitConnectionPKRequest(RequestPtr request, const RequestMaker& maker,
                                          const RaceCallback& callback,
                                          const PlainRace& options) = 0;

  // The engine and the proxies.

  virtual void SetLimitFlag(int32_t on) = 0;
  virtual void SetRunnerOptions(uint32_t flags) = 0;
  virtual void AddAcceptedCertificates(const std::vector<CertItem>& items) = 0;
  virtual qNetProxyManager& GetProxyManager() = 0;
};

}  // namespace qNet
