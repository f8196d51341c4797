// Business calls: one entity, one emitter, one answer to the caller.
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "platform/log.h"
#include "qNet/emitters/emitter_factory.h"
#include "tests/qnet/client_fixture.h"
#include "tests/support/web_service.h"

namespace {

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::UnorderedElementsAre;

constexpr int32_t kPlain = 50007, kRacing = 50008;

/// Writes what happens into a log that all calls of a test share.
struct Call : CallbackableEntity {
  Call(std::vector<std::string>& log, std::string url, int32_t type)
      : log(log), url(std::move(url)) {
    m_entityType = type;
  }
  std::shared_ptr<CallbackableEntity> Clone() const override {
    return std::make_shared<Call>(*this);
  }
  void Invoke(CHttpRequest* request) override {
    log.push_back("answer " + (request ? std::to_string(m_httpStatus) : "none"));
  }
  std::vector<std::string>& log;
  const std::string url;   // empty: nothing can be built
  int32_t isHeldBack = 0;  // as while the user is asked for a login
};

template <class Base>
struct Emitter : Base {
  using Base::Base;
  ~Emitter() override { log.push_back("gone"); }
  const Call& call = static_cast<const Call&>(this->Entity());
  std::vector<std::string>& log = call.log;

  std::unique_ptr<CHttpRequest> ConstructRequest(bool& commonHeaders) override {
    commonHeaders = true;
    if (call.url.empty()) return nullptr;
    auto request = std::make_unique<CHttpRequest>(kEmitterRequest, call.url, kGet);
    request->SetConnectionPolicy({.holdSend = call.isHeldBack});
    return request;
  }
  EmitterResult OnRequestSucceeded(CHttpRequest& request) override {
    const std::string body = request.GetResponseData();
    return body == "again" ? EmitterResult::SentAgain : EmitterResult::Done;
  }
  void OnRequestFailed(EmitterFailure reason, CHttpRequest*) override {
    log.push_back("failure " + std::to_string(int(reason)));
  }
  void OnRequestCanceled(CHttpRequest*) override { log.push_back("cancelled"); }
};

struct RacingEmitter : Emitter<qConnectionPKEmitter> {
  explicit RacingEmitter(std::shared_ptr<CallbackableEntity> entity)
      : Emitter<qConnectionPKEmitter>(std::move(entity)) {
    m_raceOptions = {.alternateRegion = true};
  }
  void OnRequestFinished(CHttpRequest& request) override {
    log.push_back("ended " + std::to_string(request.GetHttpStatus()));
  }
  void OnRaceRequestDropped(CHttpRequest&) override { log.push_back("dropped"); }
  void RaceOnlyThroughProxy() { m_raceOptions = {.throughProxy = true}; }
};

struct Emitters : testing::Test, ClientFixture {
  Emitters() {
    factory.Add(kPlain,
                [](auto entity) { return std::make_unique<Emitter<qBaseEmitter>>(entity); });
    factory.Add(kRacing, [](auto entity) { return std::make_unique<RacingEmitter>(entity); });
    client.SetEmitterFactory(&factory);
    web.On("/ok", ScriptedReply{});
    web.On("/slow", ScriptedReply{.delay_ms = 30});
    web.On("/never", ScriptedReply{.silent = true});
  }
  ~Emitters() override { both.NotifyBeforeTerm(); }

  std::shared_ptr<Call> MakeCall(const std::string& path, int32_t serial = 0) {
    auto call = std::make_shared<Call>(log, path.empty() ? "" : web.Url(path), kPlain);
    call->m_serialBySameType = serial;
    return call;
  }
  size_t Count(const std::string& entry) { return std::ranges::count(log, entry); }

