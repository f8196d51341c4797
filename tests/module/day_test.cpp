// A host's day with servers that can't be relied on: calls of many areas in any order, some of them
// cancelled, while users come and go.
#include <gtest/gtest.h>
#include <response.pb.h>

#include <random>
#include <regex>
#include <set>

#include "bus_messages.h"
#include "calendar_mail/calendar_requests.h"
#include "catalogue/contacts.h"
#include "catalogue/meeting.h"
#include "catalogue/rooms.h"
#include "host/module_host.h"
#include "tests/support/started_host.h"
#include "tests/support/test_clock.h"
#include "tests/support/web_service.h"
#include "web_service_api.h"
#include "web_service_host_app.h"
#include "web_service_sink.h"

namespace {

using Id = Welm::CStringT;
using NV_webservice::PBXWebRequestBase;

/// Counts the answers to each call.
struct Listener : INVWebServiceSink, INVWebServiceHostApp, IQuroMeetingAppWebAPISink {
  void OnGetAccountInfo(const Id& id, int32_t, const UserProfilePtr&) override { Hear(id); }
  void OnGetUserInfoDone(const Id& id, int32_t, const UserProfilePtr&) override { Hear(id); }
  void OnGetUserProfile(const Id& id, int32_t, const UserProfilePtr&) override { Hear(id); }
  void OnListMeetingDone(const Id& id, int32_t, const MeetingListResult_s&) override { Hear(id); }
  void OnRawUrlRequestDone(const Id& id, int32_t, const std::string&) override { Hear(id); }
  void OnStartMeetingDone(const Id& id, int32_t, const MeetingItemPtr&) override { Hear(id); }
  void OnUserUpdateProfile(const Id& id, int32_t, const UserProfilePtr&) override { Hear(id); }
  void OnExpelAttendeeResult(const Id& id, int32_t, const Id&) override { Hear(id); }
  void OnPollActionResult(const Id& id, int32_t, int32_t, const Id&, const Id&,
                          const Id&) override {
    Hear(id);
  }

  void Hear(const Id& id) {
    EXPECT_EQ(++answers[id], 1) << calls[id];
    onAnswer();
  }
  std::map<Id, std::string> calls;
  std::map<Id, int> answers;
  std::function<void()> onAnswer;
};

class Day : public StartedHost {
 protected:
  Day() {
    web.KeepRequests(false);
    web.On("", [this](const ReceivedRequest& request) { return Answer(request); });
    module.Send(kNotifyAfterInit);
    api.AddSink(&listener);
    api.SetAccountObject(&listener);
    api.SetMeetAppSink(&listener);
    listener.onAnswer = [this] { GoOn(); };
    SignIn();
  }
  ~Day() override { module.Send(kNotifyBeforeTerm); }

  uint32_t Any(size_t count) { return uint32_t(random() % count); }
  std::string Key(const char* name) { return name + ("-of-" + std::to_string(user)); }

  void SignIn() {
    ++user;
    UserRecord_s record;
    record.webToken = Key("token");
    api.SetWebDomain(web.Url());
    api.SetWebSessionID(Key("session"), &record, {});
    api.GetPBXWebService().UpdatePbxDomain(web.Url());
    api.GetPBXWebService().UpdateToken(Key("phone"));
    api.GetMarketplace().SetBaseUrl(web.Url(), 0);
  }
  void ChangeUser() {
    EndAll();
    // What was given up may still be on its way.
    module.TickUntil([this, last = served.load(), quiet = 0]() mutable {
      quiet = std::exchange(last, served) == served ? quiet + 1 : 0;
      return quiet == 200;
    });
    Id id;
    api.Logout("", id);
    SignIn();
  }
  void EndAll() {
    isCalm = true;
    const auto isIdle = [&] {
      return records.empty() && listener.answers.size() == listener.calls.size();
    };
    for (int i = 0; i < 10 && !module.TickUntil(isIdle, Welm::TimeDelta::FromSeconds(1)); ++i) {
      clock.Advance(Welm::TimeDelta::FromSeconds(31));
    }
    for (const auto& [id, name] : listener.calls) EXPECT_EQ(listener.answers[id], 1) << name;
    for (const BaseRequest* record : records) ADD_FAILURE() << record->m_typedRequestId;
    listener.calls.clear();
    listener.answers.clear();
    isCalm = false;
  }

