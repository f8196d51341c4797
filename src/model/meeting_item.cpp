#include "model/meeting_item.h"

#include <meeting.pb.h>

#include <algorithm>

#include "model/callout_countries.h"

// From and to the servers

bool CNVMeetingItem::ReadFromProto(const MeetingProto& meeting, bool checkComplete) {
  FromProtoToData(meeting, static_cast<MeetingItemMembers&>(*this));
  if (meeting.has_meetingcustomvideolayout()) {
    m_layout.emplace().ReadFromProto(meeting.meetingcustomvideolayout());
  }
  return !checkComplete || (HasPingServerAndToken() && !id.empty() && meetingNumber > 0);
}

void CNVMeetingItem::WriteToProto(MeetingProto& meeting, bool skipInvitationTexts) {
  meetingOptions["supportAttendeeModify"] = "true";
  FromDataToProto(static_cast<const MeetingItemMembers&>(*this), meeting);
  if (m_layout) m_layout->WriteToProto(*meeting.mutable_meetingcustomvideolayout());

  if (meeting.has_invitees()) {
    auto& invitees = *meeting.mutable_invitees()->mutable_invitees();
    const int most = GetMaxAttendee();
    if (invitees.size() > most) invitees.DeleteSubrange(most, invitees.size() - most);
  }
  if (skipInvitationTexts) {
    meeting.clear_inviteemail();
    meeting.clear_inviteemailwithtime();
    meeting.clear_invitehtmlemail();
  } else if (meeting.has_availabledialincountry()) {
    // These bytes stay in the client, which reads the countries where servers write them.
    auto& countries = *meeting.mutable_availabledialincountry();
    *countries.mutable_selectedcountries() = countries.countries();
  }
}

// Who takes part

int32_t CNVMeetingItem::GetAttendeeAt(uint32_t index, Text& displayName, Text& email, Text& userId,
                                      Text& picUrl) const {
  if (index >= attendees.size()) return 0;
  const AttendeeRecord& attendee = attendees[index];
  displayName = attendee.displayName;
  email = attendee.email;
  userId = attendee.userId;
  picUrl = attendee.picUrl;
  return 1;
}

/// "ALL" alone stands for every country.
int32_t CNVMeetingItem::IsMandatoryCheckCountry(const Text& country) const {
  const auto& listed = mandatoryCheckCountryList;
  if (country.empty()) return 0;
  if (listed.size() == 1 && listed[0].CompareNoCase("ALL") == 0) return 1;
  return std::ranges::find(listed, country) != listed.end();
}

void CNVMeetingItem::SetCalloutcountry(const std::vector<CountryCodeRecord>& countries) {
  calloutcountry = countries;
  sortedCalloutcountry = calloutcountry;
  NormaliseCallOutCountries(sortedCalloutcountry);
}

void CNVMeetingItem::GetFilteredCallincountry(std::vector<CountryCodeRecord>& countries) const {
  countries.clear();
  std::ranges::copy_if(callincountry, std::back_inserter(countries), [](const auto& country) {
    return country.countryCodeField6 == 0 &&
           (country.countryCodeField8 == 0 || country.countryCodeField8 == 1);
  });
  if (meetingField164Options.allowSmsNumberToCallOutAndDialIn) {
    countries.insert(countries.end(), meetingField212.begin(), meetingField212.end());
  }
}

// Choices that are kept in bits

namespace {

void SetBit(int64_t& word, int32_t bit, bool on) {
  const int64_t mask = int64_t{1} << bit;
  word = on ? word | mask : word & ~mask;
}

struct ChoiceBit {
  int32_t choice, bit;
};
constexpr ChoiceBit kField190Choices[] = {{5, 49}, {1, 50}, {2, 51}, {3, 52}, {6, 53}};

}  // namespace

void CNVMeetingItem::SetMeetingField189Choice(int32_t choice) {
  SetBit(meetingField189, 47, choice != 2);
  SetBit(meetingField189, 48, choice == 2);
}

int32_t CNVMeetingItem::GetMeetingField189Choice() const {
  const bool isSecond = !(meetingField189 >> 47 & 1) && (meetingField189 >> 48 & 1);
  return isSecond ? 2 : 1;
}

void CNVMeetingItem::SetMeetingField190Choice(int32_t choice) {
  for (const auto& [value, bit] : kField190Choices) SetBit(meetingField190, bit, value == choice);
}

int32_t CNVMeetingItem::GetMeetingField190Choice() const {
  for (const auto& [value, bit] : kField190Choices) {
    if (meetingField190 >> bit & 1) return value;
  }
  return 0;
}

/// The other bit says that somebody has chosen.
void CNVMeetingItem::SetMeetingField223Bit9(int32_t on) {
  SetBit(meetingField223, 9, on);
  SetBit(meetingField223, 27, true);
}

void CNVMeetingItem::SetMeetingField29Bit8Clear(int32_t on) {
  SetBit(meetingField29, 8, !on);
}

int32_t CNVMeetingItem::IsMeetingField29Bit8Clear() const {
  if (meetingField20 == 1 && !IsMeetingField191Bit8()) return 0;
  return !(meetingField29 >> 8 & 1);
}

// Single values

int32_t CNVMeetingItem::GetMeetingField102PlusOne() const {
  return int32_t(uint32_t(meetingField102) + 1);  // wraps around for the largest number
}

/// Never 0.
int32_t CNVMeetingItem::GetMeetingField104() const {
  return meetingField104 == -1 ? 1 : int32_t(uint32_t(meetingField104) + 1);
}

int32_t CNVMeetingItem::GetP2pPortRange(int32_t& first, int32_t& second) const {
  if (!p2pPortRangeFirst || !p2pPortRangeSecond) return 0;
  first = p2pPortRangeFirst;
  second = p2pPortRangeSecond;
  return 1;
}

void CNVMeetingItem::SetQappsField16(int32_t value) {
  constexpr int32_t kUsual = 1001;
  qappsproto.qappsField16 = value;
  if (value && !qappsproto.qappsField17) qappsproto.qappsField17 = kUsual;
}
