// What the host hears of every call that goes wrong: codes and notices, in their order.
#include <gmock/gmock.h>
#include <response.pb.h>

#include "tests/meeting/meeting_host.h"
#include "tests/support/started_host.h"

namespace {

using com::norvane::webapp::proto::Response;
using NV_webservice::httprequest::CHttpRequest;

struct JudgedReplies : StartedHost {
  JudgedReplies() {
    core.sinks.Add(&host);
    core.meetingAppSink = &host;
  }

  std::vector<std::string> Answer(int32_t type, int status, const std::string& body,
                                  const Welm::CStringT& header = {}) {
    CHttpRequest request(type, "https://web.example/", NV_webservice::httprequest::kPost);
    request.EnableResponseHeaders();
    NV_webservice::httprequest::HttpReply reply;
    reply.status = status;
    reply.body = body;
    reply.headerLines = {header};
    request.SetReply(reply);
    EXPECT_TRUE(core.completions.Call(request, status == 0)) << type;
    return host.TakeNotes();
  }

  /// The codes alone: "4:500" for a notice, "flag1", and the code of a result.
  std::string Codes(int32_t type, int status, const std::string& body) {
    std::string codes;
    for (const std::string& note : Answer(type, status, body)) {
      const size_t begin = note.find('(') + 1, comma = note.find(", ");
      std::string code = note.substr(begin, std::min(comma, note.find(')')) - begin);
      if (note.starts_with("OnRequestIssue")) {
        code += ":" + note.substr(comma + 2, note.size() - comma - 3);
      }
      if (note.starts_with("OnReplyFlag")) code.insert(0, "flag");
      codes += (codes.empty() ? "" : " ") + code;
    }
    return codes;
  }

  MeetingHost host;
  HubCore core;
  MeetingFaces api{core};
};

TEST_F(JudgedReplies, TellCodesAndNoticesInTheirOrder) {
  Response refusal, empty;
  refusal.set_result(7);
  refusal.set_int32value8(1);
  empty.set_result(0);
  const struct {
    std::vector<int32_t> types;
    const char *moved, *failed, *unreadable, *refused, *empty;
  } kCases[] = {
      {{3, 889}, "100000302 4:302", "100000500 4:500", "5:200 100", "7", "0"},
      {{4}, "112", "100000500 4:500", "5:200 5002", "flag0 5:7 7", "5:0 5002"},
      {{7}, "112", "100000500", "5:200 100000200", "flag0 5:7 7", "5:0 0"},
      {{8}, "112", "5:7 7", "5:200 100", "5:7 7", "5:0 0"},
      {{9, 11}, "112", "5:7 7", "5:200 100000200", "5:7 7", "5:0 0"},
      {{10}, "112", "100000500", "5:200 100", "5:7 7", "5:0 0"},
      {{12}, "112 112", "4:7 7 7", "5:200 100000200 100000200", "4:7 7 7", "4:0 0 0"},
      {{13}, "112", "100000500 4:500", "5:200 100000200", "7", "0"},
      {{23}, "112", "flag0 4:7 7", "5:200 100", "flag0 4:7 7", "5:0 0"},
      {{31}, "100000302 4:302", "100000500 4:500", "5:200 5002", "flag1 7", "5:0 0"},
      {{101}, "112", "7", "5:200 100", "7", "0"},
      {{103}, "100000302", "100000500", "5:200 100", "7", "0"},
      {{142, 143}, "4:302 100000302", "4:500 100000500", "5:200 100", "4:7 7", "0"},
      {{144, 145, 146},
       "4:100000302 100000302",
       "4:100000500 100000500",
       "5:100000200 100",
       "4:7 7",
       "0"},
      {{152, 220, 221}, "112", "100000500 4:100000500", "5:200 100", "7", "0"},
      {{153}, "100000302 4:302", "100000500 4:500", "100 5:200", "4:7 7", "0"},
      {{155, 167}, "100000302", "100000500", "100000200", "7", "0"},
      {{159, 160, 161, 162, 163, 164, 165, 166, 168, 169, 170},
       "112",
       "100000500",
       "100000200",
       "7",
       "0"},
      {{510}, "5:302 100", "7", "5:200 100", "7", "0"},
      {{511}, "100000302", "100000500", "100", "7", "0"},
      {{512}, "100000302", "100000500", "200", "7", "0"},
  };
  for (const auto& c : kCases) {
    for (const int32_t type : c.types) {
      SCOPED_TRACE(type);
      EXPECT_EQ(Codes(type, 302, ""), c.moved);
      EXPECT_EQ(Codes(type, 500, refusal.SerializeAsString()), c.failed);
      EXPECT_EQ(Codes(type, 200, "<html>"), c.unreadable);
      EXPECT_EQ(Codes(type, 200, refusal.SerializeAsString()), c.refused);
      EXPECT_EQ(Codes(type, 200, empty.SerializeAsString()), c.empty);
      EXPECT_EQ(Codes(type, 0, "").substr(0, 4), "5003");
    }
  }
}

TEST_F(JudgedReplies, SayWhetherACompanyForbidsTheMeeting) {
  using testing::ElementsAre;
  Response body;
  body.mutable_meeting()->set_topic("a");
  const std::string meeting = body.SerializeAsString();
  const struct {
    int32_t type;
    const char* header;
    const char* heard;
  } kCases[] = {
      {4, "X-SecurityControl-Action: block", "OnScheduleMeetingDone(5026, nothing)"},
      {4, "X-SecurityControl-Action: warn", "OnScheduleMeetingDone(100000403, nothing)"},
      {11, "X-SecurityControl-Action: Block", "OnEditMeetingDone(5026, nothing)"},
      {11, "X-Other: Block", "OnEditMeetingDone(100000403, nothing)"},
  };
  for (const auto& c : kCases) EXPECT_EQ(Answer(c.type, 403, meeting, c.header).at(0), c.heard);
}

TEST_F(JudgedReplies, NeverTakeARefusedPollForASuccess) {
  const struct {
    const char *body, *heard;
  } kCases[] = {
      {R"({"status":true,"errorMessage":"x"})", "0, 7, , , "},
      {R"({"status":false})", "-1, 7, , , "},
      {R"({"status":false,"errorCode":0})", "-1, 7, , , "},
      {R"({"status":false,"errorCode":9,"errorMessage":"x"})", "9, 7, , , x"},
      {"", "-1, 7, , , "},
      {"<html>", "100000200, 7, , , failed to parse jason data"},
  };
  for (const auto& c : kCases) {
    EXPECT_THAT(Answer(172, 200, c.body),
                testing::ElementsAre("OnPollActionResult(" + std::string(c.heard) + ")"));
  }
}

}  // namespace
