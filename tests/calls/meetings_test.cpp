// Starting and joining a meeting against a scripted service.
#include <gmock/gmock.h>
#include <response.pb.h>

#include "calls/meetings.h"
#include "model/meeting_item.h"
#include "net_diagnostic_sink.h"
#include "tests/calls/business_call.h"
#include "tests/support/scripted_proxy.h"
#include "tests/support/test_clock.h"

namespace {

using com::norvane::webapp::proto::Response;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::Not;
using testing::SizeIs;
using Join = qJoinExistedMeetingRequestEntity;
using MeetingStart = qStartInstanceMeetingRequestEntity;

ScriptedReply Result(int32_t code) {
  Response reply;
  reply.set_result(code);
  return {.body = reply.SerializeAsString()};
}

ScriptedReply SpringMeeting() {
  Response reply;
  reply.set_result(0);
  reply.mutable_meeting()->set_topic("Plans for spring");
  reply.mutable_meeting()->set_meetingnumber(123);
  return {.body = reply.SerializeAsString()};
}

struct Meetings : BusinessCalls {
  static void NewMeeting(MeetingStart& r) {
    r.m_meetingItem = std::make_shared<CNVMeetingItem>();
    r.m_meetingItem->SetTopic("Plans");
    r.m_meetingTrackId = "track 1";
  }
  /// The first start finds that the session has ended.
  void ExpireSession() {
    Welm::SetDeploymentForTesting(R"({"domains": {"service": ["127.0.0.1"]}})");
    core.session.SetMemo(kWebSessionMemo, "old");
    core.EmitRequestToRefreshSessionID = [&] {
      core.session.SetMemo(kWebSessionMemo, "new");
      return true;
    };
    web.InTurn("/conf/i", {Result(201), SpringMeeting()});
  }
};

TEST_F(Meetings, AStartBringsTheMeetingBack) {
  web.On("/conf/i", SpringMeeting());
  Send<MeetingStart>(NewMeeting, [](MeetingStart& r) {
    EXPECT_EQ(r.m_resultCode, 0);
    ASSERT_TRUE(r.m_startedMeeting);
    EXPECT_EQ(r.m_startedMeeting->GetTopic(), "Plans for spring");
    EXPECT_TRUE(r.m_transferStats.valid);
  });
  ASSERT_THAT(web.Requests(), SizeIs(1));
  const ReceivedRequest request = web.Requests()[0];
  EXPECT_THAT(request.target, HasSubstr("/conf/i?cv=6.1%20%282%29"));
  EXPECT_EQ(request.Header("QM-IM-SYNC"), "0");
  EXPECT_THAT(request.Header("Cookie"), HasSubstr("_QM_MTG_TRACK_ID=track%201"));
}

TEST_F(Meetings, AServerMayAskForTheClientIdThreeTimes) {
  web.On("/conf/i", Result(210));
  Send<MeetingStart>(NewMeeting, [](MeetingStart& r) { EXPECT_EQ(r.m_resultCode, 5006); });
  EXPECT_THAT(web.Requests(), SizeIs(4));
  EXPECT_EQ(ends, 1);
}

TEST_F(Meetings, ARecordThatIsUsedAgainForgetsTheLastTime) {
  Response asksForId;
  asksForId.set_result(210);
  auto& option = *asksForId.add_keyvaloptions63();
  option.set_key("k");
  option.set_val("v");
  option.set_int32value3(1);
  Response joined = asksForId;
  joined.set_result(0);
  joined.mutable_meeting()->set_topic("T");
  web.InTurn("/conf/j", {{.body = asksForId.SerializeAsString()},
                         {.body = joined.SerializeAsString()},
                         {.status = 500}});
  const auto call = std::make_shared<NV_webservice::Callbackable2<Join>>([this](Join&) { ++ends; });
  call->m_meetingNumber = 5;
  ASSERT_TRUE(core.hostClient->SendRequestEntity(call));
  TickUntil([&] { return ends == 1; });
  EXPECT_TRUE(call->m_joinedMeeting);
  EXPECT_EQ(call->m_success, 1);
  EXPECT_THAT(call->m_serverOptions, SizeIs(1));
  ASSERT_TRUE(core.hostClient->SendRequestEntity(call));
  TickUntil([&] { return ends == 2; });
  EXPECT_FALSE(call->m_joinedMeeting);
  EXPECT_EQ(call->m_success, 0);
  EXPECT_THAT(call->m_serverOptions, SizeIs(0));
}

TEST_F(Meetings, AnExpiredSessionIsRenewedOnTheWay) {
  ExpireSession();
  Send<MeetingStart>(NewMeeting, [](MeetingStart& r) { EXPECT_TRUE(r.m_startedMeeting); });
  EXPECT_THAT(web.Requests(), SizeIs(2));
  EXPECT_EQ(ends, 1);
}

TEST_F(Meetings, WithoutAnyWayTheHostHearsOnceAfterTwelveSeconds) {
  TestClock clock;
  core.context.SetWebServer("https://127.0.0.1:1");
  int32_t code = 0;
  ASSERT_TRUE(Emit<MeetingStart>(NewMeeting, [&](MeetingStart& r) { code = r.m_resultCode; }));
  TickUntil([&] {  // the direct way fails before any time has passed
    bool isRunning = false;
    core.client->VisitRunningRequests([&](const auto&) { return isRunning = true; });
    return !isRunning;
  });
  TickUntil([&] {
    clock.Advance(Welm::TimeDelta::FromMilliseconds(100));
    return ends > 0;
  });
  EXPECT_EQ(code, 5003);
  EXPECT_EQ(ends, 1);
}

TEST_F(Meetings, ARecordThatNamesNoMeetingIsRefused) {
  EXPECT_EQ(Emit<Join>([](Join& r) { r.m_wd = "w"; }), 0);
  EXPECT_EQ(Emit<MeetingStart>([](MeetingStart&) {}), 0);
  EXPECT_THAT(web.Requests(), SizeIs(0));
}

TEST_F(Meetings, AJoinNamesOneMeetingOnOneOfThreePaths) {
  web.On("", SpringMeeting());
  const auto joined = [](Join& r) { EXPECT_TRUE(r.m_joinedMeeting); };
  Send<Join>([](Join& r) { r.m_spotId = "s1", r.m_meetingNumber = 123; }, joined);
  EXPECT_EQ(web.Requests().back().Path(), "/conf/j");
  EXPECT_EQ(web.Requests().back().Field("si"), "s1");
  EXPECT_EQ(web.Requests().back().Field("mn"), "");
  Send<Join>([](Join& r) { r.m_meetingNumber = 5, r.m_videoSdkGateway = "1"; }, joined);
  EXPECT_EQ(web.Requests().back().Path(), "/conf/gw/vsdk");
  Send<Join>([](Join& r) { r.m_meetingNumber = 5, r.m_videoSdkGateway = "1", r.m_qhMeeting = 1; },
             joined);
  EXPECT_EQ(web.Requests().back().Path(), "/qp/joinqhmeeting");
}

TEST_F(Meetings, AJoinTakesWhatTheReplySays) {
  Response reply;
  reply.set_result(0);
  reply.set_servertime(1500);
  reply.set_clientversion("7.0");
  reply.mutable_meeting()->set_topic("T");
  reply.mutable_readableerrorresp()->set_title("Full");
  reply.mutable_readableerrorresp()->set_link("https://evil.test/x");
  const auto add = [](auto* option, const char* key, const char* value) {
    option->set_key(key);
    option->set_val(value);
  };
  add(reply.add_keyvaloptions54(), "tw_name", "tw_zh");
  add(reply.add_keyvaloptions54(), "external_url", "first");
  add(reply.add_keyvaloptions54(), "external_url", "last");
  web.On("/conf/j", {.headers = {"x-qm-client-action: 77"}, .body = reply.SerializeAsString()});
  Send<Join>([](Join& r) { r.m_meetingNumber = 5; },
             [](Join& r) {
               EXPECT_EQ(r.m_clientAction, 77);
               EXPECT_EQ(r.m_twName, 1);
               EXPECT_EQ(r.m_externalUrl, "last");
               EXPECT_EQ(r.m_errorTitle, "Full");
               EXPECT_EQ(r.m_errorLink, "");
               EXPECT_FALSE(r.m_profile);
             });
  EXPECT_EQ(core.latestVersion, "7.0");
  const int64_t now = Welm::Time::MM_Now().ToTimeT();
  EXPECT_GE(now, 2);
  EXPECT_LT(now, 1000);
  Welm::Time::SetServerTime(Welm::Time::Now());
}

struct Listener : INetDiagnosticListener {
  void OnDiagnosticRecord(const Welm::CStringT&, int32_t kind,
                          const Welm::CStringT& record) override {
    (kind == kStart ? starts : updates).push_back(record);
  }
  std::vector<std::string> starts, updates;
};

TEST_F(Meetings, DiagnosticsHearOfEachEndOnce) {
  Listener listener;
  core.diagnosticListener = &listener;
  web.On("/conf/j", {.status = 500});
  Send<Join>([](Join& r) { r.m_meetingNumber = 5; },
             [](Join& r) { EXPECT_EQ(r.m_resultCode, 100000500); });
  TickUntil([&] { return listener.updates.size() >= 2; });  // the loser may end later
  ASSERT_THAT(listener.starts, SizeIs(1));
  EXPECT_THAT(listener.starts[0], HasSubstr("join_existed_meeting"));
  // One way has brought the reply, the other one has lost.
  EXPECT_THAT(listener.updates,
              testing::UnorderedElementsAre(HasSubstr("\"pk_result\":\"success\""),
                                            HasSubstr("\"pk_result\":\"failed\"")));
  core.diagnosticListener = nullptr;
}

TEST_F(Meetings, TheWayThatHasWonRemainsTheWinnerInANewSession) {
  ScriptedProxy proxy({.silent = true});  // so that the direct way wins
  Listener listener;
  core.diagnosticListener = &listener;
  core.client->GetProxyManager().SetClientProxySettings({.named_proxy = proxy.Url()});
  TickUntil([&] { return core.client->GetProxyManager().HasProxyConfig(); });
  ExpireSession();
  Send<MeetingStart>(NewMeeting, [](MeetingStart& r) { EXPECT_EQ(r.m_proxyMark, 1); });
  EXPECT_THAT(listener.updates,
              testing::Contains(HasSubstr("\"meeting_num\":123,\"pk_result\":\"success\"")));
  core.diagnosticListener = nullptr;
}

}  // namespace
