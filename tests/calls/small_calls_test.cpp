// The business calls beside meetings: what arrives, and what the record holds afterwards.
#include <gmock/gmock.h>
#include <response.pb.h>

#include "calls/assistant_settings.h"
#include "calls/client_logs.h"
#include "calls/clips.h"
#include "calls/personal_contact.h"
#include "calls/poll_answers.h"
#include "calls/release_notes.h"
#include "calls/route_cluster.h"
#include "calls/sms_invitation.h"
#include "tests/calls/business_call.h"

namespace {

using com::norvane::webapp::proto::Response;
using testing::HasSubstr;
using testing::Not;
using testing::SizeIs;

struct SmallCalls : BusinessCalls {};

TEST_F(SmallCalls, AClusterIsFoundByTheHashOfTheAddress) {
  Response reply;
  reply.set_result(7);
  reply.mutable_serverdomain()->set_webdomain("cluster.quro.example");
  web.On("/routewebdm", {.body = reply.SerializeAsString()});
  using Call = qRouteClusterRequestEntity;
  Send<Call>([](Call& r) { r.m_email = "Ann.Lee@Example.com", r.m_type = "1"; },
             [](Call& r) {
               EXPECT_EQ(r.m_success, 1);
               EXPECT_EQ(r.m_resultCode, 7);
             });
  const ReceivedRequest request = web.Requests().back();
  EXPECT_EQ(request.Field("hemail"),
            "b7e0d8372a47f54bbefeb251ab9ac1e9e6b2d1983263de10196101be3961ed23");
  EXPECT_THAT(Last(), Not(HasSubstr("@")));
  EXPECT_EQ(core.context.GetWebServerURL(), "https://cluster.quro.example");
}

TEST_F(SmallCalls, PollAnswersTellWhoHasChosenWhat) {
  using Call = qAssignBOBasedOnPollingRequestEntity;
  const auto fill = [](Call& r) {
    r.m_firstId = "a/b";
    r.m_secondId = "2%2B";
    r.m_tk = "t&k%2B";
    r.m_utk = "u%2B";
    r.m_questionType = 1;
  };
  web.On("/client/rest/poll/result/a%2Fb/2%2B",
         {.body = R"({"status":true,"result":[{"option":"x","userIds":["u1",5,"u2"]},{}]})"});
  Send<Call>(fill, [](Call& r) {
    EXPECT_EQ(r.m_success, 1);
    EXPECT_TRUE(r.m_status);
    ASSERT_THAT(r.m_results, SizeIs(2));
    EXPECT_THAT(r.m_results[0].userIds, testing::ElementsAre("u1", "u2"));
  });
  EXPECT_EQ(Last(),
            "GET /client/rest/poll/result/a%2Fb/2%2B?tk=t%26k%2B&utk=u%2B"
            "&questionType=1&questionOrder=0");

  web.On("/client/rest/poll/result/a%2Fb/2%2B", {.body = "<html>"});
  Send<Call>(fill, [](Call& r) { EXPECT_EQ(r.m_success * 100 + r.m_resultCode, 5); });
  web.On("/client/rest/poll/result/a%2Fb/2%2B", {.status = 404});
  Send<Call>(fill, [](Call& r) { EXPECT_EQ(r.m_resultCode, 100000404); });
  core.context.SetWebServer("https://127.0.0.1:1");
  Send<Call>(fill, [](Call& r) { EXPECT_EQ(r.m_resultCode, 11107000); });
}

TEST_F(SmallCalls, AnInvitationTravelsAsAMessage) {
  Response reply;
  for (const char* id : {"m1", "m2"}) {
    auto& option = *reply.mutable_meeting()->add_options130();
    option.set_key("messageId");
    option.set_val(id);
  }
  web.On("/conf/invite/sms", {.body = reply.SerializeAsString()});
  using Call = qInviteToCallBySMSRequestEntity;
  Send<Call>(
      [](Call& r) {
        r.m_token = "tk";
        r.m_fromCountryCode = "1";
        r.m_fromNumber = "5550100";
        r.m_toCountryCode = "44";
        r.m_toNumber = "2079460000";
        r.m_content = "Join";
        r.m_uid = "a%2B";
        r.m_aid = "c%2B";
      },
      [](Call& r) { EXPECT_EQ(r.m_messageId, "m1"); });
  EXPECT_EQ(Last(),
            "POST /conf/invite/sms?uid=a%2B&aid=c%2B&mn=0 0a045a02746bca01220a01311207353535303130"
            "301a023434220a323037393436303030302a044a6f696e");

  reply.clear_meeting();
  reply.set_result(0);
  web.On("/conf/invite/sms", {.body = reply.SerializeAsString()});
  Send<Call>([](Call& r) { r.m_messageId = "m1"; },
             [](Call& r) { EXPECT_EQ(r.m_messageId, "") << "of the last invitation"; });
}

TEST_F(SmallCalls, TokensOfMeetingsDoNotLeaveInTheClear) {
  core.context.SetWebServer("http://127.0.0.1:1");
  ASSERT_TRUE(Emit<qAssignBOBasedOnPollingRequestEntity>([](auto& r) {
    r.m_firstId = r.m_secondId = "1";
    r.m_tk = r.m_utk = "secret";
  }));
  ASSERT_TRUE(Emit<qInviteToCallBySMSRequestEntity>([](auto& r) { r.m_token = "secret"; }));
  std::string sent;
  core.client->VisitRunningRequests([&](auto& request) {
    sent += request.GetURL() + " ";
    if (const auto& body = request.GetRequestInfo().postData) sent += *body;
    return false;
  });
  EXPECT_THAT(sent, testing::AllOf(HasSubstr("poll/result"), HasSubstr("invite/sms")));
  EXPECT_THAT(sent, Not(HasSubstr("secret")));
}

TEST_F(SmallCalls, OnlyAFailedAssistantSettingIsHeardOf) {
  using Call = qUpdateQuroAssistantRequestEntity;
  const auto fill = [](Call& r) { r.m_features = {{Call::kInMeetings, true}, {3, false}}; };
  web.On("/profile/websetting/save", ScriptedReply{});
  ASSERT_TRUE(Emit<Call>(fill));
  TickUntil([&] { return web.Requests().size() == 1; });
  EXPECT_EQ(web.Requests()[0].Field("content"),
            R"([{"featureId":"quroAssistantForMeeting","featureLevel":"user","value":true},)"
            R"({"featureLevel":"user","value":false}])");
  web.On("/profile/websetting/save", {.status = 500});
  Send<Call>(fill);
  EXPECT_EQ(ends, 1);
}

TEST_F(SmallCalls, AClipIsStartedUploadedAndEnded) {
  web.On("/v1/client/clips/start", {.body = R"({"id":"c1","status":1})"});
  web.On("", ScriptedReply{});
  using First = qQuroClipsStartRequestEntity;
  Send<First>([&](First& r) { r.m_baseUrl = web.Url("/"), r.m_width = 640; },
              [](First& r) {
                EXPECT_EQ(r.m_success, 1);
                EXPECT_EQ(r.m_clipId, "c1");
              });
  EXPECT_EQ(Last(),
            "POST /v1/client/clips/start "
            R"({"extension":"","height":0,"recordStartTime":0,"width":640})");

  using Upload = qQuroClipsUploadRequestEntity;
  const auto segment = [&](Upload& r) {
    r.m_baseUrl = web.Url("/");
    r.m_clipId = "a&b%2B";
    r.m_partFileName = "7.ts";
    r.m_segments = {{7, 2.5, "bytes"}, {8, 1, "more"}};
  };
  Send<Upload>(segment);
  EXPECT_EQ(Last(),
            "PUT /v1/client/clips/segment?seq=7&id=a%26b%2B [ts=bytes&tsinfo={\"duration\":2.5}]");
  EXPECT_EQ(Emit<Upload>([&](Upload& r) { segment(r), r.m_segments[0].data.clear(); }), 0);

  using End = qQuroClipsRequestEntity;
  Send<End>([&](End& r) { r.m_baseUrl = web.Url("/"), r.m_clipId = "c1%2B"; });
  EXPECT_EQ(Last(), "POST /v1/client/clips/end?id=c1%2B");
}

TEST_F(SmallCalls, AContactNeedsWhatItIsKnownBy) {
  using Call = qPersonalContactRequestEntity;
  EXPECT_EQ(Emit<Call>([](Call& r) { r.m_action = Call::kUpdate, r.m_id = "1"; }), 0);
  EXPECT_EQ(Emit<Call>([](Call& r) { r.m_action = 3, r.m_id = r.m_name = "1"; }), 0);
  core.session.SetMemo(kWebSessionMemo, "key");
  const std::string path = "/api/imcommon/client/1.0/user/personalContact/";
  web.On(path + "add", {.body = R"( {"status":true,"result":{"personalContact":{"id":"9"}}} )"});
  Send<Call>([](Call& r) { r.m_name = "Bob"; },
             [](Call& r) {
               EXPECT_TRUE(r.m_status && r.m_resultFlag);
               EXPECT_EQ(r.m_contact.id, "9");
             });
  EXPECT_EQ(web.Requests().back().Header("qak"), "key");
  web.On(path + "delete", {.body = R"({"result":true})"});
  Send<Call>([](Call& r) { r.m_action = Call::kDelete, r.m_id = "9"; },
             [](Call& r) { EXPECT_TRUE(r.m_resultFlag && r.m_contact.id == "9"); });
  EXPECT_EQ(Last(), "POST " + path + "delete [personalContactId=9]");
}

struct Updates : IQuroUpdatePolicy {
  bool IsAU2Configured() override { return true; }
  bool IsAU2Enabled() override { return true; }
  bool IsUpdateSpecificVersion() override { return false; }
  Welm::CStringT GetUpdateSpecificVersion() override { return {}; }
  Welm::CStringT GetAU2UpdatingChannel() override { return channel; }
  bool IsLimitManualUpdateVersion() override { return true; }
  Welm::CStringT channel = "7";
};

TEST_F(SmallCalls, ReleaseNotesFollowTheUpdatePolicy) {
  Updates updates;
  Welm::SetQuroCommonInterface(Updates::kClassId, &updates);
  Response reply;
  reply.mutable_profile()->set_name("Ann");
  web.On("/releasenotes", {.body = reply.SerializeAsString()});
  using Call = qReleaseNoteRequestEntity;
  Send<Call>([](Call& r) { r.m_manual = 1; },
             [](Call& r) {
               EXPECT_EQ(r.m_success, 0);  // no version
               EXPECT_TRUE(r.m_profile);
             });
  const ReceivedRequest request = web.Requests().back();
  EXPECT_EQ(request.Field("channel") + request.Field("manual_limit_version"), "71");
  EXPECT_EQ(request.Field("type"), "manual");
  reply.set_clientversion("6.2");
  reply.set_releasenotes("New");
  web.On("/releasenotes", {.body = reply.SerializeAsString()});
  Send<Call>([](Call&) {}, [](Call& r) { EXPECT_EQ(r.m_success, 1); });
  EXPECT_EQ(web.Requests().back().Field("type"), "");
  Welm::SetQuroCommonInterface(Updates::kClassId, nullptr);
}

TEST_F(SmallCalls, ACrashDumpNeedsAMailbox) {
  using Call = qSendClientLogRequestEntity;
  const std::string path = m_folder / "crash.log";
  std::ofstream(path) << "dump";
  const auto fill = [&](Call& r) { r.m_logKind = "crashdump", r.m_filePaths = {path}; };
  EXPECT_EQ(Emit<Call>(fill), 0);
  Welm::SetDeploymentForTesting(R"({"log_upload": {"crash_mailbox": "crash@quro.example"},
                                    "domains": {"development": ["127.0.0.1"]}})");
  ServerDomainInfo domains;
  domains.logDomain = web.Url();
  core.context.SetDomainRecord(0, domains);
  core.user.logFilesServer = web.Url();
  web.On("/admin/uplog", ScriptedReply{});
  Send<Call>(fill, [](Call& r) { EXPECT_EQ(r.m_success, 1); });
  EXPECT_THAT(Last(), HasSubstr("type=crashdump [file=dump&from=QuroClient&"));
}

TEST_F(SmallCalls, LogsGoToTheServerOfTheRegion) {
  Welm::HostData data = Welm::Host();
  data.switches["locale"] = "CN";
  Welm::StartHost(data);
  Welm::SetDeploymentForTesting(R"({"hosts": {"regional_log_files": ")" + web.Url().substr(8) +
                                R"("}})");
  core.user.logFilesServer = "https://worldwide.invalid";
  web.On("/admin/uplog", ScriptedReply{});
  Send<qSendClientLogRequestEntity>([](auto&) {}, [](auto& r) { EXPECT_EQ(r.m_success, 1); });
}

}  // namespace
