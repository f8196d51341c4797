// What replies lead to: tokens, other servers, waiting, and records that are filled.
#include "platform/json.h"
#include "tests/marketplace/market.h"
#include "tests/support/deleted_record.h"
#include "tests/support/test_clock.h"

using testing::ElementsAre;
using testing::IsEmpty;

namespace {

using Bots = Watched<MarketplaceChatAppsGetBotsList>;
constexpr char kBots[] = "/imapi/v1/installed_apps";

ScriptedReply XCode(int code, std::string more = "x: y", std::string body = "{}") {
  return {.headers = {"X-Code: " + std::to_string(code), std::move(more)}, .body = std::move(body)};
}

}  // namespace

TEST_F(MarketTest, GetsOneTokenForAllThatWait) {
  web.On("", {.body = "{}"});
  Bots first;
  Watched<MarketplaceChatAppsShortcutsInfo> second;
  ASSERT_TRUE(Client().SendRequestWithNewId(&first));
  const Text id = first.m_requestId;
  ASSERT_TRUE(Client().SendRequest(&second));
  ASSERT_TRUE(TickUntil([&] { return first.isDone && second.isDone; }));
  const auto all = web.Requests();
  ASSERT_EQ(all.size(), 3u);
  EXPECT_EQ(all[0].target, "/api/v1/mk/token?cv=6.1%20%282%29");
  EXPECT_EQ(web.Requests(kBots)[0].Header("X-Auth-Token"), "mk1");
  EXPECT_EQ(web.Requests(kBots)[0].Header("x-qm-trackingid"), id);

  // Without a token nobody goes out, and everybody hears why.
  for (const auto& [reply, result] : std::map<std::string, int32_t>{{"{}", -1}, {"no", -1}}) {
    Client().Reset();
    Client().SetBaseUrl(web.Url(), 0);
    web.On("/api/v1/mk/token", {.body = reply});
    Bots request;
    EXPECT_EQ(Result(request), result);
  }
  EXPECT_EQ(web.Requests(kBots).size(), 1u);
}

TEST_F(MarketTest, RenewsATokenOnce) {
  GetToken();
  web.On("/api/v1/mk/token", {.body = R"({"apiToken":"mk2"})"});
  web.On(kBots, [](const ReceivedRequest& request) {
    return request.Header("X-Auth-Token") == "mk2" ? ScriptedReply{.body = "{}"} : XCode(401);
  });
  Bots requests[3];
  for (Bots& request : requests) ASSERT_TRUE(Client().SendRequest(&request));
  ASSERT_TRUE(TickUntil([&] { return std::ranges::all_of(requests, &Bots::isDone); }));
  for (const Bots& request : requests) EXPECT_EQ(request.m_result, 0);
  EXPECT_EQ(web.Requests("/api/v1/mk/token").size(), 2u);

  web.On(kBots, XCode(401));
  Bots hopeless;
  const size_t before = web.Requests(kBots).size();
  EXPECT_EQ(Result(hopeless), 401);
  EXPECT_EQ(web.Requests(kBots).size(), before + 3);
}

TEST_F(MarketTest, FollowsOnlyToServersOfTheProduct) {
  GetToken();
  web.On("/other/imapi/v1/installed_apps", {.body = R"({"result":true,"robotList":[{}]})"});
  web.On(kBots, XCode(302, "X-Redrict-Url: " + web.Url("/other")));
  Bots request;
  EXPECT_EQ(Result(request), 0);
  EXPECT_EQ(request.m_bots.size(), 1u);

  const size_t before = web.Requests().size();
  const std::string port = std::to_string(web.Port());
  for (const std::string& url : {std::string("https://evil.test"), "https://localhost:" + port,
                                 "http://127.0.0.1:" + port, std::string()}) {
    web.On(kBots, XCode(302, "X-Redrict-Url: " + url));
    Bots refused;
    EXPECT_EQ(Result(refused), 302) << url;
  }
  EXPECT_EQ(web.Requests().size(), before + 4);
}

