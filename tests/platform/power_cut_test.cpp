#include <fcntl.h>
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <set>

#include "platform/files.h"
#include "platform/stores.h"
#include "tests/support/recording_files.h"
#include "tests/support/temp_folder.h"

using testing::ElementsAre;

namespace {

/// What a file may hold after power cuts; "-" when it is gone.
std::set<std::string> Remains(const RecordingFiles& files, const std::string& name) {
  std::set<std::string> remains;
  files.AtEveryPowerCut([&](const std::string& folder) {
    std::string bytes = "-";
    Welm::ReadFile(folder + "/" + name, bytes);
    remains.insert(bytes);
  });
  return remains;
}

}  // namespace

TEST(PowerCut, ReplacedFilesHoldTheOldOrTheNewBytes) {
  const TempFolder folder;
  ASSERT_TRUE(Welm::ReplaceFile(folder / "kept", "old"));
  const RecordingFiles files(folder.Path());
  ASSERT_TRUE(Welm::ReplaceFile(folder / "kept", "new"));
  EXPECT_THAT(Remains(files, "kept"), ElementsAre("new", "old"));
  EXPECT_EQ(files.Operations().back(), "sync names in .");
}

TEST(PowerCut, RecorderFindsWhatWasNotSynced) {
  const TempFolder folder;
  ASSERT_TRUE(Welm::ReplaceFile(folder / "kept", "old"));
  const RecordingFiles files(folder.Path());
  {
    Welm::File file(folder / "hasty", O_WRONLY | O_CREAT);
    ASSERT_TRUE(file.Write("new"));
  }
  ASSERT_TRUE(Welm::Files().Rename(folder / "hasty", folder / "kept"));
  EXPECT_THAT(Remains(files, "kept"), ElementsAre("", "old"));
}

TEST(PowerCut, PropertiesKeepWhatWasWritten) {
  const TempFolder folder;
  Welm::PropertyStore store(folder / "properties.json");
  ASSERT_TRUE(store.Write("first", "1"));
  const RecordingFiles files(folder.Path());
  ASSERT_TRUE(store.Write("second", "2"));

  std::set<std::string> seconds;
  files.AtEveryPowerCut([&](const std::string& rebuilt) {
    Welm::PropertyStore found(rebuilt + "/properties.json");
    EXPECT_EQ(found.Read("first"), "1");
    seconds.insert(found.Read("second"));
  });
  EXPECT_THAT(seconds, ElementsAre("", "2"));
}
