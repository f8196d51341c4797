#include <cstdio>

#include "host/tour.h"

namespace {

struct Launch : MarketplaceQappLaunch {
  void OnRequestDone() override { isDone = true; }
  bool isDone = false;
};

}  // namespace

void ShowMarketplace(Tour& tour) {
  if (tour.service.empty()) return;
  IQuroMarketplaceAPI& marketplace = tour.api.GetMarketplace();
  marketplace.SetBaseUrl(tour.service, 0);

  Launch launch;
  launch.m_appClientId = "poll-maker";
  const bool isStarted = marketplace.SendRequest(&launch) &&
                         tour.module.TickUntil([&] { return launch.isDone; }) &&
                         launch.m_replySucceeded;
  Require(isStarted, "the app was not started");
  printf("the app poll-maker is started: %s\n", launch.m_replyBody.c_str());
}
