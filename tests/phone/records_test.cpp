// Phone records as texts, and what the field list can't say about them.
#include "crypto/encodings.h"
#include "platform/log.h"
#include "tests/phone/phones.h"

using namespace com::norvane::pbx::proto;

namespace {

template <class Message>
Welm::CStringT TextOf(const Message& message) {
  return crypto::ToBase64(message.SerializeAsString());
}

template <class Message>
Message MessageOf(const Welm::CStringT& text) {
  std::string bytes;
  Message message;
  EXPECT_TRUE(crypto::FromBase64(text, bytes) && message.ParseFromString(bytes)) << text;
  return message;
}

struct PhoneRecords : StartedHost {
  HubCore core;
  PhoneApi api{core};
  PBXWebServiceAPI& texts = api.GetPBXWebService();
};

TEST_F(PhoneRecords, KeepProxiesInTheOrderOfTheirPriority) {
  CloudPBXData record;
  ASSERT_TRUE(texts.DecodeCloudPBX("igMFCAUSAWGKAwMSAWKKAwUIAxIBYw==", record));
  std::string order;
  for (const auto& server : record.proxyServerIps) order += server.ip;
  EXPECT_EQ(order, "bca");
  Welm::CStringT text;
  ASSERT_TRUE(texts.SerializeCloudPBXToString(record, text));
  EXPECT_EQ(text, "mAEA8AIA+AIAigMDEgFiigMFCAMSAWOKAwUIBRIBYdoDAA==");

  record.proxyServerIps = {{"a", -1}, {"b", -1}, {"c", 7}, {"d", -1}};
  ASSERT_TRUE(texts.SerializeCloudPBXToString(record, text));
  const auto groups = MessageOf<CloudPBXEx>(text).proxyserveriplist();
  ASSERT_EQ(groups.size(), 2);
  EXPECT_EQ(groups[0].iplist(0) + groups[0].iplist(1), "ab");
  EXPECT_EQ(groups[0].priority(), -1);
  EXPECT_EQ(groups[1].iplist(1), "d");
}

TEST_F(PhoneRecords, HaveOneDefaultCallerId) {
  constexpr int64_t kAbsent = -1;
  const std::vector<std::pair<std::vector<int64_t>, std::vector<int64_t>>> kCases = {
      {{kAbsent, 2, 0}, {kAbsent, 3, 0}},
      {{4, kAbsent}, {5, kAbsent}},
      {{2, 1}, {2, 1}},
      {{kAbsent}, {1}}};
  for (const auto& [sent, kept] : kCases) {
    CloudPBXEx message;
    message.set_extension("7");
    message.set_primarylineid("");
    for (const int64_t flags : sent) {
      auto& id = *message.mutable_newcallerid()->add_numberlist();
      if (flags != kAbsent) id.set_flags(flags);
    }
    CloudPBXData record;
    ASSERT_TRUE(texts.DecodeCloudPBX(TextOf(message), record));
    std::vector<int64_t> flags;
    for (const auto& id : record.newCallerId) {
      flags.push_back(id.flags.present ? id.flags.value : kAbsent);
      EXPECT_EQ(id.sourceLineId.value, "7");
    }
    EXPECT_EQ(flags, kept);
  }
}

TEST_F(PhoneRecords, CompleteTheConfiguration) {
  CloudPBXEx message;
  message.set_featureoption2(1);
  message.set_registerserverid("r");
  message.add_sharedlines();
  message.add_usersharedlines()->add_sharedlinelist();
  message.add_recordingsharedrelations();
  message.add_poweruserlines()->set_name("nobody");
  message.add_poweruserlines()->set_extensionid("e");
  CloudPBXData record;
  ASSERT_TRUE(texts.DecodeCloudPBX(TextOf(message), record));
  EXPECT_EQ(record.featureOptions.value, std::bitset<192>(1) << 64);
  EXPECT_EQ(record.sharedLines[0].registerServerId.value, "r");
  EXPECT_EQ(record.userSharedLines[0].sharedLines[0].registerServerId.value, "r");
  EXPECT_EQ(record.recordingSharedRelations[0].recordingType.value, 2);
  ASSERT_EQ(record.powerUserLines.size(), 1u);

  record.locationEncryptKey = "k";
  Welm::CStringT text;
  ASSERT_TRUE(texts.SerializeCloudPBXToString(record, text));
  const auto written = MessageOf<CloudPBXEx>(text);
  EXPECT_FALSE(written.has_locationencryptkey());
  EXPECT_TRUE(written.has_featureoption() && written.has_otherproperties());
  EXPECT_EQ(written.poweruserlines(0).has_type(), true);
}

TEST_F(PhoneRecords, ReadBackWhatTheyHaveWritten) {
  PBXProfileData profile, again;
  profile.featureOptions.Fill().set(191);
  profile.fileTransferAllowList = {"", "a"};
  profile.intercomCalls.resize(2);
  profile.intercomCalls[1].extension.Fill().jid = "";
  profile.survivabilityNode.Fill();
  profile.incomingCallNotificationOptions.Fill().enable = 2;
  Welm::CStringT text, encrypted, decoded;
  ASSERT_TRUE(texts.SerializeUserProfileToString(profile, text));
  ASSERT_TRUE(texts.ParseStringToUserProfileV2(text, again));
  EXPECT_TRUE(again.featureOptions.value.test(191));
  EXPECT_EQ(again.fileTransferAllowList.size(), 2u);
  EXPECT_FALSE(again.intercomCalls[0].extension.present);
  EXPECT_TRUE(again.intercomCalls[1].extension.value.jid.present);
  EXPECT_TRUE(again.survivabilityNode.present);
  EXPECT_EQ(again.incomingCallNotificationOptions.value.enable.value, 1);

  // The host may also keep it encrypted.
  ASSERT_TRUE(core.crypto.SetProtectionSecrets("a secret", "another secret"));
  ASSERT_TRUE(crypto::FromBase64(text, decoded));
  ASSERT_TRUE(core.crypto.LocalDBEncode(decoded, encrypted, 1));
  EXPECT_TRUE(texts.ParseStringToUserProfile(encrypted, again));
  EXPECT_FALSE(texts.ParseStringToUserProfile(text, again));

  PBXP2PData nothing;
  text = "old";
  EXPECT_FALSE(texts.SerializeP2PCfgToString(nothing, text));
  EXPECT_EQ(text, "old");
  EXPECT_FALSE(texts.ParseStringToP2PCfgV2("", nothing));
  EXPECT_FALSE(texts.DecodeExtension("?", *std::make_unique<PBXExtensionData>()));
}

TEST_F(PhoneRecords, TakeBothPoliciesOrNone) {
  const struct {
    const char* link;
    const char* terms;
  } kCases[] = {{R"({"privacyPolicy":"p","termsPolicy":"t"})", "t"},
                {R"({"privacyPolicy":"p"})", "old"},
                {R"({"privacyPolicy":"p","termsPolicy":1})", "old"},
                {"[1]", "old"},
                {"", "old"}};
  for (const auto& c : kCases) {
    StaticProfileEx message;
    message.set_verifyphonenumberpolicylink(c.link);
    PBXStaticProfileData record;
    record.termsPolicy = "old";
    ASSERT_TRUE(texts.ParseStringToStaticProfileExV2(TextOf(message), record));
    EXPECT_EQ(record.termsPolicy.value, c.terms) << c.link;
    EXPECT_EQ(record.voicemailTaskRetryIntervalSecond.value, 8);
  }
  PBXStaticProfileData record;
  record.callControl.Fill().appConsents.resize(1);
  record.dscp4QoSSetting.Fill().media = -1;
  Welm::CStringT text;
  ASSERT_TRUE(texts.SerializeStaticProfileExToString(record, text));
  const auto written = MessageOf<StaticProfileEx>(text);
  EXPECT_EQ(written.verifyphonenumberpolicylink(), R"({"privacyPolicy":"","termsPolicy":""})");
  EXPECT_FALSE(written.has_callcontrol() || written.has_dscp4qossetting());
}

TEST_F(PhoneRecords, ShowOnlyTheBeginningOfALongListInTheLog) {
  PBXResolvedSyncResponseEx sync;
  for (int i = 0; i < 50; ++i) {
    auto& call = *sync.add_callloglist1();
    call.set_id("call-" + std::to_string(i));
    call.set_tojid("ann.lee@example");
    call.mutable_qcctransferinfo()->mutable_conversationsummary()->set_shortversion("secret talk");
  }
  CloudPBXSyncResponse response;
  Welm::ResetLog();
  ASSERT_TRUE(texts.DecodeResolvedSyncResponse(TextOf(sync), response));
  const std::string log = Welm::DumpLog();
  EXPECT_EQ(response.callHistoryItems.size(), 50u);
  EXPECT_NE(log.find("id: call-9\n"), log.npos) << log;
  EXPECT_EQ(log.find("call-10"), log.npos);
  EXPECT_NE(log.find("size : 50"), log.npos);
  EXPECT_NE(log.find("tojid: ann.lee...\n"), log.npos);
  EXPECT_NE(log.find("shortversion: 11\n"), log.npos);
  EXPECT_EQ(log.find("secret talk"), log.npos);
}

// Summaries.

TEST_F(PhoneRecords, ListCallsThatNobodyHasTaken) {
  PBXResolvedSyncResponseEx sync;
  const auto add = [&](const char* id, const char* number, const char* direction,
                       const char* result) {
    auto& call = *sync.add_callloglist1();
    call.set_id(id);
    if (number) call.set_fromphonenumber(number);
    if (direction) call.set_direction(direction);
    if (result) call.set_result(result);
  };
  add("a", "1", "Inbound", "Missed");
  add("b", "1", "Inbound", "parked");
  add("c", "1", nullptr, nullptr);
  add("no number", nullptr, nullptr, nullptr);
  add("outbound", "1", "Outbound", "Missed");
  add("taken", "1", "Inbound", "Answered by Other Member");
  sync.add_callloglist2()->CopyFrom(sync.callloglist1(0));
  auto& mail = *sync.add_voicemaillist5();
  mail.set_id("v");
  mail.set_fromphonenumber("2");
  mail.add_attachmentlist();
  mail.add_attachmentlist()->set_duration(9);

  std::vector<PBXMissedCallInfo_s> calls;
  ASSERT_TRUE(api.DecodeMissedCallInfos(TextOf(sync), calls));
  std::string ids;
  for (const auto& call : calls) ids += call.id;
  EXPECT_EQ(ids, "abc");
  std::vector<PBXVoicemailInfo_s> mails;
  ASSERT_TRUE(api.DecodeVoicemailInfos(TextOf(sync), mails));
  ASSERT_EQ(mails.size(), 1u);
  EXPECT_EQ(mails[0].duration, 0);
  EXPECT_FALSE(api.DecodeMissedCallInfos("", calls));
}

TEST_F(PhoneRecords, PreviewMessagesWithFiles) {
  const std::string fox = "The quick brown fox jumps over the lazy dog";
  const std::string umlauts =
      "\u00e4\u00e4\u00e4\u00e4\u00e4\u00e4\u00e4\u00e4\u00e4\u00e4\u00e4"
      "\u00e4\u00e4\u00e4\u00e4\u00e4\u00e4\u00e4\u00e4\u00e4";
  const struct {
    std::string text;
    std::vector<int> fileTypes;
    std::string preview;
  } kCases[] = {
      {fox, {1, 1}, "The quick brown fox jumps over...(2 Images)"},
      {fox, {1, 4}, "The quick brown fox jumps over...(2 Files)"},
      {fox, {}, fox},
      {fox, {9}, fox},
      {umlauts, {1}, umlauts.substr(0, 32) + "...(1 Image)"},
      {std::string(34, 'x'), {1}, std::string(33, 'x') + "...(1 Image)"},
      {std::string(34, 'x'), {0}, std::string(34, 'x') + "(1 File)"},
      {"", {1, 4, 5}, "f1 and 2 more"},
      {"", {4}, "f0"},
      {"", {1}, "1 Image"},
      {"", {9}, ""},
  };
  for (const auto& c : kCases) {
    PBXPhoneMessageEx message;
    message.set_msgid("m");
    message.set_msgtype(2);
    message.mutable_fromcontact()->set_numbere164("+1");
    if (!c.text.empty()) message.set_msgtext(c.text);
    for (size_t i = 0; i < c.fileTypes.size(); ++i) {
      auto& file = *message.add_mediafiles();
      file.set_filetype(c.fileTypes[i]);
      file.set_name("f" + std::to_string(i));
    }
    PBXMessageInfo_s summary;
    EXPECT_TRUE(api.DecodePhoneMessageInfo(TextOf(message), summary));
    EXPECT_EQ(summary.text, c.preview);
  }
}

TEST_F(PhoneRecords, NameTheMembersOfAGroup) {
  PBXPhoneMessageEx message;
  message.set_msgid("m");
  message.mutable_fromcontact()->set_numbere164("+1");
  message.mutable_fromcontact()->set_displayname("Ann");
  message.mutable_forward()->set_level(3);
  PBXMessageInfo_s summary;
  summary.forwardName = "old";
  ASSERT_TRUE(api.DecodePhoneMessageInfo(TextOf(message), summary));
  EXPECT_EQ(summary.kind, 2);
  EXPECT_EQ(summary.forwardName, "old");
  EXPECT_THAT(summary.members, IsEmpty());
  for (const char* number : {"+2", "+3"}) message.add_tocontacts()->set_numbere164(number);
  ASSERT_TRUE(api.DecodePhoneMessageInfo(TextOf(message), summary));
  ASSERT_EQ(summary.members.size(), 3u);
  EXPECT_EQ(summary.members[0].text1 + summary.members[2].text1 + summary.members[2].text3,
            "+2Ann+1");
  message.clear_fromcontact();
  PBXMessageInfo_s nobody;
  EXPECT_FALSE(api.DecodePhoneMessageInfo(TextOf(message), nobody));
}

}  // namespace
