#include <google/protobuf/stubs/logging.h>
#include <gtest/gtest.h>

#include <random>

#include "core/web_service_crypto_util.h"
#include "crypto/encodings.h"
#include "request.pb.h"
#include "serialize/message_buffer.h"

using namespace com::norvane::webapp::proto;

namespace {

QuroCryptoUtilImp_webService util;

Welm::CStringT TextOf(const google::protobuf::MessageLite& message) {
  std::string bytes;
  EXPECT_TRUE(SerializeProtoToBuffer(message, bytes));
  return crypto::ToBase64(bytes);
}

template <class Message>
Message MessageOf(const Welm::CStringT& text) {
  std::string bytes;
  Message message;
  EXPECT_TRUE(crypto::FromBase64(text, bytes) && ParseProtoFromBuffer(message, bytes)) << text;
  return message;
}

ProfileAmendment Written(const ProfileAmendmentData& record) {
  Welm::CStringT text;
  EXPECT_TRUE(util.WriteProfileAmendment(text, record));
  return MessageOf<ProfileAmendment>(text);
}

ProfileAmendmentData Example() {
  ProfileAmendmentData record;
  record.field2 = 7;
  auto& profile = record.userprofile.Fill();
  profile.firstName = "Ann";
  profile.qhteamsintegrationinfo.Fill().field4 = {0, 1, 2, -1, 1};
  return record;
}

TEST(ProfileAmendment, IsWrittenAsItsPeersReadIt) {
  Welm::CStringT text;
  ASSERT_TRUE(util.WriteProfileAmendment(text, Example()));
  EXPECT_EQ(text, "EAcaDXoDQW5umggFIgMAAQE=");

  ASSERT_TRUE(util.WriteProfileAmendment(text, {}));
  EXPECT_EQ(text, "EAA=");
}

TEST(ProfileAmendment, RecordsThatBecameAbsentAreForgotten) {
  ProfileAmendment message;
  ProfileAmendmentData record;
  auto& profile = *message.mutable_userprofile();
  const auto read = [&] { return util.ReadProfileAmendment(TextOf(message), record); };

  profile.mutable_ledhz()->set_int32value2(2);
  profile.mutable_clientsettings()->set_int64value1(5);
  ASSERT_TRUE(read());
  profile.clear_ledhz();
  profile.clear_clientsettings();
  ASSERT_TRUE(read());
  EXPECT_FALSE(record.userprofile.value.ledhz.present);
  EXPECT_TRUE(record.userprofile.value.clientsettings.present) << "only some are cleared";

  profile.mutable_ledhz()->set_int32value3(3);
  ASSERT_TRUE(read());
  EXPECT_FALSE(record.userprofile.value.ledhz.value.field2.present);
  EXPECT_EQ(record.userprofile.value.ledhz.value.field3.value, 3);
}

TEST(ProfileAmendment, WritesWhatOnlyTheWriterDecides) {
  ProfileAmendmentData record;
  auto& profile = record.userprofile.Fill();

  auto& backgrounds = profile.qhvirtualbackgroundlist.Fill();
  backgrounds.resize(3);
  for (int i = 0; i < 3; ++i) backgrounds[i].field7 = i;
  backgrounds[1].leaveOut = true;

  profile.favorites.resize(2);
  profile.favorites[0].userinfo.Fill().jid = "j";
  profile.favorites[0].h323device.Fill();
  profile.favorites[1].phonenum.Fill().name = "n";

  profile.roomProfileTemplates.emplace_back();
  profile.qhencfordirectshare.aesIV = "without a key";
  profile.qhteamsintegrationinfo.Fill().pexipCustomerId = "";
  profile.qhallowpairedbyportablecqh.Fill().field1 = 5;
  record.meeting.Fill().calloutcountry.Fill();

  const ProfileAmendment message = Written(record);
  const UserProfile& written = message.userprofile();
  ASSERT_EQ(written.qhvirtualbackgroundlist().qhvirtualbackgrounds_size(), 2);
  EXPECT_EQ(written.qhvirtualbackgroundlist().qhvirtualbackgrounds(1).int32value7(), 2);
  EXPECT_EQ(written.favoriteitems(0).userinfo().jid(), "j");
  EXPECT_FALSE(written.favoriteitems(0).has_h323device());
  EXPECT_EQ(written.favoriteitems(1).phonenum().name(), "n");
  EXPECT_TRUE(written.roomprofiletemplates(0).has_microphonesetting());
  EXPECT_TRUE(written.roomprofiletemplates(0).has_camerasetting());
  EXPECT_FALSE(written.has_qhencfordirectshare());
  profile.qhencfordirectshare.aesKey = Welm::CStringT("k\0y", 3);
  EXPECT_EQ(Written(record).userprofile().qhencfordirectshare().aeskey(), std::string("k\0y", 3));
  EXPECT_FALSE(written.qhteamsintegrationinfo().has_pexipcustomerid());
  EXPECT_TRUE(written.qhallowpairedbyportablecqh().boolvalue1());
  EXPECT_TRUE(message.meeting().has_calloutcountry()) << "present and empty is not absent";
}

TEST(ProfileAmendment, ReadsWhatOnlyTheReaderDecides) {
  ProfileAmendment message;
  auto& profile = *message.mutable_userprofile();
  auto& room = *profile.add_rooms();
  room.set_roomname("");
  room.set_deviceid("d");
  room.set_roomjid("j");
  auto& favorite = *profile.add_favoriteitems();
  favorite.mutable_userinfo()->set_jid("j");
  favorite.mutable_phonenum()->set_name("n");
  profile.mutable_qhvirtualbackgroundlist()->add_qhvirtualbackgrounds();
  for (const int kind : {0, 1, 2, -1, 1}) {
    profile.mutable_qhteamsintegrationinfo()->add_int32values4(kind);
  }
  profile.set_graphdomain("g");
  message.add_changedbits()->set_boolvalue3(true);

  ProfileAmendmentData record;
  ASSERT_TRUE(util.ReadProfileAmendment(TextOf(message), record));
  ASSERT_TRUE(util.ReadProfileAmendment(TextOf(message), record));
  const UserProfileData& read = record.userprofile.value;
  ASSERT_EQ(read.rooms.size(), 2u) << "lists grow";
  EXPECT_TRUE(read.rooms[0].roomName.present);
  EXPECT_FALSE(read.rooms[0].deviceId.present);
  EXPECT_FALSE(read.rooms[0].roomJid.present);
  EXPECT_FALSE(read.favorites[0].phonenum.present);
  EXPECT_TRUE(read.qhvirtualbackgroundlist.value[0].leaveOut.present);
  EXPECT_EQ(read.qhteamsintegrationinfo.value.field4, (std::vector<int32_t>{0, 1, 1, 0, 1, 1}));
  EXPECT_EQ(read.graphDomain.value, "g");
  EXPECT_EQ(record.changedBits[0].field2, 0);
  EXPECT_TRUE(record.changedBits[0].field3);
}

TEST(RemoteControlRequest, IsWrittenAsItsPeersReadIt) {
  RemoteControlRequestData record;
  record.rcRequestId = "r1";
  record.alexanotify.Fill().field1 = true;
  auto& reply = record.call_reply.Fill();
  reply.field1 = 5;
  reply.field2 = 3;
  auto& notice = record.system_notify.Fill().emplace_back();
  notice.notifyId = "n";
  notice.url = "u";
  record.third_party_meeting_join.Fill();

  Welm::CStringT text;
  ASSERT_TRUE(util.WriteRemoteControlRequest(text, record));
  EXPECT_EQ(text, "CgJyMRAAwgEFCgMKAW7KAQIIAdoBBAgAEACCAgIiAA==");
}

TEST(RemoteControlRequest, DecodesTheOsecPassword) {
  const struct {
    const char* sent;
    std::string decoded;
  } cases[] = {{"AP8=", {"\0\xFF", 2}}, {"abc", "old"}, {"a?c=", ""}};
  for (const auto& c : cases) {
    RemoteControlRequestProto message;
    message.mutable_auto_login()->set_osec_password(c.sent);
    RemoteControlRequestData record;
    record.auto_login.value.decodedOsecPassword = "old";
    ASSERT_TRUE(util.ReadRemoteControlRequest(TextOf(message), record));
    EXPECT_EQ(record.auto_login.value.decodedOsecPassword, c.decoded) << c.sent;
  }
}

TEST(RoomInformation, WritesNothingForAnEmptyRecord) {
  Welm::CStringT text = "old";
  EXPECT_FALSE(util.WriteQHInfos(text, {}));
  EXPECT_EQ(text, "old");

  QHInfosData record;
  record.field9 = 0;
  record.meetingPeopleCounts.emplace_back();
  record.calendareventoperation.Fill().operation = 3;
  ASSERT_TRUE(util.WriteQHInfos(text, record));
  const auto message = MessageOf<QHInfos>(text);
  EXPECT_TRUE(message.has_int32value9());
  EXPECT_TRUE(message.meetingpeoplecounts(0).has_meeting_id());
  EXPECT_TRUE(message.calendareventoperation().has_operation());
  EXPECT_EQ(message.calendareventoperation().operation(), 0);
}

/// Whatever is refused has left the record as it was.
TEST(RecordTexts, DamagedTextsChangeNothing) {
  const google::protobuf::LogSilencer quiet;
  const Welm::CStringT whole = "EAcaDXoDQW5umggFIgMAAQE=";
  std::string bytes;
  ASSERT_TRUE(crypto::FromBase64(whole, bytes));
  std::vector<Welm::CStringT> texts = {"", "EAc", "E?c=", "===="};
  for (size_t length = 0; length < bytes.size(); ++length) {
    texts.push_back(crypto::ToBase64(bytes.substr(0, length)));
  }
  std::mt19937 random(1);
  for (int i = 0; i < 20000; ++i) {
    std::string damaged = bytes;
    for (int n = random() % 4; n >= 0; --n) damaged[random() % damaged.size()] = char(random());
    texts.push_back(crypto::ToBase64(damaged));
  }

  int refused = 0;
  for (const auto& text : texts) {
    ProfileAmendmentData amendment = Example();
    RemoteControlRequestData request;
    QHInfosData infos;
    util.ReadRemoteControlRequest(text, request);
    util.ReadQHInfos(text, infos);
    if (util.ReadProfileAmendment(text, amendment)) continue;

    ++refused;
    Welm::CStringT after;
    ASSERT_TRUE(util.WriteProfileAmendment(after, amendment));
    ASSERT_EQ(after, whole) << text;
  }
  EXPECT_GT(refused, 1000);
}

TEST(KeyValueList, TakesTheFirstValueOfEachName) {
  std::map<Welm::CStringT, Welm::CStringT> pairs;
  ASSERT_TRUE(
      util.DecodeBase64KeyValueList("YSA9IDEmJmI9MiUzRDMrNCZjJj01JmQ9JmE9OSZlPTYlMjZmPTc=", pairs));
  EXPECT_EQ(pairs, (decltype(pairs){{"a", "1"}, {"b", "2=3+4"}, {"e", "6"}, {"f", "7"}}));

  ASSERT_TRUE(util.DecodeBase64KeyValueList(crypto::ToBase64("a=new&g=8"), pairs));
  EXPECT_EQ(pairs["a"], "1");
  EXPECT_EQ(pairs["g"], "8");

  EXPECT_FALSE(util.DecodeBase64KeyValueList("", pairs));
  EXPECT_FALSE(util.DecodeBase64KeyValueList("YT0", pairs));
}

TEST(PolicyHeader, TakesMembersOfTheRightType) {
  PolicyHeaderInfo policy;
  ASSERT_TRUE(util.ParsePolicyHeader(
      R"({"policy-id": "p1", "min-client-ver": "5.0", "feature-control":
          {"a": true, "b": 7, "c": "x", "d": 1.5, "e": null, "f": [], "g": 3000000000, "": 1}})",
      policy));
  EXPECT_EQ(policy.m_strPolicyId, "p1");
  EXPECT_EQ(policy.m_strMinClientVer, "5.0");
  const decltype(policy.m_mapFeatureControl) features = {
      {"a", true}, {"b", 7}, {"c", Welm::CStringT("x")}};
  EXPECT_EQ(policy.m_mapFeatureControl, features);

  ASSERT_TRUE(util.ParsePolicyHeader(
      R"({"policy-id": {}, "min-client-ver": 6, "feature-control": {"a": 2}})", policy));
  ASSERT_TRUE(util.ParsePolicyHeader("[1]", policy));
  ASSERT_TRUE(util.ParsePolicyHeader(R"({"feature-control": 5})", policy));
  EXPECT_EQ(policy.m_strPolicyId, "p1");
  EXPECT_EQ(policy.m_strMinClientVer, "5.0");
  EXPECT_EQ(policy.m_mapFeatureControl, features);

  EXPECT_FALSE(util.ParsePolicyHeader("", policy));
  EXPECT_FALSE(util.ParsePolicyHeader("{", policy));
  EXPECT_FALSE(util.ParsePolicyHeader(std::string(5000, '['), policy));
}

}  // namespace
