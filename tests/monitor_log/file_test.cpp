#include <fcntl.h>
#include <sys/stat.h>

#include <fstream>

#include "tests/monitor_log/log_channel.h"
#include "tests/support/bad_disk.h"

using testing::ElementsAre;
using testing::IsEmpty;

namespace NV_webservice {
namespace {

class MonitorLogFileTest : public MonitorLogTest {
 protected:
  /// Leaves titles in the file, as an earlier run would.
  void Store(const std::vector<std::string>& titles) {
    LogChannel channel(m_hub, nullptr, m_protector);
    channel.Beat();
    for (const std::string& title : titles) channel.Add(title);
    Wait(60);
    channel.Beat();
  }
  void Append(const std::string& bytes) {
    Welm::File file(m_folder / "qmonitorlog.bin", O_WRONLY | O_APPEND);
    ASSERT_TRUE(file.Write(bytes));
  }
};

TEST_F(MonitorLogFileTest, KeepsItemsForTheNextRunAndDropsWhatWasSent) {
  Store({"a", "b"});
  EXPECT_THAT(Stored(), ElementsAre("a", "b"));
  struct stat status;
  ASSERT_EQ(stat((m_folder / "qmonitorlog.bin").c_str(), &status), 0);
  EXPECT_EQ(status.st_mode & 0777, 0600u);

  LogChannel channel(m_hub, &m_server, m_protector);
  channel.Beat();
  Wait(1);
  channel.Beat();
  ASSERT_EQ(m_server.uploads.size(), 1u);
  EXPECT_THAT(TitlesOf(m_server.uploads[0].text), ElementsAre("a", "b"));

  channel.Add("c");
  const std::string file = m_folder / "qmonitorlog.bin";
  for (int i = 0; i < 3; ++i) {  // a process was killed while it replaced a longer file
    std::string lines;
    ASSERT_TRUE(Welm::ReadFile(file, lines));
    std::ofstream(file + ".new", std::ios::app) << lines;
  }
  m_server.Answer();
  m_hub.FinishFileJobs();
  EXPECT_THAT(Stored(), ElementsAre("c"));

  Wait(1800);
  channel.Beat();
  m_server.Answer();
  m_hub.FinishFileJobs();
  EXPECT_THAT(Stored(), IsEmpty()) << "the next start would send it again";
}

TEST_F(MonitorLogFileTest, OutlivesADiskThatCantBeReadForAWhile) {
  Store({"a"});
  BadDisk disk(m_folder.Path());
  {
    disk.canRead = false;
    LogChannel channel(m_hub, &m_server, m_protector);
    channel.Beat();
    disk.canRead = true;
    channel.Add("sent", 1);
    m_server.Answer();
    channel.Beat();
    EXPECT_THAT(Stored(), ElementsAre("a")) << "it isn't known here, so it can't be outdated";
  }
  LogChannel channel(m_hub, nullptr, m_protector);
  channel.Beat();
  channel.Add("b");
  disk.canRead = false;
  Wait(60);
  channel.Beat();
  disk.canRead = true;
  Wait(60);
  channel.Beat();
  EXPECT_THAT(Stored(), ElementsAre("a", "b"));
}

TEST_F(MonitorLogFileTest, LeavesNoCopyOnADiskThatTakesNone) {
  Store({"a"});
  LogChannel channel(m_hub, &m_server, m_protector);
  channel.Beat();
  channel.Beat();
  BadDisk disk(m_folder.Path());
  disk.canRename = false;
  channel.Add("b");
  m_server.Answer();
  m_hub.FinishFileJobs();
  EXPECT_THAT(Stored(), ElementsAre("a"));
  EXPECT_THAT(Stored("qmonitorlog.bin.new"), IsEmpty());
}

TEST_F(MonitorLogFileTest, IsLeftAloneByAnUploadThatPrecedesTheLoad) {
  Store({"old"});
  m_protector.SetProtectionSecrets("", "");  // nobody has signed in yet
  LogChannel channel(m_hub, &m_server, m_protector);
  channel.Add("new", 1);
  m_server.Answer();
  channel.Beat();
  Wait(100);
  channel.Beat();
  channel.Add("newer", 1);
  m_server.Answer();
  channel.Beat();

  m_protector.SetProtectionSecrets("secret", "");
  EXPECT_THAT(Stored(), ElementsAre("old"));
  Wait(100);
  channel.Beat();
  channel.Beat();
  EXPECT_THAT(TitlesOf(m_server.uploads.back().text), ElementsAre("old"));
}

TEST_F(MonitorLogFileTest, IsReadAgainWhenTheUserSignedOutMeanwhile) {
  Store({"old"});
  LogChannel channel(m_hub, &m_server, m_protector);
  channel->HeartBeat(m_hub.clock.Now());
  m_protector.SetProtectionSecrets("", "");
  channel.Beat();

  m_protector.SetProtectionSecrets("secret", "");
  channel.Add("new", 1);
  m_server.Answer();
  Wait(100);
  channel.Beat();
  channel.Beat();
  EXPECT_THAT(TitlesOf(m_server.uploads.back().text), ElementsAre("old"));
}

TEST_F(MonitorLogFileTest, LosesOnlyTheLineThatWasCutShort) {
  Store({"a"});
  Append(std::string(5000, 'A'));
  LogChannel channel(m_hub, nullptr, m_protector);
  channel.Beat();
  channel.Add("b");
  Wait(60);
  channel.Beat();
  EXPECT_THAT(Stored(), ElementsAre("a", "b"));
  std::string bytes;
  ASSERT_TRUE(Welm::ReadFile(m_folder / "qmonitorlog.bin", bytes));
  EXPECT_EQ(bytes.back(), '\n');
}

TEST_F(MonitorLogFileTest, IsRemovedWithItsItemsWhenItHasGrownTooLarge) {
  constexpr int kLimit = 4 * 1024 * 1024;
  for (const bool isTooLarge : {false, true}) {
    SCOPED_TRACE(isTooLarge);
    std::filesystem::remove(m_folder / "qmonitorlog.bin");
    Store({"old"});
    LogChannel channel(m_hub, nullptr, m_protector);
    channel.Beat();
    const size_t size = std::filesystem::file_size(m_folder / "qmonitorlog.bin");
    Append(std::string(kLimit - size + isTooLarge - 1, '=') + "\n");

    channel.Add("new");
    Wait(60);
    channel.Beat();
    if (isTooLarge) {
      EXPECT_FALSE(std::filesystem::exists(m_folder / "qmonitorlog.bin"));
      Wait(60);
      channel.Beat();
    }
    EXPECT_EQ(Stored(), isTooLarge ? std::vector<std::string>({"new"})
                                   : std::vector<std::string>({"old", "new"}));
  }
}

TEST_F(MonitorLogFileTest, StaysWhenTheItemsThatRemainCantBeWritten) {
  Store({"a"});
  LogChannel channel(m_hub, &m_server, m_protector);
  channel.Beat();
  Wait(1);
  channel.Beat();
  channel.Add("b");
  m_protector.SetProtectionSecrets("", "");
  m_server.Answer();
  m_hub.FinishFileJobs();

  m_protector.SetProtectionSecrets("secret", "");
  EXPECT_THAT(Stored(), ElementsAre("a"));
  Wait(60);
  channel.Beat();
  EXPECT_THAT(Stored(), ElementsAre("b"));
}

TEST_F(MonitorLogFileTest, IsClearedAlsoWhileItIsRead) {
  Store({"a"});
  LogChannel channel(m_hub, &m_server, m_protector);
  channel->HeartBeat(m_hub.clock.Now());  // posts the load
  channel->Clear();
  channel.Add("b");
  Wait(60);
  channel.Beat();
  EXPECT_THAT(Stored(), ElementsAre("b"));
  channel.Beat();
  ASSERT_EQ(m_server.uploads.size(), 1u);
  EXPECT_THAT(TitlesOf(m_server.uploads[0].text), ElementsAre("b"));
}

TEST_F(MonitorLogFileTest, BelongsToOneProcessAtATime) {
  Store({"a"});
  m_hub.ownsFiles = false;
  LogChannel channel(m_hub, &m_server, m_protector);
  channel.Beat();
  channel.Add("b", 1);
  m_server.Answer();
  channel->Clear();
  Wait(60);
  channel.Beat();
  EXPECT_THAT(Stored(), ElementsAre("a"));

  m_hub.ownsFiles = true;
  channel.Beat();
  channel.Beat();
  EXPECT_THAT(TitlesOf(m_server.uploads.back().text), ElementsAre("a"));
}

TEST_F(MonitorLogFileTest, TakesTheRestAtTheEnd) {
  Store({"a"});
  LogChannel channel(m_hub, &m_server, m_protector);
  channel.Beat();
  channel.Add("b");
  channel.Beat();
  std::thread([&] { channel.Add("c"); }).join();
  Wait(59);
  channel.Beat();
  EXPECT_THAT(Stored(), ElementsAre("a", "b")) << "the disk is left alone for a minute";
  channel->WriteRest();
  m_hub.FinishFileJobs();
  EXPECT_THAT(Stored(), ElementsAre("a", "b", "c"));
}

TEST_F(MonitorLogFileTest, LosesItsItemsWithTheFullListThatHeldThem) {
  LogChannel channel(m_hub, nullptr, m_protector);
  channel.Beat();
  for (int i = 0; i < 2500; ++i) channel.Add(std::to_string(i));
  Wait(60);
  channel.Beat();
  ASSERT_EQ(Stored().size(), 2500u);
  channel.Add("new");
  Wait(60);
  channel.Beat();
  EXPECT_THAT(Stored(), ElementsAre("new")) << "the next start would find a full list";
}

TEST_F(MonitorLogFileTest, TakesAlsoTheRestThatALastWriteFailedToTake) {
  Store({"a"});
  LogChannel channel(m_hub, nullptr, m_protector);
  channel.Beat();
  Append(std::string(5'000'000, '=') + "\n");
  channel.Add("b");
  Wait(60);
  channel->HeartBeat(m_hub.clock.Now());  // its write finds the file too large
  channel.Add("c");
  channel->WriteRest();
  m_hub.FinishFileJobs();
  EXPECT_THAT(Stored(), testing::IsSupersetOf({"b", "c"}));
}

TEST_F(MonitorLogFileTest, DoesNotBlockUploadsByALineThatFitsIntoNone) {
  const std::string longText = std::string(2'000'000, 'x') + "\n", text = "{\"title\":\"a\"}\n";
  std::string lines;
  ASSERT_TRUE(WriteFileLines(longText + text, m_protector, lines));
  std::ofstream(m_folder / "qmonitorlog.bin") << lines;
  LogChannel channel(m_hub, &m_server, m_protector);
  channel.Beat();
  channel.Beat();
  ASSERT_EQ(m_server.uploads.size(), 1u);
  EXPECT_EQ(m_server.uploads[0].text, text);
}

TEST_F(MonitorLogFileTest, HoldsTextsOfAnyKind) {
  const std::vector<std::string> texts = {
      "{\"a\":1}\n", "a\tb\tc\td \x1b[1mbold\x1b[m, caf\xE9, \xE2\x82\xAC\r\n"};
  std::string lines;
  ASSERT_TRUE(WriteFileLines(texts[0] + texts[1], m_protector, lines));
  EXPECT_EQ(ReadFileLines(lines, m_protector), texts);
}

TEST_F(MonitorLogFileTest, HoldsNothingForOtherUsers) {
  const std::string text = std::string(200, 'x') + "\n";
  std::string lines;
  ASSERT_TRUE(WriteFileLines(text, m_protector, lines));
  for (int i = 0; i < 10'000; ++i) {  // some of the keys decrypt by chance
    m_protector.SetProtectionSecrets(std::to_string(i), "");
    ASSERT_THAT(ReadFileLines(lines, m_protector), IsEmpty()) << i;
  }
}

TEST_F(MonitorLogFileTest, HoldsLinesOfLimitedLength) {
  const std::string text = std::string(30'000, 'x') + "\n",
                    longText = std::string(999'997, 'y') + "\n";
  std::string lines;
  ASSERT_TRUE(WriteFileLines(text + text + text + longText + text, m_protector, lines));
  EXPECT_EQ(std::ranges::count(lines, '\n'), 4);
  EXPECT_THAT(ReadFileLines(lines, m_protector), ElementsAre(text, text, text, longText, text));
}

TEST_F(MonitorLogFileTest, TakesTheRestAlsoWhileItIsRead) {
  Store({"a"});
  LogChannel channel(m_hub, &m_server, m_protector);
  channel->HeartBeat(m_hub.clock.Now());  // begins to read
  channel.Add("b");
  channel->WriteRest();
  m_hub.FinishFileJobs();
  EXPECT_THAT(Stored(), ElementsAre("a", "b"));
}

}  // namespace
}  // namespace NV_webservice
