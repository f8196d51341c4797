// Every request of the marketplace, as it leaves.
#include "crypto/encodings.h"
#include "tests/marketplace/market.h"
#include "tests/support/written_request.h"

namespace {

/// A record with some of its members set.
template <class Request>
std::unique_ptr<MarketplaceBaseRequest> With(const std::function<void(Request&)>& fill = {}) {
  auto request = std::make_unique<Request>();
  if constexpr (std::is_base_of_v<QappMarketplaceBaseRequest, Request>) {
    request->m_appClientId = "app";
  }
  if (fill) fill(*request);
  return request;
}

void Replace(std::string& text, const std::string& what, const std::string& by) {
  for (size_t at = 0; (at = text.find(what, at)) != text.npos; at += by.size()) {
    text.replace(at, what.size(), by);
  }
}

struct WrittenTest : MarketTest {
  /// "S" is the server, "D" the device. The version is left out.
  std::string Write(MarketplaceBaseRequest& r) {
    const RequestPtr request = core.typedRequests.Build(r);
    if (!request) return "none";
    std::string text = Written(core.context, *request);
    Replace(text, web.Url(), "S");
    Replace(text, crypto::UrlEscape(core.context.GetClientGUID()), "D");
    Replace(text, " <QM-CV: 6.1 (2)>", "");
    Replace(text, " <cv: 6.1 (2)>", "");
    return text;
  }
};

}  // namespace

