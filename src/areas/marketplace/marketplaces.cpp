#include "areas/marketplace/marketplaces.h"

#include <response.pb.h>

MarketplaceService::MarketplaceService(HubCore& core)
    : m_clients{{core, CMarketplace::kDefault},
                {core, CMarketplace::kApps},
                {core, CMarketplace::kSecondApps}},
      m_installedApps(core) {
  core.typedRequests.Add(3000, 3999, *this);
}

CMarketplace& MarketplaceService::ClientOf(const MarketplaceBaseRequest& r) {
  if (!r.m_ownMarketplace) return Client(CMarketplace::kDefault);
  return Client(r.m_altEndpoint ? CMarketplace::kSecondApps : CMarketplace::kApps);
}

/// Hosts may pass any record; one of another class is not sent, so none comes back.
RequestPtr MarketplaceService::BuildRequest(BaseRequest& typed) {
  auto* const request = dynamic_cast<MarketplaceBaseRequest*>(&typed);
  return request ? ClientOf(*request).BuildRequest(*request) : nullptr;
}

void MarketplaceService::ReadReply(BaseRequest& typed, Reply& reply) {
  auto& request = static_cast<MarketplaceBaseRequest&>(typed);
  ClientOf(request).HandleMarketplaceReply(request, reply);
}

void MarketplaceService::OnIdle(Welm::Time) {
  for (CMarketplace& client : m_clients) client.ResendQueuedRequests();
}

void MarketplaceService::SessionRenewed() {
  for (CMarketplace& client : m_clients) client.SessionRenewed();
}

void MarketplaceService::SessionRefreshFailed() {
  for (CMarketplace& client : m_clients) client.SessionRefreshFailed();
}

/// No sign-in sets the server of the third client again, so it keeps it.
void MarketplaceService::SignedOut() {
  m_installedApps.ForgetUser();
  Client(CMarketplace::kDefault).Reset();
  Client(CMarketplace::kApps).Reset();
  Client(CMarketplace::kSecondApps).ForgetUser();
}

void MarketplaceService::ServerSettings(const com::norvane::webapp::proto::Response& reply,
                                        bool inMeeting) {
  if (inMeeting) return;
  const Welm::CStringT url = reply.marketplace().apiurl();
  Client(CMarketplace::kDefault).SetBaseUrlFromSignIn(url);
  Client(CMarketplace::kApps).SetBaseUrlFromSignIn(url);
}
