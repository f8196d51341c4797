// The URL request client itself; the other files see its interfaces.
//
// It owns every request until its result has been delivered. The engine and the race borrow them.
#pragma once

#include <atomic>
#include <thread>

#include "app_state_listener.h"
#include "httprequest/posted_queue.h"
#include "httprequest/runner.h"
#include "message_queue_client.h"
#include "qNet/channel/service.h"
#include "qNet/emitters/serial_emitters.h"
#include "qNet/handed_requests.h"
#include "qNet/pending_requests.h"
#include "qNet/session_key_cookie.h"
#include "qNet/url_request_client.h"

namespace qNet {

class UrlRequestClient : public IUrlRequestClient,
                         public IUrlRequestClientInternal,
                         public IAppStateListener,
                         public Welm::INVIdleHandler,
                         private NV_webservice::httprequest::INVHttpRequestRunnerSink,
                         private QuroProxy::IProxyProviderSink,
                         private IQuroPendingRequestMgrSink,
                         private ITypedTransfers {
 public:
  using Entity = std::shared_ptr<NV_webservice::CallbackableEntity>;

  /// The thread that makes the client is the host thread. Null: there are no proxies, and the
  /// engine performs large transfers by itself.
  explicit UrlRequestClient(std::unique_ptr<qNetProxyManager> proxies,
                            std::unique_ptr<commuter::ITransferLibrary> transfers = nullptr);
  ~UrlRequestClient() override;

  // IUrlRequestRunner
  int32_t SendRequestEntity(Entity entity) override;
  int32_t CancelRequestsByTag(const Welm::CStringT& tag, int32_t keep) override;
  void CancelRequest(const Welm::CStringT& requestId, int32_t reason) override;
  void CancelRunnerRequest(const Welm::CStringT& requestId, int32_t reason) override;
  void PauseAllRequests() override;
  void ResumeAllRequests() override;
  void WaitForProxyDetection() override;

  // IUrlRequestClient
  void SetUrlRequestSink(IUrlRequestSink* sink) override { m_questions = sink; }
  void SetConnectionPKSink(qConnectionPKSink* sink) override { m_raceSink = sink; }
  void VTLS_ConfirmAcceptCertItem(const CertItem& item, int32_t accept, int32_t permanent) override;
  void UserInputUsernamePasswordForProxy(const Welm::CStringT& host, int32_t port,
                                         const Welm::CStringT& user, const Welm::CStringT& password,
                                         int32_t cancel, int32_t save) override;
  void AddProxyDetectURLs(const std::vector<Welm::CStringT>& urls) override {
    m_proxies->AddURLs(urls);
  }
  int32_t GetProxyInfoForURL(const Welm::CStringT& url,
                             qNetProxyManager::ProxyInfo& proxy) override {
    return m_proxies->GetProxyInfoForURL(url, proxy);
  }
  int32_t GetProxiesForURL(const Welm::CStringT& url,
                           std::vector<qNetProxyManager::ProxyInfo>& proxies) override {
    return m_proxies->GetProxiesForURL(url, proxies);
  }
  int32_t IsProxyDetected() override { return m_proxies->IsDetected(); }
  void InitWebSocketService(IWebSocketSink* sink) override { m_webSockets.SetSink(sink); }
  IWebSocketService* GetWebSocketService() override { return &m_webSockets; }
  void CloseAllWebSocketChannels() override { m_webSockets.CloseAllChannels(); }

  // IUrlRequestClientInternal
  void SetInternalSink(IUrlRequestClientInternalSink* sink) override;
  void SetEmitterFactory(IEmitterFactory* factory) override { m_emitterFactory = factory; }
  int32_t SubmitRequest(RequestPtr request, int32_t verifyKind) override;
  int32_t PerformRequestSync(CHttpRequest& request) override;
  void VisitRunningRequests(const std::function<bool(CHttpRequest&)>& visitor) override;
  void AddPendingRequest(RequestPtr request, WaitKind kind) override;
  RequestPtr TakePendingRequest(const Welm::CStringT& requestId) override {
    return m_parked.TakeById(requestId);
  }
  void FlushPendingRequests(WaitKind kind, bool deliver,
                            const std::function<bool(CHttpRequest&)>& filter) override;
  void SendNextSerialRequest(const std::function<void(CHttpRequest&)>& onPicked,
                             const std::function<void(CHttpRequest&)>& onSent) override;
  int32_t ShouldResendForResultCode(const CHttpRequest& request, int32_t resultCode) override;
  void CancelAccountPendingRequests() override;
  void ResetRequestState() override;
  int32_t SendTypedRequest(BaseRequest* typed, int32_t option) override;
  BaseRequest* CancelTypedRequest(const Welm::CStringT& requestId, int32_t mode) override;
  OpenRequests& GetOpenRequests() override { return m_typed; }
  bool AddWaitingTypedRequest(BaseRequest& typed) override;
  void FlushWaitingTypedRequests(bool resubmit) override;
  qBaseEmitter* FindEmitter(const Welm::CStringT& requestId) override;
  int32_t EmitConnectionPKRequest(RequestPtr request, const RequestMaker& maker,
                                  const RaceCallback& callback, const PlainRace& options) override;
  void SetLimitFlag(int32_t on) override;
  void SetRunnerOptions(uint32_t flags) override;
  void AddAcceptedCertificates(const std::vector<CertItem>& items) override;
  qNetProxyManager& GetProxyManager() override { return *m_proxies; }

  // The client's days.
  void NotifyAfterInit() override;
  /// Harmless when repeated. Nobody hears of what was under way.
  void NotifyBeforeTerm() override;
  void OnIdle() override { HeartBeat(); }
  void HeartBeat();

 private:
  void Tick();
  void StartRunner();

  // From hand-over to delivery.

  /// False: refused, and everything stays in `handed`.
  bool HandOver(Handed& handed, int32_t verifyKind = 1);
  /// A request that has waited. Whoever waits for it hears of a refusal.
  void HandOverParked(RequestPtr request);
  void OnRequestFinished(CHttpRequest* request) override;
  void Cancel(Handed& handed, int32_t reason);
  void DeliverFinished(Handed& handed);
  void EndCancelled(Handed&& handed);
  void GiveUp(CHttpRequest& request);
  void DeliverTransfer(CHttpRequest& request, Waiter waiter, bool failed);
  void Deliver(CHttpRequest& request, Waiter waiter, bool failed);
  static void NoteEnd(CHttpRequest& request, const Waiter& waiter);
  void RequestHandledSwitch(CHttpRequest& request, bool failed) override;
  bool HasHub() const;
  void AddSessionKeyCookie(CHttpRequest& request);

  // The tick.

  void TakePostedRequests();
  void TakeSubmissions();
  void EndLateRequests(Welm::TimeDelta now);
  void ReportPartProgress(Welm::TimeDelta now);
  void SendWaitingRaceParts(Welm::TimeDelta now);
  void SendParkedForThisTick();

  // Emitters.

  enum class Began { Now, AfterWaiting };
  bool Emit(std::unique_ptr<qBaseEmitter> emitter, Began began);
  bool Refuse(std::unique_ptr<qBaseEmitter> emitter, NV_webservice::EmitterFailure reason,
              Began began);
  std::unique_ptr<qBaseEmitter> CreateEmitter(Entity entity);
  /// To that host instead of the emitter's own, when there is one.
  RequestPtr BuildRequest(qBaseEmitter& emitter, const Welm::CStringT& host = {});
  void CompleteEmitter(CHttpRequest& request, bool failed, std::unique_ptr<qBaseEmitter> emitter);
  NV_webservice::EmitterResult ReadReply(CHttpRequest& request, bool failed, qBaseEmitter& emitter);
  /// Every emitter ends here, whatever has become of its call.
  void Finish(std::unique_ptr<qBaseEmitter> emitter);
  void EndWaitingCalls();
  bool ReleaseEmitters(const std::function<bool(const qBaseEmitter&)>& isMeant);

  // Typed requests.

  bool StartTransfer(BaseRequest& typed, Ticket ticket, int32_t option) override;
  void EndTransfer(const BaseRequest& typed, Ticket ticket, int32_t reason) override;
  void ReadTyped(CHttpRequest& request, bool failed, BaseRequest& typed);

  // Races.

  /// Makes a part that sends the same to another host; an empty one leaves the address as it is.
  using PartMaker = std::function<Handed(const Welm::CStringT& host)>;
  struct RaceParts {
    Handed throughProxy, alternate;
    std::vector<Handed> extras;
  };
  RaceParts MakeParts(const ConnectionPKOptions_s& options, int32_t urlKind, const PartMaker& make);
  /// False: the direct request was refused and is still there; the others are gone.
  bool StartRace(Handed& direct, RaceParts parts);
  bool SubmitRace(Handed& direct, std::vector<Handed> others);
  /// Whether the result of a part that has ended is the one to report.
  bool IsResultOfRace(const Handed& part);
  void MarkAsResult(CHttpRequest& request, const qConnectionPKProcesser& race);
  void DropPart(CHttpRequest& request, Waiter waiter);
  void DropWaitingPart(Handed part, size_t proxyCount);
  void EndWaitingPart(Handed part);

  // Certificates.

  bool GetSSLVerifyInfo(SSLVerifyInfo& info, int32_t kind) override;
  bool MayAskAboutCertificate(const CHttpRequest& request);
  bool AskAboutCertificate(const CHttpRequest& request);

  // What the proxy provider asks.

  int32_t PromptToInputProxyAuth(const Welm::CStringT& host, int32_t port,
                                 const Welm::CStringT& description) override;
  Welm::Worker* GetDetectWorker() override;

  const std::thread::id m_hostThread = std::this_thread::get_id();
  std::unique_ptr<qNetProxyManager> m_proxies;
  std::unique_ptr<commuter::ITransferLibrary> m_transfers;
  std::unique_ptr<NV_webservice::httprequest::CNVHttpRequestRunner> m_runner;  // null: stopped

  IUrlRequestClientInternalSink* m_sink;  // never null; without a hub it does nothing
  IUrlRequestSink* m_questions = nullptr;
  qConnectionPKSink* m_raceSink = nullptr;
  IEmitterFactory* m_emitterFactory = nullptr;

  /// A sink may let the host tick, or stop the client. The tick that has called it still stands on
  /// what ends meanwhile.
  struct Ended {
    std::unique_ptr<NV_webservice::httprequest::CNVHttpRequestRunner> runner;
    std::deque<Handed> handed;
  };
  std::vector<Ended> m_endedInTick;
  int m_ticks = 0;         // one within the other
  int64_t m_lastTick = 0;  // counts all of them

  HandedRequests m_handed;
  QuroPendingRequestMgr m_parked;
  OpenRequests m_typed{*this};
  const HeldFor m_forSession{this};
  SerialEmitters m_serial;
  std::vector<const qBaseEmitter*> m_inHand;  // whose replies are being read
  NV_webservice::CWebSocketService m_webSockets{{this, this}};
  bool m_startsNext = false;  // of the serial ones

  struct Submission {
    RequestPtr request;
    int32_t verifyKind;
  };
  struct Cancellation {
    Welm::CStringT requestId;
    int32_t reason;
  };
  NV_webservice::httprequest::PostedQueue<Submission> m_submissions;
  NV_webservice::httprequest::PostedQueue<Cancellation> m_cancellations;
  std::atomic<bool> m_stopped = false;

  SessionKeyCookie m_sessionKey;
  Welm::CStringT m_deviceHash;            // empty until it is needed
  Welm::CStringT m_acceptedCertificates;  // each as "fingerprint@host;"
  Welm::TimeDelta m_lastProgress;
  bool m_detectionWanted = false;  // by a race that has begun
};

}  // namespace qNet
