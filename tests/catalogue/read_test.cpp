// Every reply of the catalogue as its owner sees it.
#include <gtest/gtest.h>
#include <response.pb.h>

#include "areas/catalogue/catalogue.h"
#include "catalogue/account.h"
#include "catalogue/branding.h"
#include "catalogue/chat.h"
#include "catalogue/contacts.h"
#include "catalogue/events.h"
#include "catalogue/files.h"
#include "catalogue/join.h"
#include "catalogue/meeting.h"
#include "catalogue/rooms.h"
#include "catalogue/settings.h"
#include "catalogue/tokens.h"
#include "core/hub_core.h"
#include "core/key_service.h"
#include "tests/support/started_host.h"

namespace {

using com::norvane::webapp::proto::Response;
using NV_webservice::httprequest::CHttpRequest;

class ReadReplies : public StartedHost {
 protected:
  ReadReplies() { AddCatalogue(core.typedRequests); }

  /// Status 0: there was no connection. Returns the result.
  int32_t Read(BaseRequest& typed, int status, const std::string& body,
               const std::vector<Welm::CStringT>& headers = {}) {
    CHttpRequest request(888, "https://gov.example/", 0);
    request.EnableResponseHeaders();
    NV_webservice::httprequest::HttpReply answer;
    answer.status = status;
    answer.body = body;
    answer.headerLines = headers;
    request.SetReply(answer);
    Reply reply(request, status == 0);
    core.typedRequests.Read(typed, reply);
    return typed.m_result;
  }
  int32_t Read(BaseRequest& typed, const Response& message) {
    return Read(typed, 200, message.SerializeAsString());
  }

  HubCore core;
};

TEST_F(ReadReplies, JudgeTheResultByTheRuleOfTheRequest) {
  struct Case {
    std::unique_ptr<BaseRequest> typed;
    int status;
    std::string body;
    int32_t result;
  };
  const auto made = [](auto* typed) { return std::unique_ptr<BaseRequest>(typed); };
  Case cases[] = {
      {made(new ConfInviteesRequest), 404, "", 100000404},
      {made(new ConfInviteesRequest), 200, "<html>", 100},
      {made(new NakClientRequest), 0, "", 5003},
      {made(new NakClientRequest), 200, "", 5002},
      {made(new NakClientRequest), 200, R"({"errorCode":7,"errorMessage":"m"})", 7},
      {made(new HdJmakRequest), 500, "{}", 5002},
      {made(new HdJmakRequest), 0, "", 5002},
      {made(new JmakRequest), 200, R"({"code":-1,"jmak":"j"})", 5002},
      {made(new LobbyRemoveChatRequest), 200, R"({"success":true})", 0},
      {made(new LobbyRemoveChatRequest), 200, R"({"success":1})", 5002},
      {made(new LobbyRefreshTokenRequest), 500, R"({"lobbyWindowToken":"t"})", 0},
      {made(new LobbyRefreshTokenRequest), 0, "", 5003},
      {made(new LobbyLogoutRequest), 404, "", 404},
      {made(new LobbyLogoutRequest), 502, R"({"code":0})", 5002},
      {made(new PreLobbyTrackingRequest), 200, R"({"code":3})", 3},
      {made(new JoinCheckRequest), 200, "<html>", 5002},
      {made(new SessionPreviewRequest), 200, "<html>", 5002},
      {made(new SessionPreviewRequest), 200, "", 0},
      {made(new DownloadIcsRequest), 400, "x", 1204},
      {made(new DownloadIcsRequest), 200, "x", 5002},
      {made(new DownloadIcsRequest), 201, "x", 0},
      {made(new DasDocumentRequest), 200, "{}", 200},
      {made(new DasDocumentRequest), 200, "<html>", 5002},
      {made(new DasDocumentRequest), 0, "", 5003},
      {made(new MCC_SyncParticipantRequest), 490, "{}", 490},
      {made(new MCC_SyncParticipantRequest), 200, "", -1},
      {made(new QeConfigsRequest), 200, Response().SerializeAsString(), 200},
      {made(new QeConfigsRequest), 404, "", 404},
      {made(new TextApiRequest), 500, R"({"code":4,"reason":"r"})", 0},
      {made(new TextApiRequest), 500, "<html>", 5002},
      {made(new AppMeshRequest), 500, "{}", 5002},
      {made(new RoomListRequest), 200, R"({"page_size":5})", 100000200},
      {made(new RoomConnectionInfoRequest), 403, R"({"code":4031})", 4031},
      {made(new RoomConnectionInfoRequest), 403, R"({"code":0})", 100000403},
      {made(new EventPullRequest), 200, "", 5002},
      {made(new ChatModerationNotifyRequest), 200, "\n {\"errorCode\":1}", 0},
      {made(new E2EKmsRefreshTokenRequest), 200, "<html>", 5002},
      {made(new E2EKmsRefreshTokenRequest), 200, "", 5002},
      {made(new E2EKmsRefreshTokenRequest), 200, R"({"result":1001})", 1001},
      {made(new E2EKmsRefreshTokenRequest), 200, R"({"result":0,"data":{"token":"t"}})", 5002},
  };
  for (const Case& c : cases) {
    EXPECT_EQ(Read(*c.typed, c.status, c.body), c.result)
        << c.typed->m_typedRequestId << ": " << c.status << " " << c.body;
  }
}

TEST_F(ReadReplies, OfEvents) {
  CalendarEventsQueryRequest query;
  EXPECT_EQ(Read(query, 200, R"({"code":0,"data":[{"topic":"no id"},{"eventId":"e","allDay":true,
      "customProperties":{"EffectiveRights":"[read, write,,free/busy]"}}]})"),
            0);
  ASSERT_EQ(query.m_events.size(), 1u);
  EXPECT_TRUE(query.m_events[0].m_isAllDay);
  EXPECT_EQ(query.m_events[0].m_effectiveRights,
            (std::vector<Welm::CStringT>{"read", "write", "", "free/busy"}));
  EXPECT_EQ(Read(query, 200, R"({"code":1001,"message":"m"})"), 1001);
  EXPECT_EQ(query.m_message, "m");
  EXPECT_EQ(Read(query, 200, R"({"code":"0","data":[]})"), 5002);

  CalendarBatchEventsQueryRequest batch;
  EXPECT_EQ(Read(batch, 200, R"({"code":0,"data":[{"clientId":"c","events":[{"eventId":"e"}]}]})"),
            0);
  ASSERT_EQ(batch.m_clients.size(), 1u);
  EXPECT_EQ(batch.m_clients[0].m_code, -1);
  EXPECT_EQ(batch.m_clients[0].m_events.size(), 1u);

  CalendarEventCreateRequest create;
  EXPECT_EQ(Read(create, 200, R"({"code":0,"data":{"topic":"t"}})"), 5002);
  DeskEventWriteRequest write;
  EXPECT_EQ(Read(write, 200, R"({"code":0,"data":false})"), 5002);
  EXPECT_EQ(Read(write, 200, R"({"code":0,"data":true})"), 0);
}

