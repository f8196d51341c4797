// What becomes of requests that the service refuses because of the host's token or secret.
#include "platform/log.h"
#include "qWebService/request_client_side.h"
#include "tests/chat/chats.h"
#include "tests/support/web_service.h"

namespace {

struct Marked : QueryMarkMessageRequest {
  void OnRequestDone() override { ++done; }
  int done = 0;
};

struct RenewedChats : Chats {
  RenewedChats() {
    side.AfterInit();
    SignIn(web.Url());
    web.On("/xms/marked-message", [this](const ReceivedRequest& request) {
      const bool isOld = request.Header("XMS-Token") == "tok" || isRefused;
      return ScriptedReply{.body = isOld ? "{\"result\":" + refusal + "}" : "{\"result\":0}"};
    });
  }
  ~RenewedChats() override { side.BeforeTerm(); }

  void Tick() {
    side.OnIdle(clock.Now());
    for (HubService* service : core.services) service->OnIdle(clock.Now());
  }
  void TickUntil(const std::function<bool()>& holds, int64_t msPerTick = 1) {
    const auto end = std::chrono::steady_clock::now() + std::chrono::minutes(1);
    while (!holds() && std::chrono::steady_clock::now() < end) {
      Tick();
      clock.Advance(Welm::TimeDelta::FromMilliseconds(msPerTick));
      std::this_thread::sleep_for(std::chrono::milliseconds(1));
    }
    ASSERT_TRUE(holds());
  }
  void SignOut() {
    core.user = {};
    for (HubService* service : core.services) service->SignedOut();
  }
  void Send(BaseRequest& typed) { ASSERT_TRUE(core.client->SendTypedRequest(&typed, 1)); }
  void SendUntilRefused(BaseRequest& typed) {
    Send(typed);
    TickUntil([&] { return typed.m_flags & BaseRequest::kRequestParked; });
  }

