#include <gtest/gtest.h>

#include "records/remote_proto.h"
#include "request.pb.h"
#include "tests/support/field_trip.h"

using namespace com::norvane::webapp::proto;

namespace {

TEST(RemoteControl, FieldsThatTheRequestCarries) {
  // Not written: restarting the system, the controller, USB devices, logouts, log notices, token.
  EXPECT_EQ((FieldsThatArrive<RemoteControlRequestProto, RemoteControlRequestData>()),
            "1-14 16-19 22-28 31-32");

  EXPECT_EQ((FieldsThatArrive<DeviceInfo, DeviceInfoData>()), "1-39");
  EXPECT_EQ((FieldsThatArrive<JoinMeetingREQ, JoinMeetingData>()), "1-3 5");
  EXPECT_EQ((FieldsThatArrive<ProfileAmendmentREQ, ProfileAmendmentRequestData>()), "1-2 5");
  EXPECT_EQ((FieldsThatArrive<QHSettingsDeviceInfos, QHSettingsDeviceInfosData>()), "1-21");
}

TEST(RemoteControl, NoticesNameTheirKind) {
  RemoteControlRequestProto message;
  message.mutable_system_notify()->add_notices()->set_notifyid("no kind");
  SystemNotifyBody& notice = *message.mutable_system_notify()->add_notices();
  notice.set_notifyid("n");
  notice.set_int32value2(1);
  RemoteControlRequestData record;
  FromProtoToData(message, record);
  ASSERT_EQ(record.system_notify.value.size(), 1u);
  SystemNotifyBodyData& read = record.system_notify.value[0];
  EXPECT_EQ(read.notifyId.value, "n");

  read.notifyMessage = "text";
  SystemNotifyBody known, unknown;
  FromDataToProto(read, known);
  EXPECT_EQ(known.notifymessage(), "text");
  read.field2 = {};
  FromDataToProto(read, unknown);
  EXPECT_EQ(unknown.notifyid(), "n");
  EXPECT_FALSE(unknown.has_notifymessage()) << "nothing else counts then";
}

}  // namespace
