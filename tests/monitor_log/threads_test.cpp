/*
 * Lets four threads hand in items while the test's own thread runs the heartbeats and the message
 * loop. Run drives both sides and returns when the threads have finished. One test compares what
 * the server received with what AddLogItem accepted; the other has every upload refused and
 * watches the resident memory of the process.
 */
#include <algorithm>
#include <fstream>

#include "telemetry/monitor_log/monitor_log_item.h"
#include "tests/monitor_log/log_channel.h"

namespace NV_webservice {
namespace {

#if defined(__SANITIZE_ADDRESS__) || defined(__SANITIZE_THREAD__)
constexpr bool kIsSanitized = true;  // slower, and with a memory of its own
#else
constexpr bool kIsSanitized = false;
#endif

constexpr int kThreads = 4;

bool IsFullRun() {
  return getenv("MONITOR_LOG_FULL_RUN") != nullptr;
}

/// Answers at once, as far as a heartbeat can tell.
struct QuickServer : LogUploader {
  explicit QuickServer(bool accepts) : accepts(accepts) {}
  bool Send(LogUpload upload, Done done) override {
    if (accepts) texts += upload.text;
    auto& loop = Welm::QuroWorkerFactory::GetDefaultMessageLoop();
    // Posted instead of called, so that the answer comes after Send has returned, when Run drains
    // the loop. The server must outlive such posts, as they use its members.
    loop.Post([this, done = std::move(done)] { done(accepts ? 0 : 500, R"({"result":0})"); });
    return true;
  }

  const bool accepts;
  std::string texts;
};

std::unique_ptr<IMonitorLogItem> Item(const std::string& title) {
  auto item = std::make_unique<MonitorLogItem>();
  item->SetEvent("Chat", "ChatTelemetries", "ChatTelemetries", "");
  item->SetString(149, title);
  return item;
}

class MonitorLogThreadsTest : public MonitorLogTest {
 protected:
  /// Runs heartbeats, 20 seconds apart, while threads hand in their items.
  void Run(
      LogChannel& channel, int itemsOfEach, const std::function<void(int thread, int number)>& add,
      const std::function<void()>& afterBeat = [] {}) {
    std::atomic<int> running = kThreads;
    std::vector<std::thread> threads;
    for (int thread = 0; thread < kThreads; ++thread) {
      threads.emplace_back([&, thread] {
        for (int number = 0; number < itemsOfEach; ++number) add(thread, number);
        --running;
      });
    }
    // Heartbeats go on until the last thread has counted itself out. A thread that waits for room
    // in a full channel depends on them, so joining earlier could block for good.
    while (running) {
      Wait(20);
      channel->HeartBeat(m_hub.clock.Now());
      Welm::QuroWorkerFactory::GetDefaultMessageLoop().Drain();
      afterBeat();
    }
    for (std::thread& thread : threads) thread.join();
  }
};

TEST_F(MonitorLogThreadsTest, HandInItemsDuringHeartbeats) {
  QuickServer server(true);
  LogChannel channel(m_hub, &server, m_protector);
  std::vector<std::string> accepted[kThreads];
  Run(channel, 500, [&](int thread, int number) {
    const std::string title = std::to_string(thread) + "." + std::to_string(number);
    // Each thread fills a list of its own, which needs no lock. Priorities run through 1, 2 and 3.
    if (channel->AddLogItem(Item(title), 1 + number % 3)) accepted[thread].push_back(title);
  });
  // Gives the items that are left time to leave, even at the longest interval of 1800 seconds.
  for (int i = 0; i < 10; ++i) {
    Wait(1800);
    channel.Beat();
  }

  std::vector<std::string> expected;
  for (const auto& titles : accepted) expected.insert(expected.end(), titles.begin(), titles.end());
  EXPECT_FALSE(expected.empty());
  // Fails for a lost title as well as for one that came twice.
  EXPECT_THAT(TitlesOf(server.texts), testing::UnorderedElementsAreArray(expected));
}

TEST_F(MonitorLogThreadsTest, CantFillTheMemoryWhileTheServerRefusesAll) {
  const auto residentBytes = [] {
    size_t all = 0, resident = 0;
    // The first two numbers are counts of pages, total and resident, hence the factor of 4096
    // bytes.
    std::ifstream("/proc/self/statm") >> all >> resident;
    return resident * 4096;
  };
  const int items = kIsSanitized ? 20'000 : IsFullRun() ? 1'000'000 : 200'000;
  QuickServer server(false);
  LogChannel channel(m_hub, &server, m_protector);
  std::atomic<int> taken = 0;
  constexpr size_t kTextLength = 900;
  std::vector<size_t> resident;
  Run(
      channel, items / kThreads,
      [&](int, int) {
        const std::string title = std::to_string(++taken) + std::string(kTextLength, 'x');
        while (!channel->AddLogItem(Item(title), 3)) std::this_thread::yield();
      },
      [&] { resident.push_back(residentBytes()); });

  const size_t most = *std::ranges::max_element(resident);
  printf("resident memory: at most %.1f MB\n", double(most) / 1e6);
  if (!kIsSanitized) {
    // For 200,000 items the limit is 90 MB, half of their text alone, so keeping them all would
    // fail.
    EXPECT_LT(most, items * kTextLength / 2);
  }
}

}  // namespace
}  // namespace NV_webservice