TEST_F(WrittenTest, EachGoesToItsPlaceWithWhatItNeeds) {
  GetToken();
  const struct {
    std::unique_ptr<MarketplaceBaseRequest> request;
    std::string written;
  } kCases[] = {
      {With<MarketplaceSlashCommands>(), "none"},
      {With<MarketplaceSlashCommands>([](auto& r) { r.m_jids = {"j"}; }),
       R"(POST S/api/v1/slash/commands/info?cv=6.1%20%282%29 {"jids":["j"],"pageNo":1})"
       " <X-Auth-Token: mk1>"},
      {With<MarketplaceChatAppsGetBotsList>([](auto& r) { r.m_pageNo = 2, r.m_pageSize = 50; }),
       "GET S/imapi/v1/installed_apps?pageNo=2&pageSize=50&match="
       " <x-qm-trackingid: {id}> <X-Auth-Token: mk1>"},
      {With<MarketplaceChatAppsAddBotToChannel>([](auto& r) { r.m_channelJid = "c"; }),
       R"(POST S/imapi/v1/channels/apps/invite {"channelJid":"c"})"
       " <x-qm-trackingid: {id}> <X-Auth-Token: mk1>"},
      {With<MarketplaceChatAppsRemoveBotFromChannel>([](auto& r) { r.m_memberJids = {"m"}; }),
       R"(POST S/imapi/v1/channels/apps/remove {"channelJid":"","jids":["m"]})"
       " <x-qm-trackingid: {id}> <X-Auth-Token: mk1>"},
      {With<MarketplaceChatAppsRequestUnfurls>([](auto& r) {
         r.m_meetingToken = "mt";
         r.m_previews = {{"a", {"p"}}};
       }),
       R"(POST S/client/chatapp/v1/unfurls {"from":"","message_guid":"",)"
       R"("previews":[{"preview_ids":["p"],"quroapp_id":"a"}],"session_id":"","thread_id":""})"
       " <x-qm-trackingid: {id}> <X-Auth-Token: mk1> <qm-chat-app-cap: 1752852>"
       " <X-Auth-Meeting-Token: mt>"},
      {With<MarketplaceChatAppsShortcutsInfo>([](auto& r) {
         r.m_optionIds = {1, 5000000000};
       }),
       "POST S/client/chatapp/v1/installed/info {}"
       " <x-qm-trackingid: {id}> <X-Auth-Token: mk1> <qm-chat-app-cap: 1752852>"
       " <x-qm-chat-app-language: en-us> <x-qm-app-options: 1,5000000000>"},
      {With<MarketplaceExtensions>([](auto& r) { r.m_extensionsVersion = 3; }),
       R"(POST S/client/app/v1/extensions {"products":["phone"],"version":3})"
       " <x-qm-trackingid: {id}> <x-qm-app-cap: 0> <x-qm-app-language: en-US>"
       " <X-Auth-Token: session1>"},

      {With<MarketplaceQappSummary>([](auto& r) { r.m_appClientId = "a/x%2B"; }),
       "GET S/quroapp/v1/summary/a%2Fx%2B <X-Auth-Valid: false>"},
      {With<MarketplaceQappJssdkConfig>([](auto& r) {
         r.m_appUrl = "u";
         r.m_jsApiList = {"a", "b"};
         r.m_actionCap = "cap";
       }),
       R"(POST S/quroapp/v1/jssdk/config {"client_id":"app","device_id":"D",)"
       R"("js_api_lists":["a","b"],"sdk_version":"","url":"u"})"
       " <qm-quro-app-action-cap: cap> <X-Auth-Valid: false>"},
      {With<MarketplaceQappJssdkCheck>(
           [](auto& r) { r.m_appUrl = "u", r.m_jsApi = "a", r.m_jsApiParams = "{no json"; }),
       R"(POST S/quroapp/v1/jssdk/check {"client_id":"app","device_id":"D","js_api":"a",)"
       R"("params":null,"url":"u"} <X-Auth-Valid: false>)"},
      {With<MarketplaceQappJssdkCheck>([](auto& r) { r.m_appUrl = "u"; }), "none"},
      {With<MarketplaceQappOpenExternal>([](auto& r) { r.m_appUrl = "u", r.m_externalUrl = "e"; }),
       R"(POST S/quroapp/v1/jssdk/openExternal {"client_id":"app","device_id":"D",)"
       R"("external_url":"e","url":"u"} <X-Auth-Valid: false>)"},
      {With<MarketplaceQappJssdkApis>([](auto& r) { r.m_appUrl = "u"; }),
       R"(POST S/quroapp/v1/jssdk/apis {"client_id":"app","device_id":"D","url":"u"})"
       " <X-Auth-Valid: false>"},
      {With<MarketplaceQappDomainCheck>([](auto& r) { r.m_appUrl = "u"; }),
       R"(POST S/quroapp/v1/domain/check {"client_id":"app","device_id":"D","url":"u"})"
       " <X-Auth-Valid: false>"},
      {With<MarketplaceQappDomainCheck>(), "none"},
      {With<MarketplaceQappStartAuth>([](auto& r) { r.m_redirectUrl = "r", r.m_state = "s"; }),
       R"(POST S/quroapp/v1/startAuth {"client_id":"app","redirect_url":"r","state":"s"})"
       " <X-Auth-Valid: false>"},
      {With<MarketplaceQappAppToken>([](auto& r) {
         r.m_contextKind = 12;
         r.m_appToken = "not shown";
         r.m_appHeaderFlags = 1 | 8;
         r.m_lobbyWindowToken = "lt";
         r.m_authValid = true;
       }),
       R"(POST S/quroapp/v1/appToken {"client_id":"app","context":"","context_type":"channel"})"
       " <X-Auth-Qak: session1> <X-Lobby-Window-Token: lt> <X-Auth-Valid: true>"},
      {With<MarketplaceQappAppToken>([](auto& r) { r.m_appHeaderFlags = 16; }), "none"},
      {With<MarketplaceQappLaunchCollaborate>(
           [](auto& r) { r.m_collaborateMode = 1, r.m_collaborateAction = "a"; }),
       R"(POST S/quroapp/v1/launch/collaborateV2 {"action":"a"} <X-Auth-Valid: false>)"},
      {With<MarketplaceQappLaunchCollaborate>([](auto& r) { r.m_collaborateMode = 3; }),
       "POST S/quroapp/v1/launch/push <X-Auth-Valid: false>"},
      {With<MarketplaceQappCollaborate>([](auto& r) { r.m_collaborateOp = 3, r.m_scope = 4; }),
       R"(POST S/quroapp/v1/push {"scope":"4"} <X-Auth-Valid: false>)"},
      {With<MarketplaceQappCollaborate>([](auto& r) { r.m_collaborateOp = 6; }),
       "DELETE S/quroapp/v1/push {} <X-Auth-Valid: false>"},
      {With<MarketplaceQappCollaborate>(), "DELETE S {} <X-Auth-Valid: false>"},
      {With<MarketplaceQappInstallation>(
           [](auto& r) { r.m_meetingToken = "mt", r.m_appHeaderFlags = 4; }),
       "GET S/quroapp/v1/installation/app <X-Auth-Meeting-Token: mt> <X-Auth-Valid: false>"},
      {With<MarketplaceQappAppContext>(),
       "GET S/quroapp/v1/jssdk/getAppContext <X-Auth-Valid: false>"},
      {With<MarketplaceQappComposeCard>([](auto& r) { r.m_appUrl = "u", r.m_signature = "s"; }),
       R"(POST S/quroapp/v1/jssdk/composeCard {"client_id":"app","device_id":"D","message":"",)"
       R"("preview_card":"","signature":"s","timestamp":"","type":"","url":"u"})"
       " <X-Auth-Valid: false>"},
      {With<MarketplaceQappGetInstallAppsListInfo>(
           [](auto& r) { r.m_nextPageToken = "a+b%3D", r.m_qccOnly = true; }),
       "GET S/quroapp/v1/installedApps?pageSize=100&nextPageToken=a%2Bb%3D&type=qcc"
       " <X-Auth-Qak: session1> <X-Auth-Valid: true>"},
      {With<MarketplaceQappMeetingShares>(),
       "GET S/quroapp/v1/meeting_share/my?name_asc&pageSize=100"
       " <X-Auth-Qak: session1> <X-Auth-Valid: true>"},
      {With<MarketplaceQappContactCenterApps>([](auto& r) { r.m_queue = "a b"; }),
       "GET S/quroapp/v1/qcc/apps?queue=a%20b <X-Auth-Valid: false>"},
      {With<MarketplaceQappSendShareInfo>([](auto& r) { r.m_requesterSn = "sn"; }),
       R"(POST S/quroapp/v1/share/jssdk/info {"client_id":"app","requester_sn":"sn"})"
       " <X-Auth-Qak: session1> <X-Auth-Valid: true>"},
      {With<MarketplaceQappGetShareInfo>([](auto& r) { r.m_shareId = "id%2B"; }),
       "GET S/quroapp/v1/share/jssdk/info/id%2B <X-Auth-Qak: session1> <X-Auth-Valid: true>"},
      {With<MarketplaceQappGetShareInfo>(), "none"},
  };
  for (const auto& c : kCases) EXPECT_EQ(Write(*c.request), c.written);
}

