// Requests from submission to delivery.
#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <json/value.h>
#include <openssl/pem.h>
#include <openssl/rsa.h>

#include "include/downloading_progress.h"
#include "platform/deployment.h"
#include "platform/log.h"
#include "tests/qnet/client_fixture.h"
#include "tests/support/scripted_proxy.h"
#include "tests/support/web_service.h"

namespace {

using testing::ElementsAre;
using testing::IsEmpty;
using testing::SizeIs;
using testing::UnorderedElementsAre;

struct UrlRequestClient : testing::Test, ClientFixture {
  WebService web;
};

TEST_F(UrlRequestClient, DeliversOnceAndKeepsNothing) {
  web.On("/a", {.body = "hello"});
  auto request = Request(web.Url("/a"));
  const std::string id = request->GetRequestID();
  EXPECT_EQ(client.SubmitRequest(std::move(request)), 1);
  EXPECT_EQ(Running(), 1u);
  ASSERT_TRUE(TickUntil([&] { return !hub.done.empty(); }));
  EXPECT_THAT(hub.done, ElementsAre(id + " 200"));
  EXPECT_THAT(hub.bodies, ElementsAre("hello"));
  EXPECT_EQ(Running(), 0u);
  EXPECT_EQ(client.SubmitRequest(nullptr), 0);

  const auto atOnce = Request(web.Url("/a"));
  EXPECT_EQ(client.PerformRequestSync(*atOnce), 1);
  EXPECT_STREQ(atOnce->GetResponseData(), "hello");
  Tick();
  EXPECT_THAT(hub.done, SizeIs(1)) << "the caller has it already";
}

TEST_F(UrlRequestClient, OtherThreadsPostAndTheTickTakesItAll) {
  web.On("/a", ScriptedReply{});
  web.On("/slow", {.silent = true});
  std::thread([&] {
    EXPECT_EQ(client.SubmitRequest(Request(web.Url("/a"))), 1);
    auto slow = Request(web.Url("/slow"));
    const Welm::CStringT id = slow->GetRequestID();
    client.SubmitRequest(std::move(slow));
    host.CancelRequest(id, 1);
  }).join();
  EXPECT_EQ(Running(), 0u);
  hub.limit = 15;
  Pass(60);  // the host was away
  Tick();
  EXPECT_EQ(Running(), 1u);
  ASSERT_TRUE(TickUntil([&] { return !hub.done.empty(); }));
  TickFor(50);
  EXPECT_THAT(hub.done, ElementsAre(testing::EndsWith(" 200")));
}

TEST_F(UrlRequestClient, ACancelledRequestIsNeverDelivered) {
  web.On("", {.silent = true});
  auto request = Request(web.Url("/a"));
  const Welm::CStringT id = request->GetRequestID();
  client.SubmitRequest(std::move(request));
  host.CancelRequest("", 1);
  host.CancelRequest("unknown", 1);
  EXPECT_EQ(Running(), 1u);
  host.CancelRequest(id, 1);
  EXPECT_EQ(Running(), 0u);
  host.CancelRequest(id, 1);
  TickFor(50);
  EXPECT_THAT(hub.done, IsEmpty());

  auto parked = Request(web.Url("/parked"));
  const Welm::CStringT parkedId = parked->GetRequestID();
  client.AddPendingRequest(std::move(parked), qNet::kForNextTick);
  host.CancelRequest(parkedId, 1);
  TickFor(50);
  EXPECT_THAT(web.Requests("/parked"), IsEmpty());
}

TEST_F(UrlRequestClient, CancelsWhatAnotherThreadPostedSinceTheLastTick) {
  auto request = Request(web.Url("/a"));
  const Welm::CStringT id = request->GetRequestID();
  std::thread([&] { client.SubmitRequest(std::move(request)); }).join();
  host.CancelRequest(id, 1);
  TickFor(50);
  EXPECT_THAT(hub.done, IsEmpty());
}

TEST_F(UrlRequestClient, ADelayIsNoLongerWhenTheClockIsSetBack) {
  auto request = Request(web.Url("/a"));
  request->SetDelay(20);
  client.SubmitRequest(std::move(request));
  clock.Set(clock.Now() - Welm::TimeDelta::FromSeconds(3600));
  EXPECT_TRUE(TickUntil([&] { return !hub.done.empty(); }));
}

TEST_F(UrlRequestClient, ATransferThatIsEndedStillHasAResult) {
  web.On("", {.silent = true});
  auto request = Request(web.Url("/a"));
  const std::string id = request->GetRequestID();
  client.SubmitRequest(std::move(request));
  host.CancelRunnerRequest(id, 1);
  ASSERT_TRUE(TickUntil([&] { return !hub.done.empty(); }));
  EXPECT_THAT(hub.done, ElementsAre(id + " 0"));
}

TEST_F(UrlRequestClient, ALateRequestIsReportedOnceAndFreedWhenItComesBack) {
  const auto mayAnswer = std::make_shared<std::atomic<bool>>(false);
  web.On("/a", {.after = mayAnswer});
  for (const int32_t abort : {0, 1}) {
    auto request = Request(web.Url("/a"));
    request->m_abortOnGiveUp = abort;
    client.SubmitRequest(std::move(request));
  }
  TickFor(20);
  hub.limit = 15;
  Pass(14);
  for (const int64_t hours : {-1, 30'000}) {  // somebody sets the clock, and nothing gets older
    clock.Set(clock.Now() + Welm::TimeDelta::FromSeconds(hours * 3600));
    Tick();
    EXPECT_THAT(hub.done, IsEmpty());
  }
  Pass(1);
  Tick();
  EXPECT_THAT(hub.done, SizeIs(2));
  EXPECT_EQ(Running(), 0u);
  *mayAnswer = true;
  TickFor(100);
  EXPECT_THAT(hub.done, SizeIs(2));
  EXPECT_THAT(hub.done[0], testing::EndsWith(" failed"));
}

size_t CountInLog(const std::string& text) {
  const std::string log = Welm::DumpLog();
  size_t count = 0;
  for (size_t at = log.find(text); at != log.npos; at = log.find(text, at + 1)) ++count;
  return count;
}

/// Takes its time with each result.
struct BusyHub : RecordingHub {
  bool RequestDone(CHttpRequest& request, bool failed) override {
    work();
    return RecordingHub::RequestDone(request, failed);
  }
  std::function<void()> work;
};

TEST_F(UrlRequestClient, RepliesThatTakeLongToReadWaitForTheNextTicks) {
  const auto sleep = [](int ms) { std::this_thread::sleep_for(std::chrono::milliseconds(ms)); };
  BusyHub busy;
  busy.limit = 15;
  busy.work = [&] { sleep(5); };
  client.SetInternalSink(&busy);
  web.On("/a", ScriptedReply{});
  Welm::ResetLog();
  for (int i = 0; i < 20; ++i) client.SubmitRequest(Request(web.Url("/a")));
  while (CountInLog("[CNVCUrlRequest::AfterEmitRequest] for URL:") < 20) sleep(1);
  sleep(50);  // the last one has been noted just before it is handed over
  Pass(60);   // in which the host has not ticked
  Tick();
  EXPECT_THAT(busy.done, SizeIs(testing::Lt(5u)));
  ASSERT_TRUE(TickUntil([&] { return busy.done.size() == 20; }));
  EXPECT_THAT(busy.done, testing::Each(testing::EndsWith(" 200")));
}

TEST_F(UrlRequestClient, ARequestDoesNotGrowOldBeforeItIsSubmitted) {
  BusyHub busy;
  busy.limit = 15;
  busy.work = [&] {  // as when the host shows a message, and then asks again
    Pass(60);
    client.SubmitRequest(Request(web.Url("/silent")));
  };
  client.SetInternalSink(&busy);
  web.On("/a", ScriptedReply{});
  web.On("/silent", {.silent = true});
  client.SubmitRequest(Request(web.Url("/a")));
  ASSERT_TRUE(TickUntil([&] { return !busy.done.empty(); }));
  Tick();
  EXPECT_THAT(busy.done, SizeIs(1));
}

TEST_F(UrlRequestClient, OfThoseThatWaitTogetherOneMayCancelAnother) {
  BusyHub busy;
  client.SetInternalSink(&busy);
  auto first = Request(web.Url("/a")), second = Request(web.Url("/a"));
  busy.work = [&, id = second->GetRequestID()] { host.CancelRequest(id, 1); };
  for (auto* const each : {&first, &second}) {
    client.AddPendingRequest(std::move(*each), qNet::kForCaptcha);
  }
  client.FlushPendingRequests(qNet::kForCaptcha, true);
  EXPECT_THAT(busy.done, SizeIs(1));
}

TEST_F(UrlRequestClient, ALateRequestIsCutOffWhenItAsksForThat) {
  std::atomic<int> received = 0, cutOff = 0;
  LoopbackServer silent({}, [&](Stream& stream) {
    char request[2000];
    stream.Read(request, sizeof request);
    ++received;
    cutOff += stream.Read(request, sizeof request) == 0;
  });
  for (const int32_t abort : {0, 1}) {
    auto request = Request("https://127.0.0.1:" + std::to_string(silent.Port()));
    request->m_abortOnGiveUp = abort;
    client.SubmitRequest(std::move(request));
  }
  ASSERT_TRUE(TickUntil([&] { return received == 2; }));
  hub.limit = 15;
  Pass(15);
  ASSERT_TRUE(TickUntil([&] { return cutOff == 1; }));
  TickFor(50);
  EXPECT_EQ(cutOff, 1) << "the other transfer goes on";
}

TEST_F(UrlRequestClient, WhatIsHeldBackDoesNotGrowOld) {
  web.On("", {.silent = true});
  auto request = Request(web.Url("/a"));
  request->SetConnectionPolicy({.holdSend = 1});  // as while the user is asked for a login
  const CHttpRequest& held = *request;
  client.SubmitRequest(std::move(request));
  Pass(60);
  Tick();
  EXPECT_LT((Welm::Time::Uptime() - held.m_waitsSince).InSeconds(), 30);

  hub.limit = 15;
  client.SubmitRequest(Request(web.Url("/b")));
  Pass(14);
  Tick();
  EXPECT_THAT(hub.done, IsEmpty());
  Pass(1);
  Tick();
  EXPECT_THAT(hub.done, SizeIs(1));
}

TEST_F(UrlRequestClient, ClonesShareAnIdAndAreToldApart) {
  web.On("/a", {.delay_ms = 20});
  auto first = Request(web.Url("/a"));
  auto second = first->Clone();
  const std::string id = first->GetRequestID();
  client.SubmitRequest(std::move(first));
  client.SubmitRequest(std::move(second));
  host.CancelRequest(id, 1);
  ASSERT_TRUE(TickUntil([&] { return !hub.done.empty(); }));
  TickFor(50);
  EXPECT_THAT(hub.done, ElementsAre(id + " 200"));
}

TEST_F(UrlRequestClient, StoppedItRefusesAndForgetsWhatIsLost) {
  web.On("", {.silent = true});
  client.SubmitRequest(Request(web.Url("/a")));
  std::thread([&] { client.SubmitRequest(Request(web.Url("/posted"))); }).join();
  client.AddPendingRequest(Request(web.Url("/parked")), qNet::kForSession);
  both.NotifyBeforeTerm();
  both.NotifyBeforeTerm();
  EXPECT_THAT(hub.done, IsEmpty());
  EXPECT_EQ(client.SubmitRequest(Request(web.Url("/b"))), 0);
  std::thread([&] { EXPECT_EQ(client.SubmitRequest(Request(web.Url("/late"))), 0); }).join();
  client.AddPendingRequest(Request(web.Url("/late")), qNet::kForSession);
  Tick();

  web.On("/again", ScriptedReply{});
  both.NotifyAfterInit();
  Tick();
  client.FlushPendingRequests(qNet::kForSession, false);
  EXPECT_EQ(Running(), 0u) << "nothing of the old days goes out now";
  EXPECT_EQ(client.SubmitRequest(Request(web.Url("/again"))), 1);
  EXPECT_TRUE(TickUntil([&] { return !hub.done.empty(); }));
}

TEST_F(UrlRequestClient, ReportsProgressFiveTimesASecond) {
  struct Progress : IQPAdvDownloadingProgress {
    int32_t OnProgress(const Welm::CStringT&, double, double) override { return ++ticks; }
    int32_t OnPartProgress(const Welm::CStringT&, double total, double now) override {
      EXPECT_EQ(total, 1000);
      EXPECT_EQ(now, 500);
      return ++parts;
    }
    int32_t ShouldStop() override { return ++questions, 0; }
    int ticks = 0, parts = 0, questions = 0;
  } progress;
  LoopbackServer half({}, [](Stream& stream) {
    char request[2000];
    stream.Read(request, sizeof request);
    stream.Write("HTTP/1.1 200 OK\r\nContent-Length: 1000\r\n\r\n" + std::string(500, 'x'));
    stream.Pause(-1);
  });
  auto request = Request("https://127.0.0.1:" + std::to_string(half.Port()));
  const Welm::CStringT id = request->GetRequestID();
  request->SetProgressSink(&progress);
  Pass(0);
  client.SubmitRequest(std::move(request));
  ASSERT_TRUE(TickUntil([&] { return progress.ticks > 0 && progress.parts > 0; }));
  const int before = progress.parts;
  Tick(5);
  EXPECT_EQ(progress.parts, before);
  Pass(1);
  Tick(5);
  EXPECT_EQ(progress.parts, before + 1);
  Pass(1);
  Tick();
  EXPECT_EQ(progress.parts, before + 2);
  host.CancelRequest(id, 1);
  const int questions = progress.questions;
  Pass(1);
  Tick();
  EXPECT_EQ(progress.parts, before + 2);
  EXPECT_EQ(progress.questions, questions) << "its owner may have deleted it";
}

TEST(RequestClient, LooksForProxiesAgainWhenNobodyCanBeReached) {
  struct Proxies : qNetProxyManager {
    void ExpireDetectTime() override { ++expired; }
    int expired = 0;
  };
  ClientFixture fixture(std::make_unique<Proxies>());
  const auto& proxies = static_cast<Proxies&>(fixture.client.GetProxyManager());
  WebService web;
  int done = 0;
  for (const auto& [url, expired] :
       {std::pair(web.Url("/missing"), 0), std::pair(std::string("https://127.0.0.1:1/"), 1)}) {
    fixture.client.SubmitRequest(Request(url));
    ++done;
    ASSERT_TRUE(fixture.TickUntil([&] { return fixture.hub.done.size() == size_t(done); }));
    EXPECT_EQ(proxies.expired, expired) << url;
  }
}

TEST(RequestClient, GivesUpOnASilentServerHoweverTheRequestFoundItsWay) {
  struct Proxies : qNetProxyManager {
    explicit Proxies(int port) : port(port) {}
    ProxyRoute GetRoute(const Welm::CStringT&, std::vector<ProxyInfo>& proxies) override {
      if (!port) return NV_webservice::httprequest::kDetectionRunning;
      proxies = {{kHttpProxy, "127.0.0.1", port, "ann", "right"}};
      return NV_webservice::httprequest::kProxiesFound;
    }
    const int port;
  };
  ScriptedProxy proxy({.login = "ann:right", .challenges = {"Negotiate", "Basic realm=\"p\""}});
  for (const int port : {0, proxy.Port()}) {
    WebService web;
    web.On("/a", {.silent = true});
    ClientFixture fixture(std::make_unique<Proxies>(port));
    fixture.hub.limit = 30;
    auto request = Request(web.Url("/a"));
    const CHttpRequest& sent = *request;
    fixture.client.SubmitRequest(std::move(request));
    ASSERT_TRUE(fixture.TickUntil([&] { return !web.Requests().empty(); }));
    // From its start, since the ticks until now have taken time as well.
    fixture.clock.Advance(sent.m_waitsSince + Welm::TimeDelta::FromSeconds(29) -
                          Welm::Time::Uptime());
    fixture.Tick();
    EXPECT_THAT(fixture.hub.done, IsEmpty()) << port;
    fixture.Pass(2);
    fixture.Tick(2);
    EXPECT_THAT(fixture.hub.done, SizeIs(1)) << port;
  }
}

TEST_F(UrlRequestClient, WithoutAHubOwnServersStillGetASessionKey) {
  EVP_PKEY* const pair = EVP_RSA_gen(2048);
  BIO* const pem = BIO_new(BIO_s_mem());
  PEM_write_bio_PUBKEY(pem, pair);
  char* text = nullptr;
  const long length = BIO_get_mem_data(pem, &text);
  Json::Value deployment;
  for (const char* family : {"development", "production"}) {
    deployment["session_keys"][family] = std::string(text, size_t(length));
  }
  deployment["domains"]["development"].append("localhost");
  Welm::SetDeploymentForTesting(deployment.toStyledString());
  BIO_free(pem);
  EVP_PKEY_free(pair);

  client.SetInternalSink(nullptr);
  web.On("", ScriptedReply{});
  const auto send = [&](const std::string& host, int32_t flags) {
    auto request = Request("https://" + host + ":" + std::to_string(web.Port()));
    request->SetHeaderFlags(flags);
    client.AddPendingRequest(std::move(request), qNet::kForNextTick);
    TickUntil([&, before = web.Requests().size()] { return web.Requests().size() > before; });
    return web.Requests().back().Header("Cookie");
  };
  EXPECT_THAT(send("localhost", 1), testing::StartsWith("QM-SESS-KEY="));
  EXPECT_EQ(send("localhost", 0), "");
  EXPECT_EQ(send("127.0.0.1", 1), "");
  Welm::SetDeploymentForTesting("{}");
}

// Requests that wait.

TEST_F(UrlRequestClient, ParkedRequestsLeaveOrAreDeliveredAndRejectedOnesGoOnWaiting) {
  web.On("", ScriptedReply{});
  const auto park = [&](const std::string& path, qNet::WaitKind kind) {
    client.AddPendingRequest(Request(web.Url(path)), kind);
  };
  park("/a", qNet::kForSession);
  park("/b", qNet::kForSession);
  hub.limit = 60;
  Pass(60);  // in which they weren't on their way
  const auto isA = [](CHttpRequest& request) { return request.GetURL().ends_with("/a"); };
  client.FlushPendingRequests(qNet::kForSession, false, isA);
  ASSERT_TRUE(TickUntil([&] { return hub.done.size() == 1; }));
  EXPECT_THAT(hub.done[0], testing::EndsWith(" 200"));
  EXPECT_THAT(web.Requests("/b"), IsEmpty());

  client.FlushPendingRequests(qNet::kForSession, true);
  EXPECT_THAT(hub.done, SizeIs(2));
  EXPECT_THAT(web.Requests("/b"), IsEmpty());
  EXPECT_EQ(hub.transfers, 1) << "one was never sent";

  park("/c", qNet::kForNextTick);
  ASSERT_TRUE(TickUntil([&] { return hub.done.size() == 3; }));
  EXPECT_THAT(web.Requests("/c"), SizeIs(1));

  hub.decorates = false;
  park("/unready", qNet::kForNextTick);
  Tick();
  EXPECT_THAT(hub.done.back(), testing::EndsWith(" failed"));

  park("/d", qNet::kForSession);
  client.CancelAccountPendingRequests();
  EXPECT_THAT(hub.done.back(), testing::EndsWith(" failed")) << "somebody waits for its result";
}

TEST_F(UrlRequestClient, SerialRequestsLeaveOneByOne) {
  web.On("", ScriptedReply{});
  client.AddPendingRequest(Request(web.Url("/1")), qNet::kForItsTurn);
  client.AddPendingRequest(Request(web.Url("/2")), qNet::kForItsTurn);
  hub.limit = 60;
  Pass(60);
  std::string seen;
  const auto note = [&](const char* when) {
    return [&seen, when](CHttpRequest& request) {
      seen += when + request.GetURL().substr(request.GetURL().size() - 1);
    };
  };
  client.SendNextSerialRequest(note("picked "), note(" sent "));
  EXPECT_EQ(seen, "picked 1 sent 1");
  EXPECT_EQ(Running(), 1u);
  client.SendNextSerialRequest();
  client.SendNextSerialRequest();
  EXPECT_TRUE(TickUntil([&] { return hub.done.size() == 2; }));
  EXPECT_THAT(hub.done, testing::Each(testing::EndsWith(" 200")));
}

TEST_F(UrlRequestClient, ALateRequestNoLongerTellsHowFarItIs) {
  struct Progress : IQPAdvDownloadingProgress {
    int32_t OnProgress(const Welm::CStringT&, double, double) override { return 0; }
    int32_t ShouldStop() override { return ++questions, 0; }
    int questions = 0;
  } progress;
  web.On("/a", {.silent = true});
  auto request = Request(web.Url("/a"));
  request->SetProgressSink(&progress);
  client.SubmitRequest(std::move(request));
  ASSERT_TRUE(TickUntil([&] { return progress.questions > 0; }));
  hub.limit = 15;
  Pass(15);
  Tick();
  ASSERT_THAT(hub.done, SizeIs(1));
  const int before = progress.questions;
  Tick(5);
  EXPECT_EQ(progress.questions, before) << "its owner may have deleted it";
}

}  // namespace
