#include "crypto/stored_text.h"

#include <gtest/gtest.h>
#include <sys/stat.h>

#include <thread>

#include "platform/files.h"
#include "platform/host.h"
#include "tests/support/bad_disk.h"
#include "tests/support/temp_folder.h"

using crypto::DecryptStored;
using crypto::EncryptStored;
using Welm::CStringT;

class StoredText : public testing::Test {
 protected:
  void SetUp() override {
    Welm::HostData data;
    data.dataFolder = m_folder / "data";
    Welm::StartHost(data);
  }
  void TearDown() override { Welm::StartHost({}); }

  TempFolder m_folder;
  const std::string m_key = m_folder / "data/stored-text.key";
};

TEST_F(StoredText, IsEncryptedUnderAPrivateKey) {
  EXPECT_EQ(DecryptStored("proxy:password"), "proxy:password") << "an old clear value";

  const CStringT stored = EncryptStored("proxy:password");
  EXPECT_EQ(stored.find("password"), stored.npos);
  EXPECT_NE(stored, EncryptStored("proxy:password"));
  EXPECT_EQ(DecryptStored(stored), "proxy:password");

  struct stat status;
  ASSERT_EQ(stat(m_key.c_str(), &status), 0);
  EXPECT_EQ(status.st_mode & 0777, 0600u);
  EXPECT_EQ(status.st_size, 32);

  CStringT changed = stored;
  changed[20] = changed[20] == 'A' ? 'B' : 'A';
  EXPECT_EQ(DecryptStored(changed), changed);
  EXPECT_EQ(EncryptStored(""), "");
}

TEST_F(StoredText, TheKeyIsMadeOnce) {
  std::vector<CStringT> stored(8);
  std::vector<std::thread> threads;
  for (CStringT& text : stored) threads.emplace_back([&] { text = EncryptStored("text"); });
  for (std::thread& thread : threads) thread.join();
  for (const CStringT& text : stored) EXPECT_EQ(DecryptStored(text), "text");
}

TEST_F(StoredText, NothingIsStoredWithoutADataFolder) {
  Welm::StartHost({});
  EXPECT_EQ(EncryptStored("text"), "");
  EXPECT_EQ(DecryptStored("text"), "text");
}

TEST_F(StoredText, AKeyThatCannotBeReadIsNotReplaced) {
  const CStringT stored = EncryptStored("text");
  for (bool BadDisk::*ability : {&BadDisk::canOpen, &BadDisk::canRead}) {
    BadDisk disk(m_folder.Path());
    disk.*ability = false;
    EXPECT_EQ(EncryptStored("other"), "");
  }
  EXPECT_EQ(DecryptStored(stored), "text");
}
