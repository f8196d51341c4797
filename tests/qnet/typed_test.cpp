// Typed requests: sent, parked, cancelled, and completed in their own records.
#include <curl/curl.h>
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "client_data.h"
#include "platform/deployment.h"
#include "platform/stores.h"
#include "qNet/websocket_request.h"
#include "tests/qnet/client_fixture.h"
#include "tests/support/web_service.h"

namespace {

using testing::ElementsAre;
using testing::IsEmpty;

struct Typed : BaseRequest {
  explicit Typed(int32_t id, std::string path = "/ok") : BaseRequest(id), path(std::move(path)) {}
  void OnRequestDone() override {
    ++done;
    if (onDone) onDone();
  }
  const std::string path;
  std::function<void()> onDone;
  int done = 0;
};

struct Account : IAccountStore {
  Account() { Welm::SetQuroAppPropData(kClientDataKind, this); }
  ~Account() override { Welm::SetQuroAppPropData(kClientDataKind, nullptr); }
  Welm::CStringT GetAccountKey() override { return key; }
  Welm::CStringT key = "alice";
};

struct TypedRequests : testing::Test, ClientFixture, qNet::IUrlRequestClientInternalSink {
  TypedRequests() {
    client.SetInternalSink(this);
    web.On("/ok", ScriptedReply{});
    web.On("/never", ScriptedReply{.silent = true});
  }
  ~TypedRequests() override { both.NotifyBeforeTerm(); }

  std::unique_ptr<CHttpRequest> GetRequestFor(BaseRequest& typed, int32_t) override {
    const std::string& path = static_cast<Typed&>(typed).path;
    if (path.empty()) return nullptr;
    const bool keepsId = typed.m_flags & BaseRequest::kRequestParked;
    return std::make_unique<CHttpRequest>(kTypedRequest, path[0] == '/' ? web.Url(path) : path,
                                          kGet, keepsId ? typed.m_requestId : "");
  }

  bool OnTypedRequestDone(CHttpRequest&, bool, BaseRequest& typed) override {
    if (holdsThem) client.AddWaitingTypedRequest(typed);
    return readsThem;
  }
  bool CheckRequestTimeout(const CHttpRequest&, int64_t) override { return isTooLate; }
  bool MayKnowUser(const Welm::CStringT&) override { return trustsServers; }

