// The three clients of the marketplace, as the host and the hub see them.
#pragma once

#include "areas/marketplace/client.h"
#include "areas/marketplace/installed_apps.h"

class MarketplaceService : public TypedRequestService, public HubService {
 public:
  explicit MarketplaceService(HubCore& core);

  CMarketplace& Client(CMarketplace::Mode mode) { return m_clients[mode]; }
  InstalledApps& Apps() { return m_installedApps; }

  // Requests on their way out and back.
  RequestPtr BuildRequest(BaseRequest& typed) override;
  void ReadReply(BaseRequest& typed, Reply& reply) override;

  // As a part of the hub.
  void BeforeTerm() override { SignedOut(); }
  void OnIdle(Welm::Time now) override;
  void SessionRenewed() override;
  void SessionRefreshFailed() override;
  void SignedOut() override;
  void ServerSettings(const com::norvane::webapp::proto::Response& reply, bool inMeeting) override;

 private:
  CMarketplace& ClientOf(const MarketplaceBaseRequest& r);

  CMarketplace m_clients[3];
  InstalledApps m_installedApps;
};

class Marketplaces : public virtual INVMarketplaces {
 public:
  explicit Marketplaces(HubCore& core) : m_service(core) { core.services.push_back(&m_service); }

  IQuroMarketplaceAPI& GetMarketplace() override {
    return m_service.Client(CMarketplace::kDefault);
  }
  IQuroMarketplaceAPI& GetAppsMarketplace(bool second) override {
    return m_service.Client(second ? CMarketplace::kSecondApps : CMarketplace::kApps);
  }
  void SetInstalledAppsListener(IInstalledAppsListener* listener) override {
    m_service.Apps().SetListener(listener);
  }
  bool RequestInstalledAppsList(const Welm::CStringT& argument, bool qccOnly) override {
    return m_service.Apps().Request(argument, qccOnly);
  }

 private:
  MarketplaceService m_service;
};
