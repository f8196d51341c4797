// What the hub keeps for the client: meetings and passphrases.
#include <gtest/gtest.h>
#include <meeting.pb.h>
#include <signal.h>
#include <sys/resource.h>
#include <sys/stat.h>

#include "core/passphrases.h"
#include "model/meeting_file.h"
#include "platform/stores.h"
#include "tests/support/temp_folder.h"

using com::norvane::webapp::proto::MeetingListProto;

TEST(MeetingFile, KeepsTheOldMeetingsUntilTheNewOnesAreSafe) {
  TempFolder folder;
  const std::string path = folder / "meetings";
  MeetingListProto meetings, loaded;
  EXPECT_TRUE(SaveMeetingList(path, meetings));
  EXPECT_FALSE(LoadMeetingList(path, loaded)) << "an empty file is no list";

  meetings.add_meetings()->set_topic("one");
  ASSERT_TRUE(SaveMeetingList(path, meetings));
  struct stat status;
  ASSERT_EQ(stat(path.c_str(), &status), 0);
  EXPECT_EQ(status.st_mode & 0777, 0600u);

  meetings.add_meetings()->set_topic("two");
  signal(SIGXFSZ, SIG_IGN);
  rlimit old;
  getrlimit(RLIMIT_FSIZE, &old);
  const rlimit nothingFits{1, old.rlim_max};
  setrlimit(RLIMIT_FSIZE, &nothingFits);
  EXPECT_FALSE(SaveMeetingList(path, meetings));
  setrlimit(RLIMIT_FSIZE, &old);
  ASSERT_TRUE(LoadMeetingList(path, loaded));
  ASSERT_EQ(loaded.meetings_size(), 1);
  EXPECT_EQ(loaded.meetings(0).topic(), "one");
}

TEST(Passphrases, BelongToTheirDatabase) {
  struct : IPassphraseStore {
    Welm::CStringT GetServerKeyVersions() override { return {}; }
    Welm::CStringT Read(const DatabaseKey& key) override { return values[key]; }
    int32_t Add(const DatabaseKey& key, const Welm::CStringT& value) override {
      values[key] = value;
      return 11;
    }
    int32_t Update(const DatabaseKey& key, const Welm::CStringT& value) override {
      values[key] = value;
      return 12;
    }
    std::map<DatabaseKey, Welm::CStringT> values;
  } store;

  CLocaldbPassphraseMgr manager;
  manager.m_hasCurrent = true;
  manager.m_current = {"2", "second"};
  manager.m_entries = {{"1", "first"}, {"2", "second"}, {"1", "later"}, {"", "nameless"}};
  const auto find = [&](const IPassphraseStore::DatabaseKey& key) {
    quro_data::LocaldbPassphraseMgr::Passphrases found;
    const int32_t result = manager.FindPassphrase(key, found);
    EXPECT_EQ(found.current.id, "2");
    return std::to_string(result) + found.found.passphrase.Reveal();
  };
  EXPECT_EQ(find({"db", "mail", "x"}), "6");
  EXPECT_EQ(manager.SavePassphraseKey({"db", "mail", "x"}, "1;"), 0);

  Welm::SetQuroAppPropData(IPassphraseStore::kClientDataKind, &store);
  EXPECT_EQ(manager.SavePassphraseKey({"db", "mail", "x"}, "3;"), 11);
  EXPECT_EQ(find({"db", "mail", "x"}), "5");
  EXPECT_EQ(manager.SavePassphraseKey({"db", "mail", "x"}, "1;more"), 12);
  manager.SavePassphraseKey({"odd", "Mail", ""}, "no separator");
  manager.SavePassphraseKey({"nameless", "t", ""}, ";");
  const std::pair<IPassphraseStore::DatabaseKey, const char*> kCases[] = {
      {{"", "", ""}, "1"},
      {{"db", "", ""}, "2"},
      {{"db", "mail", ""}, "3"},
      {{"db", "mail", "y"}, "4"},
      {{"odd", "Mail", ""}, "4"},
      {{"db", "mail", "x"}, "0first"},
      {{"nameless", "t", ""}, "0nameless"},
  };
  for (const auto& [key, expected] : kCases) EXPECT_EQ(find(key), expected) << key.database;
  Welm::SetQuroAppPropData(IPassphraseStore::kClientDataKind, nullptr);
}
