// uses: serialize
// A profile between its message and its record, beside the time that parsing the message takes.
#include <benchmark/benchmark.h>

#include "profile.pb.h"
#include "records/profile_data_proto.h"
#include "serialize/message_buffer.h"

using namespace com::norvane::webapp::proto;

namespace {

/// About 1.5 KB, with 25 elements in its lists.
UserProfile Profile() {
  UserProfile m;
  m.set_id("9qUkzZyJQ3uS1w2cVt8f4A");
  m.set_name("Ann Example");
  m.set_email("ann.example@example.com");
  m.set_picurl("https://files.example.com/pictures/9qUkzZyJQ3uS1w2cVt8f4A");
  m.set_firstname("Ann");
  m.set_lastname("Example");
  m.set_vanityurl("https://example.com/my/ann");
  m.set_timezone("Europe/Berlin");
  m.set_option(0x7FFFFFFFFF);
  m.set_option2(0x123456789);
  m.set_addbuddyurl("https://example.com/invite/contact?from=9qUkzZyJQ3uS1w2cVt8f4A");
  m.set_addbuddysubject("Ann Example would like to add you to her contacts");
  m.set_otherteleconfinfo("Dial +49 30 1234567 and enter the code 9876543210, then the pound key");
  m.set_exchangeemsurl("https://mail.example.com/EWS/Exchange.asmx");
  m.set_roomsupportemail("room.support@example.com");
  m.set_qurojid("9quzkzzyjq3us1w2cvt8f4a@xmpp.example.com");
  m.mutable_ledhz()->set_int32value2(50);
  m.mutable_billingstatus()->set_status(1);
  for (int i = 0; i < 10; ++i) {
    auto& room = *m.add_rooms();
    room.set_roomname("Meeting room " + std::to_string(i));
    room.set_roomemail("room" + std::to_string(i) + "@example.com");
    room.set_displayname("Room " + std::to_string(i));
    auto& option = *m.add_keyvaloptions67();
    option.set_key("a.longer.option.key." + std::to_string(i));
    option.set_val("true");
  }
  for (int i = 0; i < 5; ++i) {
    m.add_favoriteitems()->mutable_userinfo()->set_jid("friend" + std::to_string(i) +
                                                       "@xmpp.example.com");
  }
  return m;
}

void Parse(benchmark::State& state) {
  const std::string bytes = Profile().SerializeAsString();
  for (auto _ : state) {
    UserProfile message;
    benchmark::DoNotOptimize(ParseProtoFromBuffer(message, bytes));
  }
  state.counters["bytes"] = static_cast<double>(bytes.size());
}
BENCHMARK(Parse);

void ToRecord(benchmark::State& state) {
  const UserProfile message = Profile();
  for (auto _ : state) {
    UserProfileData record;
    FromProtoToData(message, record);
    benchmark::DoNotOptimize(record);
  }
}
BENCHMARK(ToRecord);

void ToMessage(benchmark::State& state) {
  UserProfileData record;
  FromProtoToData(Profile(), record);
  for (auto _ : state) {
    UserProfile message;
    FromDataToProto(record, message);
    benchmark::DoNotOptimize(message);
  }
}
BENCHMARK(ToMessage);

}  // namespace

BENCHMARK_MAIN();
