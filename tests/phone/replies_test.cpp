// What the readers make of a reply, where they decide something.
#include "tests/phone/phones.h"

namespace {

template <class Request>
void Read(Request& request, const ResponseEx& reply) {
  const PhoneRow* const row = FindPhoneRow(request.m_typedRequestId);
  ASSERT_TRUE(row && row->read);
  request.m_result = reply.result();
  row->read(request, reply);
}

TEST(PhoneReplies, HaveAReaderOnlyWhereTheyBringSomething) {
  std::vector<int32_t> unread;
  for (int32_t type = 6001; type <= 6103; ++type) {
    const PhoneRow* const row = FindPhoneRow(type);
    if (row && !row->read) unread.push_back(type);
  }
  EXPECT_THAT(unread, ElementsAre(6004, 6005, 6008, 6009, 6010, 6012, 6013, 6023, 6024, 6026, 6027,
                                  6030, 6031, 6032, 6035, 6036, 6037, 6040, 6042, 6043, 6049, 6050,
                                  6057, 6058, 6060, 6064, 6069, 6070, 6071, 6076, 6077, 6081, 6082,
                                  6087, 6088, 6089, 6090, 6095, 6098, 6099, 6101, 6102));
  PBXWebRequestBase other(6029);  // of a class that has no place for the reply
  Read(other, {});
}

TEST(PhoneReplies, BringTheConfigurationOfTheUser) {
  ResponseEx reply;
  reply.set_result(7);  // it is read all the same
  reply.set_data("d");
  auto& queue = *reply.mutable_usercallqueueex();
  queue.add_members()->set_usercallqueueid("without an extension");
  queue.add_members()->set_usercallqueueid("q");
  queue.mutable_members(1)->set_callqueueextid("e");
  queue.mutable_members(1)->set_receivecalls(true);
  reply.mutable_groupcallpickup();
  reply.mutable_p2pconfig()->set_turnaddr("turn");
  reply.add_emergencynumberlist()->set_emergencynumber("112");

  PBXQueryUserInfoRequest r;
  r.groupCallPickups.Fill().resize(2);
  r.p2pConfig.Fill().turnUser = "old";
  r.profile.optOutAllCode = "old";
  Read(r, reply);
  EXPECT_EQ(r.dataText, "d");
  ASSERT_EQ(r.cloudPBX.userCallQueueMembers.size(), 1u);
  EXPECT_EQ(r.cloudPBX.userCallQueueMembers[0].boolField3, 1);
  EXPECT_TRUE(r.groupCallPickups.present && r.groupCallPickups.value.empty());
  EXPECT_TRUE(r.p2pConfig.value.turnAddr.present);
  EXPECT_FALSE(r.p2pConfig.value.turnUser.present);
  EXPECT_EQ(r.emergencyNumbers[0].emergencyNumber.value, "112");
  EXPECT_TRUE(r.profile.optOutAllCode.present) << "a reply without a profile changes none";

  PBXQueryUserProfileRequest profile;
  reply.mutable_profile()->set_retentionperiod(5);
  Read(profile, reply);
  EXPECT_FALSE(profile.profile.retentionPeriod.present);
}

TEST(PhoneReplies, ListCallsByTheirLists) {
  ResponseEx reply;
  auto& sync = *reply.mutable_pbxresolvedsyncresponse();
  sync.add_callloglist1()->set_id("1");
  sync.add_callloglist4()->set_id("4");
  sync.add_callloglist17()->set_id("17");
  sync.add_voicemaillist20()->set_id("20");
  sync.set_synctoken("t");
  PBXSyncCallLogRequest r;
  r.syncResponse.unreadCount = 5;
  for (const size_t times : {1, 2}) {
    Read(r, reply);
    ASSERT_EQ(r.syncResponse.callHistoryItems.size(), 3 * times);
  }
  EXPECT_EQ(r.syncResponse.callHistoryItems[1]->historyType.value, 3);
  EXPECT_EQ(r.syncResponse.callHistoryItems[2]->id, "17");
  EXPECT_EQ(r.syncResponse.callHistoryItems[2]->historyType.value, 3);
  EXPECT_EQ(r.syncResponse.voiceMailItems[0]->voiceMailType.value, 3);
  EXPECT_EQ(r.syncResponse.voiceMailItems[0]->extensionLevel.value, -1);
  EXPECT_EQ(r.syncResponse.syncToken.value, "t");
  EXPECT_FALSE(r.syncResponse.unreadCount.present);

  PBXSyncCallLogByLineRequest ofLine;
  Read(ofLine, reply);
  EXPECT_EQ(ofLine.callHistoryItems.size(), 2u);
}

TEST(PhoneReplies, FillNewRecordsOfSessions) {
  ResponseEx reply;
  reply.add_phonemessagesessionlist()->set_sessionid("1");
  reply.mutable_phonemessagesessionlist(0)->mutable_transfer()->set_transfer_time("t");
  PBXBatchSyncSessionsRequest r;
  Read(r, reply);
  ASSERT_TRUE(r.sessions[0].transfer.present);
  reply.mutable_phonemessagesessionlist(0)->clear_transfer();
  reply.mutable_phonemessagesessionlist(0)->set_sessionid("2");
  Read(r, reply);
  ASSERT_EQ(r.sessions.size(), 1u);
  EXPECT_FALSE(r.sessions[0].transfer.present);
  reply.clear_phonemessagesessionlist();
  reply.set_result(1);
  Read(r, reply);
  EXPECT_EQ(r.sessions.size(), 1u);
}

TEST(PhoneReplies, TakeAllOfASentMessageOrNothing) {
  ResponseEx reply;
  reply.mutable_phonemsgsessionex()->set_sessionid("s");
  PBXSendMessageRequest sent;
  PBXQuerySessionByFromToNumbersRequest found;
  Read(sent, reply);
  Read(found, reply);
  EXPECT_FALSE(sent.session.present);
  EXPECT_EQ(found.session.sessionId, "");
  reply.mutable_phonemsgex()->set_msgid("m");
  reply.mutable_phonemsgresolvedsyncex()->add_messagedelete("gone");
  Read(sent, reply);
  Read(found, reply);
  EXPECT_EQ(sent.sentMessage.msgId + sent.session.value.sessionId, "ms");
  EXPECT_EQ(sent.sentMessage.version.value, 0);
  EXPECT_TRUE(sent.sentMessage.version.present);
  EXPECT_EQ(found.resolvedSync.deletedMessageIds[0], "gone");
}

TEST(PhoneReplies, StopAtTheFlagOfThisFaxHistoryOnly) {
  ResponseEx reply;
  auto& history = *reply.mutable_faxlogqueryresponseex();
  history.set_value1(3);
  history.set_flag6(true);
  history.mutable_data()->add_faxlogs()->set_id("1");
  PBXFaxHistoryRequest r;
  Read(r, reply);
  EXPECT_EQ(r.queryIntField1, 3);
  EXPECT_TRUE(r.queryBoolField6 && r.logs.empty());
  history.clear_flag6();
  Read(r, reply);
  EXPECT_EQ(r.logs.size(), 1u);
}

TEST(PhoneReplies, KeepOnlyPlacesThatCanBeNamed) {
  ResponseEx reply;
  auto& locations = *reply.mutable_locationex();
  locations.add_emergencyaddresses()->set_city("nowhere");
  locations.mutable_emergencyaddresses(0)->set_emergencyaddressid("");
  locations.add_emergencyaddresses()->set_emergencyaddressid("a");
  auto& location = *locations.add_dlrlocations();
  location.mutable_lbrgps()->set_latitude("1");
  location.mutable_address()->set_emergencyaddressid("b");
  PBXOptionalLocationRequest r;
  r.companyExistNextPage = true;
  Read(r, reply);
  ASSERT_EQ(r.emergencyAddresses.size(), 1u);
  EXPECT_FALSE(r.emergencyAddresses[0].city.present);
  EXPECT_TRUE(r.dlrLocations[0].address.present);
  EXPECT_FALSE(r.dlrLocations[0].lbrgps.present);
  EXPECT_FALSE(r.companyExistNextPage.present);

  reply.mutable_groupchatchannellist()->Add()->set_channelid("c");
  PBXQueryGroupChatChannelInfoRequest channels;
  Read(channels, reply);
  EXPECT_THAT(channels.channels, IsEmpty());
}

TEST(PhoneReplies, ReadTextsAsTheyAreMeant) {
  const struct {
    const char* data;
    int32_t access, shared, unread;
  } kCases[] = {{"true", 0, 1, 9}, {"True", 1, 1, 9}, {"0", 1, 0, 0}, {"12", 1, 12, 12}};
  for (const auto& c : kCases) {
    ResponseEx reply;
    reply.set_data(c.data);
    PBXQueryIPAccessControl access;
    PBXShareVoicemailRequest shared;
    PBXQueryUnReadVoicemailCountRequest unread;
    unread.unreadCount = 9;
    Read(access, reply);
    Read(shared, reply);
    Read(unread, reply);
    EXPECT_EQ(access.accessResult, c.access) << c.data;
    EXPECT_EQ(shared.shareResult, c.shared) << c.data;
    EXPECT_EQ(unread.unreadCount, c.unread) << c.data;
  }
  ResponseEx reply;
  reply.set_data("older");
  PBXQueryVoicemailTranscriptRequest transcript;
  transcript.transcriptIntField2 = 4;
  Read(transcript, reply);
  EXPECT_EQ(transcript.transcriptText, "older");
  EXPECT_EQ(transcript.transcriptIntField2, 4);
  reply.mutable_voicemailtranscript()->set_text("new");
  Read(transcript, reply);
  EXPECT_EQ(transcript.transcriptText, "new");
  EXPECT_EQ(transcript.transcriptIntField2, 0);

  PBXFileDownloadTokenRequest token;
  for (const auto& [time, ms] :
       std::map<std::string, int64_t>{{"2024-05-01T10:20:30.400Z", 1714558830400},
                                      {"2024-05-01T10:20:30Z", 1714558830000},
                                      {"2024-05-01", 0},
                                      {"", 0}}) {
    reply.mutable_forwardfiletoken()->set_expiretime(time);
    Read(token, reply);
    EXPECT_EQ(token.expireTime.ToTimeTInMS(), ms) << time;
  }
}

TEST(PhoneReplies, DescribeDevicesAndTheirUsers) {
  const struct {
    const char *maker, *kind;
    const char* model;  // null: absent
  } kCases[] = {{"M", "K", "M K"}, {"M", "", "M"}, {"", "K", ""}, {"M", nullptr, nullptr}};
  ResponseEx reply;
  for (const auto& c : kCases) {
    auto& model = *reply.mutable_devicesyncex()->add_devicelist()->mutable_phonemodel();
    model.set_manufacturername(c.maker);
    if (c.kind) model.set_modelname(c.kind);
  }
  PBXQueryRemoteDeviceList r;
  Read(r, reply);
  for (size_t i = 0; i < std::size(kCases); ++i) {
    EXPECT_EQ(r.devices[i].model.present, kCases[i].model != nullptr);
    EXPECT_EQ(r.devices[i].model.value, kCases[i].model ? kCases[i].model : "");
  }

  auto& member = *reply.mutable_bargemonitorwhisperex()->add_members();
  member.set_action(1);
  member.add_members()->set_action(2);
  member.mutable_members(0)->add_members();
  PBXQueryBMWRequest watched;
  Read(watched, reply);
  EXPECT_EQ(watched.bmwMembers[0].action.value, 1);
  EXPECT_FALSE(watched.bmwMembers[0].members[0].action.present);
  EXPECT_THAT(watched.bmwMembers[0].members[0].members, IsEmpty());
}

}  // namespace
