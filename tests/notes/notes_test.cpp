// Notes between the host and their server.
#include "areas/notes/notes.h"

#include <gmock/gmock.h>
#include <response.pb.h>

#include "tests/support/area_on_web.h"

namespace {

using Text = Welm::CStringT;

struct NotesHost : IQuroNotesWebServiceSink {
  void OnNotesTokenResult(const NotesTokenResult& r) override {
    heard.push_back(std::to_string(r.m_httpStatus) + " " + r.m_trackingId + " " +
                    r.m_token.Reveal() + " " + std::to_string(r.m_expireTime));
    lastId = r.m_requestId;
  }
  void OnStartCollaborationResult(const NotesCollaborationResult& r) override {
    heard.push_back(std::to_string(r.m_httpStatus) + " " + r.m_trackingId);
    lastId = r.m_requestId;
  }
  std::vector<std::string> heard;
  Text lastId;
};

struct NotesTest : AreaOnWeb {
  NotesTest() {
    service.AddSink(&host);
    service.AddSink(&host);
    for (const bool inMeeting : {false, true}) {
      service.SetNotesSettings(inMeeting, {.m_notesDomain = web.Url()});
    }
  }
  std::string Hear() {
    TickUntil([&] { return !host.heard.empty(); });
    const auto heard = std::exchange(host.heard, {});
    return heard.size() == 1 ? heard[0] : "heard " + std::to_string(heard.size()) + " times";
  }

  CQuroNotesWebService service{core};
  NotesHost host;
};

}  // namespace

TEST_F(NotesTest, GetsTokens) {
  Text id;
  EXPECT_FALSE(service.GetNotesTokenRequest(false, id));
  EXPECT_FALSE(service.HasValidWebSession());
  service.Open();
  EXPECT_TRUE(service.HasValidWebSession());
  EXPECT_FALSE(service.GetNotesTokenRequest(true, id));  // without the key of the meeting

  const struct {
    ScriptedReply reply;
    const char* heard;
  } kCases[] = {
      {{.headers = {"x-qm-trackingid: x"}, .body = R"({"result":{"token":"t","expireTime":9}})"},
       "200 x t 9"},
      {{.body = R"({"result":{"expireTime":"9"}})"}, "200   0"},
      {{.status = 500}, "500   0"},
      {{.body = "0123456789", .break_after = 3}, "408   0"},
  };
  for (const auto& c : kCases) {
    web.On("/api/v1/notes/tokens/outmeeting", c.reply);
    ASSERT_TRUE(service.GetNotesTokenRequest(false, id));
    EXPECT_EQ(Hear(), c.heard);
    EXPECT_EQ(host.lastId, id);
  }

  service.SetQmkToken("k/1");
  ASSERT_TRUE(service.GetNotesTokenRequest(true, id));
  Hear();
  const ReceivedRequest request = web.Requests().back();
  EXPECT_EQ(request.target, "/api/v1/notes/tokens/inmeeting");
  EXPECT_EQ(CookieOf(request, "qmk"), "k%2F1");
  EXPECT_EQ(CookieOf(request, "qak"), "session1");
  EXPECT_EQ(request.Header("cv"), "6.1 (2)");
}

TEST_F(NotesTest, AreSharedInMeetings) {
  service.Open();
  const NotesCollaborationParams good{
      .m_noteId = "a/b%2B", .m_confId = "c", .m_user = 7, .m_notesMeetingValue = "v"};
  Text id;
  EXPECT_FALSE(service.GetStartCollaborationRequest(good, id));  // without the key of the meeting
  service.SetQmkToken("k");
  EXPECT_FALSE(service.GetStartCollaborationRequest({.m_confId = "c", .m_user = 7}, id));
  EXPECT_FALSE(service.GetStartCollaborationRequest({.m_noteId = "n", .m_user = 7}, id));
  EXPECT_FALSE(service.GetStartCollaborationRequest({.m_noteId = "n", .m_confId = "c"}, id));

  web.On("", ScriptedReply{});
  ASSERT_TRUE(service.GetStartCollaborationRequest(good, id));
  EXPECT_EQ(Hear(), "200 ");
  const ReceivedRequest request = web.Requests().back();
  EXPECT_EQ(request.method + " " + request.target, "POST /api/v1/notes/a%2Fb%2B/conference");
  EXPECT_EQ(request.Header("notes-meeting"), "v");
  EXPECT_EQ(request.body,
            R"({"bo_tk":"","confId":"c","conftoken":"","email":"","is100Bo":false,"isbo":false,)"
            R"("meetingNum":"","sharingrole":0,"topmmr":"","topzone":"","user":7})");
}

TEST_F(NotesTest, TakeTheirSettingsFromServers) {
  com::norvane::webapp::proto::Response reply;
  auto& notes = *reply.mutable_quronotesproto();
  notes.set_boolvalue2(true);
  notes.set_notesdomain("n");
  notes.set_dasdomain("d");
  notes.set_canvaspath("c");
  notes.set_dashboardpath("b");
  notes.set_shareurlregularexpr("s");
  for (const bool inMeeting : {false, true}) {
    service.ServerSettings(reply, inMeeting);
    EXPECT_EQ(service.IsNotesEnabled(inMeeting), inMeeting);
    EXPECT_EQ(service.GetNotesDomain(inMeeting) + service.GetDasDomain(inMeeting) +
                  service.GetCanvasPath(inMeeting) + service.GetDashboardPath(inMeeting),
              "ndcb");
    EXPECT_EQ(service.GetShareUrlRegularExpr(inMeeting), inMeeting ? "" : "s");
  }
  service.ServerSettings({}, true);
  EXPECT_EQ(service.GetNotesDomain(true), "");
}
