// Files and properties when the disk fails, and when others use the same ones.
#include "platform/files.h"

#include <fcntl.h>
#include <gtest/gtest.h>
#include <sys/stat.h>

#include <chrono>
#include <filesystem>

#include "platform/stores.h"
#include "tests/support/bad_disk.h"
#include "tests/support/temp_folder.h"

namespace {

std::string TextOf(const std::string& path) {
  std::string text;
  return Welm::ReadFile(path, text) ? text : "(unreadable)";
}

}  // namespace

TEST(Files, AreWrittenWhole) {
  const TempFolder folder;
  BadDisk disk(folder.Path());
  disk.mostAtOnce = 2;
  EXPECT_TRUE(Welm::ReplaceFile(folder / "a", "12345"));
  EXPECT_EQ(TextOf(folder / "a"), "12345");
  disk.canRead = false;
  EXPECT_EQ(TextOf(folder / "a"), "(unreadable)");
}

TEST(Files, AreReadOnlyWhenTheyAreFilesOfAnOrdinarySize) {
  const TempFolder folder;
  ASSERT_TRUE(Welm::ReplaceFile(folder / "a", "12345"));
  ASSERT_EQ(mkfifo((folder / "pipe").c_str(), 0600), 0);
  std::string text = "kept";
  for (const std::string& path : {folder / "pipe", std::string("/dev/zero"), folder / "a"}) {
    EXPECT_FALSE(Welm::ReadFile(path, text, 4)) << path;
  }
  EXPECT_EQ(text, "kept");
}

TEST(Files, MayBeReplacedByTwoAtOnce) {
  const TempFolder folder;
  Welm::FileReplacement first(folder / "a"), second(folder / "a");
  EXPECT_TRUE(first.Write("first") && second.Write("second"));
  EXPECT_TRUE(first.Finish());
  EXPECT_EQ(TextOf(folder / "a"), "first");
  EXPECT_TRUE(second.Finish());
  EXPECT_EQ(TextOf(folder / "a"), "second");
}

TEST(Files, AreNotHandedOnToOtherPrograms) {
  const TempFolder folder;
  const Welm::File file(folder / "a", O_RDWR | O_CREAT);
  EXPECT_TRUE(fcntl(file.Descriptor(), F_GETFD) & FD_CLOEXEC) << "they would keep its lock";
}

TEST(Files, AreLockedByOneAtATime) {
  const TempFolder folder;
  constexpr bool kWait = false;
  Welm::File first(folder / "a", O_RDWR | O_CREAT), second(folder / "a", O_RDWR);
  EXPECT_TRUE(first.Lock());
  EXPECT_FALSE(second.Lock(kWait));
  first = Welm::File();
  EXPECT_TRUE(second.Lock(kWait));
}

TEST(Files, LeftByKilledProcessesAreRemovedAfterADay) {
  const TempFolder folder;
  for (const char* const name : {"a.json.12.3.tmp", "young.json.12.4.tmp", "of a user.tmp"}) {
    ASSERT_TRUE(Welm::ReplaceFile(folder / name, "x"));
    if (name[0] == 'y') continue;
    std::filesystem::last_write_time(
        folder / name, std::filesystem::file_time_type::clock::now() - std::chrono::hours(25));
  }
  Welm::RemoveAbandonedReplacements(folder.Path());
  EXPECT_EQ(TextOf(folder / "a.json.12.3.tmp"), "(unreadable)");
  EXPECT_EQ(TextOf(folder / "young.json.12.4.tmp"), "x");
  EXPECT_EQ(TextOf(folder / "of a user.tmp"), "x");
}

TEST(Properties, KeepACopyOfABrokenFile) {
  const TempFolder folder;
  const std::string path = folder / "properties.json";
  ASSERT_TRUE(Welm::ReplaceFile(path, "{\"a\": {\"b\": \"1\""));
  Welm::PropertyStore store(path);
  EXPECT_TRUE(store.Write("c", "2"));
  EXPECT_EQ(store.Read("c"), "2");
  EXPECT_EQ(TextOf(path + ".broken"), "{\"a\": {\"b\": \"1\"");
}

TEST(Properties, OutliveABadDisk) {
  const TempFolder folder;
  const std::string path = folder / "properties.json";
  ASSERT_TRUE(Welm::PropertyStore(path).Write("first", "1"));
  Welm::PropertyStore store(path);
  {
    BadDisk disk(folder.Path());
    disk.canRead = false;
    EXPECT_FALSE(store.Write("second", "2"));
    disk.canRead = true;
    disk.canRename = false;
    EXPECT_EQ(store.ReadOrMake("id", "s", [] { return Welm::CStringT("made"); }), "")
        << "the next process would make another one";
  }
  EXPECT_EQ(store.Read("first"), "1");
}

TEST(Properties, OutliveADiskThatIsAwayForAWhile) {
  const TempFolder folder;
  const std::string path = folder / "properties.json", away = folder / "away";
  Welm::PropertyStore store(path);
  ASSERT_TRUE(store.Write("first", "1"));
  ASSERT_EQ(store.Read("first"), "1");
  std::filesystem::rename(path, away);
  std::filesystem::create_symlink(path, path);  // to itself, so nobody can tell what is there
  EXPECT_FALSE(store.Write("second", "2"));
  EXPECT_EQ(store.Read("first"), "1");
  std::filesystem::rename(away, path);
  EXPECT_TRUE(store.Write("second", "2"));
  EXPECT_EQ(Welm::PropertyStore(path).Read("first"), "1");
}

TEST(Properties, CountBeforeTheyAreStored) {
  const TempFolder folder;
  const std::string path = folder / "properties.json";
  BadDisk disk(folder.Path());  // outlives the store, which writes on a thread of its own
  {
    Welm::PropertyStore store(path);
    disk.canRename = false;
    store.WriteSoon("first", "1");
    EXPECT_EQ(store.Read("first"), "1");
    EXPECT_FALSE(store.Write("second", "2"));
    disk.canRename = true;
    EXPECT_TRUE(store.Write("third", "3"));
    EXPECT_EQ(Welm::PropertyStore(path).Read("first"), "1") << "it was still to be stored";
    store.WriteSoon("first", "4");
  }
  EXPECT_EQ(Welm::PropertyStore(path).Read("first"), "4");
}

TEST(Properties, AreRemovedForAllProcesses) {
  const TempFolder folder;
  Welm::PropertyStore one(folder / "properties.json"), other(folder / "properties.json");
  ASSERT_TRUE(one.Write("a", "1") && one.Write("b", "2"));
  EXPECT_EQ(other.Read("a"), "1");
  ASSERT_TRUE(one.Remove("a"));
  EXPECT_EQ(other.Read("a"), "");
  EXPECT_EQ(other.Read("b"), "2");
}

TEST(Properties, TakeOnlyTextsFromTheirFile) {
  const TempFolder folder;
  const std::string path = folder / "properties.json";
  ASSERT_TRUE(Welm::ReplaceFile(path, R"({"s": {"list": [1], "text": "1"}, "t": 5})"));
  Welm::PropertyStore store(path);
  EXPECT_EQ(store.Read("list", "s"), "");
  EXPECT_EQ(store.Read("text", "s"), "1");
}
