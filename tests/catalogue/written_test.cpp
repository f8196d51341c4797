// Every request of the catalogue as it leaves.
#include <gtest/gtest.h>

#include "areas/catalogue/catalogue.h"
#include "catalogue/account.h"
#include "catalogue/branding.h"
#include "catalogue/chat.h"
#include "catalogue/contacts.h"
#include "catalogue/devices.h"
#include "catalogue/events.h"
#include "catalogue/files.h"
#include "catalogue/join.h"
#include "catalogue/log_uploads.h"
#include "catalogue/meeting.h"
#include "catalogue/rooms.h"
#include "catalogue/settings.h"
#include "catalogue/tokens.h"
#include "core/hub_core.h"
#include "core/key_service.h"
#include "requests/draft.h"
#include "tests/support/started_host.h"
#include "tests/support/written_request.h"
#include "web_service_host_app.h"

namespace {

struct Case {
  std::unique_ptr<BaseRequest> typed;
  std::string written;  // empty: it is refused
};

template <class Request>
Case When(void (*fill)(Request&), const std::string& written) {
  auto typed = std::make_unique<Request>();
  fill(*typed);
  return {std::move(typed), written};
}

struct ClientApp : INVWebServiceHostApp {
  Welm::CStringT GetUserText() override { return "ann"; }
  Welm::CStringT GetMacAddressHash() override { return "h4sh"; }
  Welm::CStringT GetFileServerURL(int32_t, int32_t) override { return "https://files.example/"; }
  Welm::CStringT GetStoredServerSelectorText() override { return "https://async.example"; }
};

/// Each service has a server of its own, so that none can be taken for another.
ServerDomainInfo ServersOf(const std::string& whose) {
  return {.file = "file" + whose,
          .async = "async" + whose,
          .webDomain = "web" + whose,
          .logDomain = "log" + whose,
          .meetingDomain = "meeting" + whose,
          .monitorDomain = "monitor" + whose,
          .pbxWebDomain = "pbx" + whose,
          .nwsDomain = "nws" + whose,
          .onQuroDomain = "onquro" + whose,
          .emailDomain = "email" + whose,
          .dasJoinDomain = "docs" + whose,
          .xaigDomain = "xaig" + whose,
          .quroEventsTabUrl = "events" + whose};
}

class WrittenRequests : public StartedHost {
 protected:
  WrittenRequests() {
    core.context.SetWebServer("https://web.example");
    core.context.m_pAppInstance = &app;
    core.context.SetDomainRecord(0, ServersOf(".user.example"));
    core.context.SetDomainRecord(1, ServersOf(".room.example"));
    core.user.urls.webDomain = "https://own.example";
    core.useStoredServerURL = 1;
    AddCatalogue(core.typedRequests);
  }
  void Expect(const std::vector<Case>& cases) {
    for (const Case& c : cases) {
      const RequestPtr request = core.typedRequests.Build(*c.typed);
      const std::string written = request ? Written(core.context, *request) : "";
      EXPECT_EQ(written, c.written) << c.typed->m_typedRequestId;
    }
  }
  ClientApp app;
  HubCore core;
};

const MeetingPass kPass{"123", "ut", "t"};

TEST_F(WrittenRequests, OfMeetings) {
  std::vector<Case> cases;
  cases.push_back(When<ProfileAmendmentRequest>(
      [](auto& r) {
        r.m_parameters = {{"a", 5}, {"", 7}};
      },
      "POST https://web.example/pamendment [cv=6.1 "
      "(2)&intParamsCallAPI=5;7;&stringParamsCallAPI=a;]"));
  cases.push_back(
      When<ConfUpgradeRequest>([](auto& r) { r.m_token = "t"; },
                               "POST https://meeting.room.example/conf/upgrade [cv=6.1 (2)&tk=t]"));
  cases.push_back(When<ConfUpgradeRequest>([](auto&) {}, ""));
  cases.push_back(
      When<CmrChkpriRequest>([](auto& r) { r.m_meetingNumber = "123"; },
                             "POST https://meeting.room.example/cmr/chkpri [cv=6.1 (2)&mn=123]"));
  cases.push_back(When<ConfAmendmentRequest>(
      [](auto& r) {
        r.m_meetingId = "m";
        r.m_features = {{"f", -5}, {"g", 1}};
      },
      "POST https://web.example/conf/amendment [cv=6.1 (2)&feature_flag=f:-5&meeting_id=m]"));
  cases.push_back(When<ConfAmendmentRequest>(
      [](auto& r) {
        r.m_meetingId = "m";
        r.m_features = {{"f", {}}, {"g", 1}};
      },
      ""));
  cases.push_back(When<SpotActiveMembersRequest>(
      [](auto& r) { r.m_spotId = "s"; },
      "POST https://own.example/conf/spot/active_members [cv=6.1 (2)&spotId=s]"));
  cases.push_back(When<CopyInvitationRequest>(
      [](auto&) {}, "POST https://web.example/im/contact/copyInvitation [cv=6.1 (2)]"));
  cases.push_back(When<InviteeCredentialRequest>(
      [](auto& r) {
        r.m_meetingNumber = "123";
        r.m_userIds = {"a", "b"};
        r.m_source = InviteeCredentialRequest::kPhone;
      },
      "POST https://meeting.room.example/conf/invitee/credential [cv=6.1 "
      "(2)&from=PHONE&mn=123&uid=a,b]"));
  cases.push_back(When<MoveMeetingRequest>(
      [](auto& r) {
        r.m_deviceCode = "d";
        r.m_meetingNumber = 123;
      },
      "POST https://web.example/qp/movemeeting [cv=6.1 "
      "(2)&dspc=d&force_accept=0&meeting_number=123]"));
  cases.push_back(When<LeaveMeetingRequest>(
      [](auto& r) { r.m_jid = "j"; },
      "POST https://web.example/qp/leavemeeting [cv=6.1 (2)&isEndMeeting=false&jid=j]"));
  cases.push_back(When<LeaveMeetingRequest>([](auto&) {}, ""));
  cases.push_back(When<ConfInviteesRequest>(
      [](auto& r) { r.m_meetingNumber = "123"; },
      "POST https://web.example/conf/invitees [cv=6.1 (2)&mn=123&occurrenceTime=0]"));
  cases.push_back(When<ConfSubscribeRequest>(
      [](auto& r) { r.m_occurrenceTime = 9; },
      "POST https://web.example/conf/subscribe [cv=6.1 (2)&occurrenceTime=9]"));
  cases.push_back(When<PelkaRecordingRequest>(
      [](auto& r) {
        r.m_meetingNumber = "123";
        r.m_userToken = "ut";
        r.m_checked = "1";
      },
      "POST https://meeting.room.example/conf/pelkaRecording [checked=1&cv=6.1 "
      "(2)&mn=123&utk=ut]"));
  cases.push_back(When<DownloadIcsRequest>([](auto& r) { r.m_meetingNumber = -5; },
                                           "GET https://web.example/conf/download/ics?mn=-5"));
  cases.push_back(When<DasDocumentRequest>(
      [](auto& r) {
        r.m_documentId = "a/d";
        r.m_accessToken = "at";
      },
      "GET https://nws.user.example/nws/das/api/v1/documents/a%2Fd <qak: at>"));
  Expect(cases);
}

TEST_F(WrittenRequests, AboutOthers) {
  std::vector<Case> cases;
  cases.push_back(When<ProfileByJidRequest>(
      [](auto& r) { r.m_jid = "j"; },
      "POST https://own.example/profile/proto/getbyjid [cv=6.1 (2)&jid=j]"));
  cases.push_back(When<ManagerByJidRequest>(
      [](auto& r) { r.m_jid = "j"; },
      "POST https://own.example/profile/proto/getManagerInfoByjid [cv=6.1 (2)&jid=j]"));
  cases.push_back(When<ChatModerationPolicyRequest>(
      [](auto& r) { r.m_kind = ChatModerationPolicyRequest::kChat; },
      "POST https://own.example/profile/get?cv=6.1%20%282%29 "
      "9a0112696d5f636861745f6d6f6465726174696f6e"));
  cases.push_back(When<ChatModerationPolicyRequest>([](auto& r) { r.m_kind = 7; }, ""));
  cases.push_back(When<BatchSearchContactsRequest>(
      [](auto& r) {
        r.m_conditions = "a@example";
        r.m_productName = "p";
      },
      R"(POST https://own.example//im/batch/contact/exact_query [clientTrackingParams={"clientOsName":"mac","clientProductName":"p"}&conditions=a@example&options=0])"));
  cases.push_back(When<WebContactSearchRequest>([](auto& r) { r.m_key = "an"; }, ""));
  cases.push_back(When<WebContactSearchRequest>(
      [](auto& r) {
        r.m_key = "ann";
        r.m_productName = "p";
      },
      R"(POST https://own.example/im/contact/query [clientTrackingParams={"clientOsName":"mac","clientProductName":"p"}&cv=6.1 (2)&key=ann&phoneNumber=ann])"));
  cases.push_back(When<ClusterSwitchRequest>(
      [](auto& r) {
        r.m_clusterUrl = "https://cluster.example";
        r.m_id = "u";
        r.m_token = "t";
      },
      "POST https://cluster.example/clusterswitch [cv=6.1 (2)&id=u&tk=t]"));
  cases.push_back(When<ClusterSwitchRequest>([](auto& r) { r.m_id = "u"; }, ""));
  Expect(cases);
}

TEST_F(WrittenRequests, OfTheWayIntoMeetings) {
  std::vector<Case> cases;
  cases.push_back(When<JmakRequest>(
      [](auto& r) {
        r.m_eventId = "e";
        r.m_ticketId = "t";
        r.m_lobby = {"wt", "https://lobby.quro.example/x/y"};
      },
      R"(POST https://lobby.quro.example/clientapi/v1/jmak {"eventId":"e","ticketId":"t"} <cv: 6.1 (2)> <x-lobby-window-token: wt>)"));
  cases.push_back(When<LobbyRemoveChatRequest>(
      [](auto& r) { r.m_reportBody = "{\"a\":[1]}"; },
      R"(POST https://onquro.user.example/clientapi/v1/lobby/removeChat {"action":0,"channelJid":"","fileId":[],"hasComment":0,"messageJid":"","messageTS":0,"messageType":"","organizerId":"","organizerJid":"","posterId":"","reportBody":{"a":[1]},"reportToQuro":0,"threadJid":"","threadTS":0,"threadType":"","txId":""})"));
  cases.push_back(When<JoinCheckRequest>(
      [](auto& r) {
        r.m_items = {{"k", "u"}};
      },
      R"(POST https://onquro.user.example/clientapi/v1/join/check {"data":[{"key":"k","url":"u"}]})"));
  cases.push_back(When<JoinCheckRequest>([](auto&) {}, ""));
  cases.push_back(When<LobbyBackJmakRequest>(
      [](auto& r) { r.m_uniqueId = "u"; },
      R"(POST https://onquro.user.example/clientapi/v1/lobby/back/jmak {"meetingNumber":"","uniqueId":"u","url":""} <cv: 6.1 (2)>)"));
  cases.push_back(When<LobbyRefreshTokenRequest>(
      [](auto& r) {
        r.m_baseUrl = "lobby.example/x";
        r.m_guestAccessToken = "g";
      },
      "POST https://lobby.example/x/clientapi/v1/lobby/refresh/token null <x-lobby-window-token: > "
      "<x-guest-access-token: g>"));
  cases.push_back(When<LobbyRefreshTokenRequest>(
      [](auto& r) {
        r.m_baseUrl = "lobby.example";
        r.m_lobby = {.m_windowToken = "w", .m_url = "not a url"};
      },
      "POST https://lobby.example/clientapi/v1/lobby/refresh/token null "
      "<x-lobby-window-token: w>"));
  cases.push_back(When<FileAccessTokenRequest>(
      [](auto& r) { r.m_fileId = "f"; },
      R"(POST https://web.example/clientapi/v1/file/accessToken {"fileId":"f","source":""} <x-lobby-window-token: >)"));
  cases.push_back(
      When<LobbyLogoutRequest>([](auto& r) { r.m_authToken = "at"; },
                               "POST https://onquro.user.example/clientapi/v1/lobby/logout null "
                               "<X-Auth-Token: at> <cv: 6.1 (2)>"));
  cases.push_back(When<SessionPreviewRequest>(
      [](auto&) {},
      R"(POST https://onquro.user.example/clientapi/v1/session_preview {"action":0,"meetingNumber":""} <Authorization: Bearer >)"));
  cases.push_back(When<PreLobbyTrackingRequest>(
      [](auto& r) { r.m_trackingId = "T"; },
      R"(POST https://onquro.user.example/clientapi/v1/pre/lobby/tracking {"extMsg":"","lobbyUrl":"","progressCode":0,"status":0} <x-qm-trackingid: T> <cv: 6.1 (2)>)"));
  Expect(cases);

  core.context.m_previewServerURL = "https://preview.example//";
  cases.clear();
  cases.push_back(When<SessionPreviewRequest>(
      [](auto& r) { r.m_action = 2; },
      R"(POST https://preview.example/clientapi/v1/session_preview {"action":2,"meetingNumber":""} <Authorization: Bearer >)"));
  Expect(cases);

  HdJmakRequest link;
  link.m_meetingLink = "https://quro.example/j/1";
  link.m_baseUrl = "own.example";
  const RequestPtr request = core.typedRequests.Build(link);
  const std::string id = request->GetTrackingID();
  EXPECT_EQ(id.size(), 35u);
  EXPECT_EQ(id.find_first_not_of("0123456789abcdef", 3), id.npos) << id;
  EXPECT_NE(Written(core.context, *request).find("<x-qm-trackingid: " + id + ">"), id.npos);
}

TEST_F(WrittenRequests, OfRoomsAndEvents) {
  std::vector<Case> cases;
  cases.push_back(When<MyRoomsRequest>([](auto&) {}, "POST https://web.example/qp/my/rooms"));
  cases.push_back(When<RoomInfoRequest>([](auto& r) { r.m_jid = "j"; },
                                        "POST https://web.example/qp/roominfo/get 5205480052016a"));
  cases.push_back(When<RoomInfoRequest>([](auto&) {}, ""));
  cases.push_back(When<NakClientRequest>(
      [](auto& r) {
        r.m_jid = "j";
        r.m_source = "s";
      },
      "POST https://web.example/nws/common/1.0/nak/client [jid=j&src=s]"));
  cases.push_back(When<PairedActionRequest>(
      [](auto& r) {
        r.m_deviceCode = "d";
        r.m_action = 3;
      },
      R"(POST https://web.example/nws/qh/1.0/core/qp/paired/action {"dspc":"d","type":"3"})"));
  cases.push_back(When<PairedActionRequest>(
      [](auto& r) {
        r.m_deviceCode = "d";
        r.m_action = 7;
      },
      R"(POST https://web.example/nws/qh/1.0/core/qp/paired/action {"dspc":"d"})"));
  cases.push_back(When<RoomConnectInfoRequest>(
      [](auto& r) {
        r.m_accessToken = "at";
        r.m_deviceId = "d";
        r.m_clientType = "c";
      },
      "POST https://web.example/nws/qh/1.0/core/room/connect/info [clientType=c&deviceId=d] "
      "<authorization: Bearer at>"));
  cases.push_back(When<RoomListRequest>(
      [](auto& r) {
        r.m_kind = RoomListRequest::kRooms;
        r.m_pageSize = 50;
        r.m_nextPageToken = "n%3D";
        r.m_bearerToken = "b";
      },
      "GET https://api.example/v2/rooms?type=QuroRoom&page_size=50&next_page_token=n%3D"));
  cases.push_back(When<RoomListRequest>([](auto& r) { r.m_bearerToken = "b"; },
                                        "GET https://api.example/v2/rooms?page_size=0"));
  cases.push_back(When<RoomConnectionInfoRequest>(
      [](auto& r) {
        r.m_way = RoomConnectionInfoRequest::kInternet;
        r.m_roomId = "a/b%2B";
        r.m_deviceId = "d%2B";
        r.m_bearerToken = "b";
      },
      "GET https://api.example/v2/rooms/a%2Fb%2B/sdk_connection_info?type=WAN&device_id=d%2B"));
  cases.push_back(When<CalendarEventsQueryRequest>(
      [](auto& r) { r.m_clientId = "a b"; },
      "GET https://web.example/nws/calendar/1.0/events?clientId=a%20b"));
  cases.push_back(When<CalendarBatchEventsQueryRequest>(
      [](auto& r) {
        r.m_clientIds = {"a b", "c@x"};
        r.m_period.m_startTime = "2024-01-02T03:04:05Z";
      },
      "GET "
      "https://web.example/nws/calendar/1.0/batch/"
      "events?clientList=a%20b&clientList=c%40x&startTime=2024-01-02T03%3A04%3A05Z"));
  cases.push_back(When<CalendarEventCreateRequest>(
      [](auto& r) {
        r.m_clientId = "a b";
        r.m_attendees = {"x"};
        r.m_customProperties = {{"k", "v"}};
      },
      R"(POST https://web.example/nws/calendar/1.0/events {"attendees":["x"],"clientId":"a b","customProperties":{"k":"v"},"endTime":"","startTime":""})"));
  cases.push_back(When<CalendarEventDeleteRequest>(
      [](auto& r) {
        r.m_clientId = "c";
        r.m_eventId = "e&f";
      },
      "DELETE https://web.example/nws/calendar/1.0/events?clientId=c&eventId=e%26f"));
  cases.push_back(When<DeskEventsQueryRequest>(
      [](auto&) {}, "GET https://web.example/nws/qh/1.0/core/desk/pqh/r/events?limit=0"));
  cases.push_back(When<DeskEventWriteRequest>(
      [](auto& r) {
        r.m_eventId = "e";
        r.m_customPropertyKey = "k";
      },
      R"(POST https://web.example/nws/qh/1.0/core/desk/pqh/w/event {"eventId":"e"})"));
  cases.push_back(When<UserBookmarksRequest>(
      [](auto& r) { r.m_hashKey = "h"; },
      R"(POST https://web.example/user/bookmarks?userId= {"bookmarks":null,"hashKey":"h"})"));
  Expect(cases);
}

TEST_F(WrittenRequests, OfBrandingAndNotices) {
  std::vector<Case> cases;
  cases.push_back(When<SaveGalleryViewRequest>(
      [](auto& r) {
        r.m_pass = kPass;
        r.m_galleryOrder = "o";
      },
      "POST https://meeting.room.example/conf/saveGalleryView "
      "[number=123&order_gallery_view=o&tk=t&utk=ut]"));
  cases.push_back(When<LoadGalleryViewRequest>(
      [](auto& r) { r.m_pass = kPass; },
      "POST https://meeting.room.example/conf/loadGalleryView [number=123&tk=t&utk=ut]"));
  cases.push_back(When<LoadSessionBrandingRequest>(
      [](auto& r) { r.m_pass = kPass; },
      "POST https://meeting.room.example/conf/loadSessionBranding [number=123&tk=t&utk=ut]"));
  cases.push_back(When<UpdateSessionBrandingRequest>(
      [](auto& r) {
        r.m_pass = kPass;
        r.m_hasNameTag = r.m_hasVirtualBackground = true;
        r.m_nameTagTemplateId = "n";
        r.m_virtualBackgroundId = "v";
      },
      "POST https://meeting.room.example/conf/updateSessionBranding "
      "[nameTagTempId=n&number=123&tk=t&updateOptions=3&utk=ut&virtualBgId=v]"));
  cases.push_back(When<UpdateSessionBrandingRequest>(
      [](auto&) {},
      "POST https://meeting.room.example/conf/updateSessionBranding [updateOptions=0]"));
  cases.push_back(When<PslScenesRequest>(
      [](auto& r) { r.m_pass = kPass; },
      "POST https://meeting.room.example/conf/psl/scenes [cv=6.1 (2)&number=123&tk=t&utk=ut]"));
  cases.push_back(When<PslScenesModifyRequest>(
      [](auto& r) {
        r.m_pass = kPass;
        r.m_scenes = {{.id = "A", .state = 2}};
      },
      R"(POST https://meeting.room.example/conf/psl/scenes/modify?number=123&utk=ut&tk=t&cv=6.1%20%282%29 {"sceneList":[{"sceneId":"A","state":2}]})"));
  cases.push_back(When<PslScenesModifyRequest>(
      [](auto&) {},
      R"(POST https://meeting.room.example/conf/psl/scenes/modify?number=&utk=&tk=&cv=6.1%20%282%29 {"sceneList":null})"));
  cases.push_back(When<MarketNoticeBannerRequest>(
      [](auto& r) { r.m_countryCode = "DE"; },
      "POST https://web.example/marketnotice/client/banner [cv=6.1 (2)] <countryCode: DE>"));
  cases.push_back(When<MarketNoticeBannerCloseRequest>(
      [](auto& r) { r.m_noticeType = "t"; },
      "POST https://web.example/marketnotice/client/banner/close?id=&type=t [cv=6.1 (2)]"));
  cases.push_back(When<MarketNoticeBannerCloseRequest>(
      [](auto& r) { r.m_noticeId = "n%2B"; },
      "POST https://web.example/marketnotice/client/banner/close?id=n%2B [cv=6.1 (2)]"));
  cases.push_back(When<MarketNoticeDialogRequest>(
      [](auto& r) { r.m_dialogType = "d"; },
      "POST https://web.example/marketnotice/client/dialog [cv=6.1 (2)] <dialogType: d>"));
  Expect(cases);
}

TEST_F(WrittenRequests, OfContactsAndDevices) {
  std::vector<Case> cases;
  cases.push_back(
      When<SetPrivacyStatusRequest>([](auto& r) { r.m_deviceId = "d"; },
                                    "POST https://web.example/setprivacystatus [cv=6.1 "
                                    "(2)&deviceId=d&hash_macaddress=h4sh&userName=ann]"));
  cases.push_back(
      When<JoinCnMeetingPrivacyRequest>([](auto& r) { r.m_userName = "bob"; },
                                        "POST https://web.example/setjoincnmeetingprivacy [cv=6.1 "
                                        "(2)&hash_macaddress=h4sh&userName=bob]"));
  cases.push_back(When<SaveUserDisclaimerRequest>(
      [](auto& r) { r.m_feature = SaveUserDisclaimerRequest::kRecordingAsHost; },
      "POST https://web.example/saveUserDisclaimer [acceptRecordType=host&cv=6.1 "
      "(2)&feature=recording&status=0&userName=ann]"));
  cases.push_back(When<PersonalContactRequest>(
      [](auto& r) {
        r.m_contactId = "c";
        r.m_name = "n";
      },
      "POST https://web.example/client/user/personalContact/update [id=c]"));
  cases.push_back(When<PersonalContactRequest>(
      [](auto& r) { r.m_name = "n"; },
      "POST https://web.example/client/user/personalContact/add [name=n]"));
  cases.push_back(When<QHContactSearchRequest>(
      [](auto& r) {
        r.m_searchKey = "k";
        r.m_productName = "p";
      },
      R"(POST https://own.example/im/qh/query [clientTrackingParams={"clientOsName":"mac","clientProductName":"p"}&searchKey=k])"));
  cases.push_back(When<SpotsUserInfoRequest>(
      [](auto& r) {
        r.m_serverUrl = "https://spots.example";
        r.m_user = "u";
      },
      "GET https://spots.example/getuserinfo?property=spots <x-qm-trackingid: {id}> "
      "<Content-Type: application/json> <user: u> <level: >"));
  cases.push_back(When<AddRemoteSessionRequest>(
      [](auto& r) { r.m_meetingId = "m"; },
      "POST https://web.example/report/addRemoteSession 6a090a016d400048005000"));
  cases.push_back(When<SipPhoneStatusRequest>(
      [](auto&) {}, "POST https://web.example/sipphone/status/update?cv=6.1%20%282%29 7200"));
  cases.push_back(When<DeviceUpdateRequest>(
      [](auto& r) {
        r.m_action = DeviceUpdateRequest::kDelete;
        r.m_device.device_id = "d1";
      },
      "POST https://web.example/qp/device/delete?cv=6.1%20%282%29 7a040a026431a20100c00100"));
  cases.push_back(When<DeviceUpdateRequest>([](auto&) {}, ""));
  cases.push_back(When<RemoteControlCallbackRequest>(
      [](auto& r) {
        r.m_commandId = "c";
        r.m_join.emplace().m_roomId = "r";
      },
      "POST https://web.example/qp/callback 8a010c0a0163100042050a01721a00"));
  cases.push_back(When<CallLogRequest>(
      [](auto& r) { r.m_peerNumber = "1"; },
      "POST https://web.example/pbx/client/calllog 92010e0a00100022002a0030003a004200"));
  Expect(cases);
}

TEST_F(WrittenRequests, OfChats) {
  std::vector<Case> cases;
  cases.push_back(When<LinkPreviewRequest>(
      [](auto& r) {
        r.m_sessionId = r.m_messageGuid = r.m_sender = "s";
        r.m_recipients = {"r"};
        r.m_links = {"l"};
      },
      R"(POST https://async.example/link/preview {"from":"s","links":["l"],"messageGuid":"s","sessionId":"s","to":["r"]} <x-qm-unfurl-version: 2.0>)"));
  cases.push_back(When<LinkPreviewRequest>([](auto& r) { r.m_sessionId = "s"; }, ""));
  cases.push_back(When<MCC_SyncMessageRequest>(
      [](auto& r) {
        r.m_meetingId = "a/b+c==";
        r.m_pageSize = 20;
        r.m_lastValue = "a%20b";
      },
      "GET "
      "https://web.example/meetingCard/"
      "chatHistory?meetingId=a%2Fb%2Bc%3D%3D&pageSize=20&lastValue=a%20b <x-qm-trackingid: {id}>"));
  cases.push_back(When<MCC_SyncMessageRequest>([](auto& r) { r.m_meetingId = "m"; }, ""));
  cases.push_back(When<SM_SyncParticipantRequest>(
      [](auto& r) { r.m_meetingId = "m"; },
      "GET https://web.example/conf/cm/participants?meetingId=m&channelId=&channelType=0 "
      "<x-qm-trackingid: {id}>"));
  cases.push_back(When<ChatModerationNotifyRequest>(
      [](auto& r) {
        r.m_policyType = ChatModerationNotifyRequest::kMeeting;
        r.m_violations.resize(1);
      },
      R"(POST https://own.example/chatModerationPolicy/notify?policyType=meeting [{"content":"","eventId":"","keyword":"","meetingId":"","msgGroupType":"","msgTimestamp":"0","msgTo":"","policyId":"","recipient":"","userAction":"0","violateTime":"0"}])"));
  cases.push_back(When<ChatAttendeesQueryRequest>(
      [](auto& r) {
        r.m_meetingId = "m&x=1";
        r.m_meetingStartTime = 5;
      },
      "GET https://own.example/chat/attendees/query?meetingId=m%26x=1&meetingStartTime=5"));
  cases.push_back(When<ChatThreadQueryRequest>(
      [](auto& r) { r.m_threadIds.resize(20, "t"); },
      R"(POST https://own.example/chat/thread/query ["t","t","t","t","t","t","t","t","t","t","t","t","t","t","t","t","t","t","t","t"])"));
  cases.push_back(When<ChatThreadQueryRequest>([](auto& r) { r.m_threadIds.resize(21, "t"); }, ""));
  cases.push_back(When<AppsSignalRequest>(
      [](auto& r) {
        r.m_service = {"https://apps.example", "abc"};
      },
      "POST https://apps.example/signal/v1/apps <Authorization:abc> <X-Data-Option:3> "
      "<Content-Type: application/json>"));
  cases.push_back(When<AppLinkSignalRequest>(
      [](auto& r) {
        r.m_service.m_baseUrl = "https://apps.example";
        r.m_isReadOnly = true;
      },
      R"(POST https://apps.example/signal/v1/link {"appId":"","readonly":"true"} <X-Data-Option:3>)"));
  Expect(cases);

  GetWhiteboardpreviewInfoRequest preview;
  preview.m_baseUrl = "https://stranger.example";
  preview.m_sessionId = "s";
  const RequestPtr request = core.typedRequests.Build(preview);
  EXPECT_EQ(*request->GetRequestInfo().postData, R"({"sessionId":"","shareLinks":null})");
  EXPECT_FALSE(request->GetRequestInfo().carriesIdentity);
}

TEST_F(WrittenRequests, LeaveTheRecordOfTheHostAsItIs) {
  NotificationPullRequest pull;
  pull.m_serverUrl = "events.example";
  ASSERT_TRUE(core.typedRequests.Build(pull));
  EXPECT_EQ(pull.m_serverUrl, "events.example");
}

TEST_F(WrittenRequests, OfTheAccountAndItsTokens) {
  std::vector<Case> cases;
  cases.push_back(When<NotificationPullRequest>(
      [](auto& r) {
        r.m_serverUrl = "events.example";
        r.m_user = "u";
        r.m_ascending = true;
      },
      "POST https://events.example/notification/pull/timestamp?from=0&to=0&limit=0&pos_order=true "
      "<user: u> <Content-Type: application/json>"));
  cases.push_back(When<EventPullRequest>(
      [](auto& r) { r.m_serverUrl = "https://e.example"; },
      "POST https://e.example/event/pull/timestamp?from=0&to=0&limit=0 <user: >"));
  cases.push_back(
      When<UserBirthdayRequest>([](auto& r) { r.m_birthday = "b"; },
                                "POST https://web.example/user/birthday [birthday=b&cv=6.1 (2)]"));
  cases.push_back(When<CheckVanityUrlRequest>(
      [](auto& r) { r.m_vanityUrl = "v.example"; },
      "POST https://v.example/check_vanity_url [cv=6.1 (2)&vanity_url=v.example]"));
  cases.push_back(When<DeleteHumanAvatarRequest>(
      [](auto& r) { r.m_avatar.data = "d"; },
      "POST https://web.example/profile/human_avatar/delete 080010001800220164"));
  cases.push_back(When<IssuePermissionForClientRequest>(
      [](auto&) {}, "POST https://web.example/user/issue_permission_for_client"));
  cases.push_back(When<GetClassificationsRequest>(
      [](auto&) {}, "GET https://own.example/im/account/getAccountClassifications"));
  cases.push_back(When<OAuthAuthorizationCodeRequest>(
      [](auto& r) {
        r.m_codeVerifier = "v";
        r.m_clientId = "a&b";
        r.m_code = "4/0";
        r.m_tokenEndpoint = "https://oauth.example/token";
      },
      "POST https://oauth.example/token "
      "grant_type=authorization_code&code_verifier=v&client_id=a%26b&code=4/0&redirect_uri="));
  cases.push_back(When<OAuthRefreshTokenRequest>(
      [](auto& r) {
        r.m_refreshToken = "r";
        r.m_clientId = "c";
        r.m_tokenEndpoint = "https://oauth.example/token";
      },
      "POST https://oauth.example/token grant_type=refresh_token&client_id=c&refresh_token=r"));
  cases.push_back(When<SetProfileInfoRequest>(
      [](auto& r) { r.m_displayName = "A B"; },
      "POST https://web.example/profile/first/update?displayName=A%20B&jobTitle=&timezone= [cv=6.1 "
      "(2)]"));
  cases.push_back(When<QeConfigsRequest>([](auto& r) { r.m_ein = "e"; },
                                         "POST https://web.example/conf/qe/configs [ein=e]"));
  cases.push_back(When<ExchangeTokenRequest>(
      [](auto&) {}, "POST https://web.example/ews_token/get [cv=6.1 (2)]"));
  cases.push_back(
      When<EwsTokenRequest>([](auto&) {}, "POST https://web.example/ews_token/get [cv=6.1 (2)]"));
  cases.push_back(When<E2EKmsRefreshTokenRequest>(
      [](auto& r) {
        r.m_refreshToken = "r";
        r.m_keyServiceUrl = "kms.example/";
      },
      R"(POST https://kms.example/token {"token":"r","type":"kms"})"));
  cases.push_back(When<SaveBoRequest>([](auto& r) { r.m_applyToAll = true; },
                                      "POST https://web.example/conf/savebo [applyAll=1]"));
  cases.push_back(When<AppMeshRequest>(
      [](auto& r) {
        r.m_baseUrl = "https://mesh.example";
        r.m_body = "{}";
        r.m_headers = {{"b", "2"}, {"a", ""}};
        r.m_bearerToken = "t";
        r.m_clusterId = "c";
      },
      "POST https://mesh.example/app/mesh {} <a:> <b:2> <x-qm-cluster-id:c>"));
  cases.push_back(When<RefreshShareKeyRequest>(
      [](auto& r) { r.m_shareKey = "k"; },
      "POST https://web.example/qp/share/refreshskey [cv=6.1 (2)&skey=k]"));
  cases.push_back(When<FileUploadRequest>(
      [](auto& r) {
        r.m_localPath = "/home/u/My Report.pdf";
        r.m_fileType = 3;
        r.m_expiry = 3600;
      },
      "POST "
      "https://files.example/qurofile/"
      "upload?name=My%20Report.pdf&filetype=3&actions=[%7B%22action%22%3A%22expire%22%2C%22time%22%"
      "3A%223600%22%7D] [cv=6.1 (2)] <Quro-File-Origin: redirect=support_auth>"));
  cases.push_back(
      When<FileShareLinkRequest>([](auto& r) { r.m_fileId = "a/b c"; },
                                 "GET "
                                 "https://files.example/file/"
                                 "a%2Fb%20c?mode=share&cdn=false&with_domain=true&relative_"
                                 "expire=0 <Quro-File-Origin: redirect=support_auth>"));
  cases.push_back(When<DownloadUrlRequest>(
      [](auto& r) {
        r.m_url = "files/x";
        r.m_localPath = "/tmp/x";
      },
      "GET https://web.example/files/x"));
  cases.push_back(When<DownloadFromFileServer>(
      [](auto& r) {
        r.m_url = "HTTPS://files.example/x";
        r.m_localPath = "/tmp/x";
      },
      "GET HTTPS://files.example/x"));
  cases.push_back(When<DownloadFromFileServer>(
      [](auto& r) {
        r.m_url = "files/x?from=https://files.example";
        r.m_localPath = "/tmp/x";
      },
      "GET https://web.example/files/x?from=https://files.example"));
  cases.push_back(When<GetWebSettingsRequest>(
      [](auto& r) {
        r.m_versions = {{1, "v", {"f"}}, {2, "w", {}}};
      },
      R"(POST https://own.example/profile/proto/getSettingsByVersion [cv=6.1 (2)&featureVersion=[{"featureIds":["f"],"type":1,"version":"v"},{"type":2,"version":"w"}]] <x-qm-trackingid: {id}>)"));
  Expect(cases);
}

TEST_F(WrittenRequests, OfFilesCarryTheKeyThatTheHostChooses) {
  core.session.GetMemo(kWebSessionMemo).Set("first", {});
  core.session.GetMemo(kNwsMemo).Set("second", {});
  DownloadFromFileServer download;
  download.m_url = "files/x";
  download.m_localPath = "/tmp/x";
  download.m_addsCommonHeaders = true;
  FileUploadRequest upload;
  upload.m_localPath = "/tmp/x";
  FileShareLinkRequest link;
  link.m_fileId = "x";
  const auto keyOf = [this](auto& typed, int32_t kind) {
    typed.m_headerKind = kind;
    return core.typedRequests.Build(typed)->GetSessionValue().Reveal();
  };
  for (const auto& [kind, key] : std::map<int32_t, std::string>{{0, "first"}, {2, "second"}}) {
    EXPECT_EQ(keyOf(download, kind), key);
    EXPECT_EQ(keyOf(upload, kind), key);
    EXPECT_EQ(keyOf(link, kind), key);
  }
}

TEST_F(WrittenRequests, KeepTheirSecretsFromAServerInTheClear) {
  core.context.SetWebServer("http://web.example");
  for (const int32_t record : {0, 1}) core.context.SetDomainRecord(record, {});
  PslScenesModifyRequest scenes;
  RoomInfoRequest room;
  RemoteControlCallbackRequest callback;
  scenes.m_pass = {"123", "secret", "secret"};
  room.m_shareKey = "secret";
  callback.m_commandId = "c";
  callback.m_join.emplace().m_meeting.emplace().m_passcode = "secret";
  EXPECT_FALSE(core.typedRequests.Build(room)) << "only its key says which room";
  room.m_jid = "j";
  for (BaseRequest* const each : std::initializer_list<BaseRequest*>{&scenes, &room, &callback}) {
    const RequestPtr request = core.typedRequests.Build(*each);
    ASSERT_TRUE(request) << each->m_typedRequestId;
    EXPECT_THAT(request->GetURL() + *request->GetRequestInfo().postData,
                testing::Not(testing::HasSubstr("secret")));
  }
}

TEST_F(WrittenRequests, OfLogs) {
  core.context.SetCollectionOption(3, {.m_url = "collector.example"});
  std::vector<Case> cases;
  cases.push_back(When<WriteSnowplowEventsRequest>(
      [](auto& r) {
        r.m_data = "{}";
        r.m_channel = 3;
      },
      "POST https://collector.example/com.snowplowanalytics.snowplow/tp2 {}"));
  Expect(cases);

  WriteMonitorLogRequest lines;
  lines.m_data = "a line";
  lines.m_channel = 2;
  lines.m_policyVersion = "7";
  const RequestPtr request = core.typedRequests.Build(lines);
  EXPECT_EQ(request->GetURL(), "https://files.example/stat/append/" +
                                   Escaped(core.context.GetClientGUID()).text + "?type=tech");
  EXPECT_EQ(*request->GetRequestInfo().postData, "a line");
  EXPECT_NE(Written(core.context, *request).find("<QM-VER-LOGPOLICY:7>"), std::string::npos);
  for (BaseRequest* const upload : {cases[0].typed.get(), static_cast<BaseRequest*>(&lines)}) {
    EXPECT_TRUE(core.typedRequests.Build(*upload)->GetConnectionPolicy().holdSend)
        << "slow ones arrive, too";
  }
}

}  // namespace
