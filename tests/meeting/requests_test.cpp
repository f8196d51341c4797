// Typed requests about meetings: what leaves, and what their owners read.
#include <gmock/gmock.h>
#include <response.pb.h>

#include "meeting/meeting_requests.h"
#include "tests/meeting/meeting_host.h"
#include "tests/support/started_host.h"
#include "tests/support/written_request.h"

namespace {

using com::norvane::webapp::proto::Response;
using NV_webservice::httprequest::CHttpRequest;

struct MeetingRequests : StartedHost {
  MeetingRequests() { core.context.SetWebServer("https://web.example"); }

  std::string Build(BaseRequest& typed) {
    const RequestPtr request = core.typedRequests.Build(typed);
    return request ? Written(core.context, *request) : "";
  }
  void Read(BaseRequest& typed, const Response& message) {
    CHttpRequest request(888, "https://web.example/", 0);
    request.SetReply({.status = 200, .body = message.SerializeAsString()});
    Reply reply(request, false);
    core.typedRequests.Read(typed, reply);
  }

  HubCore core;
  MeetingFaces api{core};
};

TEST_F(MeetingRequests, FetchAMeetingThatIsToBeChanged) {
  ConfMRequest own, account(true);
  core.context.m_opV = "2";
  own.m_meetingNumber = account.m_meetingNumber = "5";
  own.m_source = "OutlookPlugin";
  own.m_language = "de";
  account.m_singleOccurrence = true;
  account.m_occurrence = "9";
  EXPECT_EQ(Build(own),
            "POST https://web.example/conf/m [cv=6.1 (2)&mn=5&op_v=2&"
            "queryForRecurringEditPageShow=true&responseToSingleOccurrence=fasle] "
            "<QM-SRC: OutlookPlugin> <Accept-Language: de>");
  EXPECT_EQ(Build(account),
            "POST https://web.example/conf/pm "
            "[cv=6.1 (2)&mn=5&occurrence=9&responseToSingleOccurrence=true]");

  Response reply;
  reply.set_result(0);
  reply.set_errormessage("none");
  Read(own, reply);
  EXPECT_TRUE(own.m_hasError);
  EXPECT_EQ(own.m_errorMessage, "none");
  reply.mutable_meeting()->set_topic("a");
  reply.mutable_meetings()->add_meetings()->set_topic("a1");
  Read(account, reply);
  EXPECT_FALSE(account.m_hasError);
  EXPECT_EQ(account.m_meeting->GetTopic() + account.m_occurrences.at(0)->GetTopic(), "aa1");
  reply.clear_meeting();
  Read(account, reply);
  EXPECT_TRUE(account.m_hasError);
  EXPECT_TRUE(!account.m_meeting && account.m_occurrences.empty()) << "those of the last reply";
}

TEST_F(MeetingRequests, ChangeAMeetingAndItsHost) {
  ConfUmRequest change;
  EXPECT_EQ(Build(change), "");
  change.m_meeting = std::make_shared<CNVMeetingItem>();
  EXPECT_THAT(Build(change),
              testing::StartsWith("POST https://web.example/conf/um?cv=6.1%20%282%29&tz= "));
  change.m_meeting->SetTimezone("Europe/Berlin");
  change.m_timeZoneId = "Asia/Tokyo";
  EXPECT_THAT(Build(change), testing::HasSubstr("tz=Asia%2FTokyo"));
  EXPECT_EQ(change.m_meeting->GetTimezone(), "Europe/Berlin");
  ConfShkRequest host;
  host.m_meetingNumber = "5";
  EXPECT_EQ(Build(host), "");
  host.m_userToken = "u";
  EXPECT_EQ(Build(host), "POST https://web.example/conf/shk [cv=6.1 (2)&mn=5&utk=u]");
  Response reply;
  reply.set_result(0);
  reply.mutable_meeting()->set_hostkeyjwttoken("k");
  Read(host, reply);
  EXPECT_EQ(host.m_hostKeyToken.View(), "k");
}

TEST_F(MeetingRequests, ReadPastMeetingsPageByPage) {
  ConfHRequest page;
  page.m_startTime = "1";
  page.m_source = "s";
  EXPECT_EQ(Build(page),
            "POST https://web.example/conf/h [cv=6.1 (2)&onlyOneUserMeeting=false&pageSize=0&"
            "startTime=1] <QM-SRC: s>");
  Response reply;
  reply.set_result(0);
  reply.mutable_historymeetings()->mutable_nextflag()->set_meetingid("next");
  Read(page, reply);
  EXPECT_EQ(page.m_nextMeetingId, "");
  reply.mutable_historymeetings()->add_meetings()->set_topic("a");
  Read(page, reply);
  EXPECT_EQ(page.m_nextMeetingId + page.m_meetings.at(0)->GetTopic(), "nexta");

  ConfHmRequest one;
  one.m_meetingId = "m";
  EXPECT_EQ(Build(one), "POST https://web.example/conf/hm [cv=6.1 (2)&meetingId=m]");
  reply.mutable_historymeetingdetails()->add_historymeetings()->set_topic("a");
  Read(one, reply);
  EXPECT_EQ(one.m_meetings.at(0)->GetDetailFlag(), 1);

  UpdateSummaryRequest summary;
  summary.m_summary = "s";
  EXPECT_EQ(Build(summary), "POST https://web.example/conf/update_summary [cv=6.1 (2)&summary=s]");
  reply.clear_historymeetingdetails();
  reply.set_errormessage("x");
  Read(summary, reply);
  EXPECT_EQ(summary.m_errorMessage, "x");
}

}  // namespace