TEST_F(MarketTest, LeavesAServerAloneThatWantsIt) {
  TestClock clock;
  GetToken();
  web.On(kBots, XCode(429, "X-Retry-Time: 30"));
  Bots request;
  EXPECT_EQ(Result(request), 429);

  web.On("", {.body = "{}"});
  Watched<MarketplaceSlashCommands> commands;
  commands.m_jids = {"j"};
  Watched<MarketplaceQappAppContext> app;
  clock.Set(clock.Now() - Welm::TimeDelta::FromSeconds(7200));  // by the user, say
  clock.Advance(Welm::TimeDelta::FromMilliseconds(29'999));
  EXPECT_FALSE(Client().SendRequest(&commands));
  EXPECT_FALSE(Client().SendRequest(&app));
  clock.Advance(Welm::TimeDelta::FromMilliseconds(1));
  EXPECT_EQ(Result(commands), 0);
  EXPECT_EQ(Result(app), 0);

  web.On(kBots, XCode(429, "X-Retry-Time: 99999999999999999"));
  Bots again;
  EXPECT_EQ(Result(again), 429);
  EXPECT_FALSE(Client().SendRequest(&app));
}

TEST_F(MarketTest, AsksForSlashCommandsInBatches) {
  GetToken();
  constexpr char kCommands[] = "/api/v1/slash/commands/info";
  const std::string page = R"("slashes":[{"robotJid":"b","slash":"/b","cmdModifyTime":5,
      "commands":[{"command":"c"}],"unfurlDomains":["u",7]}]})";
  web.InTurn(kCommands, {{.body = R"({"hasNext":true,)" + page}, {.body = "{" + page}});
  Watched<MarketplaceSlashCommands> request;
  for (int i = 0; i < 45; ++i) request.m_jids.push_back("j" + std::to_string(i));
  EXPECT_EQ(Result(request), 0);

  std::vector<std::string> asked;
  for (const ReceivedRequest& received : web.Requests(kCommands)) {
    Json::Value body;
    ASSERT_TRUE(Welm::ParseJson(received.body, body));
    asked.push_back(body["jids"][0].asString() + " " + std::to_string(body["jids"].size()) + " " +
                    body["pageNo"].asString());
  }
  EXPECT_THAT(asked, ElementsAre("j0 20 1", "j0 20 2", "j20 20 1", "j40 5 1"));
  const SlashCommandSet& commands = request.m_slashCommands["b"];
  EXPECT_EQ(commands.m_slash, "/b");
  EXPECT_EQ(commands.m_cmdModifyTime, 5);
  EXPECT_EQ(commands.m_commands.size(), 4u);
  EXPECT_THAT(commands.m_unfurlDomains, ElementsAre("u", "u", "u", "u"));
}

/// Another request has learned meanwhile that the token is no longer good.
TEST_F(MarketTest, AsksForFurtherSlashCommandsWithTheNextToken) {
  GetToken();
  std::atomic<bool> isRefused = false;
  web.On("/api/v1/slash/commands/info", [&](const ReceivedRequest&) {
    while (!isRefused) std::this_thread::sleep_for(std::chrono::milliseconds(1));
    return ScriptedReply{.body = "{}"};
  });
  web.On(kBots, [&](const ReceivedRequest& request) {
    return request.Header("X-Auth-Token") == "mk2" ? ScriptedReply{.body = "{}"} : XCode(401);
  });
  web.On("/api/v1/mk/token", [&](const ReceivedRequest&) {
    isRefused = true;
    std::this_thread::sleep_for(std::chrono::milliseconds(200));
    return ScriptedReply{.body = R"({"apiToken":"mk2"})"};
  });
  Watched<MarketplaceSlashCommands> commands;
  for (int i = 0; i < 45; ++i) commands.m_jids.push_back("j");
  ASSERT_TRUE(Client().SendRequest(&commands));
  Bots bots;
  EXPECT_EQ(Result(bots), 0);
  ASSERT_TRUE(TickUntil([&] { return commands.isDone; }));
  EXPECT_EQ(commands.m_result, 0);
}

