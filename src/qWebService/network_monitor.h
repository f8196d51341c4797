// Tells its listeners when the machine's network has changed: with the next idle tick, on the host
// thread, one change after the other.
#pragma once

#include <vector>

#include "core/hub_service.h"
#include "network/network_interfaces.h"

class QuroNetworkMonitor : public HubService {
 public:
  enum State : int32_t { kUp = 0, kDown = 1 };

  class INetworkEventListener {
   public:
    virtual ~INetworkEventListener() = default;
    /// `text` names the interface.
    virtual void OnNetworkStateChanged(int32_t state, const Welm::CStringT& text) = 0;
  };

  void AddListener(INetworkEventListener& listener) { m_listeners.push_back(&listener); }

  void AfterInit() override;
  void BeforeTerm() override { m_interfaces.Close(); }
  void OnIdle(Welm::Time) override { HeartBeat(); }
  void HeartBeat();

 private:
  NetworkInterfaces m_interfaces;
  std::vector<INetworkEventListener*> m_listeners;
};
