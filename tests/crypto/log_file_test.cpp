// Sealed log files, read as their receiver reads them: with the private key and the openssl
// command, and with nothing of the code that writes them.
#include <gtest/gtest.h>
#include <sys/stat.h>

#include <filesystem>

#include "crypto/crypto_util_imp.h"
#include "platform/deployment.h"
#include "platform/files.h"
#include "platform/json.h"
#include "tests/crypto/openssl_command.h"

namespace {

std::string HexOf(std::string_view bytes) {
  std::string text;
  char digits[3];
  for (const unsigned char byte : bytes) {
    snprintf(digits, sizeof digits, "%02x", byte);
    text += digits;
  }
  return text;
}

/// The holder of the log key.
class LogReader {
 public:
  LogReader() {
    EXPECT_TRUE(m_openssl.Run("ecparam -name secp521r1 -genkey -noout -out key") &&
                m_openssl.Run("pkey -in key -pubout -outform DER -out public"));
    const std::string der = m_openssl.Get("public");
    m_header = der.substr(0, der.size() - kPoint);
    m_openssl.Put("point", der.substr(der.size() - kPoint));
    EXPECT_TRUE(m_openssl.Run("base64 -A -in point"));
    m_publicKey = m_openssl.output;
    EXPECT_TRUE(m_openssl.Run("dgst -sha256 -binary -out recipient point"));
  }

  const std::string& PublicKey() const { return m_publicKey; }

  /// The log in the clear, or what didn't fit.
  std::string Open(const std::string& sealed) {
    const auto byte = [&](size_t i) { return size_t((unsigned char)sealed.at(i)); };
    const size_t length = byte(0) | byte(1) << 8 | byte(2) << 16 | byte(3) << 24;
    Json::Value about;
    if (!Welm::ParseJson(sealed.substr(4, length), about)) return "(no JSON)";
    if (about["version"] != "V01") return "(another version)";
    if (Decode(about["recipient"]) != m_openssl.Get("recipient")) return "(for somebody else)";

    // The wrapping key: ECDH, then HKDF.
    m_openssl.Put("peer", m_header + Decode(about["point"]));
    if (!m_openssl.Run("pkeyutl -derive -inkey key -peerform DER -peerkey peer -out secret")) {
      return m_openssl.output;
    }
    if (!m_openssl.Run("kdf -keylen 32 -binary -out wrapping -kdfopt digest:SHA256 "
                       "-kdfopt 'info:log file key' -kdfopt hexkey:" +
                       HexOf(m_openssl.Get("secret")) + " HKDF")) {
      return m_openssl.output;
    }

    // GCM encrypts as counter mode does from block 2 on; the command doesn't offer the tag.
    const std::string wrapped = Decode(about["key"]);
    if (wrapped.size() != 12 + 32 + 16) return "(no wrapped key)";
    const std::string key =
        Decrypt("aes-256-ctr", m_openssl.Get("wrapping"), wrapped.substr(0, 12) + Hex("00000002"),
                wrapped.substr(12, 32));

    const size_t body = 4 + length;
    return Decrypt("aes-256-cbc", key, sealed.substr(body, 16), sealed.substr(body + 16));
  }

 private:
  static constexpr size_t kPoint = 133;

  std::string Decode(const Json::Value& text) {
    m_openssl.Put("text", text.asString());
    EXPECT_TRUE(m_openssl.Run("base64 -d -A -in text -out bytes"));
    return m_openssl.Get("bytes");
  }

  std::string Decrypt(const std::string& cipher, const std::string& key, const std::string& iv,
                      const std::string& bytes) {
    m_openssl.Put("in", bytes);
    const bool done = m_openssl.Run("enc -d -" + cipher + " -in in -out out -K " + HexOf(key) +
                                    " -iv " + HexOf(iv));
    return done ? m_openssl.Get("out") : m_openssl.output;
  }

  OpensslCommand m_openssl;
  std::string m_publicKey, m_header;
};

/// The system's files, of which one operation fails.
class FailingFiles final : public Welm::IFiles {
 public:
  enum Failure { kNone, kRead, kWrite, kSync, kClose, kRename };
  explicit FailingFiles(Failure failure) : m_failure(failure) { Welm::SetFilesForTesting(this); }
  ~FailingFiles() override { Welm::SetFilesForTesting(nullptr); }

