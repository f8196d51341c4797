// What launch parameters take over from the user's profile, and the notice that comes with some
// meetings.
#include "areas/meeting/launch_parameters.h"
#include "crypto/encodings.h"
#include "httprequest/own_domains.h"
#include "platform/deployment.h"
#include "platform/json.h"

using Text = Welm::CStringT;

namespace NV_webservice {

namespace {

bool Contains(const Text& url, const Text& host) {
  return !host.empty() && url.Find(host) >= 0;
}

/// Each service has its own way to ask for the picture in full size.
Text LargePicture(const Text& url) {
  constexpr char kLarge[] = "?type=large";
  const bool takesSize = httprequest::IsOwnDomainURL(url) ||
                         Contains(url, Welm::DeploymentText("avatars", "social_network"));
  if (url.Find(kLarge) < 0 && takesSize) return url + kLarge;
  const bool isLargeWithoutQuery =
      Contains(url, Welm::DeploymentText("avatars", "identity_provider"));
  return isLargeWithoutQuery ? Text(url.substr(0, url.find('?'))) : url;
}

}  // namespace

void CQuroLaunchConfParameter::SetUserProfile(const INVUserProfile* profile) {
  if (!profile) return;
  if (!m_profile) m_profile.emplace();
  const INVUserProfile& from = *profile;
  INVUserProfile& to = *m_profile;

  to.SetId(from.GetId());
  to.SetName(from.GetName());
  to.SetEmail(from.GetEmail());
  to.SetPlainEmail(from.GetPlainEmail());
  to.SetUserPhoneInfos(from.GetUserPhoneInfos());
  to.SetAccountId(from.GetAccountId());
  to.SetLoginUserId(from.GetLoginUserId());
  to.SetPronoun(from.GetPronoun());
  to.SetVerifiedidentity(from.GetVerifiedidentity());
  to.ParseNametag(from.SerializeNametag());
  to.SetVirtualBackgroundFileId(from.GetVirtualBackgroundFileId());

  to.SetWebToken(from.GetWebToken());
  to.SetActiveUserQak(from.GetActiveUserQak());
  to.SetKeyServerUrl(from.GetKeyServerUrl());
  to.SetE2eeToken(from.GetE2eeToken());

  to.SetOption5(from.GetOption5());
  to.SetKeyValOptions(from.GetKeyValOptions());
  to.SetProfileField127(from.GetProfileField127());
  to.SetProfileField147(from.GetProfileField147());
  to.SetProfileField171(from.GetProfileField171());
  to.SetProfileField188(from.GetProfileField188());
  to.SetBasicpluscredits(from.GetBasicpluscredits());
  to.SetGiphysetting(from.GetGiphysetting());
  to.SetQappsprotoField18(from.GetQappsproto().qappsField18);
}

void CQuroLaunchConfParameter::FillFromUserProfile(const INVUserProfile* profile) {
  if (!profile) return;
  SetWebinarJID(profile->GetQuroJID());
  SetWebinarXmppToken(profile->GetQuroXmppToken());
  if (!profile->GetName().empty() && !profile->GetId().empty()) {
    SetUserName(profile->GetName());
    SetUserSmallPicUrl(profile->GetPicUrl());
    SetUserBigPicUrl(LargePicture(profile->GetPicUrl()));
    SetUserEmail(profile->GetPlainEmail());
    SetUserHashEmail(profile->GetEmail());
  }
  if (m_item && m_item->IsMeetingField42TwoOrField109Three()) SetUserQuroId(profile->GetId());
  if (!profile->GetAttendeeEventLog().empty()) {
    SetRecordValue("recordkey.user.event.log", profile->GetAttendeeEventLog(), kLaunchSection);
  }
}

/// An object whose first member is the notice, with a part for each occasion.
MarketingNotice CQuroLaunchConfParameter::GetMarketingNotice(int32_t postMeeting) const {
  constexpr char kKey[] = "mktNoticeClient";
  MarketingNotice notice;
  Text text;
  if (m_item) {
    const auto& options = m_item->GetMeetingField146Options();
    if (const auto option = options.find(kKey); option != options.end()) text = option->second;
  }
  if (text.empty()) GetRecordValue(kKey, text, kLaunchSection);

  Json::Value root;
  if (!Welm::ParseJson(text, root) || !root.isObject() || root.empty()) return notice;
  const Json::Value& first = root[root.getMemberNames().front()];
  Json::Value part;
  Welm::Take(first, {{postMeeting ? "postMeeting" : "inMeeting", part}});
  if (!part.isObject()) return notice;

  Welm::Take(first, {{"noticeId", notice.noticeId}});
  Welm::Take(part, {{"header", notice.header},
                    {"body", notice.body},
                    {"ctaText", notice.ctaText},
                    {"ctaLink", notice.ctaLink},
                    {"customCta", notice.customCta}});
  if (m_item && notice.ctaLink.Find("qonemext") >= 0) {
    notice.ctaLink += "&mid=" + crypto::UrlEscape(m_item->GetId());
  }
  return notice;
}

}  // namespace NV_webservice
