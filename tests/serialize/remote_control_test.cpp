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

}  // namespace