  WebService web;
  std::vector<std::string> log;
  qEmitterFactory factory;
};

TEST_F(Emitters, ACallIsAnsweredOnceAndItsEmitterEnds) {
  const struct {
    const char* path;
    std::vector<std::string> log;
    int32_t code;
  } kCases[] = {
      {"/ok", {"answer 200", "gone"}, 0},
      {"/missing", {"failure 5", "answer 404", "gone"}, 100'000'404},
  };
  for (const auto& test : kCases) {
    log.clear();
    const auto call = MakeCall(test.path);
    EXPECT_EQ(host.SendRequestEntity(call), 1);
    EXPECT_NE(client.FindEmitter(call->m_requestId), nullptr);
    ASSERT_TRUE(TickUntil([&] { return Count("gone") == 1; }));
    EXPECT_EQ(log, test.log);
    EXPECT_EQ(call->m_resultCode, test.code);
  }
}

TEST_F(Emitters, WhatCannotBeSentIsRefusedAtOnce) {
  EXPECT_EQ(host.SendRequestEntity(MakeCall("")), 0);
  EXPECT_THAT(log, ElementsAre("failure 2", "gone"));
  EXPECT_EQ(host.SendRequestEntity(std::make_shared<Call>(log, "x", 50014)), 0);
}

TEST_F(Emitters, SerialCallsRunOneByOneWhateverBecomesOfThem) {
  const auto head = MakeCall("/never", 1);
  head->m_tag = "first";
  host.SendRequestEntity(head);
  const auto cancelled = MakeCall("/never", 1);
  host.SendRequestEntity(cancelled);
  const auto unwanted = MakeCall("/ok", 1);
  unwanted->m_tag = "agent";
  host.SendRequestEntity(unwanted);
  host.CancelRequestsByTag("agent");
  for (int i = 0; i < 9000; ++i) host.SendRequestEntity(MakeCall("", 1));
  host.SendRequestEntity(MakeCall("/missing", 1));
  host.SendRequestEntity(MakeCall("/ok", 1));
  EXPECT_EQ(Running(), 1u);
  EXPECT_EQ(host.SendRequestEntity(MakeCall("/ok")), 1) << "not a serial one";
  ASSERT_TRUE(TickUntil([&] { return Count("answer 200") == 1; }));
  EXPECT_THAT(cancelled->m_requestId, IsEmpty()) << "it still waits for the first";

  EXPECT_EQ(host.CancelRequestsByTag("first"), 1);  // starts the second one
  EXPECT_THAT(cancelled->m_requestId, testing::Not(IsEmpty()));
  host.CancelRequest(cancelled->m_requestId, 1);
  ASSERT_TRUE(TickUntil([&] { return Count("answer 200") == 2; }));
  EXPECT_EQ(Count("cancelled"), 1u);
  EXPECT_EQ(Count("failure 2"), 9000u);
  EXPECT_EQ(Count("answer none"), 9000u) << "they had been accepted, so their callers wait";
  EXPECT_EQ(Count("answer 404"), 1u);
  EXPECT_EQ(Count("gone"), 9006u);
}

TEST_F(Emitters, ASerialCallOvertakesNobodyThatWaits) {
  qNet::SerialEmitters serial;
  serial.Append(factory.CreateEmitter(MakeCall("/ok", 1)));
  EXPECT_TRUE(serial.MustWait(*factory.CreateEmitter(MakeCall("/ok", 1))));
  EXPECT_FALSE(serial.MustWait(*factory.CreateEmitter(MakeCall("/ok"))));
}

TEST_F(Emitters, SerialCallsOfAUserWhoHasLeftAreNeverWritten) {
  struct Busy : Call {
    using Call::Call;
    void Invoke(CHttpRequest* request) override {
      Call::Invoke(request);
      onEnd();
    }
    std::function<void()> onEnd;
  };
  host.SendRequestEntity(MakeCall("/slow", 1));
  const auto waiting = std::make_shared<Busy>(log, web.Url("/ok"), kPlain);
  const auto other = MakeCall("/ok", 1), ofTheNext = MakeCall("/ok", 1);
  waiting->m_serialBySameType = 1;
  other->m_tag = "agent";
  waiting->onEnd = [&] {
    host.CancelRequestsByTag("agent");
    host.SendRequestEntity(ofTheNext);
  };
  host.SendRequestEntity(waiting);
  host.SendRequestEntity(other);
  client.ResetRequestState();
  EXPECT_THAT(log, ElementsAre("failure 2", "answer none", "gone", "gone"));
  EXPECT_EQ(waiting->m_resultCode, 5003);
  ASSERT_TRUE(TickUntil([&] { return Count("answer 200") == 2; }));
  EXPECT_EQ(web.Requests("/ok").size(), 1u);
  EXPECT_THAT(ofTheNext->m_requestId, testing::Not(IsEmpty()));
}

TEST_F(Emitters, CallsThatEndWithTheClientMayCancelOthers) {
  struct Owner : Call {
    Owner(const Call& call, qNet::IUrlRequestClient& client) : Call(call), client(client) {}
    ~Owner() override { client.CancelRequestsByTag("agent"); }
    qNet::IUrlRequestClient& client;
  };
  for (int i = 0; i < 4; ++i) {
    const auto call = MakeCall("/never", 1);
    call->m_tag = "agent";
    host.SendRequestEntity(std::make_shared<Owner>(*call, host));
  }
  both.NotifyBeforeTerm();
  EXPECT_THAT(log, ElementsAre("gone", "gone", "gone", "gone"));
}

TEST_F(Emitters, AFullQueueRefuses) {
  for (int i = 0; i < 10'002; ++i) ASSERT_EQ(host.SendRequestEntity(MakeCall("/never", 1)), 1);
  EXPECT_EQ(host.SendRequestEntity(MakeCall("/never", 1)), 0);
  EXPECT_EQ(Count("gone"), 1u);
}

TEST_F(Emitters, AnEmitterWaitsForTheReplyToItsSecondRequest) {
  web.InTurn("/twice", {{.body = "again"}, {.body = "done"}});
  const auto call = MakeCall("/twice", 1);
  host.SendRequestEntity(call);
  const auto next = MakeCall("/ok", 1);
  host.SendRequestEntity(next);
  std::unique_ptr<CHttpRequest> second;
  client.VisitRunningRequests([&](CHttpRequest& request) {
    second = request.Clone();
    return true;
  });
  ASSERT_TRUE(TickUntil([&] { return Running() == 0; }));
  EXPECT_THAT(log, IsEmpty());
  EXPECT_NE(client.FindEmitter(call->m_requestId), nullptr);

  client.AddPendingRequest(std::move(second), qNet::kForSession);
  client.FlushPendingRequests(qNet::kForSession, false);
  ASSERT_TRUE(TickUntil([&] { return Count("gone") == 2; }));
  EXPECT_THAT(log, ElementsAre("answer 200", "gone", "answer 200", "gone"));
}

TEST_F(Emitters, TheHubMayTakeAReplyOver) {
  for (const EmitterResult result : {EmitterResult::SentAgain, EmitterResult::Done}) {
    hub.takenOver = result;
    const auto call = MakeCall("/ok");
    host.SendRequestEntity(call);
    ASSERT_TRUE(TickUntil([&] { return Running() == 0; }));
    const bool isKept = client.FindEmitter(call->m_requestId) != nullptr;
    EXPECT_EQ(isKept, result == EmitterResult::SentAgain);
  }
  EXPECT_THAT(log, ElementsAre("gone")) << "no caller hears of it";
}

TEST_F(Emitters, CallsAreCancelledByTag) {
  const auto tagged = MakeCall("/slow");
  tagged->m_tag = "agent";
  host.SendRequestEntity(tagged);
  host.SendRequestEntity(MakeCall("/slow"));
  EXPECT_EQ(host.CancelRequestsByTag(""), 0);
  EXPECT_EQ(host.CancelRequestsByTag("agent", 1), 1);
  EXPECT_THAT(log, IsEmpty());
  EXPECT_EQ(host.CancelRequestsByTag("agent"), 1);
  EXPECT_THAT(log, ElementsAre("gone"));
  ASSERT_TRUE(TickUntil([&] { return Running() == 0; }));
  EXPECT_THAT(log, ElementsAre("gone", "answer 200", "gone"));

  EXPECT_EQ(web.Requests("/slow").size(), 2u) << "transfers go on";
}

/// As by a window that closes when it hears that its server doesn't answer.
TEST_F(Emitters, CallsAreCancelledAlsoWhileTheirReplyIsRead) {
  std::shared_ptr<Call> call;
  const std::function<void()> kWays[] = {
      [&] { host.CancelRequestsByTag("agent"); },
      [&] { host.CancelRequest(call->m_requestId, 1); },
  };
  web.On("/twice", {.body = "again"});
  for (const auto& cancel : kWays) {
    hub.onReply = cancel;
    for (const char* path : {"/ok", "/missing", "/twice"}) {
      log.clear();
      call = MakeCall(path, 1);
      call->m_tag = "agent";
      host.SendRequestEntity(call);
      host.SendRequestEntity(MakeCall("/ok", 1));  // has its turn then
      ASSERT_TRUE(TickUntil([&] { return Count("gone") == 2; })) << path;
      EXPECT_EQ(Count("answer 200"), 1u) << path;
      EXPECT_EQ(Count("answer 404"), 0u);
    }
  }
}

TEST_F(Emitters, ALateCallIsGivenUp) {
  const auto held = MakeCall("/never");
  held->isHeldBack = 1;
  host.SendRequestEntity(held);
  const auto call = MakeCall("/never");
  host.SendRequestEntity(call);
  Pass(29);
  Tick();
  EXPECT_THAT(log, IsEmpty());
  Pass(1);
  Tick();
  EXPECT_THAT(log, ElementsAre("failure 4", "answer 0", "gone"));
  EXPECT_EQ(call->m_resultCode, 5003);
}

struct ProxyRaces : Emitters {
  std::shared_ptr<Call> MakeSerialRace(const std::string& url) {
    auto call = std::make_shared<Call>(log, url, kRacing);
    call->m_serialBySameType = 1;
    return call;
  }
  ProxyRaces() {
    factory.Add(kRacing, [](auto entity) {
      auto emitter = std::make_unique<RacingEmitter>(entity);
      emitter->RaceOnlyThroughProxy();
      return emitter;
    });
  }
};

TEST_F(ProxyRaces, MayEndWithThePartThatFoundNoProxy) {
  const auto call = MakeSerialRace("https://127.0.0.1:1/ok");
  const auto next = MakeSerialRace("https://127.0.0.1:1/ok"), last = MakeSerialRace("");
  EXPECT_EQ(host.SendRequestEntity(call), 1);
  host.SendRequestEntity(next);
  host.SendRequestEntity(last);
  ASSERT_TRUE(TickUntil([&] { return Count("gone") == 1; }));
  EXPECT_THAT(log, ElementsAre("ended 0", "dropped", "gone"));
  log.clear();
  Pass(12);
  Tick();
  EXPECT_THAT(log, ElementsAre("failure 9", "failure 10", "answer 0", "gone"));
  EXPECT_THAT(hub.dropped, ElementsAre(call->m_requestId));

  ASSERT_TRUE(TickUntil([&] { return Count("gone") == 2; }));
  log.clear();
  host.CancelRequest(next->m_requestId, 1);
  EXPECT_THAT(log, ElementsAre("cancelled", "gone", "failure 2", "answer none", "gone"));
}

TEST_F(ProxyRaces, NeedNoProxyOnceTheDirectRequestHasWon) {
  const auto mayAnswer = std::make_shared<std::atomic<bool>>(false);
  web.On("/slow", {.after = mayAnswer});
  const auto call = MakeSerialRace(web.Url("/slow")), next = MakeSerialRace(web.Url("/never"));
  Welm::ResetLog();
  host.SendRequestEntity(call);
  host.SendRequestEntity(next);
  ASSERT_TRUE(TickUntil([&] { return Count("gone") == 1; }));
  EXPECT_THAT(next->m_requestId, IsEmpty()) << "one part is still under way";
  *mayAnswer = true;
  ASSERT_TRUE(TickUntil([&] { return Count("gone") >= 2; }));  // the next may be as far already
  EXPECT_THAT(next->m_requestId, testing::Not(IsEmpty()));
  EXPECT_THAT(log, testing::IsSupersetOf({"failure 8", "gone", "ended 200", "answer 200", "gone"}));
  EXPECT_THAT(Welm::DumpLog(),
              HasSubstr(" PKRequest_NoNeedEmit; URL:" + call->url + ";ProxySize:0;ID:"));
}

TEST_F(Emitters, OfARaceTheCallerHearsOnce) {
  WebService far;
  far.On("", ScriptedReply{});
  hub.alternate = far.Url();
  const auto call = std::make_shared<Call>(log, "https://127.0.0.1:1/ok", kRacing);
  EXPECT_EQ(host.SendRequestEntity(call), 1);
  ASSERT_TRUE(TickUntil([&] { return Count("gone") == 1; }));
  EXPECT_THAT(log, ElementsAre("ended 0", "dropped", "gone"));
  log.clear();
  Pass(2);
  ASSERT_TRUE(TickUntil([&] { return Count("gone") == 1; }));
  EXPECT_THAT(log, ElementsAre("ended 200", "answer 200", "gone"));
  EXPECT_THAT(far.Requests().at(0).target, HasSubstr("/ok"));  // newer libcurls drop the "?"
  EXPECT_THAT(hub.decorated, ElementsAre(call->url, far.Url("/ok?")));
}

}  // namespace