TEST_F(ReadReplies, OfJoining) {
  HdJmakRequest link;
  EXPECT_EQ(Read(link, 200, R"({"code":0,"jmak":"j","url":"u"})"), 0);
  EXPECT_EQ(link.m_reply.m_jmak.Reveal(), "j");
  EXPECT_EQ(Read(link, 200, R"({"code":9,"errorTitle":"t"})"), 9);
  EXPECT_TRUE(link.m_reply.m_url.empty());
  EXPECT_EQ(link.m_reply.m_errorTitle, "t");

  JoinCheckRequest check;
  check.m_items = {{"a", "", true}, {"b", ""}, {"b", ""}};
  Read(check, 200, R"([{"key":"a","status":"0"},{"key":"b","status":"x"}])");
  EXPECT_FALSE(check.m_items[0].m_isChecked);
  EXPECT_TRUE(check.m_items[1].m_isChecked);
  EXPECT_FALSE(check.m_items[2].m_isChecked);

  SaveBoRequest rooms;
  Read(rooms, 200, R"({"errorCode":3})");
  EXPECT_EQ(rooms.m_errorCode, 0);
  Read(rooms, 200, R"({"status":false,"errorCode":3})");
  EXPECT_EQ(rooms.m_errorCode, 3);

  SessionPreviewRequest preview;
  Read(preview, 200, "<html>");
  Read(rooms, 200, "<html>");
  EXPECT_EQ(preview.m_message, "parse json error!");
  EXPECT_EQ(rooms.m_errorMessage, "parse json error!");
  Read(preview, 200, R"({"code":0})");
  Read(rooms, 200, R"({"status":true})");
  EXPECT_EQ(preview.m_message + rooms.m_errorMessage, "") << "of the last reply";
}