TEST_F(WrittenTest, LaunchesTellWhereTheyHappen) {
  using Launch = MarketplaceQappLaunch;
  const struct {
    std::unique_ptr<MarketplaceBaseRequest> request;
    std::string path, body;
  } kCases[] = {
      {With<Launch>([](auto& r) { r.m_launchSource = 13, r.m_launchTrackingId = "no"; }), "launch",
       R"({"client_id":"app","context":"","device_id":"D","launch_type":"WEB"})"},
      {With<Launch>([](auto& r) { r.m_launchSource = 7, r.m_launchTrackingId = "t"; }), "relaunch",
       R"({"client_id":"app","context":"","device_id":"D","launch_tracking_id":"t",)"
       R"("launch_type":"NATIVE"})"},
      {With<Launch>([](auto& r) { r.m_contextKind = 13; }), "launch",
       R"({"client_id":"app","context":"","device_id":"D","launch_type":"NATIVE",)"
       R"("quroroom_context":{"type":"inDigitalSignage"}})"},
      {With<Launch>([](auto& r) { r.m_contextKind = 36, r.m_chatSessionId = "s"; }), "launch",
       R"({"chat_context":{"session_id":"s","type":"meeting_chat"},"client_id":"app",)"
       R"("context":"","device_id":"D","launch_type":"NATIVE"})"},
      {With<Launch>([](auto& r) { r.m_contextKind = 30, r.m_queue = "q"; }), "launch",
       R"({"client_id":"app","context":"","device_id":"D","launch_type":"NATIVE",)"
       R"("qcc_context":{"queue":"q"}})"},
  };
  for (const auto& c : kCases) {
    EXPECT_EQ(Write(*c.request),
              "POST S/quroapp/v1/" + c.path + " " + c.body + " <X-Auth-Valid: false>");
  }

  // A room system shows itself, not the client that speaks for it.
  const auto room = With<Launch>([](auto& r) {
    r.m_isRoom = true, r.m_roomId = "r";
    r.m_extraHeaders = {{"QM-CID", "room"}, {"x-more", "1"}};
  });
  EXPECT_EQ(Write(*room),
            R"(POST S/quroapp/v1/launch {"client_id":"app","context":"","device_id":"room",)"
            R"("launch_type":"NATIVE","quroroom_context":{"is_transfer_quro_room":true,)"
            R"("room_id":"r","type":"inMainClient"}} <QM-CID: room> <X-Auth-Valid: false>)"
            " <x-more: 1>");
}

