// The clients of the marketplace before a scripted one.
#pragma once

#include <gmock/gmock.h>

#include "areas/marketplace/marketplaces.h"
#include "core/call_back.h"
#include "tests/support/area_on_web.h"

using Text = Welm::CStringT;

struct MarketTest : AreaOnWeb {
  MarketTest() {
    core.services.push_back(&service);
    service.Client(CMarketplace::kDefault).SetBaseUrl(web.Url(), 0);
    service.Client(CMarketplace::kApps).SetBaseUrl(web.Url("/apps"), 0);
    web.On("/api/v1/mk/token", {.body = R"({"apiToken":"mk1"})"});
  }
  ~MarketTest() override { service.BeforeTerm(); }

  CMarketplace& Client() { return service.Client(CMarketplace::kDefault); }
  void GetToken() {
    CallBack<MarketplaceChatAppsGetBotsList> request([](auto&) {});
    ASSERT_TRUE(Client().SendRequest(&request));
    ASSERT_TRUE(TickUntil([&] { return request.m_replyStatus != -1; }));
  }
  /// Sends it and waits for its end.
  template <class Request>
  int32_t Result(Request& request) {
    EXPECT_TRUE(Client().SendRequest(&request));
    EXPECT_TRUE(TickUntil([&] { return request.isDone; }));
    return request.m_result;
  }

  MarketplaceService service{core};
};

/// A request that knows when it is done.
template <class Request>
struct Watched : Request {
  void OnRequestDone() override {
    EXPECT_FALSE(isDone);
    isDone = true;
  }
  bool isDone = false;
};