  WebService web;
  std::string refusal = "3";
  std::atomic<bool> isRefused = false;
  RequestClientSide side{core};
};

TEST_F(RenewedChats, EndOnceEachWhateverComesOfIt) {
  for (const char* code : {"3", "4"}) {
    for (const bool isNew : {true, false}) {
      refusal = code;
      sink.token = "tok";
      std::vector<Marked> all(50);
      for (Marked& marked : all) Send(marked);
      const auto waits = [](const Marked& m) { return m.m_flags & BaseRequest::kRequestParked; };
      TickUntil([&] { return std::ranges::all_of(all, waits); });
      sink.token = "new";
      IXmppMicroService& service = *chat.GetXmppMicroService();
      refusal == "3" ? service.OnTokenRenewResult(isNew) : service.OnSecretRenewResult(isNew);
      TickUntil([&] { return std::ranges::all_of(all, &Marked::done); });
      const int32_t expected = isNew ? 0 : refusal == "3" ? 1026 : 1025;
      for (const Marked& marked : all) {
        EXPECT_EQ(marked.done, 1);
        EXPECT_EQ(marked.xmsResult, expected);
      }
      clock.Advance(Welm::TimeDelta::FromSeconds(10));
    }
  }
  EXPECT_EQ(sink.tokenRenewals, 100);
  EXPECT_EQ(sink.secretRenewals, 100);
}

TEST_F(RenewedChats, AreSentAgainSoonAfterARenewalAndOnlyOnce) {
  chat.GetXmppMicroService()->OnTokenRenewResult(true);
  Marked late, refused;
  Send(late);  // with the old token
  sink.token = "new";
  TickUntil([&] { return late.done == 1; }, 0);  // the renewal stays recent
  EXPECT_EQ(late.xmsResult, 0);

  isRefused = true;
  Send(refused);
  TickUntil([&] { return refused.done == 1; }, 0);
  EXPECT_EQ(refused.xmsResult, 3);
  EXPECT_EQ(sink.tokenRenewals, 0);
  EXPECT_EQ(web.Requests().size(), 4u);
}

TEST_F(RenewedChats, FailAtOnceWhenTheHostCanNotRenew) {
  sink.canRenew = false;
  Marked marked;
  Send(marked);
  TickUntil([&] { return marked.done == 1; });
  EXPECT_EQ(marked.xmsResult, 3);
}

TEST_F(RenewedChats, EndAlsoWhenTheHostAnswersFromWithinTheQuestion) {
  struct Quick : ChatSink {
    bool RenewXmsToken(Text& id) override {
      if (const auto once = std::exchange(answer, {})) once();
      return ChatSink::RenewXmsToken(id);
    }
    std::function<void()> answer;
  } quick;
  IXmppMicroService& service = *chat.GetXmppMicroService();
  chat.SetXmppMicroServiceSink(&quick);
  const std::pair<int32_t, std::function<void()>> cases[] = {
      {1026, [&] { service.OnTokenRenewResult(false); }},
      {1026, [&] { SignOut(); }},
      {1026,
       [&] {
         service.OnTokenRenewResult(false);
         quick.canRenew = false;
         Marked another;
         Send(another);
         TickUntil([&] { return another.done == 1; });
         quick.canRenew = true;
       }},
      {0,
       [&] {
         quick.token = "new";
         service.OnTokenRenewResult(true);
       }},
  };
  for (const auto& [result, answer] : cases) {
    SignIn(web.Url());
    quick.answer = answer;
    Marked marked;
    Send(marked);
    TickUntil([&] { return marked.done == 1; });
    EXPECT_EQ(marked.xmsResult, result);
  }
  chat.SetXmppMicroServiceSink(&sink);
}

TEST_F(RenewedChats, CanBeCancelledWhileTheyWait) {
  Marked marked;
  SendUntilRefused(marked);
  EXPECT_EQ(core.client->CancelTypedRequest(marked.m_requestId, 0), &marked);
  EXPECT_EQ(marked.m_flags & BaseRequest::kRequestParked, 0);
  EXPECT_EQ(core.client->CancelTypedRequest(marked.m_requestId, 0), nullptr);
  chat.GetXmppMicroService()->OnTokenRenewResult(false);
  EXPECT_EQ(marked.done, 0);
}

TEST_F(RenewedChats, EndWithTheUserAndWithTheModule) {
  Marked ofUser, ofModule, late;
  SendUntilRefused(ofUser);
  const auto isSignedOut = std::make_shared<std::atomic<bool>>(false);
  web.On("/xms/marked-message", {.body = "{\"result\":3}", .after = isSignedOut});
  Send(late);
  TickUntil([&] { return web.Requests().size() == 2; });
  SignOut();
  *isSignedOut = true;
  EXPECT_EQ(ofUser.done, 1);
  EXPECT_EQ(ofUser.xmsResult, 1026);
  TickUntil([&] { return late.done == 1; });
  EXPECT_EQ(late.xmsResult, 3);
  EXPECT_EQ(web.Requests().size(), 2u);

  SignIn(web.Url());
  SendUntilRefused(ofModule);
  for (HubService* service : core.services) service->BeforeTerm();
  EXPECT_EQ(ofModule.done, 1);
}

TEST_F(RenewedChats, EndWhenTheHostSignsOutWhileTheWebSessionIsRenewed) {
  struct Key : FetchSessionKeyRequest {
    void OnRequestDone() override { ++done; }
    int done = 0;
  } key;
  core.user.keyService.url = web.Url();
  core.EmitRequestToRefreshSessionID = [this] { return SignOut(), true; };
  web.On("/getkey", {.body = "{\"result\":3}"});
  Send(key);
  TickUntil([&] { return key.done == 1; });
  EXPECT_EQ(sink.tokenRenewals, 0);
}

TEST_F(RenewedChats, WaitForTheWebSessionIfTheyMay) {
  web.On("/xms/thread/list", {.status = 490});
  web.On("/xms/marked-message", {.status = 490});
  struct Follows : QueryFollowThreadRequest {
    void OnRequestDone() override { ++done; }
    int done = 0;
  } follows;
  follows.conversations = {"c"};
  SendUntilRefused(follows);
  EXPECT_EQ(follows.done, 0);
  core.client->CancelTypedRequest(follows.m_requestId, 1);
  EXPECT_EQ(follows.done, 1);

  Marked marked;
  Send(marked);
  TickUntil([&] { return marked.done == 1; });
  EXPECT_GT(marked.m_result, 0);

  Follows ofMeeting;
  ofMeeting.conversations = {"c"};
  ofMeeting.isMeetingChat = true;
  Send(ofMeeting);
  TickUntil([&] { return ofMeeting.done == 1; });
  EXPECT_EQ(sink.unauthorized, 1);
}

TEST_F(RenewedChats, KeepSecretsOutOfTheLog) {
  Welm::ResetLog();
  sink.token = "token-value";
  sink.secret = "secret-value";
  web.On("/xms/reminder/fetch",
         {.body = R"({"result":0,"data":{"items":[{"content":"message-text"}]}})"});
  struct Reminders : FetchReminderRequest {
    void OnRequestDone() override { isDone = true; }
    bool isDone = false;
  } reminders;
  reminders.conversationId = "sent-text";
  Send(reminders);
  TickUntil([&] { return reminders.isDone; });
  EXPECT_EQ(reminders.reminders.size(), 1u);
  const std::string log = Welm::DumpLog();
  EXPECT_FALSE(log.empty());
  for (const char* secret : {"token-value", "secret-value", "message-text", "sent-text"}) {
    EXPECT_EQ(log.find(secret), log.npos) << secret;
  }
}

}  // namespace
