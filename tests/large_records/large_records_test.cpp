#include <gtest/gtest.h>

#include "meeting.pb.h"
#include "records/meeting_item_proto.h"
#include "records/user_profile_proto.h"

using namespace com::norvane::webapp::proto;

TEST(LargeRecords, GoThroughTheirMessages) {
  AttendeeProto attendee;
  attendee.set_displayname("Ann");
  AttendeeRecord record;
  FromProtoToData(attendee, record);
  EXPECT_EQ(record.displayName, "Ann");

  AttendeeProto written;
  FromDataToProto(record, written);
  EXPECT_EQ(written.SerializeAsString(), attendee.SerializeAsString());
}
