// A meeting's number and time as people read them, and its links.
#include "core/constants.h"
#include "crypto/encodings.h"
#include "model/meeting_item.h"
#include "platform/time.h"

using Text = Welm::CStringT;

const Text& CNVMeetingItem::GetEncodedId() {
  if (encodedIdCache.empty()) encodedIdCache = crypto::UrlEscape(id);
  return encodedIdCache;
}

/// "123 456 789", "123 456 7890", "123 4567 8901"
Text CNVMeetingItem::GetFormattedMeetingNumber() const {
  constexpr size_t kShortest = 9, kLong = 11;
  if (!meetingNumber) return {};
  std::string digits = std::to_string(meetingNumber);
  if (digits.size() < kShortest) digits.insert(0, kShortest - digits.size(), '0');
  digits.insert(digits.size() < kLong ? 6 : 7, " ");
  digits.insert(3, " ");
  return digits;
}

/// One that is there already stays, also when number or password change.
const Text& CNVMeetingItem::GetJoinUrl() {
  if (!joinUrl.empty()) return joinUrl;
  joinUrl = (m_hub ? m_hub->GetWebAddress() : g_CommercialWebHost.Url()) + "/j/" +
            std::to_string(meetingNumber);
  if (!password.empty()) joinUrl += "?pwd=" + crypto::UrlEscape(password);
  return joinUrl;
}

Text CNVMeetingItem::GetJoinUrlWithoutPassword() {
  const Text& url = GetJoinUrl();
  if (!(meetingField116 >> 52 & 1)) return url;
  Text lower = url;
  Welm::welm_astr_lwr(lower);
  size_t begin = lower.find("?pwd=");
  if (begin == lower.npos) begin = lower.find("&pwd=");
  if (begin == lower.npos) return url;
  const size_t next = url.find('&', begin + 1);
  Text rest = next == url.npos ? Text() : Text(url.substr(next));
  if (!rest.empty()) rest[0] = url[begin];  // the next parameter takes its place
  return url.substr(0, begin) + rest;
}

Text CNVMeetingItem::GetJoinUrlWithPasswordNote(Text& label) {
  const Text url = GetJoinUrlWithoutPassword();
  if (rawPassword.empty() || !(meetingField116 >> 52 & 1)) return url;
  if (label.empty()) label = "Password";
  return url + " (" + label + ": " + rawPassword + ")";
}

void CNVMeetingItem::SetDuration(uint32_t minutes) {
  constexpr uint32_t kDay = 24 * 60;
  duration = int32_t(std::clamp(minutes, 1u, kDay));
}

int32_t CNVMeetingItem::IsStartTimeToday() const {
  constexpr int32_t kRecurring = 3;
  if (meetingField20 == kRecurring && !meetingField173) return 0;
  Welm::Time::Exploded today, day;
  Welm::Time::Now().Explode(true, today);
  Welm::Time::FromTimeT(startTime).Explode(true, day);
  return day.day_of_month == today.day_of_month && day.month == today.month &&
         day.year == today.year;
}

/// Servers may send any numbers, so it wraps around.
int64_t CNVMeetingItem::GetAdjustedStartTime() const {
  constexpr uint64_t kSecondsInMinute = 60;
  return int64_t(uint64_t(startTime) - uint64_t(int64_t(meetingField133)) * kSecondsInMinute);
}
