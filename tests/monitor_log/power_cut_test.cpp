/*
 * Records the file operations of a log channel, then starts a new channel on the folder that each
 * simulated power cut would leave. While items are added, written, uploaded and cleared, the test
 * maps the number of operations so far to the titles stored at that moment. A cut that falls
 * between two such snapshots must keep each title that both of them hold. The recorded channel
 * ends with its block, before the replays start new ones on the same hub.
 */
#include <fcntl.h>

#include <set>

#include "tests/monitor_log/log_channel.h"
#include "tests/support/recording_files.h"

namespace NV_webservice {
namespace {

using Titles = std::set<std::string>;

class MonitorLogPowerCutTest : public MonitorLogTest {
 protected:
  Titles StoredTitles() {
    const auto titles = Stored();
    return Titles(titles.begin(), titles.end());
  }

  /// What a channel uploads that starts with the files in that folder.
  Titles TitlesAfterStart(const std::string& folder) {
    Welm::HostData data;
    data.dataFolder = folder;
    Welm::StartHost(data);
    LogServer server;
    LogChannel channel(m_hub, &server, m_protector);
    channel.Beat();
    channel.Beat();
    if (server.uploads.empty()) return {};
    const auto titles = TitlesOf(server.uploads[0].text);
    return Titles(titles.begin(), titles.end());
  }
};

TEST_F(MonitorLogPowerCutTest, LosesNoStoredItemAndBreaksNoLine) {
  RecordingFiles files(m_folder.Path());
  std::map<size_t, Titles> stored;  // by the number of operations until then
  Titles added;
  {
    LogChannel channel(m_hub, &m_server, m_protector);
    const auto add = [&](const std::string& title) {
      added.insert(title);
      channel.Add(title);
    };
    const auto write = [&] {
      Wait(60);
      channel.Beat();
      stored[files.Operations().size()] = StoredTitles();
    };
    const auto upload = [&] {
      Wait(1800);
      channel.Beat();
      // The number keeps the titles apart: at the first upload three titles exist, so this adds
      // "during 3", and at the second it adds "during 8".
      add("during " + std::to_string(added.size()));
      m_server.Answer();
      write();
    };

    channel.Beat();
    stored[files.Operations().size()] = {};
    for (const char* const title : {"a", "b", "c"}) {
      add(title);
      write();
    }
    upload();
    add("d");
    write();

    const std::string junk(5'000'000, '=');
    ASSERT_TRUE(Welm::File(m_folder / "qmonitorlog.bin", O_WRONLY | O_APPEND).Write(junk + "\n"));
    add("e");
    // This write meets the oversized file and leaves nothing stored, so "e" gets there only with
    // the second write.
    write();
    EXPECT_EQ(StoredTitles(), Titles()) << "the file was too large";
    write();
    EXPECT_EQ(StoredTitles(), Titles{"e"});

    add("f");
    write();
    channel->Clear();
    add("g");
    write();
    upload();
    add("h");
    channel->WriteRest();
    m_hub.FinishFileJobs();
    stored[files.Operations().size()] = StoredTitles();
  }
  EXPECT_EQ(stored.rbegin()->second.count("h"), 1u);

  size_t calls = 0;
  files.AtEveryPowerCut([&](const std::string& folder) {
    // Two calls share one count: calls 0 and 1 mean 0 operations, calls 2 and 3 mean 1.
    const size_t operations = calls++ / 2;  // names may last or not
    const auto next = stored.lower_bound(operations);
    // Operations after the last snapshot have nothing to be compared with.
    if (next == stored.end()) return;
    SCOPED_TRACE("after " + std::to_string(operations) + " operations");
    const Titles found = TitlesAfterStart(folder);
    for (const std::string& title : found) EXPECT_EQ(added.count(title), 1u) << title;

    // What was there before and after an operation was there all the time.
    const Titles& before = next->first == operations || next == stored.begin()
                               ? next->second
                               : std::prev(next)->second;
    for (const std::string& title : before) {
      // Demands a title only if both snapshots hold it, because an upload or Clear between them
      // may rightly have removed it.
      EXPECT_LE(next->second.count(title), found.count(title)) << title;
    }
  });
  EXPECT_GT(calls, 50u);
}

}  // namespace
}  // namespace NV_webservice
