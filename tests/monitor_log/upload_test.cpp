/*
 * Follows items from a channel to a server that the test plays, and the server's answers back into
 * the channel. Time is simulated: Wait moves the clock, Beat lets the channel act on it, and
 * Answer ends the upload under way. The tests cover which items an answer removes, when a failed
 * upload is repeated, how much a channel holds and how a new policy arrives. The policy tests at
 * the end need no channel and check parsing and due times directly.
 */
#include "platform/stores.h"
#include "tests/monitor_log/log_channel.h"

using testing::ElementsAre;

namespace NV_webservice {
namespace {

using MonitorLogUploadTest = MonitorLogTest;

TEST_F(MonitorLogUploadTest, TakesOnlyWhatItSent) {
  LogChannel channel(m_hub, &m_server, m_protector);
  channel.Beat();
  channel.Add("a", 1);
  std::thread([&] { channel.Add("posted"); }).join();
  // Drops "posted", though another thread handed it in, while "a" is already on its way. The
  // answer that comes later belongs to "a" and must not take "b" along.
  channel->Clear();
  channel.Add("b", 1);  // waits: the first upload is still under way
  EXPECT_EQ(m_server.uploads.size(), 1u);
  m_server.Answer();
  Wait(30);
  channel.Beat();
  ASSERT_EQ(m_server.uploads.size(), 2u);
  EXPECT_THAT(TitlesOf(m_server.uploads[1].text), ElementsAre("b"));
}

TEST_F(MonitorLogUploadTest, IsRepeatedOnlyAfterAWhile) {
  const struct {
    int result;
    const char* body;
    // False means that Send itself refuses, so no answer follows. The server still records the
    // attempt, which is why the counts below hold for that case, too.
    bool accepts;
  } failures[] = {{500, "", true},     {0, "no JSON", true},           {0, R"({"result":1})", true},
                  {0, R"([0])", true}, {0, R"({"result":"0"})", true}, {0, "", false}};
  for (const auto& [result, body, accepts] : failures) {
    SCOPED_TRACE(body);
    LogServer server;
    server.accepts = accepts;
    LogChannel channel(m_hub, &server, m_protector);
    channel.Beat();
    channel.Add("a", 1);
    if (accepts) server.Answer(result, body);
    // A beat right after the failure must not repeat the upload, nor one after 29 seconds; the
    // 30th second allows it.
    channel.Beat();
    Wait(29);
    channel.Beat();
    EXPECT_EQ(server.uploads.size(), 1u);
    Wait(1);
    channel.Beat();
    ASSERT_EQ(server.uploads.size(), 2u);
    EXPECT_THAT(TitlesOf(server.uploads[1].text), ElementsAre("a"));
    // The next round uses the same hub and folder and would otherwise find "a" there.
    channel->Clear();
  }
}

TEST_F(MonitorLogUploadTest, WaitsFiveSecondsForTheUserToSignIn) {
  // Empty secrets stand for a user who has not signed in. The upload is held back at 4 seconds and
  // goes out at 5 even though no secrets have come.
  m_protector.SetProtectionSecrets("", "");
  LogChannel channel(m_hub, &m_server, m_protector);
  channel.Beat();
  channel.Add("a");
  Wait(4);
  channel.Beat();
  EXPECT_TRUE(m_server.uploads.empty());
  Wait(1);
  channel.Beat();
  EXPECT_EQ(m_server.uploads.size(), 1u);
}

TEST_F(MonitorLogUploadTest, HoldsOneMillionBytes) {
  LogChannel channel(m_hub, &m_server, m_protector);
  channel.Beat();
  const auto add = [&](size_t length) {
    auto item = channel->CreateLogItem();
    item->SetEvent("Chat", "ChatTelemetries", "ChatTelemetries", "");
    // The length counts the line feed, so 999,998 means 999,997 letters. That is the longest item
    // taken here; one byte more is refused.
    item->SetText(std::string(length - 1, 'x'));  // gets its line feed
    return channel->AddLogItem(std::move(item), 3);
  };
  EXPECT_FALSE(add(999'999));
  EXPECT_TRUE(add(999'998));
  // Taken although the large item is waiting, but left for the second upload.
  channel.Add("next");

  Wait(1800);
  channel.Beat();
  m_server.Answer();
  Wait(1800);
  channel.Beat();
  ASSERT_EQ(m_server.uploads.size(), 2u);
  EXPECT_EQ(m_server.uploads[0].text.size(), 999'998u);
  EXPECT_THAT(TitlesOf(m_server.uploads[1].text), ElementsAre("next"));
}

TEST_F(MonitorLogUploadTest, BringsTheNextPolicy) {
  LogChannel channel(m_hub, &m_server, m_protector);
  channel.Beat();
  channel.Add("a", 1);
  m_server.Answer(0, R"({"result":0,"policy":{"ver":7,"data":{"interval":5,
      "realtime":{"interval":5,"retry":5,"items":"Chat#ChatTelemetries#ChatTelemetries#"},
      "mid":{"interval":5,"retry":5},"low":{"interval":9,"retry":5}}}})");
  // The number 7 in the document is kept as text, and the version changes as soon as the answer is
  // handled.
  EXPECT_EQ(channel->GetPolicy().GetVersion(), "7");

  // Lets the new policy reach the store, from which the other policy object loads it below.
  m_hub.FinishFileJobs();
  // Priority 0 leaves without a wait or a beat, even though the interval is 5 seconds.
  channel.Add("b", 0);
  ASSERT_EQ(m_server.uploads.size(), 2u);
  EXPECT_EQ(m_server.uploads[1].policyVersion, "7");

  MonitorLogPolicy ofAnotherChannel;
  ofAnotherChannel.Load();
  EXPECT_EQ(ofAnotherChannel.GetVersion(), "7");
}

// Expects nothing explicitly: the answer and the file job come when the channel is destroyed, and
// the test passes if neither touches it.
TEST_F(MonitorLogUploadTest, MayAnswerAfterTheChannelHasGone) {
  {
    LogChannel channel(m_hub, &m_server, m_protector);
    channel->HeartBeat(m_hub.clock.Now());  // a file job is on its way, too
    channel.Add("a", 1);
    channel.Beat();
    channel.Add("b", 1);
    channel->Clear();
  }
  m_server.Answer();
  m_hub.FinishFileJobs();
}

TEST_F(MonitorLogUploadTest, GoesOnWhenTheHubIsStartedAgain) {
  LogChannel channel(m_hub, &m_server, m_protector);
  channel.Beat();
  channel.Add("a", 1);  // nobody will hear the answer
  channel->WriteRest();
  // The second start forgets the upload under way. As "a" was never confirmed, it goes out again,
  // ahead of "b".
  channel->InitWith(&m_server, m_hub, m_protector, nullptr);
  channel.Beat();
  channel.Add("b", 1);
  ASSERT_EQ(m_server.uploads.size(), 2u);
  EXPECT_THAT(TitlesOf(m_server.uploads[1].text), ElementsAre("a", "b"));
}

TEST_F(MonitorLogUploadTest, KeepsAFullListSmall) {
  LogChannel channel(m_hub, &m_server, m_protector);
  channel.Beat();
  // The last title, "2500", is the 2,501st item. The 2,500 before it are dropped together, not
  // just the oldest one.
  for (int i = 0; i < 2501; ++i) channel.Add(std::to_string(i));
  Wait(1800);
  channel.Beat();
  ASSERT_EQ(m_server.uploads.size(), 1u);
  EXPECT_THAT(TitlesOf(m_server.uploads[0].text), ElementsAre("2500"));
}

TEST(MonitorLogPolicyTest, TakesOnlyWholeDocuments) {
  const auto policy = [](const std::string& realtime, const std::string& low) {
    // The empty name between the two semicolons is deliberate: it must not make the mid entry
    // match an empty item name, which gets priority 3 below.
    return R"({"ver":3,"data":{"interval":7,"realtime":)" + realtime +
           R"(,"mid":{"interval":2,"retry":2,"items":"a;;b"},"low":)" + low + "}}";
  };
  const std::string good = R"({"interval":1,"retry":1,"max":4})";
  // A zero interval or retry in "realtime" removes only that entry, while the same in "low"
  // rejects the document, and so does a "realtime" without its fields. The 100,000 brackets must
  // be refused without exhausting the stack.
  const struct {
    std::string text;
    bool isApplied, hasRealtime;
  } documents[] = {
      {policy(good, good), true, true},
      {policy(R"({"interval":1,"retry":0})", good), true, false},
      {policy(R"({"interval":0,"retry":1})", good), true, false},
      {policy(good, R"({"interval":1,"retry":0})"), false, false},
      {policy("{}", good), false, false},
      {policy("5", good), false, false},
      {"[]", false, false},
      {std::string(100'000, '['), false, false},
      {"", false, false},
  };
  for (const auto& [text, isApplied, hasRealtime] : documents) {
    SCOPED_TRACE(text.substr(0, 200));
    MonitorLogPolicy applied;
    applied.Parse(text, false);
    EXPECT_EQ(applied.GetVersion(), isApplied ? "3" : "");
    EXPECT_EQ(applied.m_uploadInterval, isApplied ? 7 : 30);
    EXPECT_EQ(applied.GetEntry(1) != nullptr, hasRealtime);
    // Without a document the built-in one counts, which names no items.
    EXPECT_EQ(applied.GetEntryFor("b").m_priority, isApplied ? 2 : 3);
    EXPECT_EQ(applied.GetEntryFor("").m_priority, 3);
  }
}

TEST_F(MonitorLogUploadTest, FallsBackToTheBuiltInPolicy) {
  // This document has a version but no data, so Load passes over it and takes the built-in one
  // with version 1.
  Welm::GetQuroAppPropDataApi()->Write("monitor.log.policy.json", "{\"ver\":9}",
                                       "db.section.minitor.log");
  MonitorLogPolicy policy;
  policy.Load();
  EXPECT_EQ(policy.GetVersion(), "1");
  ASSERT_NE(policy.GetEntry(3), nullptr);
  EXPECT_EQ(policy.GetEntry(3)->m_interval, 1800);
}

TEST(MonitorLogPolicyTest, DecidesWhenToUpload) {
  MonitorLogPolicy policy;  // 30, 120 and 1800 seconds
  policy.Load();
  const Welm::Time now = Welm::Time::FromTimeT(1'000'000);
  const auto before = [&](int seconds) { return now - Welm::TimeDelta::FromSeconds(seconds); };
  const Welm::Time never;

  // The most urgent waiting priority sets the interval: with 2 and 3 waiting, 119 seconds are too
  // few and 120 enough. With nothing waiting, 1800 seconds make an upload due. A fourth value of
  // now holds back an item that is long due, and one 30 seconds old no longer does. With the flag
  // set, 120 items of priority 2 are due after one second, but 119 are not. A time 5 seconds in
  // the future, as after a clock was set back, counts as due.
  const struct {
    UploadState state;
    bool isDue;
  } cases[] = {
      {{{{1, 1}}, false, before(30), never}, true},
      {{{{1, 1}}, false, before(29), never}, false},
      {{{{2, 1}, {3, 5}}, false, before(119), never}, false},
      {{{{2, 1}, {3, 5}}, false, before(120), never}, true},
      {{{}, false, before(1800), never}, true},
      {{{{1, 1}}, false, before(500), now}, false},
      {{{{1, 1}}, false, before(500), before(30)}, true},
      {{{{2, 119}}, true, before(1), never}, false},
      {{{{2, 120}}, true, before(1), never}, true},
      {{{{2, 120}}, false, before(1), never}, false},
      {{{{3, 1}}, false, before(-5), never}, true},
  };
  for (const auto& [state, isDue] : cases) {
    EXPECT_EQ(IsUploadDue(policy, state, now), isDue) << &state - &cases[0].state;
  }
}

}  // namespace
}  // namespace NV_webservice
