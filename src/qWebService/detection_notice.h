// After the network has changed, proxies are detected anew, and the host hears when that is done.
#pragma once

#include "core/hub_core.h"
#include "qWebService/network_monitor.h"

/// Its place in the tick is behind the network monitor's.
class ProxyDetectionNotice : public HubService, public QuroNetworkMonitor::INetworkEventListener {
 public:
  explicit ProxyDetectionNotice(HubCore& core) : m_core(core) {}

  void AfterInit() override;
  void OnIdle(Welm::Time now) override;
  void OnNetworkStateChanged(int32_t state, const Welm::CStringT& text) override;

 private:
  HubCore& m_core;
  bool m_isAwaited = false;
  int32_t m_state = QuroNetworkMonitor::kUp;
};
