// Sends requests whose only purpose is a record of their transfer, and tells which proxies the
// client knows.
#pragma once

#include "core/hub_core.h"
#include "net_diagnostic.h"

class CQuroNetDiagMgr : public IqWebServiceNetDiagnostic {
 public:
  explicit CQuroNetDiagMgr(HubCore& core) : m_core(core) {}

  int32_t SetDiagSink(INetDiagnosticSink* sink) override {
    m_core.diagnosticSink = sink;
    return 1;
  }
  Text SendDiagnosticRequest(const Text& url, const Text& kind, const Text& callId) override;
  int32_t CancelDiagnosticRequest(const Text& requestId) override;
  void GetKeyServiceDiagnosticDescription(Json::Value& description) override;
  int32_t GetProxyReport(Json::Value& report) override;

  int32_t SetListener(INetDiagnosticListener* listener) override {
    m_core.diagnosticListener = listener;
    return 0;
  }
  int32_t ClearListener() override { return SetListener(nullptr); }

 private:
  HubCore& m_core;
};
