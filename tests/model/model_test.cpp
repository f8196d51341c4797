// Meetings, profiles and layouts as hosts use them.
#include <gtest/gtest.h>
#include <meeting.pb.h>
#include <profile.pb.h>

#include <cstdlib>

#include "crypto/core/hashes.h"
#include "model/callout_countries.h"
#include "model/factory.h"
#include "model/meeting_item.h"
#include "model/user_profile.h"
#include "qWebService/hub.h"
#include "tests/support/started_host.h"
#include "tests/support/test_clock.h"

namespace {

using com::norvane::webapp::proto::MeetingProto;
using Text = Welm::CStringT;

std::string FromHex(std::string_view hex) {
  std::string bytes;
  for (size_t i = 0; i < hex.size(); i += 2) {
    bytes += char(std::stoi(std::string(hex.substr(i, 2)), nullptr, 16));
  }
  return bytes;
}

std::string ToHex(std::string_view bytes) {
  std::string hex;
  char digits[3];
  for (const unsigned char c : bytes) {
    snprintf(digits, sizeof digits, "%02x", c);
    hex += digits;
  }
  return hex;
}

struct Meetings : StartedHost {
  CNVMeetingItem Read(const MeetingProto& meeting) {
    CNVMeetingItem item;
    item.ReadFromProto(meeting);
    return item;
  }
};

TEST_F(Meetings, AreWrittenAsServersExpectThem) {
  CNVMeetingItem item;
  MeetingProto meeting;
  item.WriteToProto(meeting, false);
  const std::string bytes = meeting.SerializeAsString();
  EXPECT_EQ(bytes.size(), 755u);
  EXPECT_EQ(ToHex(crypto::Sha256(bytes)),
            "2bcf75b9ffcdb2b3b27dba6a76a642c90775ab35905860a04b92057a45ac3a79");
}

TEST_F(Meetings, HoldNumbersInTheirOwnWay) {
  MeetingProto meeting;
  meeting.ParseFromString(FromHex(
      "300338058001ffffffffffffffffff01a00104a80102d801029002ffffffffffffffffff01a80202c00605"));
  const CNVMeetingItem item = Read(meeting);
  EXPECT_EQ(item.GetMeetingField6(), 0);
  EXPECT_EQ(item.GetStartTime(), 5);
  EXPECT_EQ(item.GetMeetingField176(), -1);
  EXPECT_EQ(item.GetMeetingField34(), 102);
  EXPECT_EQ(item.GetMeetingField37(), 1);
  EXPECT_EQ(item.GetMeetingField104(), 6);

  meeting.set_int32value104(-1);
  MeetingProto written;
  Read(meeting).WriteToProto(written, true);
  EXPECT_EQ(written.int32value104(), -1);
}

TEST_F(Meetings, KeepTheirDialInCountriesInTheClient) {
  MeetingProto meeting, saved, sent;
  meeting.mutable_availabledialincountry()->set_hash("h");
  for (const char* country : {"FR", "DE"}) {
    meeting.mutable_availabledialincountry()->add_selectedcountries(country);
  }
  Read(meeting).WriteToProto(saved, false);
  Read(saved).WriteToProto(sent, true);
  EXPECT_THAT(sent.availabledialincountry().countries(), testing::ElementsAre("FR", "DE"));
  EXPECT_EQ(sent.availabledialincountry().selectedcountries_size(), 0);
}

TEST_F(Meetings, AreCompleteWhenSomebodyCanJoin) {
  MeetingProto meeting;
  meeting.set_id("i");
  meeting.set_pingserver("p");
  meeting.set_token("t");
  EXPECT_FALSE(CNVMeetingItem().ReadFromProto(meeting, true));
  EXPECT_TRUE(CNVMeetingItem().ReadFromProto(meeting, false));
  meeting.set_meetingnumber(1);
  EXPECT_TRUE(CNVMeetingItem().ReadFromProto(meeting, true));
}

TEST_F(Meetings, HaveLinksWithAndWithoutPassword) {
  CNVMeetingItem item;
  item.SetMeetingNumber(123456789);
  item.SetPassword("a+b");
  EXPECT_EQ(item.GetJoinUrl(), "https://quro.example/j/123456789?pwd=a%2Bb");
  item.SetPassword("other");
  EXPECT_EQ(item.GetJoinUrl(), "https://quro.example/j/123456789?pwd=a%2Bb");

  MeetingProto hidden;
  hidden.set_int64value116(int64_t{1} << 52);
  item = Read(hidden);
  const std::pair<const char*, const char*> links[] = {
      {"https://w.example/j/1?a=b&Pwd=x&c=d", "https://w.example/j/1?a=b&c=d"},
      {"https://w.example/j/1?PWD=x", "https://w.example/j/1"},
      {"https://w.example/j/1?pwd=x&c=d", "https://w.example/j/1?c=d"},
      {"https://w.example/j/1?a=b", "https://w.example/j/1?a=b"}};
  for (const auto& [link, without] : links) {
    item.SetJoinUrl(link);
    EXPECT_EQ(item.GetJoinUrlWithoutPassword(), without);
  }
  item.SetRawPassword("p");
  Text label;
  EXPECT_EQ(item.GetJoinUrlWithPasswordNote(label), "https://w.example/j/1?a=b (Password: p)");
}

TEST_F(Meetings, ShowTheirNumberInGroups) {
  CNVMeetingItem item;
  EXPECT_EQ(item.GetFormattedMeetingNumber(), "");
  for (const auto& [number, text] : std::map<int64_t, const char*>{
           {42, "000 000 042"}, {1234567890, "123 456 7890"}, {12345678901, "123 4567 8901"}}) {
    item.SetMeetingNumber(number);
    EXPECT_EQ(item.GetFormattedMeetingNumber(), text);
  }
}

TEST_F(Meetings, BeginTodayWhereTheMachineIs) {
  const TestClock clock(Welm::Time::FromTimeT(1800000000));  // 8:00 UTC
  CNVMeetingItem item;
  item.SetStartTime(1800000000 + 8 * 60 * 60);
  for (const auto& [zone, isToday] : {std::pair("CET-1", 1), {"JST-9", 0}}) {
    setenv("TZ", zone, 1);
    EXPECT_EQ(item.IsStartTimeToday(), isToday) << zone;
  }
  unsetenv("TZ");
}

TEST_F(Meetings, KeepChoicesInBits) {
  CNVMeetingItem item;
  item.SetMeetingField190Choice(5);
  EXPECT_EQ(item.GetMeetingField190(), 562949953421312);
  EXPECT_EQ(item.GetMeetingField190Choice(), 5);
  item.SetMeetingField223Bit9(0);
  EXPECT_EQ(item.GetMeetingField223(), 134217728);
  item.SetMeetingField189Choice(2);
  EXPECT_EQ(item.GetMeetingField189Choice(), 2);
  item.SetDuration(uint32_t(-5));
  EXPECT_EQ(item.GetDuration(), 1440);
}

TEST_F(Meetings, KnowTheirCalendarEventFromOutside) {
  CNVMeetingItem item;
  const auto known = [&](const std::string& info) {
    item.SetExtInfo(info);
    return std::pair(item.GetOutlookEventLink(), item.GetCalendarServiceType());
  };
  using Pair = std::pair<Text, Text>;
  const std::string google = R"("GoogleEventInfo":{"EventLink":"g","ServiceType":2})";
  EXPECT_EQ(known("{" + google + "}"), Pair("", "2"));
  EXPECT_EQ(known(R"({"OutlookEventInfo":{"EventLink":"o"},)" + google + "}"), Pair("o", ""));
  for (const std::string& odd : {std::string("[1]"), std::string(5000, '['),
                                 std::string(R"({"OutlookEventInfo":{"EventLink":{}}})")}) {
    EXPECT_EQ(known(odd), Pair("", ""));
  }
}

TEST_F(Meetings, ListSpecialCountriesFirst) {
  std::vector<CountryCodeRecord> countries;
  for (const auto& [name, kind] : std::initializer_list<std::pair<const char*, int>>{
           {"b", 0}, {"@Zed", 999}, {"A", 0}, {"@@x", 999}, {"a", 0}, {"@c", 1}}) {
    countries.emplace_back().name = name;
    countries.back().countryCodeField6 = kind;
  }
  NormaliseCallOutCountries(countries);
  std::string names;
  for (const CountryCodeRecord& country : countries) names += country.name + " ";
  EXPECT_EQ(names, "Zed @x @c A a b ");
}

TEST_F(Meetings, CarryTheirCallInTextBothWays) {
  MeetingProto meeting;
  meeting.set_tspcallininfo("US:+1555;MC:12345;GB:");
  CNVMeetingItem item = Read(meeting);
  MeetingProto written;
  item.WriteToProto(written, false);
  EXPECT_EQ(written.tspcallininfo(), "MC:12345;US:+1555");
}

TEST_F(Meetings, HaveALayoutOfTheirOwn) {
  CNVMeetingLayout layout;
  const Text text = "ChYKAWE4AEAAWg0KCGNhcGFjaXR5EgE0IgFw";
  ASSERT_TRUE(layout.ReadFromBase64(text));
  EXPECT_EQ(layout.GetMyPassportId(), "p");
  ASSERT_NE(layout.FindItem("a"), nullptr);
  EXPECT_EQ(layout.FindItem("a")->capacity, 4u);
  layout.CopyFrom(&layout);
  Text written;
  EXPECT_TRUE(layout.WriteToBase64(written));
  EXPECT_EQ(written, text);
  EXPECT_FALSE(CNVMeetingLayout().WriteToBase64(written));
}

// What the factory makes.

TEST_F(Meetings, ComeFromBytesAndFiles) {
  CNVWebService hub;
  INVWebServiceFactory& factory = hub;
  EXPECT_EQ(factory.CreateMeetingItemFromBytes("\xff"), nullptr);
  const auto item = factory.CreateMeetingItemFromBytes({});
  item->SetTopic("Plans");
  item->AddAttendee("Ann", "", "", "");

  const auto clone = factory.CloneMeetingItem(item.get());
  EXPECT_EQ(clone->GetTopic(), "Plans");
  EXPECT_EQ(clone->GetAttendeeCount(), 0);
  EXPECT_EQ(factory.CopyMeetingItem(item.get(), item.get()), 1);
  EXPECT_EQ(item->GetAttendeeCount(), 1);
  EXPECT_EQ(factory.CloneMeetingItem(nullptr), nullptr);

  const Text path = (m_folder / "meetings");
  quro_data::INVMeetingItem* const saved[] = {item.get(), nullptr, clone.get(), clone.get()};
  EXPECT_EQ(factory.SaveMeetingItemsToFile(path, saved, 4), 1);
  INVWebServiceFactory::MeetingItem loaded[2];
  uint32_t count = 2;
  EXPECT_EQ(factory.LoadMeetingItemsFromFile(path, loaded, count), 1);
  EXPECT_EQ(count, 2u);
  EXPECT_EQ(loaded[0]->GetAttendeeCount(), 1);
  EXPECT_EQ(factory.LoadMeetingItemsFromFile(path + "x", loaded, count), 0);
  EXPECT_EQ(count, 2u);

  item->SetTopic("cut caf\xc3");  // within a character
  EXPECT_EQ(factory.SaveMeetingItemsToFile(path, saved, 4), 1);
  EXPECT_EQ(factory.LoadMeetingItemsFromFile(path, loaded, count), 1);
  EXPECT_EQ(loaded[0]->GetTopic(), "cut caf\uFFFD");
  EXPECT_EQ(loaded[1]->GetTopic(), "Plans");
}

// Profiles.

struct Profiles : StartedHost {};

TEST_F(Profiles, DontGrowWhenTheyAreReadAgain) {
  com::norvane::webapp::proto::UserProfile message;
  message.add_rooms()->set_roomname("r");
  message.add_usergroups()->set_name("g");
  auto& option = *message.add_keyvaloptions67();
  option.set_key("eakt");
  option.set_val("5");
  CNVUserProfile profile;
  profile.ReadFromProto(message);
  option.set_val("6");
  profile.ReadFromProto(message);
  EXPECT_EQ(profile.GetRooms().size(), 1u);
  EXPECT_EQ(profile.GetUserGroups().size(), 1u);
  EXPECT_EQ(profile.GetKeyValOptions().size(), 1u);
  EXPECT_EQ(profile.FindKeyValOption("eakt"), "6");
  Text key;
  int64_t time = 0;
  profile.GetEak(key, time);
  EXPECT_EQ(time, 6);
}

TEST_F(Profiles, TravelAsTexts) {
  com::norvane::webapp::proto::UserProfile message;
  message.set_id("i");
  message.set_name("Ann");
  message.mutable_messengeroptions()->add_int64values17(1 << 9);
  CNVUserProfile profile, other;
  profile.ReadFromProto(message);
  Text text;
  ASSERT_TRUE(profile.WriteToBase64(text));
  EXPECT_TRUE(other.ReadFromBase64(text));
  EXPECT_EQ(other.GetName(), "Ann");
  EXPECT_TRUE(other.IsMessengerOptionBit9());
  EXPECT_FALSE(other.IsMessengerOptionBit76());
  EXPECT_FALSE(other.ReadFromBase64("%"));
  other.LoadOtherUserFromBase64(text);
  EXPECT_EQ(other.GetOtherUserId(), "i");
  EXPECT_FALSE(other.WriteBandwidthlimitlistToBase64(text));
  EXPECT_EQ(text, "");
}

TEST_F(Profiles, HaveAnAddressForTheirCard) {
  CNVUserProfile profile;
  EXPECT_EQ(profile.GetProfilecardUrl(), "https://card.example");
  profile.SetProfilecardUrl("u");
  EXPECT_EQ(profile.GetProfilecardUrl(), "u");
  for (const auto& [kind, normal] : std::map<int, int>{{1, 2}, {500, 102}, {0, 0}, {-5, -5}}) {
    com::norvane::webapp::proto::UserProfile message;
    message.set_int32value7(kind);
    profile.ReadFromProto(message);
    EXPECT_EQ(profile.GetNormalizedProfileField7(), normal);
  }
}

}  // namespace
