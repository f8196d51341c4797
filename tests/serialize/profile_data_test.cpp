#include <gtest/gtest.h>

#include "records/amendment_proto.h"
#include "records/profile_data_proto.h"
#include "records/room_info_proto.h"
#include "request.pb.h"
#include "response.pb.h"
#include "tests/support/field_trip.h"

using namespace com::norvane::webapp::proto;

namespace {

TEST(ProfileData, FieldsThatAnAmendmentCarries) {
  EXPECT_EQ((FieldsThatArrive<ProfileAmendment, ProfileAmendmentData>()), "1-9");
  // 90, the key for direct shares, goes only with a key in it, which the sample lacks.
  EXPECT_EQ((FieldsThatArrive<UserProfile, UserProfileData>()),
            "1-22 24-48 50-51 53-54 56 59-61 63-64 67-73 79-81 87 91-92 94 96 98-100 107 129 131 "
            "135 156-158 165 171 175-176 180 202");
  EXPECT_EQ((FieldsThatArrive<MeetingProto, AmendmentMeetingData>()), "54-55");
  EXPECT_EQ((FieldsThatArrive<AlternativeHost, AlternativeHostData>()), "1-6");
  EXPECT_EQ((FieldsThatArrive<Rooms, RoomsData>()), "1-3 8");
  EXPECT_EQ((FieldsThatArrive<AdvancedWhiteboardProto, AdvancedWhiteboardData>()), "1-3");
}

TEST(ProfileData, FieldsOfRoomsAndPhones) {
  EXPECT_EQ((FieldsThatArrive<QHInfos, QHInfosData>()), "1-9");
  EXPECT_EQ((FieldsThatArrive<HumanAvatarPersonal, HumanAvatarPersonalData>()), "1-5");
  EXPECT_EQ((FieldsThatArrive<PhoneProto, PhoneNumberData>()), "1-3");
}

TEST(ProfileData, AFavoriteIsOneThingOnly) {
  FavoriteItem message, written;
  message.mutable_userinfo();
  message.mutable_phonenum()->set_name("n");
  FavoriteItemData record;
  FromProtoToData(message, record);
  EXPECT_TRUE(record.userinfo.present);
  EXPECT_FALSE(record.phonenum.present);

  record.phonenum.Fill();
  FromDataToProto(record, written);
  EXPECT_TRUE(written.has_userinfo());
  EXPECT_FALSE(written.has_phonenum());
}

TEST(ProfileData, BackgroundsCanBeLeftOut) {
  UserProfileData record;
  auto& backgrounds = record.qhvirtualbackgroundlist.Fill();
  for (const char* id : {"-a", "b", "-c", "-d", "e"}) {
    QHVirtualBackgroundData& background = backgrounds.emplace_back();
    background.id = id;
    background.leaveOut = id[0] == '-';
  }
  UserProfile written;
  FromDataToProto(record, written);
  std::string ids;
  for (const auto& each : written.qhvirtualbackgroundlist().qhvirtualbackgrounds()) {
    ids += each.id();
  }
  EXPECT_EQ(ids, "be");
}

}  // namespace
