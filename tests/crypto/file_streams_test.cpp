#include "crypto/core/file_streams.h"

#include <gtest/gtest.h>
#include <unistd.h>

#include <filesystem>

#include "crypto/core/hashes.h"
#include "tests/crypto/openssl_command.h"

using Welm::EncryptAlg;

namespace {

const std::string kKey = Counting(32), kIv = Counting(16, 100);

/// Reads until the end, in pieces that fit no block.
template <class Read>
std::string ReadAll(Read read) {
  std::string all;
  char piece[37];
  while (const int64_t length = read(piece, sizeof piece)) {
    if (length < 0) return all + "(failed)";
    all.append(piece, length);
  }
  return all;
}

}  // namespace

class FileStreams : public testing::TestWithParam<EncryptAlg> {
 protected:
  OpensslCommand m_openssl;
};
INSTANTIATE_TEST_SUITE_P(, FileStreams, testing::Values(EncryptAlg::Cbc, EncryptAlg::Gcm),
                         [](const auto& info) {
                           return info.param == EncryptAlg::Cbc ? "Cbc" : "Gcm";
                         });

TEST_P(FileStreams, UploadAndDownload) {
  for (const size_t size : {0, 15, 16, 1000, 100000}) {
    const std::string text = Counting(size);
    m_openssl.Put("plain", text);
    crypto::WelmEncFileStream upload;
    ASSERT_TRUE(upload.InitWith(GetParam(), kKey, kIv, 333, m_openssl.Path("plain")));
    const auto read = [&](char* bytes, size_t count) { return upload.Read(bytes, count); };
    const std::string sent = ReadAll(read);
    EXPECT_EQ(int64_t(sent.size()), upload.GetSize());
    ASSERT_TRUE(upload.Seek(0, SEEK_SET));
    EXPECT_TRUE(ReadAll(read) == sent) << "sent again";

    crypto::WelmDecFileStream download;
    ASSERT_TRUE(download.InitWith(GetParam(), kKey, kIv, 333, m_openssl.Path("received")));
    EXPECT_FALSE(download.HasTotalLength());
    const std::string redirect(200, 'x');
    EXPECT_EQ(download.Write(redirect.data(), redirect.size()), redirect.size());
    ASSERT_TRUE(download.Restart(sent.size()));
    EXPECT_TRUE(download.HasTotalLength());
    for (size_t at = 0; at < sent.size(); at += 77) {
      const size_t count = std::min<size_t>(77, sent.size() - at);
      ASSERT_EQ(download.Write(sent.data() + at, count), count);
    }
    ASSERT_TRUE(download.Finish());
    EXPECT_TRUE(m_openssl.Get("received") == text) << size;
  }
}

TEST(EncryptedUpload, TheCommandReadsIt) {
  OpensslCommand openssl;
  openssl.Put("plain", Counting(1000));
  crypto::WelmEncFileStream upload;
  constexpr int kNoBlockSize = 0;
  ASSERT_TRUE(upload.InitWith(EncryptAlg::Cbc, kKey, kIv, kNoBlockSize, openssl.Path("plain")));
  openssl.Put("sent", ReadAll([&](char* to, size_t count) { return upload.Read(to, count); }));
  ASSERT_TRUE(openssl.Run("enc -d -aes-256-cbc -in sent -out read -K " + crypto::ToHex(kKey) +
                          " -iv " + crypto::ToHex(kIv)))
      << openssl.output;
  EXPECT_EQ(openssl.Get("read"), Counting(1000));
}

TEST_P(FileStreams, DamageIsAFailure) {
  m_openssl.Put("plain", Counting(100));
  crypto::WelmEncFileStream upload;
  EXPECT_FALSE(upload.InitWith(GetParam(), kKey, kIv, 64, m_openssl.Path("none")));
  EXPECT_FALSE(upload.InitWith(GetParam(), "short", kIv, 64, m_openssl.Path("plain")));
  ASSERT_TRUE(upload.InitWith(GetParam(), kKey, kIv, 64, m_openssl.Path("plain")));
  std::string sent(upload.GetSize(), 0);
  ASSERT_EQ(upload.Read(sent.data(), sent.size()), upload.GetSize());

  crypto::WelmDecFileStream download;
  ASSERT_TRUE(download.InitWith(GetParam(), kKey, kIv, 64, m_openssl.Path("received")));
  download.Write(sent.data(), sent.size() - 1);
  EXPECT_FALSE(download.Finish());

  ASSERT_TRUE(upload.Seek(0, SEEK_SET));
  std::filesystem::resize_file(m_openssl.Path("plain"), 50);
  EXPECT_EQ(upload.Read(sent.data(), sent.size()), -1) << "the file became shorter";
}

TEST_P(FileStreams, PlainBytesThenEncryptedOnes) {
  const std::string path = m_openssl.Path("file");
  auto writer = crypto::MakeFileEncryptor(path, kKey, GetParam());
  ASSERT_TRUE(writer);
  const std::string text = Counting(1000);
  EXPECT_TRUE(writer->Write("plain", 5, 0, 1));
  EXPECT_TRUE(writer->Write(text.data(), 300, 1, 0));
  EXPECT_TRUE(writer->Write(text.data() + 300, 700, 1, 0));
  EXPECT_FALSE(std::filesystem::exists(path)) << "not before it is whole";
  ASSERT_TRUE(writer->Finish());

  char head[5];
  auto reader = crypto::MakeFileDecryptor(path, kKey, 256, GetParam());
  ASSERT_TRUE(reader);
  ASSERT_EQ(reader->Read(head, 5, 0), 5);
  EXPECT_EQ(std::string(head, 5), "plain");
  EXPECT_EQ(ReadAll([&](char* to, size_t count) { return reader->Read(to, count, 1); }), text);

  std::filesystem::resize_file(path, std::filesystem::file_size(path) - 1);
  reader = crypto::MakeFileDecryptor(path, kKey, 256, GetParam());
  reader->Read(head, 5, 0);
  EXPECT_TRUE(ReadAll([&](char* to, size_t count) {
                return reader->Read(to, count, 1);
              }).ends_with("(failed)"));

  writer = crypto::MakeFileEncryptor(m_openssl.Path("other"), kKey, GetParam());
  EXPECT_TRUE(writer->Write("secret", 6, 1, 1));
  EXPECT_FALSE(writer->Write("plain", 5, 0, 0));
  EXPECT_FALSE(writer->Finish());
  EXPECT_FALSE(std::filesystem::exists(m_openssl.Path("other")));
}
