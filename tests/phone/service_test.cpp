// What becomes of the requests that the host hands over.
#include "tests/phone/phones.h"
#include "tests/support/deleted_record.h"

namespace {

struct Counted : Told<PBXWebRequestBase> {
  explicit Counted(RequestTrackerConfig limits = {6, 9, 192, 6}) : Told(6005), limits(limits) {}
  bool IsFlowControlled() const override { return true; }
  RequestTrackerConfig GetTrackerConfig() const override { return limits; }
  bool IsSameRequest(const PBXWebRequestBase& other) const override {
    return !likeness.empty() && dynamic_cast<const Counted&>(other).likeness == likeness;
  }
  const RequestTrackerConfig limits;
  std::string likeness;
};

constexpr char kClearCalls[] = "/api/v2/pbx/client/pb/clearCallLog";

Welm::TimeDelta Seconds(double n) {
  return Welm::TimeDelta::FromMilliseconds(int64_t(n * 1000));
}

TEST_F(Phones, HoldBackABurstAndSendTheLastOfIt) {
  TestClock clock;
  const Welm::Time start = clock.Now();
  std::vector<std::unique_ptr<Counted>> requests;
  std::vector<int32_t> outcomes;
  Outcome last;
  for (const double at : {0., 0., 0., 0., 0., 0., 0., 0., 0., 5., 6.9, 7.}) {
    clock.Set(start + Seconds(at));
    requests.push_back(std::make_unique<Counted>());
    last = phone.ProcessPBXBaseRequest(requests.back().get(), 1);
    outcomes.push_back(last.result);
  }
  EXPECT_THAT(outcomes, ElementsAre(0, 0, 0, 0, 0, 0, 0, 0, 11, 3, 3, 0));
  EXPECT_EQ(last.requestId, requests[11]->m_requestId);
  EXPECT_EQ(last.replacedRequestId, requests[8]->m_requestId);
  EXPECT_FALSE(api.GetPbxRequestTracker(*requests[0])->IsBreakerOn());

  // It is the owner's again, and can be handed over once more.
  EXPECT_EQ(Send(*requests[8]), 0);
  ASSERT_TRUE(TickUntil([&] { return requests[8]->done && requests[11]->done; }));
  phone.CancelAllRunningRequests(false);
  EXPECT_EQ(requests[9]->done, 0);
}

TEST_F(Phones, SendHeldRequestsAfterThreeMinutes) {
  TestClock clock;
  Counted first, second, third;
  second.delayIfRecent = third.delayIfRecent = 1;
  ASSERT_EQ(Send(first), Outcome::kSent);
  ASSERT_TRUE(TickUntil([&] { return first.done == 1; }));
  clock.Advance(Seconds(179));
  EXPECT_EQ(Send(second), Outcome::kHeld);
  EXPECT_EQ(Send(third), Outcome::kOtherIsHeld);
  EXPECT_EQ(Send(second), Outcome::kIsRunning);
  clock.Advance(Seconds(179.9));
  Tick();
  EXPECT_EQ(web.Requests(kClearCalls).size(), 1u);
  clock.Advance(Seconds(-100'000));  // set back: nobody waits for a day to come again
  ASSERT_TRUE(TickUntil([&] { return second.done == 1; }));
  EXPECT_EQ(second.m_result, 0);
  third.delayIfRecent = 0;
  EXPECT_EQ(Send(third), Outcome::kSent);
  phone.CancelAllRunningRequests(false);
}

TEST_F(Phones, RefuseWhatCannotOrNeedNotBeSent) {
  web.On(kClearCalls, {.silent = true});
  Counted first, second;
  first.likeness = second.likeness = "same";
  EXPECT_EQ(phone.ProcessPBXBaseRequest(nullptr, 1).result, Outcome::kNotReady);
  EXPECT_EQ(Send(first), Outcome::kSent);
  EXPECT_EQ(Send(first), Outcome::kIsRunning);
  EXPECT_EQ(Send(second), Outcome::kIsRunning);
  PBXWebRequestBase unknown(6015);
  EXPECT_EQ(Send(unknown), Outcome::kRefused);
  Renew("", "");  // a reply that brought no keys at all
  EXPECT_EQ(Send(second), Outcome::kIsRunning);
  Renew("s2", "");  // the user has no phone plan any more
  EXPECT_EQ(Send(second), Outcome::kNoKey);
  phone.CancelAllRunningRequests(false);
  EXPECT_EQ(first.done, 1);
  EXPECT_EQ(second.done, 0);
}

TEST_F(Phones, KeepWhatIsHeldWhenItsSuccessorCannotBeSent) {
  TestClock clock;
  Counted held({6, 1, 6, 6}), successor, replacement;
  Counted first;
  ASSERT_EQ(Send(first), 0);
  ASSERT_TRUE(TickUntil([&] { return first.done == 1; }));
  held.delayIfRecent = 1;
  ASSERT_EQ(Send(held), Outcome::kHeld);
  phone.UpdatePbxDomain("");
  const Outcome refused = phone.ProcessPBXBaseRequest(&successor, 1);
  EXPECT_EQ(refused.result, Outcome::kRefused);
  EXPECT_EQ(refused.replacedRequestId, "");
  phone.UpdatePbxDomain(web.Url());
  EXPECT_EQ(phone.ProcessPBXBaseRequest(&replacement, 1).replacedRequestId, held.m_requestId);
  phone.CancelAllRunningRequests(false);
  EXPECT_EQ(held.done, 0);
}

TEST_F(Phones, ReadTheReplyOfADirectRequestAtOnce) {
  ResponseEx message;
  message.set_result(0);
  message.set_data("1.2.3.4");
  web.On("/api/v2/pbx/client/pb/getPublicIp", PhoneReply(message));
  Told<PBXQueryMyPublicIP> r;
  r.sendDirect = true;
  for (const int times : {1, 2}) {
    EXPECT_EQ(Send(r), Outcome::kSent);
    EXPECT_EQ(r.done, times);
    EXPECT_EQ(r.publicIp, "1.2.3.4");
  }
}

TEST_F(Phones, TellHowAReplyWasMeant) {
  ResponseEx refused;
  refused.set_result(3001);
  refused.set_errormessage("no");
  const struct {
    ScriptedReply reply;
    int32_t result;
    const char* error;
  } kCases[] = {{{.status = 500}, 100000500, ""},
                {{.body = "<html>"}, 100, ""},
                {{}, 100, ""},
                {PhoneReply(refused), 3001, "no"}};
  for (const auto& c : kCases) {
    web.On(kClearCalls, c.reply);
    Counted r;
    ASSERT_EQ(Send(r), 0);
    ASSERT_TRUE(TickUntil([&] { return r.done == 1; }));
    EXPECT_EQ(r.m_result, c.result);
    EXPECT_EQ(r.statusCode, c.reply.status);
    EXPECT_EQ(r.errorMessage, c.error);
  }
}

TEST_F(Phones, AskThreeTimesWhenTheKeyHasExpired) {
  web.On(kClearCalls, PhoneResult(206));
  Counted r;
  ASSERT_EQ(Send(r), 0);
  for (const int times : {1, 2}) {
    ASSERT_TRUE(TickUntil([&] { return r.m_flags & BaseRequest::kRequestParked; }));
    EXPECT_EQ(renewals, times);
    EXPECT_EQ(r.done, 0);
    Renew("s" + std::to_string(times + 1), "T" + std::to_string(times + 1));
    ASSERT_TRUE(TickUntil([&] { return !(r.m_flags & BaseRequest::kRequestParked); }));
  }
  ASSERT_TRUE(TickUntil([&] { return r.done == 1; }));
  EXPECT_EQ(r.m_result, 206);
  std::vector<std::string> keys;
  for (const auto& request : web.Requests(kClearCalls))
    keys.push_back(request.Header("Authorization"));
  EXPECT_THAT(keys, ElementsAre("Bearer T1", "Bearer T2", "Bearer T3"));
  EXPECT_THAT(listener.Notes(), ElementsAre("OnNotify(s2)", "OnNotify(s3)"));

  // The host may use the record again.
  web.InTurn(kClearCalls, {PhoneResult(206), PhoneResult(0)});
  ASSERT_EQ(Send(r), 0);
  ASSERT_TRUE(TickUntil([&] { return r.m_flags & BaseRequest::kRequestParked || r.done == 2; }));
  Renew("s4", "T4");
  ASSERT_TRUE(TickUntil([&] { return r.done == 2; }));
  EXPECT_EQ(r.m_result, 0);
}

TEST_F(Phones, AskAtOnceWithANewerKeyThanTheRefusedOne) {
  web.On(kClearCalls, [](const ReceivedRequest& request) {
    return PhoneResult(request.Header("Authorization") == "Bearer T1" ? 206 : 0);
  });
  Counted r;
  ASSERT_EQ(Send(r), 0);
  Renew("s2", "T2");
  ASSERT_TRUE(TickUntil([&] { return r.done == 1; }));
  EXPECT_EQ(r.m_result, 0);
  EXPECT_EQ(web.Requests(kClearCalls).size(), 2u);
  EXPECT_EQ(renewals, 0);
}

TEST_F(Phones, GiveUpWhenThereIsNoOtherKey) {
  TestClock clock;
  web.On(kClearCalls, PhoneResult(206));
  Counted late, cancelled, taken, forever;
  core.EmitRequestToRefreshSessionID = [] { return true; };
  for (Counted* r : {&late, &cancelled, &taken}) ASSERT_EQ(Send(*r), 0);
  ASSERT_TRUE(
      TickUntil([&] { return taken.retryCount && cancelled.retryCount && late.retryCount; }));
  phone.CancelWaitingRequest(cancelled.m_requestId);
  EXPECT_EQ(cancelled.m_result, -1);
  EXPECT_EQ(core.client->CancelTypedRequest(taken.m_requestId, 0), &taken);
  clock.Advance(Seconds(301));  // ten times as long as in other processes
  Tick();
  EXPECT_EQ(late.m_result, 5003);
  EXPECT_EQ(late.done + cancelled.done + taken.done, 2);

  core.EmitRequestToRefreshSessionID = [] { return false; };
  Renew("s2", "T2");
  ASSERT_EQ(Send(forever), 0);
  ASSERT_TRUE(TickUntil([&] { return forever.done == 1; }));
  EXPECT_EQ(forever.m_result, 206);
}

TEST_F(Phones, EndWhenTheHostSignsOutWhileTheKeyIsRenewed) {
  web.On(kClearCalls, PhoneResult(206));
  core.EmitRequestToRefreshSessionID = [this] {
    core.user = {};
    for (HubService* service : core.services) service->SignedOut();
    return true;
  };
  Counted r;
  ASSERT_EQ(Send(r), 0);
  ASSERT_TRUE(TickUntil([&] { return r.retryCount == 1; }));
  EXPECT_EQ(r.done, 1);
}

TEST_F(Phones, EndWithTheirUserAlsoWhenTheirTimeWasUpBefore) {
  TestClock clock;
  web.On(kClearCalls, {.silent = true});
  auto late = std::make_unique<Counted>(), deleted = std::make_unique<Counted>();
  for (Counted* r : {late.get(), deleted.get()}) ASSERT_EQ(Send(*r), 0);
  ASSERT_TRUE(TickUntil([&] { return web.Requests(kClearCalls).size() == 2; }));
  clock.Advance(Seconds(31));
  ASSERT_TRUE(TickUntil([&] { return late->done && deleted->done; }));
  EXPECT_EQ(late->m_result, 5003);
  deleted.reset();
  late->delayMs = 50;
  ASSERT_EQ(Send(*late), 0);
  for (HubService* service : core.services) service->SignedOut();
  EXPECT_EQ(late->done, 2);
  EXPECT_EQ(late->m_result, -1);
  late.reset();

  web.On(kClearCalls, PhoneResult(0));
  Renew("s2", "T2");
  clock.Advance(Seconds(1));
  Tick();
  Counted next;
  ASSERT_EQ(Send(next), 0);
  ASSERT_TRUE(TickUntil([&] { return next.done == 1; }));
  EXPECT_EQ(web.Requests(kClearCalls).size(), 3u) << "one has left after its user";
}

TEST_F(Phones, MayBeSubmittedAgainWhileAllAreCancelled) {
  struct Restless : Counted {
    explicit Restless(PBXWebService& phone) : phone(phone) {}
    void OnRequestDone() override {
      if (++done > 1) return;
      EXPECT_EQ(phone.ProcessPBXBaseRequest(this, 1).result, Outcome::kSent);
    }
    PBXWebService& phone;
  } restless(phone);
  web.On(kClearCalls, {.silent = true});
  ASSERT_EQ(Send(restless), 0);
  phone.CancelAllRunningRequests(false);
  EXPECT_EQ(restless.done, 1);
  phone.CancelAllRunningRequests(false);
  EXPECT_EQ(restless.done, 2);
}

TEST_F(Phones, LeaveRecordsOfOthersAlone) {
  const DeletedRecord other(core.client->GetOpenRequests());
  Counted r;
  EXPECT_EQ(Send(r), Outcome::kSent);
  phone.CancelWaitingRequest("none");
  phone.CancelAllRunningRequests(false);
  EXPECT_EQ(r.done, 1);
}

/// 100 of them, of each kind that there is.
struct Crowd {
  explicit Crowd(const std::function<int32_t(PBXWebRequestBase&)>& send) {
    for (int i = 0; i < 100; ++i) {
      auto& r = *requests.emplace_back(std::make_unique<Counted>());
      r.delayIfRecent = i == 99;  // the last one is held
      r.delayMs = i >= 90 ? 50 : 0;
      const int32_t outcome = send(r);
      EXPECT_EQ(outcome, i == 99 ? Outcome::kHeld : Outcome::kSent) << i;
    }
  }
  bool HasParked(int count) const {
    return std::ranges::count_if(requests, [](const auto& r) { return r->retryCount; }) >= count;
  }
  void ExpectAllTold() const {
    for (const auto& r : requests) {
      EXPECT_EQ(r->done, 1);
      EXPECT_EQ(r->m_result, -1);
    }
  }
  std::vector<std::unique_ptr<Counted>> requests;
};

struct PhoneCrowds : Phones {
  PhoneCrowds() {
    web.On(kClearCalls, [count = std::make_shared<std::atomic<int>>(0)](const ReceivedRequest&) {
      return ++*count <= 40 ? PhoneResult(206) : ScriptedReply{.silent = true};
    });
    Counted first({6, 1000, 192, 6});
    EXPECT_EQ(Send(first), 0);  // its limits count for all
    EXPECT_TRUE(TickUntil([&] { return first.retryCount == 1; }));
    phone.CancelWaitingRequest(first.m_requestId);
    crowd.emplace([this](PBXWebRequestBase& r) { return Send(r); });
    EXPECT_TRUE(TickUntil([&] { return crowd->HasParked(30); }));
  }
  std::optional<Crowd> crowd;
};

TEST_F(PhoneCrowds, EndWithTheirUser) {
  core.user = {};
  for (HubService* service : core.services) service->SignedOut();
  core.client->ResetRequestState();
  crowd->ExpectAllTold();
  web.On(kClearCalls, PhoneResult(0));
  phone.UpdatePbxDomain(web.Url());
  Renew("s2", "T2");
  Counted next({6, 1000, 192, 6});
  ASSERT_EQ(Send(next), 0);
  ASSERT_TRUE(TickUntil([&] { return next.done == 1; }));
  int former = 0, present = 0;
  for (const auto& request : web.Requests(kClearCalls)) {
    ++(request.Header("Authorization") == "Bearer T2" ? present : former);
  }
  EXPECT_EQ(present, 1) << "what was parked or held has left in the name of the next user";
  EXPECT_LT(former, 90) << "what waited for a connection has left";
  crowd->ExpectAllTold();
}

TEST_F(PhoneCrowds, EndWithTheModule) {
  core.typedRequests.BeforeTerm();
  side.BeforeTerm();
  crowd->ExpectAllTold();
  Counted late;
  EXPECT_EQ(Send(late), Outcome::kNotReady);
}

}  // namespace
