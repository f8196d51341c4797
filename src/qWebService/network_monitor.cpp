#include "qWebService/network_monitor.h"

#include "platform/host.h"
#include "platform/log.h"
#include "platform/perf.h"

void QuroNetworkMonitor::AfterInit() {
  const int process = Welm::GetProcessType();
  if (process == 2 || process == 8) return;
  const CWelmPerfTelemetryStacks scope("webservice", "QuroNetworkMonitor::Init");
  if (!m_interfaces.Open()) {
    Welm::Log(Welm::LogLevel::Warning,
              "[QuroNetworkMonitor::AfterInit] network changes can't be watched");
  }
}

void QuroNetworkMonitor::HeartBeat() {
  const CWelmPerfTelemetryStacks scope("webservice", "m_networkMonitor.HeartBeat");
  for (const NetworkInterfaces::Change& change : m_interfaces.TakeChanges()) {
    for (INetworkEventListener* listener : m_listeners) {
      listener->OnNetworkStateChanged(change.isUp ? kUp : kDown, change.name);
    }
  }
}
