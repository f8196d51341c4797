// Every operation of the business services: what arrives, and what the record holds afterwards.
#include <feature_toggle.pb.h>
#include <gtest/gtest.h>
#include <polling.pb.h>
#include <response.pb.h>

#include "tests/biz/biz_fixture.h"

namespace {

using com::norvane::webapp::proto::KeyValOption;
using com::norvane::webapp::proto::PollingResponse;
using com::norvane::webapp::proto::Response;
using Own = const Welm::CStringT&;
using Op = BizOperation;

template <class Message, class Fill>
std::string Bytes(Fill fill) {
  Message message;
  fill(message);
  return message.SerializeAsString();
}
template <class Fill>
std::string Message(Fill fill) {
  return Bytes<Response>(fill);
}
void Add(KeyValOption& option, const char* key, const char* value) {
  option.set_key(key);
  option.set_val(value);
}

/// As people write it.
Welm::CStringT WithoutScheme(const Welm::CStringT& url) {
  return url.substr(url.find("://") + 3);
}

struct BizOperations : BizCalls {};

TEST_F(BizOperations, EachHasARow) {
  for (int32_t i = 0; i <= int32_t(Op::UnStarPoll); ++i) EXPECT_TRUE(FindBizRow(Op(i))) << i;
}

TEST_F(BizOperations, OfHuddles) {
  using Exists = qHuddleExistsRequestEntity;
  const auto ask = [](Exists& r, Own) { r.m_qak = "k", r.m_spotId = "s"; };
  const auto show = [](const Exists& r) {
    return Shown(r.m_errorCode, r.m_exists, r.m_success, r.m_resultCode);
  };
  const std::string sent = "POST /conf/detail/spots [cv=6.1 (2)&qak=k&spotId=s]";
  Expect({
      When<Exists>(Op::HuddleExists, ask, sent, R"({"errorCode":3,"status":true})", show,
                   "3,true,1,0"),
      When<Exists>(Op::HuddleExists, ask, sent, "<html>", show, "0,false,0,6"),
      When<Exists>(
          Op::HuddleExists, [](Exists& r, Own) { r.m_qak = "k"; }, ""),
      When<qCreateHuddleRequestEntity>(
          Op::CreateHuddle, [](auto& r, Own) { r.m_channelId = "c", r.m_channelType = 2; },
          R"(POST /conf/save/channel_huddle {"channelId":"c","channelType":2})",
          R"({"result":"ok"})", [](const auto& r) { return Shown(r.m_result); }, "ok"),
      When<qFetchHuddleMetadataRequestEntity>(
          Op::FetchHuddleMetadata, [](auto& r, Own own) { r.m_domain = own, r.m_spotId = "a b"; },
          "POST /conf/detail/spots?spotId=a%20b",
          R"({"result":{"spotList":[{"spotName":"x","joinLink":"j"},{"spotName":"y"}]}})",
          [](const auto& r) { return Shown(r.m_spotName, r.m_joinLink, r.m_trackingId); },
          "y,j,t9"),
      When<qGetActiveHuddlesRequestEntity>(
          Op::GetActiveHuddles, [](auto& r, Own own) { r.m_domain = own, r.m_qak = "k"; },
          "POST /conf/active/spots [qak=k]",
          R"({"errorCode":1,"result":{"spotList":[{"spotId":"s","spotType":2},{}]}})",
          [](const auto& r) { return Shown(r.m_spots.size(), r.m_spots[0].m_spotType); }, "2,2"),
      When<qGetActiveHuddlesRequestEntity>(
          Op::GetActiveHuddles, [](auto& r, Own) { r.m_domain = "http://127.0.0.1"; }, ""),
      When<qGetActiveHuddlesRequestEntity>(
          Op::GetActiveHuddles, [](auto& r, Own) { r.m_domain = "evil.test"; }, ""),
      When<qGetHuddleParticipantsRequestEntity>(
          Op::GetHuddleParticipants, [](auto& r, Own own) { r.m_domain = own, r.m_spotId = "s"; },
          "POST /conf/spot/active_members [spotId=s]",
          R"({"errorCode":5,"result":{"users":[{"email":"a@x"}]}})",
          [](const auto& r) { return Shown(r.m_errorCode, r.m_participants[0].m_email); }, "5,a@x"),
      When<qLeaveHuddleUpdateTovaUserInfoRequestEntity>(
          Op::LeaveHuddleUpdateTovaUserInfo,
          [](auto& r, Own own) { r.m_domain = own, r.m_body = "{}", r.m_bodyKind = 2; },
          "POST /setuserinfo {}", R"({"errorMessage":"m"})",
          [](const auto& r) { return Shown(r.m_errorMessage, r.m_trackingId); }, "m,t9"),
  });
}

TEST_F(BizOperations, OfTimeAndPolls) {
  using Extend = qExtendMeetingRequestEntity;
  const auto show = [](const Extend& r) {
    return Shown(r.m_status, r.m_errorCodeValue, r.m_resultCode);
  };
  using Star = qStarPollRequestHandler;
  const auto poll = [](Star& r, Own own) {
    r.m_pollingServer = own, r.m_tk = "t%2B", r.m_surveyId = "s", r.m_pollPathId = "p/1%2B";
  };
  const auto starred = [](const Star& r) { return Shown(r.m_status, r.m_result); };
  Expect({
      When<Extend>(
          Op::ExtendMeeting, [](Extend& r, Own) { r.m_utk = "u", r.m_meetingNumber = 5; },
          "POST /conf/ppm/extend [mn=5&utk=u]", R"({"status":true,"errorCode":4})", show,
          "true,4,0"),
      When<Extend>(
          Op::CancelExtendMeeting, [](Extend& r, Own) { r.m_basicPlus = true; },
          "POST /conf/basicplus/cancel [mn=0]", "", show, "false,0,6"),
      When<qForceBreakRequestEntity>(
          Op::ForceBreak, [](auto& r, Own own) { r.m_url = own + "/b?x=1", r.m_qak = "k"; },
          "POST /b?x=1 [qak=k]"),
      When<qForceBreakRequestEntity>(
          Op::ForceBreak,
          [](auto& r, Own own) { r.m_url = WithoutScheme(own) + "/b?to=https://x"; },
          "POST /b?to=https://x"),
      When<qMeetAppGetElapseTimeRequestEntity>(
          Op::MeetAppGetElapseTime,
          [](auto& r, Own own) { r.m_pollingServer = own, r.m_tk = "t/"; },
          "POST /polling/getElapseTime?tk=t%2F",
          Bytes<PollingResponse>([](auto& m) { m.add_pollings()->set_elapsetime(12); }),
          [](const auto& r) { return Shown(r.m_elapseTime); }, "12"),
      When<Star>(Op::StarPoll, poll,
                 "POST /client/rest/poll/star_poll/p%2F1%2B/v2?tk=t%2B "
                 R"({"fromModule":"0","surveyId":"s","utk":""})",
                 R"({"status":true,"result":true})", starred, "true,true"),
      When<Star>(Op::UnStarPoll, poll,
                 "POST /client/rest/poll/unstar_poll/p%2F1%2B/v2?tk=t%2B "
                 R"({"fromModule":"0","surveyId":"s","utk":""})",
                 "{}", starred, "false,false"),
  });
}

TEST_F(BizOperations, OfPeopleAndSettings) {
  using Calendar = qCalendarAPIRequestEntity;
  using People = qRelevantContactsListsRequestEntity;
  const auto askAgain = [](People& r, Own own) { r.m_baseUrl = own, r.m_userIds = {"old"}; };
  const auto show = [](const People& r) {
    return Shown(r.m_userIds.size(), r.m_success, r.m_resultCode);
  };
  const std::string sent =
      R"(POST /rcs/api/v1/relevant/contacts {"hasSameAccount":true, "size":100})";
  Expect({
      When<People>(
          Op::RelevantContactsLists, askAgain, sent,
          R"({"success":true,"data":[{"userId":"u1"},{},{"userId":"u2"}]})",
          [](const auto& r) { return Shown(r.m_serverSuccess, r.m_userIds.size()); }, "true,2"),
      When<People>(Op::RelevantContactsLists, askAgain, sent, "<html>", show, "0,0,6"),
      When<People>(Op::RelevantContactsLists, askAgain, sent, "", show, "1,1,0"),
      When<qGetOrgChartByJidRequestEntity>(
          Op::GetOrgChartByJid,
          [](auto& r, Own own) { r.m_domain = own, r.m_userId = "u", r.m_range2 = true; },
          R"(POST /api/v1/ucs/org/charts {"range":["2"],"userId":"u"})", "chart",
          [](const auto& r) { return Shown(r.m_responseBody, r.m_trackingId); }, "chart,t9"),
      When<qDeleteHistoryEventRequestEntity>(
          Op::DeleteHistoryEvent,
          [](auto& r, Own own) { r.m_domain = own, r.m_eventId = "e", r.m_seqId = -7; },
          R"(POST /history/event/delete {"event_id":"e","seqid":-7,"uid":""})", "",
          [](const auto& r) { return Shown(r.m_trackingId); }, "t9"),
      When<qSetGlobalNavSimplificationTabsRequestEntity>(
          Op::SetGlobalNavSimplificationTabs,
          [](auto& r, Own own) { r.m_domain = own, r.m_pinnedList = "a", r.m_reset = true; },
          "POST /user/v2/navigation_customize [cv=6.1 (2)&modify_time=0&pined_list=a&reset=true]",
          Message([](auto& m) { m.set_result(9); }),
          [](const auto& r) { return Shown(r.m_resultCode, r.m_success); }, "9,1"),
      When<qMobilePushNotificationRequestEntity>(
          Op::MobilePushNotification, [](auto& r, Own) { r.m_action = "a", r.m_value = true; },
          R"(POST /user/api/setting/save {"action":"a","value":"true"})", "",
          [](const auto& r) { return Shown(r.m_resultCode, r.m_success); }, "6,0"),
      When<Calendar>(
          Op::CalendarAPI,
          [](Calendar& r, Own own) {
            r.m_url = own + "/events/1", r.m_method = 2, r.m_body = "{}", r.m_bodyKind = 2;
          },
          "PATCH /events/1 {}", "ok",
          [](const Calendar& r) {
            return Shown(r.m_responseBody, r.m_httpStatus, r.m_requestKey == r.m_requestId);
          },
          "ok,200,true"),
      When<Calendar>(
          Op::CalendarAPI,
          [](Calendar& r, Own own) { r.m_url = WithoutScheme(own) + "/events?at=https://x"; },
          "GET /events?at=https://x", "", [](const Calendar& r) { return r.m_url.substr(0, 8); },
          "https://"),
  });
}

TEST_F(BizOperations, OfTheAssistant) {
  Expect({
      When<qEnableAIFeatureRequestEntity>(
          Op::EnableAIFeature, [](auto& r, Own own) { r.m_domain = own, r.m_feature = "f"; },
          "POST /conf/save_requester [feature=f&isGuest=false]"),
      When<qUpdateAISettingToWebRequestEntity>(
          Op::UpdateAISettingToWeb, [](auto& r, Own own) { r.m_domain = own, r.m_value = true; },
          "POST /conf/update_setting [value=true]"),
      When<qCheckCMRPrivilegeInAIRequestEntity>(
          Op::CheckCMRPrivilegeInAI, [](auto& r, Own own) { r.m_domain = own, r.m_mn = "5"; },
          "POST /cmr/chksrau [mn=5]", Message([](auto& m) {
            m.set_int64value46(3);
            m.mutable_cmrstroage()->set_recordingtoken("rt");
          }),
          [](const auto& r) { return Shown(r.m_value, r.m_recordingToken.Reveal()); }, "3,rt"),
      When<qToDeleteAIVeltoAssetsRequestEntity>(
          Op::ToDeleteAIVeltoAssets, [](auto& r, Own own) { r.m_domain = own, r.m_stopTime = -1; },
          "POST /conf/delete_assets [features=0&stopTime=-1]"),
      When<qQuroIQFeedbackQueryRequestEntity>(
          Op::QuroIQFeedbackQuery, [](auto& r, Own) { r.m_meetingId = "m", r.m_email = "a@x"; },
          "POST /conf/feedback/meeting_query [cv=6.1 (2)&email=YUB4&meetingId=m]"),
      When<qMeetingSummaryViewRequestEntity>(
          Op::MeetingSummaryView, [](auto& r, Own) { r.m_meetingId = "m 1"; },
          "GET /rest/meeting/view_summary/?meetingId=m%201", "Summary",
          [](const auto& r) { return Shown(r.m_summary); }, "Summary"),
      When<qGenerateVBImageRequestEntity>(
          Op::GenerateVBImage, [](auto& r, Own own) { r.m_domain = own, r.m_query = "sea"; },
          "POST /profile/virtual_background/generate [query=sea]",
          Message([](auto& m) { m.mutable_generateaibackgroundinfo()->set_int32value2(4); }),
          [](const auto& r) {
            return Shown(*r.m_backgroundInfo->m_infoValue,
                         r.m_backgroundInfo->m_uniqueId.has_value());
          },
          "4,false"),
      When<qAutoAvatarRequestEntity>(
          Op::AutoAvatarUpdate,
          [](auto& r, Own own) { r.m_domain = own, r.m_avatarValue2 = 0, r.m_thumbFileId = "t1"; },
          "POST /profile/auto_avatar/update 10002a027431",
          Message([](auto& m) { m.set_errormessage("e"); }),
          [](const auto& r) { return Shown(*r.m_errorMessage); }, "e"),
      When<qAutoAvatarRequestEntity>(
          Op::AutoAvatarSave, [](auto& r, Own own) { r.m_domain = own; }, ""),
      When<qAutoAvatarRequestEntity>(
          Op::AutoAvatarDelete, [](auto& r, Own own) { r.m_domain = own; },
          "POST /profile/auto_avatar/delete"),
  });
}

TEST_F(BizOperations, OfDocuments) {
  const std::string context =
      R"({"allowPersistentAccessAfterShare":false,"boTk":"","confId":"c","confToken":"",)"
      R"("dn":"","email":"","is100Bo":false,"isbo":false,"meetingNum":"","pingServer":"",)"
      R"("sharingrole":{"role":"r"},"topmmr":"","topzone":"","user":0,"wbConfToken":""})";
  Expect({
      When<qInMeetingDocsJoinShareRequestEntity>(
          Op::InMeetingDocsJoinShare,
          [](auto& r, Own own) {
            r.m_domain = own, r.m_fileId = "f/1", r.m_confId = "c", r.m_sharingRole = "r";
          },
          "POST /api/file/files/f%2F1/conference " + context, R"({"fileLink":"l","reason":"x"})",
          [](const auto& r) { return Shown(r.m_fileLink, r.m_reason, r.m_trackingId); }, "l,,t9"),
      When<qInMeetingDocsNewShareRequestEntity>(
          Op::InMeetingDocsNewShare,
          [](auto& r, Own own) {
            r.m_domain = own, r.m_title = "T", r.m_confId = "c", r.m_sharingRole = "r";
          },
          R"(POST /api/file/files/conference {"enableFileInMeetingShare":)" + context +
              R"(,"hostId":"","title":"T"})",
          R"({"reason":"full"})", [](const auto& r) { return Shown(r.m_fileLink, r.m_reason); },
          ",full"),
      When<qInMeetingDocsTokenRequestEntity>(
          Op::InMeetingDocsToken, [](auto& r, Own own) { r.m_domain = own, r.m_qmk = "q"; },
          "GET /api/file/tokens/conference", R"({"token":"t","expireTime":9})",
          [](const auto& r) { return Shown(r.m_token.Reveal(), r.m_expireTime); }, "t,9"),
      When<qGetDocsTokenRequestEntity>(
          Op::GetDocsToken, [](auto& r, Own own) { r.m_domain = own, r.m_pms = "p&q"; },
          "POST /nws/common/2.0/nak_qf?pms=p%26q [cv=6.1 (2)]", R"({"status":true,"result":"t"})",
          [](const auto& r) { return Shown(r.m_status, r.m_result.Reveal()); }, "true,t"),
      When<qShareWhiteboardInChatRequestEntity>(
          Op::ShareWhiteboardInChat,
          [](auto& r, Own own) { r.m_domain = own, r.m_documentId = "d"; },
          "POST /api/v1/documents/d/chat/collaborators "
          R"({"id":"","previewFileId":"","role":0,"type":0})"),
      When<qShareWhiteboardInChatRequestEntity>(
          Op::ShareWhiteboardInChat, [](auto& r, Own own) { r.m_domain = own; }, ""),
  });
}

TEST_F(BizOperations, OfFiles) {
  using Links = qListMeetingSharedThirdFilesRequestEntity;
  Expect({
      When<qStoreShareLinkRequestEntity>(
          Op::StoreShareLink, [](auto& r, Own own) { r.m_domain = own, r.m_meetingId = "a/b"; },
          "POST /udms/1.0/meeting/a%2Fb/share_link "
          R"({"link":"","mmrToken":"","shareTime":0,"shareUserId":"","shareUserName":"","type":0})"),
      When<Links>(
          Op::ListMeetingSharedThirdFiles,
          [](Links& r, Own own) {
            r.m_domain = own, r.m_meetingId = "a/b+c==", r.m_size = 20, r.m_pageToken = "a+b/=";
          },
          "GET /udms/1.0/meeting/a%2Fb%2Bc%3D%3D/share_link?size=20&nextPageToken=a%2Bb%2F%3D",
          R"({"status":true,"result":{"pageSize":20,"dataList":[{"shareTime":-1999}]}})",
          [](const Links& r) {
            return Shown(r.m_status, r.m_pageSize, r.m_sharedLinks[0].m_shareTime,
                         r.m_listRequestId == r.m_requestId);
          },
          "true,,-1,true"),
      When<qListFileInfoRequestEntity>(
          Op::ListFileInfo, [](auto& r, Own own) { r.m_url = own + "/files", r.m_sessionId = "s"; },
          R"(POST /files {"pageSize":0,"sessionId":"s","type":0})",
          R"({"result":1,"searchAfter":"n","files":[{"name":"x","length":5}]})",
          [](const auto& r) {
            return Shown(r.m_result, r.m_nextSearchAfter, r.m_files[0].m_sessionId,
                         r.m_files[0].m_length);
          },
          "1,n,s,5"),
      When<qFileUploadingRequestEntity>(
          Op::FileUploading,
          [](auto& r, Own) { r.m_url = "https://evil.test/", r.m_addIdentityHeaders = true; }, ""),
      When<qDownloadingFileRequestEntity>(
          Op::DownloadingFile, [](auto& r, Own own) { r.m_url = own + "/f"; }, ""),
  });
}

TEST_F(BizOperations, OfTogglesAndNotices) {
  namespace toggle = us::quro::web::toggle::proto;
  using Rules = qFeatureToggleRulesRequestEntity;
  using Banners = qGetMarketNoticeRequestEntity;
  const auto notice = Message(
      [](auto& m) { m.mutable_clientmarketingnoticev2()->add_notices()->set_noticeid("n"); });
  Expect({
      When<Rules>(
          Op::FeatureToggleRules,
          [](Rules& r, Own own) {
            r.m_domain = own;
            r.m_toggles = {{"a", "s", {}}, {{}, {}, ""}};
            r.m_hasCustomerProperties = true;
            r.m_customerProperties = {{"k", {"1", ""}}};
          },
          "POST /toggle/proto 0a060a01611201730a021a00120a0a080a016b1201311200",
          Bytes<toggle::Response>([](auto& m) {
            auto& value = *m.add_feature_toggle_values();
            value.set_feature_toggle_name("a");
            value.set_feature_toggle_service("s");
            value.set_feature_rule_name("r");
          }),
          [](const Rules& r) { return Shown(*r.m_toggleRules.at("a").at("s").m_ruleName); }, "r"),
      When<qGetABTestRequestEntity>(
          Op::GetABTest, [](auto&, Own) {}, "POST /abtest/client null",
          R"({"errorCode":2,"result":{"a":"B","n":2,"o":{}}})",
          [](const auto& r) {
            return Shown(r.m_resultCode, r.m_testResults.size(), r.m_testResults.at("n"));
          },
          "2,2,2"),
      When<Banners>(
          Op::GetMarketNotice, [](Banners& r, Own own) { r.m_domain = own; },
          "POST /marketnotice/client/notice [cv=6.1 (2)]", Message([](auto& m) {
            m.mutable_clientmarketingnotice()->add_banners()->set_tabtyep("t");
          }),
          [](const Banners& r) { return Shown(r.m_notices[0].m_tabType); }, "t"),
      When<Banners>(
          Op::GetMarketNotice, [](Banners& r, Own own) { r.m_domain = own; },
          "POST /marketnotice/client/notice [cv=6.1 (2)]", "",
          [](const Banners& r) { return Shown(r.m_resultCode, r.m_success); }, "0,1"),
      When<qMarketNoticeV2RequestEntity>(
          Op::MarketNoticeV2, [](auto& r, Own own) { r.m_domain = own; },
          "POST /marketnotice/client/notice/v2 [cv=6.1 (2)]", notice,
          [](const auto& r) { return Shown(*r.m_notices[0].m_noticeId); }, "n"),
      When<qMarketPromptUrlRequestEntity>(
          Op::MarketPromptUrl, [](auto& r, Own own) { r.m_domain = own, r.m_hid = "x"; },
          R"(POST /marketnotice/client/notice/v2/noauth {"hid":"x"})", notice,
          [](const auto& r) { return Shown(*r.m_notices[0].m_noticeId); }, "n"),
      When<qGetNoAuthNumberOfMeetingsRequestEntity>(
          Op::GetNoAuthNumberOfMeetings, [](auto& r, Own) { r.m_hid = "x"; },
          R"(POST /marketnotice/client/noauth {"hid":"x"})",
          R"({"errorCode":-1,"result":{"type":"t1","numOfMeetings":3}})",
          [](const auto& r) { return Shown(r.m_resultCode, r.m_resultType, r.m_numOfMeetings); },
          "0,t1,3"),
      When<qGetNoAuthNumberOfMeetingsV2RequestEntity>(
          Op::GetNoAuthNumberOfMeetingsV2, [](auto& r, Own) { r.m_lightImages = {"old"}; },
          R"(POST /marketnotice/client/noauth/v2 {"hid":""})", Message([](auto& m) {
            m.set_result(5);
            m.mutable_clientmarketingdialog()->mutable_cta()->mutable_secondary()->set_text("No");
          }),
          [](const auto& r) {
            return Shown(r.m_resultCode, r.m_secondaryText, r.m_lightImages.size());
          },
          "0,No,0"),
  });
}

TEST_F(BizOperations, OfRoomsAndDevices) {
  using Code = qGetQrDataRequestEntity;
  using Policy = qQDMSyncPolicyRequestEntity;
  const std::string policy =
      R"({"ret_code":0,"payload":{"data":{"polling_interval":"30","qm_client_policy":)"
      R"({"items":[{"id":"a","val":"1"},{"id":"a","val":"2"},{"id":"b","val":""}]}}}})";
  Expect({
      When<Code>(
          Op::GetQrData, [](Code& r, Own own) { r.m_domain = own, r.m_t = "t"; },
          "POST /nws/qh/1.0/qr/data [t=t]", Message([](auto& m) {
            m.set_result(4);
            Add(*m.add_keyvaloptions54(), "a", "1");
            Add(*m.add_keyvaloptions54(), "a", "2");
            m.add_keyvaloptions54()->set_key("b");
          }),
          [](const Code& r) {
            return Shown(r.m_serverResult, r.m_resultCode, r.m_qrData.size(), r.m_qrData.at("a"));
          },
          "4,0,1,2"),
      When<qDoQrActionRequestEntity>(
          Op::DoQrAction, [](auto& r, Own own) { r.m_domain = own, r.m_ein = "e"; },
          "POST /nws/qh/1.0/qr [ein=e]", "",
          [](const auto& r) { return Shown(r.m_resultCode, r.m_success); }, "6,0"),
      When<qWorkspaceAutoCheckinRequestEntity>(
          Op::WorkspaceAutoCheckin, [](auto& r, Own own) { r.m_domain = own, r.m_code = 7; },
          R"(POST /nws/qh/1.0/core/workspace/qm/u/w/checkin/auto/network {"identifier":""})", "",
          [](const auto& r) { return Shown(r.m_resultCode); }, "7"),
      When<qWorkspaceAutoCheckinRequestEntity>(
          Op::WorkspaceAutoCheckin, [](auto& r, Own own) { r.m_domain = own; },
          R"(POST /nws/qh/1.0/core/workspace/qm/u/w/checkin/auto/network {"identifier":""})",
          "<html>", [](const auto& r) { return Shown(r.m_resultCode, r.m_success); }, "6,0"),
      When<qFetchWorkspaceDeskLocationRequestEntity>(
          Op::FetchWorkspaceDeskLocation, [](auto& r, Own own) { r.m_domain = own; },
          R"(POST /nws/qh/1.0/core/workspace/qm/qmc/r/desk/location {"userId":""})",
          R"({"code":1,"data":{"locationName":"L"}})",
          [](const auto& r) { return Shown(r.m_code, r.m_locationName, r.m_trackingId); },
          "1,L,t9"),
      When<qKickoutDeviceRequestEntity>(
          Op::KickoutDevice, [](auto& r, Own own) { r.m_domain = own, r.m_deviceIdentifier = "d"; },
          "POST /user/device/kickout [deviceIdentifier=d]"),
      When<qQDMEnrollmentRequestEntity>(
          Op::QDMEnrollment, [](auto& r, Own own) { r.m_domain = own, r.m_clientType = 1; },
          R"(POST /app/enrollment {"app_version":"","client_type":1,"device_id":"",)"
          R"("device_name":"","enroll_code":"","mac_address":"","model":"","os":"",)"
          R"("os_version":"","platform":"","qdm_device_id":"","serial_number":"","vendor":""})",
          R"({"ret_code":0,"payload":{"domain":"d","dm_token":"t"}})",
          [](const auto& r) { return Shown(r.m_resultCode, r.m_enrolledDomain); }, "0,d"),
      When<qQDMEnrollmentRequestEntity>(
          Op::QDMEnrollment, [](auto& r, Own own) { r.m_domain = own, r.m_clientType = 1; },
          R"(POST /app/enrollment {"app_version":"","client_type":1,"device_id":"",)"
          R"("device_name":"","enroll_code":"","mac_address":"","model":"","os":"",)"
          R"("os_version":"","platform":"","qdm_device_id":"","serial_number":"","vendor":""})",
          R"({"ret_code":"0"})", [](const auto& r) { return Shown(r.m_resultCode); }, "5002"),
      When<Policy>(
          Op::QDMSyncPolicy, [](Policy& r, Own own) { r.m_domain = own; },
          R"(POST /app/cmd {"app_version":"","client_type":0,"device_id":"","payload":)"
          R"({"data":{"attrs":"qm_client_policy","retrieve":"SET_CONFIG"},)"
          R"("type":"RETRIEVE_COMMAND"}})",
          policy,
          [](const Policy& r) {
            return Shown(r.m_pollingInterval, r.m_policyItems.size(), r.m_policyItems.at("a"));
          },
          "6,1,1"),
      When<Policy>(
          Op::QDMSyncPolicy,
          [](Policy& r, Own own) {
            r.m_domain = own, r.m_command = "UPDATE_DEVICE";
            r.m_extraFields = R"({"status":"ok","client_type":3})";
          },
          R"(POST /app/cmd {"app_version":"","client_type":3,"device_id":"",)"
          R"("payload":{"type":"UPDATE_DEVICE"},"status":"ok"})",
          R"({"ret_code":8,"ret_desc":"no"})",
          [](const Policy& r) { return Shown(r.m_resultCode, r.m_retDesc); }, "8,no"),
  });
}

TEST_F(BizOperations, OfRecommendationsAndChoices) {
  using People = qGetConnectionRecommendationsRequestEntity;
  Expect({
      When<People>(
          Op::GetConnectionRecommendations, [](People& r, Own own) { r.m_domain = own; },
          R"(POST /qhs/api/v2/frontend/relevant/recommend {"segments":[]})",
          R"({"errorCode":2,"success":true})",
          [](const People& r) { return Shown(r.m_errorCode, r.m_successText); }, "2,"),
      When<People>(
          Op::GetConnectionRecommendations,
          [](People& r, Own own) { r.m_domain = own, r.m_externalSize = 5; },
          "POST /qhs/api/v2/frontend/relevant/recommend "
          R"({"segments":[{"size":5,"type":"external"}]})",
          "<html>", [](const People& r) { return Shown(r.m_responseBody, r.m_resultCode); },
          "<html>,6"),
      When<qGetConnectionRecommendationSignalsRequestEntity>(
          Op::GetConnectionRecommendationSignals,
          [](auto& r, Own own) { r.m_domain = own, r.m_relevantUserIds = {"u"}; },
          R"(POST /qhs/api/v1/frontend/relevant/connection/type {"relevantUserIdList":["u"]})",
          "{}", [](const auto& r) { return Shown(r.m_trackingId); }, "t9"),
      When<qStoreToolbarSortRequestEntity>(
          Op::StoreToolbarSort, [](auto& r, Own own) { r.m_domain = own, r.m_toolbarSort = "x"; },
          "POST /conf/storeToolbarSort [tbs=x]"),
      When<qSetBiometrixConsentStatusRequestEntity>(
          Op::SetBiometrixConsentStatus,
          [](auto& r, Own own) { r.m_domain = own, r.m_status = -1; },
          "POST /profile/biometric/setConsentDialogStatus [status=-1]"),
      When<qSetConsentDialogStatusRequestEntity>(
          Op::SetConsentDialogStatus, [](auto& r, Own) { r.m_status = 2; },
          "POST /profile/avatar/setConsentDialogStatus [status=2]"),
      When<qGetClipsLimitationRequestEntity>(
          Op::GetClipsLimitation, [](auto& r, Own) { r.m_canUpgrade = true; },
          "POST /clips/user/limit [canUpgrade=1&cv=6.1 (2)]", Message([](auto& m) {
            m.mutable_quroclips()->mutable_clipslimitation()->set_int32value2(8);
          }),
          [](const auto& r) { return Shown(r.m_secondLimitValue); }, "8"),
  });
}

TEST_F(BizOperations, OfVersionsAndChecks) {
  ProxyDomainInfo_s urls;
  urls.webDomain = web.Url();
  core.SetAccountURLSet(urls);
  using Plugin = qSelectChromePluginVersionRequestEntity;
  const auto plugin = [](Plugin& r, Own own) { r.m_domain = own, r.m_productName = "a b"; };
  const auto show = [](const Plugin& r) { return Shown(*r.m_autoUpdate, r.m_productName); };
  const auto version = Message([](auto& m) { m.set_autoupdate("u"); });
  const std::string asked = "GET /product/version?productName=a%20b&cv=&platform=&os=&pluginOS=";
  using Launch = qConfSecurityUpdateCheckRequestEntity;
  Expect({
      When<qCheckNewReleaseNoteAvailableRequestEntity>(
          Op::CheckNewReleaseNoteAvailable, [](auto& r, Own own) { r.m_domain = own; },
          "GET /releasenotes/availability", Message([](auto& m) {
            m.mutable_releasenotesproto()->set_newreleasenoteavailable(true);
          }),
          [](const auto& r) { return Shown(r.m_hasNewReleaseNote); }, "true"),
      When<qReportVdiPluginInfoRequestEntity>(
          Op::ReportVdiPluginInfo, [](auto& r, Own own) { r.m_domain = own, r.m_hostIp = "1"; },
          "POST /vdiplugininfo [host_ip=1]"),
      When<Plugin>(Op::SelectChromePluginVersion, plugin, asked, version, show, "u,a b"),
      When<qWebConfigPluginInfoRequestEntity>(
          Op::WebConfigPluginInfo,
          [](auto& r, Own own) { r.m_domain = own, r.m_productName = "a b"; },
          asked + "&pv=", version, [](const auto& r) { return Shown(*r.m_autoUpdate); }, "u"),
      When<qConfSecurityRequestEntity>(
          Op::ConfSecurity, [](auto& r, Own) { r.m_domain = "evil.test", r.m_cmd = "c"; },
          "POST /conf/security [cmd=c&cv=6.1 (2)]", Message([](auto& m) {
            Add(*m.add_keyvaloptions54(), "computerName", "pc");
            m.mutable_readableerrorresp()->set_title("T");
          }),
          [](const auto& r) { return Shown(r.m_computerName, r.m_options.size(), r.m_errorTitle); },
          "pc,1,T"),
      When<Launch>(
          Op::ConfSecurityUpdateCheck, [](Launch& r, Own) { r.m_dpPath = "launch/chat"; },
          "POST /conf/qus/sec [cmdver=1&cv=6.1 (2)&dpPath=launch/chat]", Message([](auto& m) {
            Add(*m.add_keyvaloptions54(), "update_url", "u");
            Add(*m.add_keyvaloptions54(), "Update_URL", "U");
          }),
          [](const Launch& r) { return Shown(r.m_updateUrl, r.m_extraOptions.size()); }, "u,1"),
      When<Launch>(
          Op::ConfSecurityUpdateCheck, [](Launch& r, Own) { r.m_dpPath = "Launch/chat"; },
          "POST /conf/qus/sec [cmdver=0&cv=6.1 (2)&dpPath=Launch/chat]"),
      When<qRawUrlCheckRequestEntity>(
          Op::RawUrlCheck, [](auto& r, Own own) { r.m_rawUrl = own + "/x?y=1"; }, "GET /x?y=1",
          "raw", [](const auto& r) { return Shown(r.m_body, r.m_httpStatus); }, "raw,200"),
      When<qCheckIPRestrictedRequestEntity>(
          Op::CheckIPRestricted, [](auto&, Own) {}, "GET /tools/restrictedIpCheck",
          R"({"restricted":true,"message":"m"})",
          [](const auto& r) { return Shown(r.m_restricted, r.m_message); }, "true,m"),
      When<qGetVanityUrlRequestEntity>(
          Op::GetVanityUrl, [](auto& r, Own) { r.m_email = "a@x"; }, "POST /qssourl [email=a@x]",
          Message([](auto& m) { m.set_result(3), m.set_ssovanityurl("v"); }),
          [](const auto& r) { return Shown(r.m_resultCode, r.m_vanityUrl); }, "0,v"),
      When<qGetWorkflowInfoRequestEntity>(
          Op::GetWorkflowInfo, [](auto& r, Own own) { r.m_domain = own, r.m_pathSegment = "a/?"; },
          "GET /api/1.0/cluster/workflow/overview/a%2F%3F", R"({"result":{"icon":"i"}})",
          [](const auto& r) { return Shown(r.m_icon, r.m_trackingId); }, "i,t9"),
      When<qSendReportRequestEntity>(
          Op::SendReport,
          [](auto& r, Own own) {
            r.m_domain = own, r.m_to = "a", r.m_subject = "s", r.m_extraFields = {{"to", "b"}};
            r.m_pk = "a+b=";
          },
          "POST /admin/uplog?type=roomslog [cv=6.1 (2)&subject=s&to=b]"),
  });
  EXPECT_NE(web.Requests().back().Header("Cookie").find("pk=a+b=;"), std::string::npos);
  core.SetAccountURLSet({});
  Expect({When<qCheckIPRestrictedRequestEntity>(
      Op::CheckIPRestricted, [](auto&, Own) {}, "")});
}

}  // namespace
