// The life of a meeting through the loaded module, with a session that expires in between.
#include <gtest/gtest.h>
#include <request.pb.h>
#include <response.pb.h>

#include <atomic>

#include "bus_messages.h"
#include "host/module_host.h"
#include "tests/support/started_host.h"
#include "tests/support/web_service.h"
#include "web_service_api.h"
#include "web_service_sink.h"

namespace {

using com::norvane::webapp::proto::MeetingProto;
using com::norvane::webapp::proto::Request;
using com::norvane::webapp::proto::Response;

/// Keeps one meeting, and lets nobody in whose session is over.
class MeetingService {
 public:
  explicit MeetingService(WebService& web) {
    const auto keep = [this](const ReceivedRequest& received, Response& reply) {
      Request request;
      request.ParseFromString(received.body);
      m_meeting = request.meeting();
      m_meeting.set_meetingnumber(77);
      *reply.mutable_meeting() = m_meeting;
    };
    Serve(web, "/conf/c", keep);
    Serve(web, "/conf/u", keep);
    Serve(web, "/conf/list", [this](const ReceivedRequest&, Response& reply) {
      *reply.mutable_meetings()->add_meetings() = m_meeting;
    });
    Serve(web, "/conf/d", [this](const ReceivedRequest&, Response& reply) {
      *reply.mutable_meeting() = m_meeting;
    });
    web.On("/user/getqak", [](const ReceivedRequest&) {
      Response reply;
      reply.set_result(0);
      auto& key = *reply.mutable_profile()->add_keyvaloptions67();
      key.set_key("qak");
      key.set_val("new");
      return ScriptedReply{.body = reply.SerializeAsString()};
    });
  }

  void EndOldSessions() { m_hasEnded = true; }

 private:
  template <class Answer>
  void Serve(WebService& web, const char* path, Answer answer) {
    web.On(path, [this, answer](const ReceivedRequest& request) {
      constexpr int32_t kNewSessionWanted = 201;
      const bool isNew = request.Header("Cookie").find("qak=new") != std::string::npos;
      Response reply;
      reply.set_result(m_hasEnded && !isNew ? kNewSessionWanted : 0);
      if (reply.result() == 0) answer(request, reply);
      return ScriptedReply{.body = reply.SerializeAsString()};
    });
  }

  MeetingProto m_meeting;
  std::atomic<bool> m_hasEnded = false;
};

struct Sink : INVWebServiceSink {
  using Text = Welm::CStringT;
  void OnScheduleMeetingDone(const Text&, int32_t code,
                             const ScheduleMeetingResult_s* result) override {
    Take(code, result && result->item ? result->item->GetTopic() : Text());
  }
  void OnEditMeetingDone(const Text&, int32_t code,
                         const ScheduleMeetingResult_s* result) override {
    Take(code, result && result->item ? result->item->GetTopic() : Text());
  }
  void OnListMeetingDone(const Text&, int32_t code, const MeetingListResult_s& result) override {
    Take(code, result.items.empty() ? Text() : result.items[0]->GetTopic());
  }
  void OnDeleteMeetingDone(const Text&, int32_t code, int64_t number, const Text&,
                           int64_t) override {
    Take(code, std::to_string(number));
  }

  std::string heard;

 private:
  void Take(int32_t code, const Text& what) { heard += std::to_string(code) + " " + what + ";"; }
};

struct MeetingsInModule : StartedHost {};

TEST_F(MeetingsInModule, AreScheduledListedChangedAndDeleted) {
  WebService web;
  MeetingService service(web);
  ModuleHost module;
  ASSERT_TRUE(module) << module.Error();
  module.Send(kNotifyAfterInit);
  auto& api = *module.Query<INVWebServiceAPI>(kWebServiceAPI);
  Sink sink;
  api.AddSink(&sink);
  api.SetWebDomain(web.Url());
  UserRecord_s user;
  user.webToken = "token";
  api.SetWebSessionID("old", &user, {});

  Welm::CStringT id;
  const auto hear = [&](bool isSent) {
    EXPECT_TRUE(isSent);
    EXPECT_TRUE(
        module.TickUntil([&] { return !sink.heard.empty(); }, Welm::TimeDelta::FromSeconds(60)));
    return std::exchange(sink.heard, {});
  };
  {
    const auto item = api.CreateMeetingItemFromBytes("");
    item->SetTopic("Plans");
    EXPECT_EQ(hear(api.ScheduleMeeting(item.get(), "Europe/Paris", id)), "0 Plans;");
    service.EndOldSessions();
    EXPECT_EQ(hear(api.ListMeeting(1, -1, id, 0, 0, "", "")), "0 Plans;");
    EXPECT_EQ(web.Requests("/conf/list").size(), 2u);
    item->SetTopic("New plans");
    EXPECT_EQ(hear(api.EditMeeting(item.get(), "Europe/Paris", id)), "0 New plans;");
  }
  EXPECT_EQ(hear(api.DeleteMeeting(id, {.meetingNumber = 77})), "0 77;");
  module.Send(kNotifyBeforeTerm);
}

}  // namespace