  ssize_t Read(int fd, char* bytes, size_t length) override {
    // Not the first time, so that there is something to lose.
    return m_failure == kRead && ++m_reads > 1 ? -1 : m_real.Read(fd, bytes, length);
  }
  ssize_t Write(int fd, const char* bytes, size_t length) override {
    return m_failure == kWrite && ++m_writes > 3 ? -1 : m_real.Write(fd, bytes, length);
  }
  bool Sync(int fd) override { return m_real.Sync(fd) && m_failure != kSync; }
  bool Close(int fd) override { return m_real.Close(fd) && m_failure != kClose; }
  bool Rename(const std::string& from, const std::string& to) override {
    return m_failure != kRename && m_real.Rename(from, to);
  }

  int Open(const std::string& path, int flags, mode_t mode) override {
    return m_real.Open(path, flags, mode);
  }
  int64_t Seek(int fd, int64_t offset, int whence) override {
    return m_real.Seek(fd, offset, whence);
  }
  bool Truncate(int fd, int64_t length) override { return m_real.Truncate(fd, length); }
  bool Lock(int fd, bool wait) override { return m_real.Lock(fd, wait); }
  bool Remove(const std::string& path) override { return m_real.Remove(path); }
  bool MakeFolder(const std::string& path, mode_t mode) override {
    return m_real.MakeFolder(path, mode);
  }
  bool SyncFolder(const std::string& path) override { return m_real.SyncFolder(path); }

 private:
  Welm::IFiles& m_real = Welm::SystemFiles();
  const Failure m_failure;
  int m_reads = 0, m_writes = 0;
};

}  // namespace

class LogFile : public testing::Test {
 protected:
  void SetUp() override {
    Welm::SetDeploymentForTesting(R"({"log": {"public_key": ")" + m_reader.PublicKey() + "\"}}");
  }
  void TearDown() override { Welm::SetDeploymentForTesting("{}"); }

  bool Seal() {
    IMemLogEncryptor& encryptor = m_util;
    return encryptor.EncryptLogFile(m_folder.Path("log"), m_folder.Path("sealed"));
  }
  bool IsSealed() const { return std::filesystem::exists(m_folder.Path("sealed")); }

  LogReader m_reader;
  OpensslCommand m_folder;
  NV_webservice::QuroCryptoUtilImp m_util;
};

TEST_F(LogFile, IsReadWithTheLogKey) {
  for (const size_t size : {0, 16, 40000}) {
    const std::string log = Counting(size);
    m_folder.Put("log", log);
    ASSERT_TRUE(Seal());
    EXPECT_TRUE(m_reader.Open(m_folder.Get("sealed")) == log) << size;
  }
  const std::string first = m_folder.Get("sealed");
  ASSERT_TRUE(Seal());
  EXPECT_NE(m_folder.Get("sealed").substr(0, 400), first.substr(0, 400)) << "a new key each time";
}

TEST_F(LogFile, AMissingLogIsAnEmptyOne) {
  ASSERT_TRUE(Seal());
  EXPECT_EQ(m_reader.Open(m_folder.Get("sealed")), "");
  struct stat status;
  ASSERT_EQ(stat(m_folder.Path("log").c_str(), &status), 0);
  EXPECT_EQ(status.st_mode & 0777, 0700u);
}

TEST_F(LogFile, NothingToDoAndNothingToDoItWith) {
  EXPECT_TRUE(m_util.EncryptLogFile("", m_folder.Path("sealed")));
  EXPECT_TRUE(m_util.EncryptLogFile(m_folder.Path("log"), ""));
  EXPECT_FALSE(IsSealed());
  Welm::SetDeploymentForTesting("{}");
  EXPECT_FALSE(Seal());
  EXPECT_FALSE(IsSealed());
}

TEST_F(LogFile, IsWholeOrNotThere) {
  m_folder.Put("log", Counting(100000));
  const size_t files = 1;
  for (const auto failure : {FailingFiles::kRead, FailingFiles::kWrite, FailingFiles::kSync,
                             FailingFiles::kClose, FailingFiles::kRename}) {
    const FailingFiles failing(failure);
    EXPECT_FALSE(Seal()) << failure;
    const std::filesystem::directory_iterator folder(m_folder.Path(""));
    EXPECT_EQ(std::distance(begin(folder), end(folder)), files) << "nothing but the log";
  }
  const FailingFiles working(FailingFiles::kNone);
  EXPECT_TRUE(Seal());
}
