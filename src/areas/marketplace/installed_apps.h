// The list of the apps that the user has installed, for the host's listener.
#pragma once

#include "core/hub_core.h"
#include "marketplace/marketplace_api.h"

class InstalledApps {
 public:
  explicit InstalledApps(HubCore& core) : m_core(core) {}

  void SetListener(IInstalledAppsListener* listener) { m_listener = listener; }
  /// False: nothing was sent.
  bool Request(const Welm::CStringT& argument, bool qccOnly);
  /// The next one doesn't want to hear of the former user's apps.
  void ForgetUser();

 private:
  using ListRequest = MarketplaceQappGetInstallAppsListInfo;

  void OnInstalledAppsListDone(const ListRequest& request);

  HubCore& m_core;
  IInstalledAppsListener* m_listener = nullptr;
  std::vector<std::unique_ptr<ListRequest>> m_requests;  // under way
};
