/*
 * Kills host processes at random moments and checks that each title they had stored still reaches
 * the server. The hosts write what they store to a shared journal, Progress times the kills by its
 * growth, and Batches collects what the server receives. A last host then delivers what the killed
 * ones left, until the server has every title of the journal. Finally the arrivals are checked for
 * needless repetition.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <chrono>
#include <filesystem>
#include <random>
#include <set>
#include <thread>

#include "crypto/crypto_util_imp.h"
#include "platform/files.h"
#include "platform/json.h"
#include "telemetry/monitor_log/monitor_log_stream.h"
#include "tests/monitor_log_processes/host_process.h"
#include "tests/support/temp_folder.h"
#include "tests/support/web_service.h"

namespace {

std::string TitleOf(const std::string& line) {
  Json::Value json;
  std::string title;
  EXPECT_TRUE(Welm::ParseJson(line, json)) << line;
  Welm::Take(json, {{"title", title}});
  EXPECT_NE(title, "") << line;
  return title;
}

/// Waits until the processes have stored something more, and a random moment longer.
class Progress {
 public:
  explicit Progress(const std::string& journal) : m_journal(journal) {}

  void Await() {
    std::error_code notYet;
    // A journal that does not exist yet counts as empty.
    const auto size = [&] {
      const auto bytes = std::filesystem::file_size(m_journal, notYet);
      return notYet ? 0 : bytes;
    };
    while (size() <= m_seen) std::this_thread::sleep_for(std::chrono::milliseconds(1));
    // Up to 20 ms more, so that kills fall into all stages of a host's work.
    std::this_thread::sleep_for(std::chrono::microseconds(m_random() % 20'000));
    // Measured after the pause, so that the next call waits for something newer still.
    m_seen = size();
  }

 private:
  const std::string m_journal;
  std::minstd_rand m_random{std::random_device{}()};
  std::uintmax_t m_seen = 0;
};

/// What the server has accepted.
class Batches {
 public:
  void Add(const ReceivedRequest& request) {
    const std::lock_guard lock(m_mutex);
    const int batch = ++m_count;
    m_lastOf[request.Path()] = batch;
    std::istringstream lines(request.body);
    for (std::string line; std::getline(lines, line);) {
      m_titles[TitleOf(line)].push_back({batch, request.Path()});
    }
  }

  bool HaveAll(const std::set<std::string>& titles) {
    const std::lock_guard lock(m_mutex);
    return std::ranges::all_of(titles, [&](auto& title) { return m_titles.contains(title); });
  }

  /// Only the last batch of a process may come twice, since it was under way when that was killed.
  /// It may even arrive after the next process has sent the same.
  void ExpectNoNeedlessRepetition() {
    const std::lock_guard lock(m_mutex);
    size_t repeated = 0;
    for (const auto& [title, batches] : m_titles) {
      const auto isLast = [&](const Arrival& a) { return a.batch == m_lastOf[a.sender]; };
      // At most one arrival may be outside its sender's last batch. A title in batch 4, the last
      // of a killed host, and in batch 9 of its successor passes; if neither batch was the last,
      // the count is 2 and the test fails.
      EXPECT_LE(batches.size() - std::ranges::count_if(batches, isLast), 1u) << title;
      repeated += batches.size() - 1;
    }
    printf("%zu items in %d batches, %zu times one came again\n", m_titles.size(), m_count,
           repeated);
  }

 private:
  struct Arrival {
    int batch;
    std::string sender;
  };
  std::mutex m_mutex;
  int m_count = 0;
  std::map<std::string, int> m_lastOf;  // by process and channel
  std::map<std::string, std::vector<Arrival>> m_titles;
};

// Each note in the journal repeats a whole log file, so titles recur and a set collects them. The
// protector needs the secret that the hosts use.
std::set<std::string> ReadJournal(const std::string& path) {
  std::string lines;
  std::set<std::string> titles;
  NV_webservice::QuroCryptoUtilImp protector;
  protector.SetProtectionSecrets(kLogSecret, "");
  EXPECT_TRUE(Welm::ReadFile(path, lines));
  for (const std::string& text : NV_webservice::ReadFileLines(lines, protector)) {
    titles.insert(TitleOf(text));
  }
  return titles;
}

}  // namespace

TEST(MonitorLogKillTest, LosesNoStoredItemAndRepeatsOnlyTheLastBatch) {
  const int kills = getenv("MONITOR_LOG_FULL_RUN") ? 600 : 60;
  const TempFolder folder, notes;
  // Declared before the server and the hosts, so that it outlives the handler that fills it.
  Batches batches;
  WebService server;
  server.KeepRequests(false);
  server.On("", [&](const ReceivedRequest& request) {
    batches.Add(request);
    // Delays of 0 to 3 ms leave time for a kill between the arrival of a batch and its answer.
    return ScriptedReply{.body = R"({"result":0})", .delay_ms = request.connection % 4};
  });

  const auto start = [&] { return HostProcess(folder.Path(), notes / "journal", server.Port()); };
  std::mt19937 random(std::random_device{}());
  Progress progress(notes / "journal");
  {
    HostProcess processes[] = {start(), start(), start()};
    for (int i = 0; i < kills; ++i) {
      progress.Await();
      HostProcess& next = processes[random() % 3];
      // Needed before the assignment, which would start the new host while the old one still runs.
      next.Kill();
      next = start();
    }
  }

  const HostProcess last = start();
  const std::set<std::string> stored = ReadJournal(notes / "journal");
  EXPECT_GT(stored.size(), 100u);
  while (!batches.HaveAll(stored)) std::this_thread::sleep_for(std::chrono::milliseconds(10));
  batches.ExpectNoNeedlessRepetition();
}
