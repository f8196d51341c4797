// The hub's side of the request client: its place in the tick, and the answers to what it asks.
#pragma once

#include "core/hub_core.h"
#include "qNet/client.h"
#include "qNet/emitters/emitter_factory.h"

class RequestClientSide : public HubService,
                          public qNet::IUrlRequestClientInternalSink,
                          public qNet::IUrlRequestSink,
                          public qNet::qConnectionPKSink {
 public:
  explicit RequestClientSide(HubCore& core);

  void AfterInit() override;
  void BeforeTerm() override { m_client.NotifyBeforeTerm(); }
  void OnIdle(Welm::Time) override { m_client.HeartBeat(); }

  // Requests on their way out and back.
  RequestPtr GetRequestFor(BaseRequest& typed, int32_t /*option*/) override {
    return m_core.typedRequests.Build(typed);
  }
  void OnTypedRequestStart(BaseRequest& typed, const CHttpRequest& request) override;
  bool OnTypedRequestDone(CHttpRequest& request, bool failed, BaseRequest& typed) override;
  bool DecorateRequest(CHttpRequest& request) override {
    return m_core.context.RenewCommonHeaders(request);
  }
  bool DecorateEmitterRequest(CHttpRequest& request, qBaseEmitter& emitter) override;
  bool MayKnowUser(const Welm::CStringT& url) override { return m_core.context.MayKnowUser(url); }
  bool RequestHandledSwitch(CHttpRequest& request, bool failed) override {
    return !failed && m_core.HoldForCaptcha && m_core.HoldForCaptcha(request);
  }
  bool RequestDone(CHttpRequest& request, bool failed) override;
  bool OnDelayedRequestDone(CHttpRequest& request, bool failed, qBaseEmitter& emitter,
                            EmitterResult& result) override;
  void RequestDoneForEmitterRequest(CHttpRequest& request, bool failed, qBaseEmitter& emitter,
                                    int32_t pendingMode) override;
  bool RequestDoneForEmitterEntity(CHttpRequest& request, qBaseEmitter& emitter,
                                   int32_t pendingMode, EmitterResult& result) override;

  bool OnRequestDropped(CHttpRequest& request, const Welm::CStringT& /*requestId*/) override {
    return m_core.dropped.Call(request, true);
  }
  bool CheckRequestTimeout(const CHttpRequest& request, int64_t seconds) override;
  void DebugLogForRequest(const CHttpRequest& request, bool failed) override;
  void OnRequestConnected(const CHttpRequest& request, bool failed) override;

  // Trust and logins.
  bool GetSSLVerifyInfo(SSLVerifyInfo& info, int32_t kind) override;
  void AddTrustedCertificate(const Welm::CStringT& fingerprints) override {
    m_trustedFingerprints = fingerprints;
  }
  bool ConfirmCertItem(const CertQuestion& question) override;
  int32_t PromptToInputProxyAuth(const Welm::CStringT& host, int32_t port,
                                 const Welm::CStringT& description) override;
  Welm::Worker* GetDetectWorker() override { return m_core.worker.get(); }

  // Races.
  bool IsRaceRequest(const CHttpRequest& request) override;
  bool IsProxyMandatory() override;
  Welm::CStringT GetRaceAlternateURL(int32_t urlKind, int32_t raceKind) override;

 private:
  bool IsInChina() const;

  HubCore& m_core;
  Welm::CStringT m_trustedFingerprints;
  qEmitterFactory m_emitters;
  qNet::UrlRequestClient m_client;
};
