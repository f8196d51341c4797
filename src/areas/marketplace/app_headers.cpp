// What the requests of apps tell about the app, and about the client that it runs in.
#include "areas/marketplace/client.h"
#include "crypto/encodings.h"
#include "platform/machine.h"

namespace {

/// As the flags of a request name the tokens that it needs.
enum NeededToken : int32_t { kOfApp = 1 | 2, kOfMeeting = 4, kOfLobby = 8, kOfRoom = 16 };

}  // namespace

Draft CMarketplace::ToApp(const QappMarketplaceBaseRequest& r, HttpMethod method,
                          std::string_view path, const AppHeaders& own) {
  enum Rule { kIfSet, kAlways, kRequired };
  Draft draft = ToMarketplace(r, method, path);
  const int32_t needed = r.m_appHeaderFlags;
  const auto ruleOf = [&](NeededToken token) { return needed & token ? kRequired : kIfSet; };
  const auto ifNeeded = [&](NeededToken token, const Secret& value) {
    return needed & token ? value.Reveal() : Text();
  };
  const struct {
    const char* name;
    Text value;
    Rule rule = kIfSet;
  } kHeaders[] = {
      {"X-Quro-App-Token", own.appToken ? ifNeeded(kOfApp, r.m_appToken) : Text()},
      {"x-quro-app-feature-option", r.m_featureOption},
      {"QM-CV", Welm::GetCurrentVersion(), kAlways},
      {"QM-WEBVIEW", r.m_webview},
      {"qm-quro-app-action-cap", own.actionCap},
      {"X-Auth-Qak", own.authValid ? ForServerOf(r, SessionId()) : Text()},
      {"X-Auth-Quro-App-Feature-Option", own.authFeatureOption},
      {"X-Auth-Meeting-Token", ifNeeded(kOfMeeting, own.meetingToken), ruleOf(kOfMeeting)},
      {"X-Lobby-Window-Token", ifNeeded(kOfLobby, own.lobbyWindowToken), ruleOf(kOfLobby)},
      {"QM-PRODUCT", r.m_product},
      {"QM-OS", r.m_os},
      {"x-quro-app-device-type", own.deviceType},
      {"x-quro-app-user-meeting-token", own.userMeetingToken.Reveal()},
      {"QM-CID", ForServerOf(r, crypto::UrlEscape(Context().GetClientGUID())), kAlways},
      {"QM-DID", ForServerOf(r, crypto::UrlEscape(Context().GetDeviceID()))},
      {"X-Auth-Valid", own.authValid ? "true" : "false", kAlways},
      {"X-Auth-QH-Token", ifNeeded(kOfRoom, own.roomToken), ruleOf(kOfRoom)},
  };

  draft.NoCommonHeaders().RefuseIf(IsInRetryWindow(ServerOf(r)));
  for (const auto& header : kHeaders) {
    if (header.rule == kRequired) draft.Needs(header.value);
    if (header.rule == kAlways || !header.value.empty()) draft.Header(header.name, header.value);
  }
  return draft;
}