TEST_F(WrittenTest, AMarketplaceOfTheCustomersOwnKnowsTheDeviceAtOnce) {
  Client().SetBaseUrl("https://market.example", 0);
  EXPECT_THAT(Write(*With<MarketplaceQappDomainCheck>([](auto& r) { r.m_appUrl = "u"; })),
              testing::HasSubstr(R"("device_id":"D")"));
}

TEST_F(WrittenTest, HostsOfTheAccountStandInForTheUsualOnes) {
  const auto written = [&](const char* server, int32_t contextKind) {
    const auto r = With<MarketplaceQappAppContext>([&](auto& r) {
      r.m_baseUrlOverride = server;
      r.m_contextKind = contextKind;
    });
    const std::string text = Write(*r);
    return text.substr(4, text.find("/quroapp") - 4);
  };
  core.user.urls.options = {{"a.test", "b.test"}};
  EXPECT_EQ(written("https://a.test:8443/x", 9), "https://a.test:8443/x");
  core.useStoredServerURL = 1;
  EXPECT_EQ(written("https://a.test:8443/x", 9), "https://b.test:8443/x");
  EXPECT_EQ(written("https://a.test:8443/x", 0), "https://a.test:8443/x");
  EXPECT_EQ(written("https://c.test/x", 9), "https://c.test/x");
}

TEST_F(WrittenTest, SecretsStayAtHomeWhenTheServerIsInTheClear) {
  const auto room = With<MarketplaceQappLaunch>([](auto& r) {
    r.m_baseUrlOverride = "http://a.test";
    r.m_isRoom = true;
    r.m_extraHeaders = {{"QM-CID", "secret"}, {"x-more", "secret"}};
    r.m_attendeeToken = "secret";
  });
  const std::string text = Write(*room);
  EXPECT_THAT(text, testing::StartsWith("POST http://a.test/"));
  EXPECT_THAT(text, testing::Not(testing::HasSubstr("secret")));
  EXPECT_EQ(Write(*With<MarketplaceQappComposeCard>([](auto& r) {
              r.m_baseUrlOverride = "http://a.test";
              r.m_appUrl = "u", r.m_signature = "s";
            })),
            "none");
}
