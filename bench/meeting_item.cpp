// uses: model
// Turning a parsed meeting into an item, beside the time that parsing it takes.
#include <meeting.pb.h>

#include <cstdio>

#include "bench/pairs.h"
#include "model/meeting_item.h"

using com::norvane::webapp::proto::MeetingProto;

namespace {

/// About 5 KB, most of them countries.
MeetingProto Meeting() {
  MeetingProto m;
  m.set_id("9qUkzZyJQ3uS1w2cVt8f4A==");
  m.set_topic("Weekly meeting of the team that plans the meetings");
  m.set_meetingnumber(1234567890);
  m.set_joinurl("https://example.com/j/1234567890?pwd=9qUkzZyJQ3uS1w2cVt8f4A");
  m.set_agenda(std::string(1800, 'a'));
  for (int i = 0; i < 80; ++i) {
    auto& country = *m.mutable_calloutcountry()->add_countrycodes();
    country.set_id("C" + std::to_string(i));
    country.set_name("Country " + std::to_string(i * 7919 % 80));
    country.set_code("+" + std::to_string(i));
    country.set_number("+" + std::to_string(i) + " 555 0100");
  }
  return m;
}

}  // namespace

int main() {
  constexpr int kRounds = 15, kRepeats = 5000;
  const MeetingProto parsed = Meeting();
  const std::string bytes = parsed.SerializeAsString();
  const double ratio = MedianRatio(
      kRounds,
      [&] {
        for (int i = 0; i < kRepeats; ++i) CNVMeetingItem().ReadFromProto(parsed);
      },
      [&] {
        for (int i = 0; i < kRepeats; ++i) MeetingProto().ParseFromString(bytes);
      });
  printf("an item takes %.2f of the time of parsing its meeting of %zu bytes (limit 1)\n", ratio,
         bytes.size());
}