TEST_F(MarketTest, ReadsAppsInChatsAndExtensions) {
  GetToken();
  web.On(kBots, {.body = R"({"result":true,"code":1,"message":"m","hasNext":true,
                             "robotList":[{"name":"n","support":true}]})"});
  Bots bots;
  Result(bots);
  EXPECT_EQ(bots.m_resultCode, 1);
  EXPECT_TRUE(bots.m_hasNext && bots.m_bots.size() == 1 && bots.m_bots[0].m_support);

  web.On(kBots, {.body = R"({"result":false,"code":7,"message":"m"})"});
  Bots refused;
  Result(refused);
  EXPECT_EQ(refused.m_replyCode, 7);
  EXPECT_FALSE(refused.m_resultFlag);

  web.On("/client/chatapp/v1/installed/info",
         {.body = R"({"result":true,"data":{"has_next":true,"next_page_token":"p"}})"});
  Watched<MarketplaceChatAppsShortcutsInfo> shortcuts;
  Result(shortcuts);
  EXPECT_EQ(shortcuts.m_chatAppsJson + shortcuts.m_nextPageToken, "{}p");

  web.On("/client/app/v1/extensions",
         {.body = R"({"result":true,"data":{"version":4,"products":{"phone":[1]}}})"});
  Watched<MarketplaceExtensions> extensions;
  Result(extensions);
  EXPECT_EQ(extensions.m_extensionsVersion, 4u);
  EXPECT_EQ(extensions.m_productsJson, R"({"phone_app":[1]})");
}

TEST_F(MarketTest, TellsHowAnAppHasBeenAnswered) {
  using App = Watched<MarketplaceQappAppContext>;
  GetToken();
  const struct {
    ScriptedReply reply;
    const char* told;
  } kCases[] = {
      {{.body = " {} \n"}, "succeeded 0 '{}'"},
      {{.status = 308}, "succeeded 0 ''"},
      {XCode(500, "x: y", R"({"code":4035})"), R"(4035 '{"code":4035}')"},
      {XCode(403, "x: y", R"({"code":7001,"message":"m"})"),
       R"(7001 '{"code":7001,"message":"m"}' m forbidden)"},
      {{.status = 400, .body = R"({"code":4041})"}, R"(4041 '{"code":4041}' app)"},
      {XCode(401, "x: y", R"({"code":40102})"), R"(40102 '{"code":40102}' token 1)"},
      {{.status = 400, .body = R"({"code":40323})"}, R"(40323 '{"code":40323}' 40323)"},
  };
  for (const auto& c : kCases) {
    web.On("/quroapp/v1/jssdk/getAppContext", c.reply);
    App r;
    r.m_appToken = "t";
    Result(r);
    std::string told = (r.m_replySucceeded ? "succeeded " : "") + std::to_string(r.m_appReplyCode);
    told += " '" + r.m_replyBody + "'";
    if (!r.m_appReplyMessage.empty()) told += " " + r.m_appReplyMessage;
    if (r.m_forbidden7001Flag) told += " forbidden";
    if (r.m_appCodeFlag) told += " app";
    if (!r.m_appTokenValid) told += " token " + std::to_string(r.m_appTokenRejectCount);
    if (r.m_code40323Flag) told += " 40323";
    EXPECT_EQ(told, c.told);
  }
}

TEST_F(MarketTest, WaitsForASessionAndNotForEver) {
  GetToken();
  core.EmitRequestToRefreshSessionID = [] { return true; };
  constexpr char kAppToken[] = "/quroapp/v1/appToken";
  web.On(kAppToken, XCode(401, "x: y", R"({"code":40101})"));
  using AppToken = Watched<MarketplaceQappAppToken>;
  AppToken renewed, cancelled, hopeless;
  cancelled.m_contextKind = 7;
  AppToken* const all[] = {&renewed, &cancelled, &hopeless};
  const auto isParked = [](const AppToken* r) { return r->m_flags & BaseRequest::kRequestParked; };
  for (AppToken* const request : all) ASSERT_TRUE(Client().SendRequest(request));
  ASSERT_TRUE(TickUntil([&] { return std::ranges::all_of(all, isParked); }));

  Client().CancelAppTokenRequests(7);
  EXPECT_TRUE(cancelled.isDone && !renewed.isDone && !hopeless.isDone);
  EXPECT_EQ(cancelled.m_result, -1);

  web.On(kAppToken, [](const ReceivedRequest& request) {
    const bool isNew = request.Header("X-Auth-Qak") == "session2";
    return isNew ? ScriptedReply{} : XCode(401, "x: y", R"({"code":40101})");
  });
  renewed.m_authValid = true;
  core.session.SetMemo(kWebSessionMemo, "session2");
  ASSERT_TRUE(TickUntil([&] { return renewed.isDone && CountRunning() == 0; }));
  EXPECT_TRUE(renewed.m_replySucceeded);
  service.SessionRefreshFailed();
  EXPECT_TRUE(hopeless.isDone);
  EXPECT_EQ(hopeless.m_result, 401);
}