  /// Hosts use the module from within its calls, too.
  void GoOn() {
    if (isCalm || Any(20)) return;
    if (Any(4)) return Call();
    module.Tick();
  }
  void Call() {
    using Send = bool (*)(INVWebServiceAPI&, Id&);
    static constexpr std::pair<const char*, Send> kCalls[] = {
        {"account", [](auto& api, Id& id) { return api.GetAccountInfo(id); }},
        {"user", [](auto& api, Id& id) { return api.GetUserInfo("u", id); }},
        {"profile", [](auto& api, Id& id) { return api.GetUserProfile(id); }},
        {"name", [](auto& api, Id& id) { return api.UserUpdateProfile("Ann", "", "", "", id); }},
        {"meetings", [](auto& api, Id& id) { return api.ListMeeting(1, 2, id, 0, 0, "", ""); }},
        {"start", [](auto& api, Id& id) { return api.StartMeeting("m", id); }},
        {"raw", [](auto& api, Id& id) { return api.RawUrlRequest(api.GetWebServerURL(0, 0), id); }},
        {"poll",
         [](auto& api, Id& id) { return api.GetMeetAppWebAPI()->StartPoll("p", "t", "u", id); }},
        {"expel",
         [](auto& api, Id& id) { return api.GetMeetAppWebAPI()->ExpelAttendee("j", "t", id); }},
    };
    static constexpr void (Day::*kRecords[])() = {
        &Day::Send<ConfInviteesRequest>,
        &Day::Send<MyRoomsRequest>,
        &Day::Send<PersonalContactRequest>,
        &Day::Send<CalendarRequest, CalendarWorker_Quro_ListCalendarList>,
        &Day::Send<NV_webservice::PBXSyncCallLogRequest>,
        &Day::Send<NV_webservice::PBXQueryUserInfoRequest>,
        &Day::Send<MarketplaceQappLaunch>,
        &Day::Send<MarketplaceChatAppsGetBotsList>,
    };
    if (Any(2)) return (this->*kRecords[Any(std::size(kRecords))])();
    const auto& [name, send] = kCalls[Any(std::size(kCalls))];
    Id id;
    if (send(api, id)) listener.calls[id] = name;
  }

  /// Its owner deletes the record as soon as it has its answer.
  template <class Record, auto... code>
  void Send() {
    struct Owned : Record {
      explicit Owned(Day& day) : Record(code...), day(day) {}
      void OnRequestDone() override {
        EXPECT_EQ(day.records.erase(this), 1u) << this->m_typedRequestId;
        day.GoOn();
        delete this;
      }
      Day& day;
    };
    auto* const record = new Owned(*this);
    if constexpr (requires { record->m_baseUrl; }) record->m_baseUrl = web.Url();
    records.insert(record);
    if (Submit(record)) return;
    records.erase(record);
    delete record;
  }
  bool Submit(BaseRequest* record) { return api.SendTypedRequest(record, 1); }
  bool Submit(MarketplaceBaseRequest* record) { return api.GetMarketplace().SendRequest(record); }
  bool Submit(PBXWebRequestBase* record) {
    return api.GetPBXWebService().ProcessPBXBaseRequest(record, 1).result == 0;
  }

  void Cancel() {
    if (records.empty()) return;
    BaseRequest* const record = *std::next(records.begin(), Any(records.size()));
    const Id id = record->m_requestId;
    if (dynamic_cast<PBXWebRequestBase*>(record)) {
      api.GetPBXWebService().CancelWaitingRequest(id);
    } else {
      api.CancelTypedRequest(id, 1);
    }
  }

  /// Runs on the threads of the service.
  ScriptedReply Answer(const ReceivedRequest& request) {
    static const std::regex key("-of-(\\d+)");
    std::string text = request.target + request.body;
    for (const std::string& line : request.headers) text += line;
    for (std::sregex_iterator found(text.begin(), text.end(), key), end; found != end; ++found) {
      if (request.Path() == "/logout") break;
      EXPECT_EQ(std::stoi((*found)[1]), user) << request.target << " carries a former user's key";
    }
    com::norvane::webapp::proto::Response good;
    good.set_result(0);
    const ScriptedReply bad[] = {{.status = 500},
                                 {.status = 401},
                                 {.body = "<html>"},
                                 {.body = "{}", .break_after = 1},
                                 {.body = R"({"result":7})", .delay_ms = 200}};
    const size_t choice = ++served * 7919 % 17;
    ScriptedReply reply{.body = good.SerializeAsString()};
    if (!isCalm && choice < std::size(bad)) reply = bad[choice];
    reply.headers = {"Set-Cookie: qm_aid=" + Key("cookie")};
    return reply;
  }

  std::mt19937 random{1};
  std::atomic<int> user = 0;
  std::atomic<bool> isCalm = false;
  std::atomic<uint32_t> served = 0;
  std::set<BaseRequest*> records;
  TestClock clock;
  WebService web;
  Listener listener;
  ModuleHost module;
  INVWebServiceAPI& api = *module.Query<INVWebServiceAPI>(kWebServiceAPI);
};

TEST_F(Day, AnswersEachCallOnceAndForgetsEachUser) {
  for (int step = 1; step <= 20'000; ++step) {
    const uint32_t choice = Any(100);
    if (choice < 30) Call();
    if (choice == 30) Cancel();
    if (choice == 31) clock.Advance(Welm::TimeDelta::FromSeconds(Any(40)));
    if (step % 1000 == 0) ChangeUser();
    module.Tick();
  }
  EndAll();
}

}  // namespace
