// The hub's side of the request client: its place in the tick, and the answers to what it asks.
#pragma once

#include "qNet/client.h"
#include "qWebService/hub_core.h"

class RequestClientSide : public HubService,
                          public qNet::IUrlRequestClientInternalSink,
                          public qNet::IUrlRequestSink {
 public:
  explicit RequestClientSide(HubCore& core) : m_core(core), m_client(nullptr) {
    m_client.SetInternalSink(this);
    m_client.SetUrlRequestSink(this);
    core.client = &m_client;
    core.hostClient = &m_client;
  }

  void AfterInit() override { m_client.NotifyAfterInit(); }
  void BeforeTerm() override { m_client.NotifyBeforeTerm(); }
  void OnIdle(Welm::Time) override { m_client.HeartBeat(); }

  bool DecorateRequest(CHttpRequest& request) override {
    return m_core.context.RenewCommonHeaders(request);
  }
  bool DecorateEmitterRequest(CHttpRequest& request, qBaseEmitter&) override {
    return m_core.context.AddCommonHeaders(request);
  }

  bool ConfirmCertItem(const CertQuestion& question) override;
  Welm::Worker* GetDetectWorker() override { return m_core.worker.get(); }

 private:
  HubCore& m_core;
  qNet::UrlRequestClient m_client;
};
