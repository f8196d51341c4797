// Everything ends in the middle: requests of every kind under way, and other threads that go on
// submitting. The sanitizers and the counts of living objects are the judges.
#include <gtest/gtest.h>

#include "qNet/emitters/emitter_factory.h"
#include "tests/qnet/client_fixture.h"
#include "tests/support/web_service.h"

namespace {

std::atomic<int> g_living = 0;

struct Counted {
  Counted() { ++g_living; }
  ~Counted() { --g_living; }
};

struct Call : CallbackableEntity, Counted {
  std::shared_ptr<CallbackableEntity> Clone() const override {
    auto clone = std::make_shared<Call>();
    clone->m_entityType = m_entityType;
    return clone;
  }
  void Invoke(CHttpRequest*) override { ++answers; }
  int answers = 0;
};

struct Emitter : qConnectionPKEmitter, Counted {
  Emitter(std::shared_ptr<CallbackableEntity> entity, std::string url)
      : qConnectionPKEmitter(std::move(entity)), url(std::move(url)) {
    m_raceOptions = {.extraParts = {{0, "127.0.0.1"}}, .throughProxy = true};
  }
  RequestPtr ConstructRequest(bool&) override {
    return std::make_unique<CHttpRequest>(kEmitterRequest, url, kPost);
  }
  EmitterResult OnRequestSucceeded(CHttpRequest&) override { return EmitterResult::Done; }
  void OnRequestFailed(EmitterFailure, CHttpRequest*) override {}
  const std::string url;
};

std::unique_ptr<CHttpRequest> CountedRequest(const std::string& url) {
  auto request = Request(url);
  request->SetUserData(std::make_shared<Counted>());
  return request;
}

TEST(Stopping, With500TransfersUnderWayLeavesNothing) {
  WebService web;
  web.KeepRequests(false);
  web.On("", [count = std::make_shared<std::atomic<int>>(0)](const ReceivedRequest&) {
    return ScriptedReply{.body = std::string(1024, 'x'), .silent = ++*count % 3 == 0};
  });
  {
    ClientFixture fixture;
    auto& client = fixture.client;
    qEmitterFactory factory;
    factory.Add(50007,
                [&](auto entity) { return std::make_unique<Emitter>(entity, web.Url("/e")); });
    client.SetEmitterFactory(&factory);

    std::atomic<bool> stop = false;
    std::thread poster([&] {
      while (!stop) {
        auto request = CountedRequest(web.Url("/posted"));
        const Welm::CStringT id = request->GetRequestID();
        client.SubmitRequest(std::move(request));
        fixture.host.CancelRequest(id, 1);
        std::this_thread::sleep_for(std::chrono::milliseconds(1));
      }
    });
    for (int i = 0; fixture.Running() < 500; ++i) {
      for (int n = 0; n < 4; ++n) client.SubmitRequest(CountedRequest(web.Url("/a")));
      auto call = std::make_shared<Call>();
      call->m_entityType = 50007;
      call->m_serialBySameType = i % 2;
      fixture.host.SendRequestEntity(call);
      client.AddPendingRequest(CountedRequest(web.Url("/parked")), qNet::kForSession);
      if (i % 20 == 0) fixture.Tick();
    }
    fixture.both.NotifyBeforeTerm();
    stop = true;
    poster.join();
  }
  EXPECT_EQ(g_living, 0);
}

/// Stops the client as soon as it hears anything.
struct Quitter : RecordingHub {
  explicit Quitter(qNet::UrlRequestClient& client) : client(client) {}
  bool RequestDone(CHttpRequest& request, bool failed) override {
    client.NotifyBeforeTerm();
    return RecordingHub::RequestDone(request, failed);
  }
  void RequestDoneForEmitterRequest(CHttpRequest&, bool, qBaseEmitter&, int32_t) override {
    client.NotifyBeforeTerm();
    hasStopped = true;
  }
  qNet::UrlRequestClient& client;
  bool hasStopped = false;
};

TEST(Stopping, FromWithinADeliveryLeavesNothingEither) {
  WebService web;
  web.On("/late", {.silent = true});
  for (const std::string path : {"/a", "/late"}) {
    ClientFixture fixture;
    Quitter hub(fixture.both);
    fixture.client.SetInternalSink(&hub);
    for (int i = 0; i < 20; ++i) {
      auto request = CountedRequest(web.Url(path));
      request->m_abortOnGiveUp = 1;
      fixture.client.SubmitRequest(std::move(request));
      fixture.client.AddPendingRequest(CountedRequest(web.Url(path)), qNet::kForSession);
    }
    std::this_thread::sleep_for(std::chrono::milliseconds(100));  // so that several end at once
    if (path == "/late") {
      hub.limit = 15;
      fixture.Pass(15);
    }
    ASSERT_TRUE(fixture.TickUntil([&] { return !hub.done.empty(); }));
    EXPECT_EQ(g_living, 0) << path;
    EXPECT_EQ(hub.done.size(), 1u) << "nobody hears of the others";
    fixture.both.NotifyAfterInit();
    EXPECT_EQ(fixture.client.SubmitRequest(Request(web.Url("/a"))), 1);
    EXPECT_TRUE(fixture.TickUntil([&] { return hub.done.size() == 2; }));
  }
}

TEST(Stopping, FromWithinTheNoticeOfAReplyEndsItsCallInSilence) {
  WebService web;
  ClientFixture fixture;
  Quitter hub(fixture.both);
  fixture.client.SetInternalSink(&hub);
  qEmitterFactory factory;
  factory.Add(50007, [&](auto entity) { return std::make_unique<Emitter>(entity, web.Url("/e")); });
  fixture.client.SetEmitterFactory(&factory);
  const auto call = std::make_shared<Call>();
  call->m_entityType = 50007;
  fixture.host.SendRequestEntity(call);
  ASSERT_TRUE(fixture.TickUntil([&] { return hub.hasStopped; }));
  EXPECT_EQ(call->answers, 0);
}

}  // namespace
