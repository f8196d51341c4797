// Apps that run in the client: what they may do, whom they share with, and which there are.
#include "areas/marketplace/rows.h"
#include "crypto/encodings.h"
#include "platform/json.h"

using namespace NV_webservice::httprequest;
using Text = Welm::CStringT;

namespace {

// What an app may do. It is known by the page that it shows.

template <class Request>
RequestPtr AskAboutPage(CMarketplace& client, Request& r, std::string_view path,
                        std::initializer_list<std::pair<const char*, Json::Value>> members = {},
                        const Welm::CSensitiveStringT& secret = {}) {
  Draft draft = client.ToApp(r, kPost, path, {.actionCap = r.m_actionCap});
  Json::Value body = Welm::ObjectOf(members);
  body["client_id"] = r.m_appClientId;
  // The draft has announced the server.
  body["device_id"] = client.ForServerOf(r, crypto::UrlEscape(client.Context().GetClientGUID()));
  body["url"] = r.m_appUrl;
  return draft.Needs(r.m_appClientId).Needs(r.m_appUrl).Carries(secret).Json(body).Finish();
}

RequestPtr AskConfig(CMarketplace& client, MarketplaceQappJssdkConfig& r) {
  return AskAboutPage(
      client, r, "quroapp/v1/jssdk/config",
      {{"js_api_lists", Welm::ArrayOf(r.m_jsApiList)}, {"sdk_version", r.m_sdkVersion}});
}

RequestPtr AskCheck(CMarketplace& client, MarketplaceQappJssdkCheck& r) {
  Json::Value params;
  Welm::ParseJson(r.m_jsApiParams, params);
  if (r.m_jsApi.empty()) return nullptr;
  return AskAboutPage(client, r, "quroapp/v1/jssdk/check",
                      {{"js_api", r.m_jsApi}, {"params", params}});
}

RequestPtr AskOpenExternal(CMarketplace& client, MarketplaceQappOpenExternal& r) {
  if (r.m_externalUrl.empty()) return nullptr;
  return AskAboutPage(client, r, "quroapp/v1/jssdk/openExternal",
                      {{"external_url", r.m_externalUrl}});
}

RequestPtr AskApis(CMarketplace& client, MarketplaceQappJssdkApis& r) {
  return AskAboutPage(client, r, "quroapp/v1/jssdk/apis");
}

RequestPtr AskDomainCheck(CMarketplace& client, MarketplaceQappDomainCheck& r) {
  return AskAboutPage(client, r, "quroapp/v1/domain/check");
}

RequestPtr ComposeCard(CMarketplace& client, MarketplaceQappComposeCard& r) {
  return AskAboutPage(client, r, "quroapp/v1/jssdk/composeCard",
                      {{"message", r.m_cardMessage},
                       {"signature", r.m_signature.Reveal()},
                       {"timestamp", r.m_timestamp},
                       {"type", r.m_cardType},
                       {"preview_card", r.m_previewCard}},
                      r.m_signature);
}

RequestPtr AskAppContext(CMarketplace& client, MarketplaceQappAppContext& r) {
  return client.ToApp(r, kGet, "quroapp/v1/jssdk/getAppContext", {.actionCap = r.m_actionCap})
      .Finish();
}

// Its rights and its token.

RequestPtr StartAuth(CMarketplace& client, MarketplaceQappStartAuth& r) {
  Json::Value body;
  body["client_id"] = r.m_appClientId;
  body["redirect_url"] = r.m_redirectUrl;
  PutIfSet(body, "state", r.m_state);
  PutIfSet(body, "code_challenge", r.m_codeChallenge.Reveal());
  PutIfSet(body, "code_challenge_method", r.m_codeChallengeMethod);
  return client.ToApp(r, kPost, "quroapp/v1/startAuth", {.actionCap = r.m_actionCap})
      .Needs(r.m_appClientId)
      .Needs(r.m_redirectUrl)
      .Json(body)
      .Finish();
}

RequestPtr AskAppToken(CMarketplace& client, MarketplaceQappAppToken& r) {
  Json::Value body;
  body["client_id"] = r.m_appClientId;
  body["context"] = r.m_appContext;
  PutIfSet(body, "context_type", ChatTypeOf(r.m_contextKind));
  return client
      .ToApp(r, kPost, "quroapp/v1/appToken",
             {.appToken = false,
              .meetingToken = r.m_meetingToken,
              .authValid = r.m_authValid,
              .authFeatureOption = r.m_authFeatureOption,
              .lobbyWindowToken = r.m_lobbyWindowToken,
              .roomToken = r.m_roomToken,
              .userMeetingToken = r.m_userMeetingToken})
      .Json(body)
      .Finish();
}

// Sharing an app in a meeting.

RequestPtr LaunchCollaborate(CMarketplace& client, MarketplaceQappLaunchCollaborate& r) {
  const bool isTogether = r.m_collaborateMode == r.kTogether;
  const char* const path = isTogether                         ? "quroapp/v1/launch/collaborateV2"
                           : r.m_collaborateMode == r.kPushed ? "quroapp/v1/launch/push"
                                                              : "";
  Draft draft = client.ToApp(r, kPost, path, {.meetingToken = r.m_meetingToken});
  if (!isTogether) return draft.Finish();
  Json::Value body(Json::objectValue);
  PutIfSet(body, "bo_conf_id", r.m_breakoutConfId);
  PutIfSet(body, "action", r.m_collaborateAction);
  return draft.Json(body).Finish();
}

RequestPtr Collaborate(CMarketplace& client, MarketplaceQappCollaborate& r) {
  constexpr int32_t kLast = 6;
  const int32_t op = r.m_collaborateOp;
  const bool isKnown = op >= r.kCollaborate && op <= kLast;
  const char* const path = !isKnown       ? ""
                           : op < r.kPush ? "quroapp/v1/collaborateV2"
                                          : "quroapp/v1/push";
  const HttpMethod method = op == r.kCollaborate || op == r.kPush ? kPost : kDelete;
  Json::Value body(Json::objectValue);
  PutIfSet(body, "invitation_id", r.m_invitationId);
  PutIfSet(body, "bo_conf_id", r.m_breakoutConfId);
  if (r.m_scope) body["scope"] = std::to_string(r.m_scope);
  return client.ToApp(r, method, path, {.meetingToken = r.m_meetingToken}).Json(body).Finish();
}

RequestPtr SendShareInfo(CMarketplace& client, MarketplaceQappSendShareInfo& r) {
  Json::Value body;
  body["client_id"] = r.m_appClientId;
  body["requester_sn"] = r.m_requesterSn;
  return client
      .ToApp(r, kPost, "quroapp/v1/share/jssdk/info",
             {.appToken = false,
              .meetingToken = r.m_meetingToken,
              .authValid = true,
              .userMeetingToken = r.m_userMeetingToken})
      .Needs(r.m_requesterSn)
      .Json(body)
      .Finish();
}

RequestPtr GetShareInfo(CMarketplace& client, MarketplaceQappGetShareInfo& r) {
  return client.ToApp(r, kGet, "quroapp/v1/share/jssdk/info", {.authValid = true})
      .Segment(AsGiven(r.m_shareId))
      .Finish();
}

// Which apps there are.

RequestPtr AskSummary(CMarketplace& client, MarketplaceQappSummary& r) {
  return client.ToApp(r, kGet, "quroapp/v1/summary").Segment(AsGiven(r.m_appClientId)).Finish();
}

RequestPtr AskInstallation(CMarketplace& client, MarketplaceQappInstallation& r) {
  return client.ToApp(r, kGet, "quroapp/v1/installation", {.meetingToken = r.m_meetingToken})
      .Segment(AsGiven(r.m_appClientId))
      .Finish();
}

RequestPtr AskInstalledApps(CMarketplace& client, MarketplaceQappGetInstallAppsListInfo& r) {
  Draft draft = client.ToApp(r, kGet, "quroapp/v1/installedApps", {.authValid = true});
  draft.Query("pageSize", 100);
  if (!r.m_nextPageToken.empty()) draft.Query("nextPageToken", AsGiven(r.m_nextPageToken));
  if (r.m_qccOnly) draft.Query("type", "qcc");
  return draft.Finish();
}

RequestPtr AskMeetingShares(CMarketplace& client, MarketplaceQappMeetingShares& r) {
  Draft draft = client.ToApp(r, kGet, "quroapp/v1/meeting_share/my?name_asc", {.authValid = true});
  draft.Query("pageSize", 100);
  if (!r.m_nextPageToken.empty()) draft.Query("nextPageToken", AsGiven(r.m_nextPageToken));
  return draft.Finish();
}

RequestPtr AskContactCenterApps(CMarketplace& client, MarketplaceQappContactCenterApps& r) {
  Draft draft = client.ToApp(r, kGet, "quroapp/v1/qcc/apps");
  if (!r.m_queue.empty()) draft.Query("queue", Escaped(r.m_queue));
  return draft.Finish();
}

constexpr MarketplaceRow kRows[] = {
    MarketRow<LaunchApp>(3502),
    MarketRow<AskSummary>(3503),
    MarketRow<AskConfig>(3504),
    MarketRow<AskCheck>(3505),
    MarketRow<AskOpenExternal>(3506),
    MarketRow<AskApis>(3507),
    MarketRow<AskDomainCheck>(3508),
    MarketRow<StartAuth>(3509),
    MarketRow<AskAppToken>(3510),
    MarketRow<LaunchCollaborate>(3511),
    MarketRow<Collaborate>(3512),
    MarketRow<AskInstallation>(3513),
    MarketRow<AskAppContext>(3514),
    MarketRow<ComposeCard>(3515),
    MarketRow<AskInstalledApps>(3516),
    MarketRow<AskMeetingShares>(3517),
    MarketRow<AskContactCenterApps>(3518),
    MarketRow<SendShareInfo>(3519),
    MarketRow<GetShareInfo>(3520),
};

}  // namespace

std::span<const MarketplaceRow> AppRows() {
  return kRows;
}