TEST_F(ReadReplies, OfRooms) {
  Response reply;
  reply.set_result(0);
  reply.set_qhkey("old");
  reply.set_qhkeychars("new");
  auto& profile = *reply.mutable_profile();
  profile.add_rooms()->set_roomjid("j");
  profile.mutable_qhencwithgcminfo()->set_boolvalue2(true);
  for (const char* domain : {"a", "b"}) {
    auto& option = *profile.add_keyvaloptions67();
    option.set_key("domain");
    option.set_val(domain);
  }
  profile.add_keyvaloptions67()->set_key("room_jid");

  MyRoomsRequest mine;
  Read(mine, reply);
  Read(mine, reply);
  ASSERT_EQ(mine.m_rooms.size(), 2u);
  EXPECT_TRUE(mine.m_rooms[0].roomJid.present);
  EXPECT_FALSE(mine.m_rooms[0].roomName.present);

  RoomInfoRequest info;
  Read(info, reply);
  EXPECT_EQ(info.m_roomKey.Reveal(), "new");
  EXPECT_EQ(info.m_domain, "b");
  EXPECT_TRUE(info.m_info.gcmFlag2);
  EXPECT_FALSE(info.m_info.gcmFlag3);

  RoomListRequest list;
  const std::string page = R"({"page_size":20,"next_page_token":"n","rooms":[1,{"id":"i"}]})";
  EXPECT_EQ(Read(list, 200, page), 0);
  EXPECT_EQ(Read(list, 200, page), 0);
  EXPECT_EQ(list.m_rooms.size(), 2u);
  EXPECT_EQ(list.m_nextPageToken, "n");
}

TEST_F(ReadReplies, OfMeetings) {
  Response reply;
  reply.set_result(0);
  auto& invitee = *reply.mutable_invitees()->add_invitees();
  invitee.set_inviteetype(7);
  invitee.set_displayname("Ann");
  reply.mutable_meeting()->add_inviteitems()->set_inviteeid("no key");
  auto& invited = *reply.mutable_meeting()->add_inviteitems();
  invited.set_inviteeid("i");
  invited.set_iak("k");
  for (const char* value : {"1", "2"}) {
    auto& option = *reply.add_keyvaloptions54();
    option.set_key("action_id");
    option.set_val(value);
  }

  ConfInviteesRequest invitees;
  Read(invitees, reply);
  ASSERT_EQ(invitees.m_invitees.size(), 1u);
  EXPECT_EQ(invitees.m_invitees[0].kind, 0);
  InviteeCredentialRequest credentials;
  credentials.m_credentials = {{"old", "x"}};
  Read(credentials, reply);
  EXPECT_EQ(credentials.m_credentials, (std::map<Welm::CStringT, Welm::CStringT>{{"i", "k"}}));
  MoveMeetingRequest move;
  Read(move, reply);
  EXPECT_EQ(move.m_actionId, "1");
}

TEST_F(ReadReplies, OfAnotherClusterOnlyForTheSignedInUser) {
  Response reply;
  reply.set_result(0);
  reply.set_xmpptoken("x");
  auto& key = *reply.mutable_profile()->add_keyvaloptions67();
  key.set_key("qak");
  key.set_val("new key");
  core.user.id = "u";
  ClusterSwitchRequest other, own;
  other.m_id = "U";
  own.m_id = "u";
  Read(other, reply);
  EXPECT_TRUE(other.m_xmppToken.IsEmpty());
  EXPECT_TRUE(core.session.GetMemo(kWebSessionMemo).m_value.IsEmpty());
  Read(own, reply);
  EXPECT_EQ(own.m_xmppToken.Reveal(), "x");
  EXPECT_EQ(own.m_keys.qak.Reveal(), "new key");
  EXPECT_EQ(core.session.GetMemo(kWebSessionMemo).m_value.Reveal(), "new key");

  reply.clear_profile();
  reply.set_qurotoken("w");
  Read(own, reply);
  EXPECT_EQ(own.m_keys.webToken.Reveal() + core.user.webToken.Reveal(), "ww");
}

TEST_F(ReadReplies, OfBrandingAndNotices) {
  Response reply;
  reply.set_result(0);
  reply.add_nametagtemplates()->set_textcolor("red");
  auto& scene = *reply.mutable_webinarpslproto()->add_scenes();
  scene.set_state(2);
  scene.add_extensions()->set_value("no key");
  scene.add_extensions()->set_key("");
  auto& dialog = *reply.mutable_clientmarketingdialog();
  dialog.mutable_cta()->mutable_secondary()->set_text("Later");

  LoadSessionBrandingRequest branding;
  Read(branding, reply);
  ASSERT_EQ(branding.m_nameTags.size(), 1u);
  PslScenesRequest scenes;
  Read(scenes, reply);
  ASSERT_EQ(scenes.m_scenes.size(), 1u);
  EXPECT_EQ(scenes.m_scenes[0].extensions.size(), 1u) << "the one with an empty key";
  MarketNoticeDialogRequest notice;
  notice.m_dialog.lightImages = {"old"};
  Read(notice, reply);
  EXPECT_TRUE(notice.m_dialog.lightImages.empty());
  EXPECT_EQ(notice.m_dialog.buttons.secondary.text, "Later");
}

