#include "qWebService/detection_notice.h"

#include "httprequest/doubtful_connections.h"
#include "platform/perf.h"
#include "platform/settings.h"
#include "qNet/url_request_client.h"

void ProxyDetectionNotice::AfterInit() {
  constexpr int kIntervalPolicy = 40;
  int32_t seconds = 0;
  if (Welm::QueryIntPolicyValueFromMemory(kIntervalPolicy, seconds) && seconds > 0) {
    m_core.client->GetProxyManager().SetDetectInterval(seconds);
  }
}

void ProxyDetectionNotice::OnNetworkStateChanged(int32_t state, const Welm::CStringT&) {
  constexpr int32_t kDetectAgain = 10;
  m_core.events.Add(kDetectAgain, "ResetProxyDetect;OnNetworkStateChanged");
  m_core.client->GetProxyManager().RequestDetect();
  NV_webservice::httprequest::DoubtConnections();
  m_state = state;
  m_isAwaited = true;
}

void ProxyDetectionNotice::OnIdle(Welm::Time) {
  if (!m_isAwaited || !m_core.client->GetProxyManager().IsDetected()) return;
  const CWelmPerfTelemetryStacks scope("webservice", "OnProxyDetectCompleteAfterNetworkChanged");
  m_isAwaited = false;
  m_core.hasProxyDetectionEnded = true;
  m_core.sinks.Notify(&INVWebServiceSink::OnProxyDetectionDone, m_state);
}
