// What each word of a field list does, on a small list of its own.
#include <gtest/gtest.h>

#include "meeting.pb.h"
#include "records/words_proto.h"

using com::norvane::webapp::proto::MeetingProto;
using Texts = std::vector<Welm::CStringT>;

namespace words {

void CountReading(const MeetingProto&, Grouped& r) {
  ++r.readings;
}
void NameHost(const Grouped& r, MeetingProto& m) {
  m.set_hostname("read " + std::to_string(r.readings));
}
namespace {

struct WordyItem : ItemBase {
  int32_t CountWords() const override { return std::count(topic.begin(), topic.end(), ' ') + 1; }
};

/// Writes a record that is filled by `fill`.
template <class Record>
MeetingProto Written(auto fill) {
  Record record;
  fill(record);
  MeetingProto message;
  FromDataToProto(record, message);
  return message;
}

TEST(WithoutWords, AnAbsentFieldChangesNothingAndListsGrow) {
  MeetingProto m;
  m.set_topic(std::string("Plans\0hidden", 12));
  m.add_inprogressmeetingid("1");
  m.mutable_calloutcountry()->add_countrycodes()->set_code("49");
  m.add_options115()->set_key("a");
  m.add_options115()->set_val("it has no key, so it stays out");

  Plain r;
  FromProtoToData(m, r);
  FromProtoToData(MeetingProto(), r);
  FromProtoToData(m, r);

  EXPECT_EQ(r.topic, "Plans");
  EXPECT_EQ(r.duration, 7);
  EXPECT_EQ(r.inprogressMeetingId, (Texts{"1", "1"}));
  EXPECT_EQ(r.calloutcountry.size(), 2);
  EXPECT_EQ(r.options115.size(), 2);
}

TEST(WithoutWords, TextsAndListsAreWrittenWhenFilledNumbersAndMessagesAlways) {
  const MeetingProto m = Written<Plain>([](Plain& r) {
    r.duration = 0;
    r.options115 = {{"", "no key"}};
  });
  EXPECT_FALSE(m.has_topic());
  EXPECT_TRUE(m.has_duration());
  EXPECT_TRUE(m.has_joinmeetingdisclaimer());
  EXPECT_FALSE(m.has_calloutcountry());
  EXPECT_EQ(m.options115_size(), 0);
}

TEST(Secrets, AreTextsThatMembersHide) {
  MeetingProto m;
  m.set_token("t0ken");
  Login r;
  FromProtoToData(m, r);
  EXPECT_EQ(r.token.Reveal(), "t0ken");
  EXPECT_FALSE(r.hostId.present);
  r.hostId = "h";
  m.set_hostid("h");
  EXPECT_EQ(Written<Login>([&](Login& copy) { copy = r; }).SerializeAsString(),
            m.SerializeAsString());
}

TEST(OptionalMembers, AbsentEmptyAndZeroAreThreeThings) {
  MeetingProto m;
  m.set_topic("");
  m.set_duration(0);
  m.mutable_calloutcountry();

  Marked r;
  FromProtoToData(m, r);
  EXPECT_TRUE(r.topic.present && r.duration.present && r.calloutcountry.present);
  EXPECT_FALSE(r.notice.present || r.agenda.present);

  MeetingProto back;
  FromDataToProto(r, back);
  EXPECT_EQ(back.SerializeAsString(), m.SerializeAsString());
}

TEST(OptionalMembers, ARecordThatBecameAbsentForgetsItsValues) {
  MeetingProto first, second;
  first.mutable_joinmeetingdisclaimer()->set_title("old");
  first.mutable_calloutcountry()->add_countrycodes();
  second.mutable_joinmeetingdisclaimer()->set_description("new");

  Marked r;
  FromProtoToData(first, r);
  FromProtoToData(MeetingProto(), r);
  EXPECT_FALSE(r.notice.present || r.calloutcountry.present);
  EXPECT_TRUE(r.calloutcountry.value.empty());

  FromProtoToData(second, r);
  EXPECT_EQ(r.notice.value.title, "");
  EXPECT_EQ(r.notice.value.description, "new");
}

TEST(OptionalMembers, ClampedNumbersAndNonemptyTexts) {
  MeetingProto m;
  m.set_int32value6(4);
  Marked r;
  FromProtoToData(m, r);
  EXPECT_TRUE(r.limited.present);
  EXPECT_EQ(r.limited.value, 0);

  m = Written<Marked>([](Marked& r) {
    r.limited = 9;
    r.agenda = "";
  });
  EXPECT_TRUE(m.has_int32value6());
  EXPECT_EQ(m.int32value6(), 0);
  EXPECT_FALSE(m.has_agenda());
}

TEST(Reading, EachWord) {
  MeetingProto m;
  m.set_topic("topic");
  m.set_agenda("agenda");
  m.set_token(std::string("to\0ken", 6));
  m.set_hostid("host");
  m.set_int32value6(3);
  m.add_inprogressmeetingid("1");
  m.mutable_joinmeetingdisclaimer()->set_title("title");

  Reading r;
  FromProtoToData(m, r);
  EXPECT_EQ(r.token.size(), 6);  // raw
  EXPECT_EQ(r.hostId, "");       // unread

  MeetingProto next;
  next.set_agenda("");
  next.set_int32value6(4);
  next.mutable_joinmeetingdisclaimer()->set_description("description");
  FromProtoToData(next, r);
  EXPECT_EQ(r.topic, "");                          // cleared
  EXPECT_EQ(r.agenda, "agenda");                   // filled
  EXPECT_EQ(r.notice.title, "");                   // fresh
  EXPECT_EQ(r.notice.description, "description");  // fresh
  EXPECT_TRUE(r.inprogressMeetingId.empty());      // cleared fresh
  EXPECT_EQ(r.limited, 3);                         // outside its range

  FromProtoToData(MeetingProto(), r);
  EXPECT_EQ(r.limited, 0);  // cleared
}

TEST(Writing, EachWord) {
  MeetingProto m = Written<Writing>([](Writing& r) { r.hostId = "host"; });
  EXPECT_TRUE(m.has_topic());                   // always
  EXPECT_FALSE(m.has_duration());               // sparse
  EXPECT_FALSE(m.has_int32value6());            // checked
  EXPECT_FALSE(m.has_joinmeetingdisclaimer());  // nonempty
  EXPECT_TRUE(m.has_recordingreminderproto());  // forced
  EXPECT_FALSE(m.has_hostid());                 // unwritten

  m = Written<Writing>([](Writing& r) {
    r.duration = 1;
    r.limited = 2;
    r.notice.title = r.other.title = r.other.description = "text";
    r.forced = Notice{"title", "", 0};
  });
  EXPECT_EQ(m.duration(), 1);
  EXPECT_EQ(m.int32value6(), 2);
  EXPECT_EQ(m.joinmeetingdisclaimer().title(), "text");
  EXPECT_EQ(m.recordingreminderproto().title(), "title");
  EXPECT_EQ(m.remotecontroldisclaimer().title(), "text");  // via a view that has no description
  EXPECT_FALSE(m.remotecontroldisclaimer().has_description());

  Writing r;
  FromProtoToData(MeetingProto(), r);
  EXPECT_TRUE(r.forced.present);
}

TEST(OptionsByKey, TheFirstStaysOrTheLatestCounts) {
  MeetingProto m;
  for (const char* value : {"1", "2", ""}) {
    for (auto* option : {m.add_options115(), m.add_options122()}) {
      option->set_key("key");
      option->set_val(value);
    }
  }
  Sorted r;
  FromProtoToData(m, r);
  EXPECT_EQ(r.first["key"], "1");
  EXPECT_EQ(r.last["key"], "2");
}

TEST(MembersOfASubMessage, TravelInItAndHandWrittenCodeComesLast) {
  MeetingProto m;
  m.mutable_tsp()->set_dailinstring("dial");
  m.mutable_authproto()->set_authname("name");
  m.mutable_authproto()->set_authdomain("domain");

  Grouped r;
  FromProtoToData(m, r);
  FromProtoToData(MeetingProto(), r);
  EXPECT_EQ(r.dailinString, "dial");
  EXPECT_EQ(r.authDomain, "domain");
  EXPECT_EQ(r.authName, "");

  m.Clear();
  FromDataToProto(r, m);
  EXPECT_EQ(m.tsp().dailinstring(), "dial");
  EXPECT_EQ(m.hostname(), "read 2");

  m = Written<Grouped>([](Grouped&) {});
  EXPECT_FALSE(m.has_tsp());
  EXPECT_TRUE(m.has_authproto());
}

TEST(Accessors, FollowFromTheirNames) {
  WordyItem wordy;
  IItem& item = wordy;
  item.SetTopic("two words");
  EXPECT_EQ(item.GetTopic(), "two words");
  EXPECT_EQ(item.CountWords(), 2);

  EXPECT_FALSE(item.IsFlagsBit40());
  item.SetFlagsBit40(7);
  EXPECT_EQ(item.IsFlagsBit40(), 1);
  item.SetFlagsBit40(0);
  EXPECT_FALSE(item.IsFlagsBit40());
}

}  // namespace
}  // namespace words