TEST_F(MarketTest, NothingWaitsWhenTheHostSignsOutAsARenewalBegins) {
  GetToken();
  core.EmitRequestToRefreshSessionID = [&] {
    service.SignedOut();
    return true;
  };
  web.On("/quroapp/v1/appToken", XCode(401, "x: y", R"({"code":40101})"));
  Watched<MarketplaceQappAppToken> request;
  EXPECT_EQ(Result(request), 401);
}

TEST_F(MarketTest, ATokenEndsOnceWhenTheHostSignsOutAsARenewalBegins) {
  core.EmitRequestToRefreshSessionID = [&] {
    service.SignedOut();
    return true;
  };
  web.On("/api/v1/mk/token", XCode(401));
  Bots waiting;
  EXPECT_EQ(Result(waiting), -1);
  EXPECT_EQ(core.client->GetOpenRequests().Find([](auto&) { return true; }), nullptr);
}

TEST_F(MarketTest, CancelsNoAppTokenThatHasYetToBeAskedFor) {
  web.On("", {.body = "{}"});
  Watched<MarketplaceQappAppToken> request;
  ASSERT_TRUE(Client().SendRequest(&request));
  Client().CancelAppTokenRequests(request.m_contextKind);
  EXPECT_FALSE(request.isDone);
  ASSERT_TRUE(TickUntil([&] { return request.isDone; }));
  EXPECT_TRUE(request.m_replySucceeded);
}

TEST_F(MarketTest, RequestsThatWaitCanBeTakenBack) {
  web.On("/api/v1/mk/token", {.silent = true});
  Bots taken, waiting;
  ASSERT_TRUE(Client().SendRequestWithNewId(&taken));
  ASSERT_TRUE(Client().SendRequestWithNewId(&waiting));
  EXPECT_EQ(core.client->CancelTypedRequest(taken.m_requestId, 0), &taken);
  EXPECT_EQ(core.client->CancelTypedRequest(taken.m_requestId, 0), nullptr);
  service.SignedOut();
  EXPECT_FALSE(taken.isDone);
  EXPECT_TRUE(waiting.isDone);
  EXPECT_EQ(waiting.m_result, -1);
}

TEST_F(MarketTest, LeavesRecordsOfOthersAlone) {
  const DeletedRecord other(core.client->GetOpenRequests());
  Client().CancelAppTokenRequests(1);
  service.SignedOut();
}

namespace {

struct AppsListener : IInstalledAppsListener {
  void OnInstalledAppsList(const Text& argument,
                           const std::vector<InstalledAppInfo>& apps) override {
    std::string text = argument;
    for (const auto& app : apps) text += " " + app.m_appId + app.m_displayName + app.m_icon;
    heard.push_back(text);
  }
  std::vector<std::string> heard;
};

}  // namespace

TEST_F(MarketTest, ListsInstalledApps) {
  AppsListener listener;
  service.Apps().SetListener(&listener);
  constexpr char kList[] = "/apps/quroapp/v1/installedApps";
  const auto list = [&](const ScriptedReply& reply) {
    web.On(kList, reply);
    EXPECT_TRUE(service.Apps().Request("x", false));
    EXPECT_TRUE(TickUntil([&] { return CountRunning() == 0; }));
    return std::exchange(listener.heard, {});
  };
  EXPECT_THAT(list({.body = R"({"items":[{"id":"1","displayName":"n","icon":"i"},
                                         {"displayName":"m"},7]})"}),
              ElementsAre("x 1ni"));
  EXPECT_THAT(list({.body = "no json"}), ElementsAre("x"));
  EXPECT_THAT(list({.status = 500}), IsEmpty());

  // The next user doesn't hear of it.
  web.On(kList, {.body = "{}", .delay_ms = 50});
  EXPECT_TRUE(service.Apps().Request("x", false));
  service.SignedOut();
  EXPECT_TRUE(TickUntil([&] { return CountRunning() == 0; }));
  EXPECT_THAT(listener.heard, IsEmpty());
}