TEST_F(ReadReplies, OfChats) {
  ChatThreadQueryRequest threads;
  Read(threads, 200, R"({"status":true,"result":[{"thread_t":"100"},{"thread_t":17}]})");
  ASSERT_EQ(threads.m_threads.size(), 2u);
  EXPECT_EQ(threads.m_threads[0].m_threadTime, 100);
  EXPECT_EQ(threads.m_threads[1].m_threadTime, 0);

  AppsSignalRequest apps;
  Read(apps, 200, R"({"title":"t","list":[{"scopes":["a",1],"accessedBy":[{"id":"u"},{}]}]})");
  ASSERT_EQ(apps.m_apps.size(), 1u);
  EXPECT_EQ(apps.m_apps[0].m_scopes.size(), 1u);
  EXPECT_EQ(apps.m_apps[0].m_accessedBy.size(), 1u);

  PersonalContactRequest contact;
  EXPECT_EQ(Read(contact, 200, R"({"errorCode":5,"result":{"jid":"j","x":"y"}})"), 0);
  EXPECT_EQ(contact.m_contact.size(), 1u);
}

TEST_F(ReadReplies, OfSettings) {
  Response reply;
  reply.set_result(3001);
  auto& profile = *reply.mutable_profile();
  profile.mutable_messengeroptions()->set_int64value28(5);
  profile.add_int64values191(1);
  for (const char* feature : {"f", "g"}) {
    auto& option = *profile.add_optionschangedkvs();
    option.set_key("k");
    option.add_featureids(feature);
  }
  for (const int32_t type : {1, 2, 3}) {
    reply.mutable_cmpolicies()->add_policies()->set_int32value8(type);
  }
  for (const char* key : {"1", "10", "5"}) {
    auto& option = *reply.add_keyvaloptions75();
    option.set_key(key);
    option.set_val(key);
  }

  reply.mutable_classifications()->add_items()->set_id("c");

  GetClassificationsRequest classifications;
  EXPECT_EQ(Read(classifications, reply), 3001);
  EXPECT_EQ(classifications.m_classifications.items.size(), 1u);

  GetWebSettingsRequest settings;
  settings.m_field191 = {7, 8};
  EXPECT_EQ(Read(settings, reply), 3001);
  EXPECT_EQ(settings.m_messengerOption28, 5);
  EXPECT_FALSE(settings.m_messengerOption7);
  EXPECT_EQ(settings.m_field191, (std::vector<int64_t>{1}));
  EXPECT_EQ(settings.m_changedOptions["k"].size(), 2u);
  EXPECT_EQ(settings.m_chatPolicies.size(), 1u);
  EXPECT_EQ(settings.m_meetingPolicies.size(), 1u);
  EXPECT_EQ(settings.m_setting1, "1");
}

TEST_F(ReadReplies, OfTokensAndFiles) {
  OAuthRefreshTokenRequest refresh;
  refresh.m_refreshToken = "old";
  EXPECT_EQ(Read(refresh, 200, R"({"access_token":"a","expires_in":5})"), 0);
  EXPECT_EQ(refresh.m_refreshToken.Reveal(), "old");
  E2EKmsRefreshTokenRequest keys;
  Read(keys, 200, R"({"result":0,"data":{"token":"t"}})");
  EXPECT_TRUE(keys.m_newToken.IsEmpty());

  Response reply;
  reply.set_result(0);
  reply.mutable_profile()->set_officegraphaccesstoken("g");
  reply.mutable_pelkawebtoken()->mutable_userpermission()->add_item("p");
  EwsTokenRequest graph;
  Read(graph, reply);
  EXPECT_EQ(graph.m_token.accessToken.Reveal(), "g");
  IssuePermissionForClientRequest permission;
  Read(permission, reply);
  EXPECT_EQ(permission.m_permission.permissions.size(), 1u);

  FileUploadRequest upload;
  EXPECT_EQ(Read(upload, 200, "", {"quro-file-id: f1"}), 0);
  EXPECT_EQ(upload.m_fileId, "f1");
  CheckVanityUrlRequest vanity;
  vanity.m_vanityUrl = "V.example";
  reply.set_ssovanityurl("v.example");
  Read(vanity, reply);
  EXPECT_FALSE(vanity.m_matches);
}

}  // namespace
