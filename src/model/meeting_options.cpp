// Values of a meeting that are found by a key.
#include <algorithm>

#include "model/meeting_item.h"
#include "platform/json.h"
#include "platform/numbers.h"

using Text = Welm::CStringT;

namespace {

/// Null when there is none.
template <class List, class Key, class Member>
const typename List::value_type* Find(const List& list, const Key& key, Member member) {
  const auto found = std::ranges::find(list, key, member);
  return found == list.end() ? nullptr : &*found;
}

/// What a calendar has noted about the meeting's event.
Json::Value ReadEvent(const Text& extInfo, std::initializer_list<const char*> calendars) {
  Json::Value info;
  if (!Welm::ParseJson(extInfo.c_str(), info) || !info.isObject()) return {};
  for (const char* calendar : calendars) {
    if (info.isMember(calendar)) return info[calendar];
  }
  return {};
}

}  // namespace

const Text& CNVMeetingItem::GetOutlookEventLink() {
  const Json::Value event = ReadEvent(extInfo, {"OutlookEventInfo"});
  return outlookEventLink = Welm::TextOf(Welm::Member(event, "EventLink"));
}

const Text& CNVMeetingItem::GetCalendarServiceType() {
  const Json::Value event = ReadEvent(extInfo, {"OutlookEventInfo", "GoogleEventInfo"});
  return calendarServiceType = Welm::TextOf(Welm::Member(event, "ServiceType"));
}

// Options

Text CNVMeetingItem::GetMeetingOptionValue(const Text& key) const {
  const auto option = meetingOptions.find(key);
  return option == meetingOptions.end() ? Text() : option->second;
}

int32_t CNVMeetingItem::GetMaxAttendee() const {
  constexpr int32_t kUsual = 1000;
  if (maxAttendeeOverride > 0) return maxAttendeeOverride;
  int32_t most = 0;
  Welm::StringToInt(GetMeetingOptionValue("maxAttendee"), most);
  return most > 0 ? most : kUsual;
}

void CNVMeetingItem::SetSupportGuestsCanSeeOthers(int32_t on) {
  meetingOptions["supportGuestsCanSeeOthers"] = on ? "true" : "false";
}

int32_t CNVMeetingItem::GetSupportGuestsCanSeeOthers() const {
  return GetMeetingOptionValue("supportGuestsCanSeeOthers").CompareNoCase("false") != 0;
}

int32_t CNVMeetingItem::GetFeatureControlValue(const Text& name) const {
  const auto feature = featureControlValues.find(name);
  return feature == featureControlValues.end() ? 0 : feature->second;
}

int32_t CNVMeetingItem::SetMeetingField220Option(const Text& key, const Text& value) {
  if (key.empty() || value.empty()) return 0;
  const auto option = std::ranges::find(meetingField220Options, key, &KeyValueRecord::key);
  if (option == meetingField220Options.end()) {
    meetingField220Options.push_back({key, value});
  } else {
    option->val = value;
  }
  return 1;
}

int32_t CNVMeetingItem::FindConsentNotice(int64_t type, ReminderDisclaimerRecord& notice) const {
  const auto found = consentNotices.find(type);
  if (found == consentNotices.end()) return 0;
  notice = found->second;
  return 1;
}

MeetingQueryPrivilegeRecord CNVMeetingItem::FindMeetingQueryPrivilegeSetting(uint8_t kind) const {
  const auto isMeant = [&](const MeetingQueryPrivilegeRecord& setting) {
    return kind > 0 && !setting.words.empty() &&
           setting.meetingQueryPrivilegeSettingItemField1 == kind;
  };
  const auto found = std::ranges::find_if(meetingQueryPrivilegeSettings, isMeant);
  return found == meetingQueryPrivilegeSettings.end() ? MeetingQueryPrivilegeRecord() : *found;
}

// Wallpapers

const PresenterWallpaperRecord* CNVMeetingItem::FindPresenterLayoutWallpaper(const Text& id) const {
  return Find(presenterLayoutWallpapers, id, &PresenterWallpaperRecord::wallpaperId);
}

const PresenterWallpaperRecord* CNVMeetingItem::GetPresenterLayoutWallpaperOfKindAt(
    int32_t kind, uint32_t index) {
  const auto& wallpapers = presenterLayoutWallpapersOfKind[kind];
  return index < wallpapers.size() ? &wallpapers[index] : nullptr;
}

const PresenterWallpaperRecord* CNVMeetingItem::FindPresenterLayoutWallpaperOfKind(int32_t kind,
                                                                                   const Text& id) {
  return Find(presenterLayoutWallpapersOfKind[kind], id, &PresenterWallpaperRecord::wallpaperId);
}
