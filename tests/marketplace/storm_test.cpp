// A marketplace that answers anything, while sessions end and users change.
#include <mutex>
#include <random>
#include <set>

#include "tests/marketplace/market.h"

namespace {

/// All that a request shows of its user.
std::string Credentials(const NV_webservice::httprequest::CHttpRequest& request) {
  std::string text;
  for (const auto& header : request.GetRequestInfo().headers) text += header.line + "\n";
  for (const auto& [name, value] : request.GetRequestInfo().cookies) text += value + "\n";
  return text;
}

/// Sees everything that leaves.
struct Gate : MarketplaceService {
  using MarketplaceService::MarketplaceService;
  RequestPtr BuildRequest(BaseRequest& typed) override {
    RequestPtr request = MarketplaceService::BuildRequest(typed);
    const bool showsHim = request && Credentials(*request).find(formerUser) != std::string::npos;
    if (showsHim || formerRequests.contains(&typed)) ++late;
    return request;
  }
  std::string formerUser = "nobody";
  std::set<const BaseRequest*> formerRequests;
  int late = 0;
};

class Storm : public AreaOnWeb {
 protected:
  Storm() {
    core.services.push_back(&market);
    core.EmitRequestToRefreshSessionID = [this] { return wantsSession = true; };
    web.On("", [this](const ReceivedRequest& request) { return Answer(request); });
    SetServers();
  }
  ~Storm() override { market.BeforeTerm(); }

  void SetServers() {
    for (const auto mode : {CMarketplace::kDefault, CMarketplace::kApps, CMarketplace::kSecondApps})
      market.Client(mode).SetBaseUrl(web.Url(), 0);
  }

  ScriptedReply Answer(const ReceivedRequest& request) {
    std::lock_guard lock(m_mutex);
    const auto coded = [](const std::string& code, const std::string& more = "x: y") {
      return ScriptedReply{.headers = {"X-Code: " + code, more}, .body = R"({"code":40101})"};
    };
    if (std::exchange(m_isFirst, false)) return coded("401");
    switch (m_random() % 10) {
      case 0:
      case 1:
        return coded("401");
      case 2:
        return coded("302", "X-Redrict-Url: " + web.Url());
      case 3:
        return coded("302", "X-Redrict-Url: https://evil.test");
      case 4:
        return coded("429", "X-Retry-Time: 0");
      case 5:
        return {.status = 500};
    }
    return {.body = R"({"apiToken":"token-of-)" + CookieOf(request, "qak") + R"("})"};
  }

  template <class Request>
  void Send(const std::function<void(Request&)>& fill) {
    const size_t index = told.size();
    auto request = std::make_unique<CallBack<Request>>([this, index](auto&) { ++told[index]; });
    request->m_ownMarketplace = index % 3 > 0;
    request->m_altEndpoint = index % 3 == 2;
    fill(*request);
    told.push_back(0);
    auto& client = market.Client(CMarketplace::Mode(index % 3));
    if (!client.SendRequest(request.get())) ++told[index];
    requests.push_back(std::move(request));
  }
  void SendHundred() {
    for (int i = 0; i < 20; ++i) {
      Send<MarketplaceChatAppsGetBotsList>([](auto&) {});
      Send<MarketplaceSlashCommands>([](auto& r) { r.m_jids.assign(45, "j"); });
      Send<MarketplaceQappAppToken>([](auto& r) { r.m_authValid = true; });
      Send<MarketplaceQappSummary>([](auto& r) { r.m_appClientId = "app"; });
      Send<MarketplaceExtensions>([](auto&) {});
    }
  }
  void SignIn(const std::string& user) {
    wantsSession = false;
    core.session.SetMemo(kWebSessionMemo, user + "-" + std::to_string(++m_sessions));
  }
  size_t CountDone() { return told.size() - std::ranges::count(told, 0); }

  Gate market{core};
  bool wantsSession = false;
  std::vector<int> told;
  std::vector<std::unique_ptr<BaseRequest>> requests;

 private:
  std::mutex m_mutex;  // guards the random numbers
  std::minstd_rand m_random{7};
  bool m_isFirst = true;
  int m_sessions = 0;
};

}  // namespace

TEST_F(Storm, EveryRequestEndsOnceAndNothingOfOneUserLeavesInTheNextOnesName) {
  SignIn("ann");
  SendHundred();
  // What waits for a session is given up when there is none.
  ASSERT_TRUE(TickUntil([&] { return wantsSession; }));
  ASSERT_TRUE(TickUntil([&] { return CountRunning() == 0; }));
  market.SessionRefreshFailed();
  SignIn("ann");
  ASSERT_TRUE(TickUntil([&] {
    if (wantsSession) SignIn("ann");
    return CountDone() > 50;
  }));

  SendHundred();
  Tick();
  core.user = {};
  market.SignedOut();
  core.client->ResetRequestState();
  market.formerUser = "ann";
  for (const auto& request : requests) market.formerRequests.insert(request.get());
  SignIn("bob");
  SetServers();
  SendHundred();
  ASSERT_TRUE(TickUntil([&] {
    if (wantsSession) SignIn("bob");
    return CountDone() == told.size() && CountRunning() == 0;
  }));
  EXPECT_EQ(std::ranges::count(told, 1), 300);
  EXPECT_EQ(market.late, 0);
}