  Account account;
  WebService web;
  bool readsThem = false, holdsThem = false, isTooLate = false, trustsServers = false;
};

TEST_F(TypedRequests, EndWithACodeAndOneCall) {
  const struct {
    int32_t id;
    const char* path;
    int32_t result;
  } kCases[] = {{20, "/ok", 0}, {20, "/missing", 100'000'404}, {175, "/missing", -1}};
  for (const auto& test : kCases) {
    Typed typed(test.id, test.path);
    EXPECT_EQ(client.SendTypedRequest(&typed, 1), 1);
    EXPECT_EQ(client.SendTypedRequest(&typed, 1), 0) << "it is under way";
    ASSERT_TRUE(TickUntil([&] { return typed.done == 1; }));
    EXPECT_EQ(typed.m_result, test.result);
  }
  Typed unknown(20, "");
  EXPECT_EQ(client.SendTypedRequest(&unknown, 1), 0);
  EXPECT_EQ(client.SendTypedRequest(nullptr, 1), 0);
}

TEST_F(TypedRequests, AreLeftToAHubThatReadsThem) {
  Typed typed(20);
  ConnectWebSocketRequest channel;
  channel.m_url = "ws://127.0.0.1:1/";  // where nobody listens
  readsThem = true;
  client.SendTypedRequest(&typed, 1);
  client.SendTypedRequest(&channel, 1);
  ASSERT_TRUE(TickUntil([&] { return typed.done == 1 && channel.m_curlCode; }));
  EXPECT_EQ(typed.m_result, -1);
  EXPECT_EQ(channel.m_curlCode, CURLE_COULDNT_CONNECT);
}

TEST_F(TypedRequests, HearNothingOfAReplyThatComesTooLate) {
  const auto isAnswered = std::make_shared<std::atomic<bool>>(false);
  web.On("/late", {.after = isAnswered});
  auto typed = std::make_unique<Typed>(20, "/late");
  client.SendTypedRequest(typed.get(), 1);
  isTooLate = true;
  ASSERT_TRUE(TickUntil([&] { return typed->done == 1; }));
  EXPECT_EQ(typed->m_result, 5003);

  isTooLate = false;
  client.SendTypedRequest(typed.get(), 1);
  client.CancelTypedRequest(typed->m_requestId, 1);
  ASSERT_TRUE(TickUntil([&] { return typed->done == 2; }));
  typed.reset();
  client.GetOpenRequests().End([](const auto& open) { return open.typed.m_typedRequestId == 20; },
                               qNet::WithResult(-1));
  *isAnswered = true;
  ASSERT_TRUE(TickUntil([&] { return Running() == 0; }));
}

TEST_F(TypedRequests, MayLetTheHostTickWhenTheirTimeIsUp) {
  const auto isAnswered = std::make_shared<std::atomic<bool>>(false);
  web.On("/late", {.after = isAnswered});
  Typed late(20, "/late"), answered(21, "/late"), next(22);
  late.onDone = [&] {
    isTooLate = false;
    *isAnswered = true;
    ASSERT_TRUE(TickUntil([&] { return answered.done == 1; }));
    TickFor(50);
    client.SendTypedRequest(&next, 1);
  };
  for (Typed* typed : {&late, &answered}) client.SendTypedRequest(typed, 1);
  isTooLate = true;
  ASSERT_TRUE(TickUntil([&] { return next.done == 1; }));
  EXPECT_EQ(late.m_result, 5003);
  EXPECT_EQ(answered.m_result, 0);
  EXPECT_EQ(next.m_result, 0) << "it takes its turn";
}

TEST_F(TypedRequests, CanBeTakenBackOrCancelled) {
  Typed taken(20, "/never"), cancelled(21, "/never"), late(22, "/never");
  late.m_flags = BaseRequest::kRequestMarked;
  for (Typed* typed : {&taken, &cancelled, &late}) client.SendTypedRequest(typed, 1);
  const auto isMeant = [&](const BaseRequest& typed) {
    if (&typed != &taken) return &typed == &cancelled;
    return client.CancelTypedRequest(taken.m_requestId, 0) != &taken;
  };
  EXPECT_THAT(client.GetOpenRequests().ListSent(isMeant), ElementsAre(cancelled.m_requestId));
  EXPECT_EQ(client.CancelTypedRequest(taken.m_requestId, 0), nullptr);
  EXPECT_EQ(client.CancelTypedRequest(cancelled.m_requestId, 1), nullptr);
  ASSERT_TRUE(TickUntil([&] { return cancelled.done == 1; }));
  EXPECT_GT(cancelled.m_result, 0);
  EXPECT_EQ(taken.done + late.done, 0);
}

TEST_F(TypedRequests, CanBeTakenBackOrCancelledWhileParked) {
  Typed taken(20), cancelled(21);
  taken.m_requestId = "{taken}";
  cancelled.m_requestId = "{cancelled}";
  cancelled.m_result = 0;  // of the reply that asked for a new session
  for (Typed* typed : {&taken, &cancelled}) client.AddWaitingTypedRequest(*typed);
  EXPECT_EQ(client.CancelTypedRequest(taken.m_requestId, 0), &taken);
  EXPECT_EQ(client.CancelTypedRequest(cancelled.m_requestId, 1), nullptr);
  EXPECT_EQ(taken.done, 0);
  EXPECT_EQ(cancelled.done, 1);
  EXPECT_GT(cancelled.m_result, 0);
}

TEST_F(TypedRequests, CanBeCancelledWhileTheUserLooksAtACertificate) {
  WebService stranger({.foreign_authority = true});
  Typed typed(20, stranger.Url("/a"));
  client.SendTypedRequest(&typed, 1);
  ASSERT_TRUE(TickUntil([&] { return !hub.questions.empty(); }));
  EXPECT_EQ(typed.done, 0);
  client.CancelTypedRequest(typed.m_requestId, 1);
  EXPECT_EQ(typed.done, 1);
  EXPECT_GT(typed.m_result, 0);

  host.VTLS_ConfirmAcceptCertItem(hub.questions[0].item, 1, 0);
  TickFor(50);
  EXPECT_THAT(stranger.Requests(), IsEmpty());
  EXPECT_EQ(typed.done, 1);
}

TEST_F(TypedRequests, AreLeftAloneByAClientThatHasStopped) {
  Typed typed(20), parked(21);
  typed.m_requestId = "{id}";
  parked.m_requestId = "{parked}";
  client.AddWaitingTypedRequest(parked);
  both.NotifyBeforeTerm();
  EXPECT_EQ(parked.done, 1);
  client.AddWaitingTypedRequest(typed);
  both.NotifyBeforeTerm();
  EXPECT_EQ(typed.done, 0) << "its owner may be gone by then";
}

TEST_F(TypedRequests, MayCancelOthersWhileTheClientStops) {
  Typed leader(20), other(21, "/never");
  leader.onDone = [&] { client.CancelTypedRequest(other.m_requestId, 1); };
  leader.m_requestId = "{leader}";
  client.SendTypedRequest(&other, 1);
  client.AddWaitingTypedRequest(leader);
  both.NotifyBeforeTerm();
  EXPECT_EQ(other.done, 0);
}

TEST_F(TypedRequests, GoOutAgainTwiceUnderTheirId) {
  Typed typed(20), hopeless(21);
  holdsThem = true;
  for (int use : {1, 2}) {
    client.SendTypedRequest(&typed, 1);
    const Welm::CStringT id = typed.m_requestId;
    for (int times : {1, 2}) {
      ASSERT_TRUE(TickUntil([&] { return typed.m_flags & BaseRequest::kRequestParked; })) << times;
      EXPECT_EQ(typed.done, use - 1);
      client.FlushWaitingTypedRequests(true);
      EXPECT_EQ(typed.m_requestId, id);
      EXPECT_EQ(typed.m_flags, 0);
    }
    ASSERT_TRUE(TickUntil([&] { return typed.done == use; }))
        << "the third reply is taken as it is";
  }
  client.SendTypedRequest(&hopeless, 1);
  ASSERT_TRUE(TickUntil([&] { return hopeless.m_flags; }));
  client.ResetRequestState();
  EXPECT_EQ(hopeless.done, 1);
  EXPECT_EQ(hopeless.m_result, 5003);
}

TEST_F(TypedRequests, NeverGoOutForAnotherAccount) {
  for (const char* between : {"bob", ""}) {
    account.key = "alice";
    Typed typed(20);
    typed.m_requestId = "{id}";
    client.AddWaitingTypedRequest(typed);
    client.AddPendingRequest(std::make_unique<CHttpRequest>(7, web.Url("/ok"), kGet),
                             qNet::kForSession);
    account.key = between;
    Typed later(21, "/never");  // may go out
    later.m_requestId = "{later}";
    client.AddWaitingTypedRequest(later);
    client.AddPendingRequest(std::make_unique<CHttpRequest>(7, web.Url("/never"), kGet),
                             qNet::kForSession);
    account.key = "bob";
    client.FlushWaitingTypedRequests(true);
    client.FlushPendingRequests(qNet::kForSession, false);
    EXPECT_EQ(typed.done, 1);
    TickFor(50);
    client.CancelTypedRequest(later.m_requestId, 0);
    client.ResetRequestState();
  }
  EXPECT_THAT(web.Requests("/ok"), IsEmpty());
}

TEST_F(TypedRequests, OneCallbackMayEndOthersThatWait) {
  Typed first(20);
  auto second = std::make_unique<Typed>(21);
  first.onDone = [&] {
    client.CancelTypedRequest(second->m_requestId, 0);
    second.reset();
  };
  first.m_requestId = "{1}";
  second->m_requestId = "{2}";
  client.AddWaitingTypedRequest(first);
  client.AddWaitingTypedRequest(*second);
  client.FlushWaitingTypedRequests(false);
  EXPECT_EQ(first.done, 1);
}

TEST_F(TypedRequests, WebSocketAddresses) {
  const struct {
    const char* url;
    int32_t query;
    const char* result;
  } kCases[] = {
      {"WSS://h:8443/a?b=1", 0, "https://h:8443/a"},
      {"wss://h:8443/a?b=1", 1, "https://h:8443/a?b=1"},
      {"ws://[::1]/", 1, "http://[::1]/"},
      {"wss://127.0.0.1/", 0, "https://127.0.0.1/"},
      {"https://h/", 0, nullptr},
      {"h?x=ws://y/", 0, nullptr},
      {"", 0, nullptr},
  };
  for (const auto& test : kCases) {
    ConnectWebSocketRequest typed;
    typed.m_url = test.url;
    typed.m_includeQuery = test.query;
    const auto request = CreateWebSocketRequest(typed);
    ASSERT_EQ(request != nullptr, test.result != nullptr) << test.url;
    if (!request) continue;
    EXPECT_EQ(request->GetURL(), test.result);
    EXPECT_TRUE(request->GetRequestInfo().webSocket);
    EXPECT_EQ(request->GetTypedRequestId(), 13);
  }
  ConnectWebSocketRequest split;
  split.m_url = "wss://h/";
  split.m_headerLines = {"A: 1\r\nB: 2"};
  EXPECT_EQ(client.SendTypedRequest(&split, 1), 0);
}

TEST_F(TypedRequests, WebSocketsNameTheAccountToServersThatMayKnowIt) {
  for (const bool mayKnow : {true, false}) {
    trustsServers = mayKnow;
    ConnectWebSocketRequest typed;
    typed.m_url = "wss" + web.Url("/socket").substr(5);
    ASSERT_EQ(client.SendTypedRequest(&typed, 1), 1);
    bool isTold = false;
    client.VisitRunningRequests([&](CHttpRequest& request) {
      for (const auto& header : request.GetRequestInfo().headers) {
        isTold |= header.line == "X-Quro-AccountId: alice";
      }
      return false;
    });
    EXPECT_EQ(isTold, mayKnow);
    client.CancelTypedRequest(typed.m_requestId, 0);
    host.CancelRequest(typed.m_requestId, 0);
  }
}

}  // namespace
