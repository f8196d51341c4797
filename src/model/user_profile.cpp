#include "model/user_profile.h"

#include <meeting.pb.h>
#include <profile.pb.h>

#include <algorithm>

#include "core/constants.h"
#include "model/base64_message.h"
#include "platform/log.h"
#include "platform/perf.h"
#include "records/records_proto.h"

using namespace com::norvane::webapp::proto;

CNVUserProfile::CNVUserProfile() {
  profilecardDefaultUrl = g_ProfileCardHost;
}

void CNVUserProfile::ReadFromProto(const UserProfile& profile) {
  const CWelmPerfTelemetryStacks scope("webservice", "NVUP::ReadFromProto");
  FromProtoToData(profile, static_cast<UserProfileMembers&>(*this));
  LogWhatWasRead(profile.has_e2ekmsinfo());
}

/// Neither who the user is nor what he is told reaches the log.
void CNVUserProfile::LogWhatWasRead(bool hasKeyService) const {
  constexpr const char* kWho = "[CNVUserProfile::ReadFromProto]";
  const auto log = [](const auto&... parts) { Welm::Log(Welm::LogLevel::Info, parts...); };
  log(kWho, " UesrID:***** m_accountID:***** Option:", option, " Option2:", option2,
      " Option3:", option3, " Option4:", option4, " Option5:", option5);
  log(kWho, " inactive:", uint32_t(inactive), " SSOEnforce:", ssoEnforce);
  if (messengeroptions.present) {
    const MessengerOptionsRecord& options = messengeroptions;
    log(kWho, " cert expire:", options.certExpire.value, " key expire:", options.keyExpire.value,
        " SSOEnforce:", ssoEnforce, " local storage time:", options.local_storage_time.value,
        " im options:", options.imOptions.value, " announcement info",
        options.announcementInfo.value.size(),
        " e2e_kms_key_expire_time:", options.e2e_kms_key_expire_time.value);
  }
  log(kWho, " opclientoptions: ", opclientoptions);
  if (hasKeyService) log(kWho, " e2ekmsinfo, alias: ", alias, ", serviceUrl: ", serviceUrl);
}

void CNVUserProfile::WriteToProto(UserProfile& profile) const {
  FromDataToProto(static_cast<const UserProfileMembers&>(*this), profile);
}

// Countries

namespace {

void AppendCountries(const CountryCodeListProto& from, std::vector<CountryCodeRecord>& to) {
  for (const CountryCodeProto& country : from.countrycodes()) {
    CountryNumber::Read(country, to.emplace_back());
  }
}

}  // namespace

void CNVUserProfile::ReadCalloutCountriesFromProto(const MeetingProto& meeting) {
  if (meeting.has_int32value54()) meetingField54 = meeting.int32value54();
  AppendCountries(meeting.calloutcountry(), calloutcountry);
}

void CNVUserProfile::ReadCallinCountriesFromProto(const MeetingProto& meeting) {
  AppendCountries(meeting.callincountry(), callincountry);
}

// As texts

bool CNVUserProfile::WriteToBase64(Text& text) const {
  UserProfile profile;
  WriteToProto(profile);
  return ToBase64(profile, text);
}

bool CNVUserProfile::ReadFromBase64(const Text& text) {
  UserProfile profile;
  if (!FromBase64(text, profile)) return false;
  ReadFromProto(profile);
  return true;
}

void CNVUserProfile::LoadOtherUserFromBase64(const Text& text) {
  CNVUserProfile other;
  if (!other.ReadFromBase64(text)) return;
  otherUserId = other.id;
  otherUserEmail = other.email;
  otherUserName = other.name;
  otherUserFirstName = other.firstName;
  otherUserLastName = other.lastName;
}

bool CNVUserProfile::WriteBandwidthlimitlistToBase64(Text& text) const {
  text.clear();
  BandwidthLimitationList list;
  for (const BandwidthLimitationRecord& limit : bandwidthlimitlist) {
    FromDataToProto(limit, *list.add_bandwidthlimitations());
  }
  return ToBase64(list, text);
}

bool CNVUserProfile::ReadBandwidthlimitlistFromBase64(const Text& text) {
  BandwidthLimitationList list;
  if (!FromBase64(text, list)) return false;
  bandwidthlimitlist.clear();
  for (const BandwidthLimitation& limit : list.bandwidthlimitations()) {
    FromProtoToData(limit, bandwidthlimitlist.emplace_back());
  }
  return true;
}

void CNVUserProfile::ParseNametag(const Text& bytes) {
  NameTag tag;
  nametag = tag.ParseFromString(bytes) ? tag.SerializeAsString() : "";
}

// Single values

int32_t CNVUserProfile::GetNormalizedProfileField7() const {
  constexpr int32_t kOther = 102;
  return profileField7 == 1 ? 2 : std::min(profileField7, kOther);
}

CNVUserProfile::Text CNVUserProfile::FindKeyValOption(const Text& key) const {
  const auto option =
      std::ranges::find(keyValOptions, key, [](const KeyValOptionData& o) { return o.key.value; });
  return option == keyValOptions.end() ? Text() : Text(option->val.value);
}

bool CNVUserProfile::IsMessengerOptionBit(size_t bit) const {
  constexpr size_t kWordBits = 64;
  const auto& words = messengeroptions.optionWords;
  const size_t word = bit / kWordBits;
  return messengeroptions.present && word < words.size() &&
         (uint64_t(words[word]) >> bit % kWordBits & 1);
}

bool CNVUserProfile::HasAnyMessengerOptionBits() const {
  constexpr uint64_t kAny = 0x01C00000000100C7;
  const auto& words = messengeroptions.optionWords;
  return messengeroptions.present && !words.empty() && (uint64_t(words[0]) & kAny);
}
