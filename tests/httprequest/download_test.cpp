// Downloads from a real web server, and what becomes of broken ones.
#include <gmock/gmock.h>
#include <sys/stat.h>

#include <filesystem>
#include <fstream>

#include "crypto/core/ciphers.h"
#include "crypto/core/gzip.h"
#include "crypto/core/hashes.h"
#include "crypto/crypto_util_imp.h"
#include "platform/time.h"
#include "tests/httprequest/engine.h"
#include "tests/support/file_server.h"
#include "tests/support/web_service.h"

namespace {

using testing::ElementsAre;
using testing::MatchesRegex;

void WriteFile(const std::string& path, const std::string& bytes) {
  std::ofstream(path, std::ios::binary) << bytes;
}

std::string FileText(const std::string& path) {
  std::ifstream file(path, std::ios::binary);
  return {std::istreambuf_iterator<char>(file), {}};
}

std::string Random(size_t length) {
  std::string bytes;
  crypto::RandomBytes(length, bytes);
  return bytes;
}

struct Download : testing::Test {
  std::vector<std::string> Names() const {
    std::vector<std::string> names;
    for (const auto& entry : std::filesystem::directory_iterator(folder.Path())) {
      names.push_back(entry.path().filename());
    }
    std::ranges::sort(names);
    return names;
  }

  TempFolder folder;
  Engine engine;
  const std::string target = folder / "report.pdf";
};

TEST_F(Download, BringsAFileInPlaceAndItsHash) {
  FileServer server;
  const std::string bytes = Random(5'000'001);
  WriteFile(server.Files() / "a", bytes);
  WriteFile(target, "old");
  for (const bool tls : {true, false}) {
    CHttpRequest request(96, server.Url("a", tls), target, 0);
    request.EnableGzip({.sha256 = 1});
    ASSERT_TRUE(engine.Run(request));
    EXPECT_EQ(request.GetHttpStatus(), 200);
    EXPECT_TRUE(request.IsDownloadComplete());
    EXPECT_EQ(request.GetDownloadSha256(), crypto::ToHex(crypto::Sha256(bytes)));
    EXPECT_EQ(FileText(target), bytes);
    EXPECT_THAT(Names(), ElementsAre("report.pdf"));
  }
}

TEST_F(Download, CanBeARangeOverHttp2) {
  FileServer server;
  WriteFile(server.Files() / "a", "0123456789");
  CHttpRequest request(7, server.Url("a"), kGet);
  request.AddHeader("Range: bytes=3-6");
  request.EnableResponseHeaders();
  ASSERT_TRUE(engine.Run(request));
  EXPECT_STREQ(request.GetResponseData(), "3456");
  EXPECT_THAT(request.GetResponseHeaderLines(),
              testing::IsSupersetOf({"HTTP/2 206", "content-range: bytes 3-6/10"}));
}

TEST_F(Download, UnpacksAndNamesWhatTheServerSends) {
  FileServer server;
  const std::string bytes(3'000'000, 'a');
  std::string packed;
  crypto::Gzip(bytes, packed);
  WriteFile(server.Files() / "photo.png.gz", packed);
  WriteFile(server.Files() / "photo.png", bytes);
  CHttpRequest request(96, server.Url("photo.png"), folder / "photo", 1);
  request.EnableGzip({.gzip = 1, .extensionFromContentType = 1, .sha256 = 1});
  ASSERT_TRUE(engine.Run(request));
  EXPECT_EQ(request.GetTransferStats().downloadSize, packed.size());
  EXPECT_EQ(request.GetDownloadFilePath(), folder / "photo.png");
  EXPECT_EQ(request.GetDownloadSha256(), crypto::ToHex(crypto::Sha256(bytes)));
  EXPECT_EQ(FileText(folder / "photo.png"), bytes);
  EXPECT_THAT(Names(), ElementsAre("photo.png"));
}

TEST_F(Download, KeepsOnlyTheLastAnswersBody) {
  WebService web;
  web.On("/old", {.status = 302, .headers = {"Location: /new"}, .body = std::string(300'000, 'x')});
  web.On("/new", {.body = "short"});
  CHttpRequest request(96, web.Url("/old"), target, 0);
  ASSERT_TRUE(engine.Run(request));
  EXPECT_EQ(FileText(target), "short");
}

TEST_F(Download, ThatBreaksOffLeavesNothingUnlessPartsAreWanted) {
  WebService web;
  const std::string bytes = Random(300'000);
  web.On("/cut", {.body = bytes, .break_after = 200'000});
  web.On("/none", {.status = 404, .body = "no such file"});
  for (const char* path : {"/cut", "/none"}) {
    for (const int keep : {0, 1}) {
      WriteFile(target, "old");
      CHttpRequest request(96, web.Url(path), target, 0);
      request.EnableGzip({.keepPartialFile = keep});
      ASSERT_TRUE(engine.Run(request));
      EXPECT_FALSE(request.IsDownloadComplete());
      EXPECT_EQ(FileText(target), "old");
      EXPECT_EQ(Names().size(), keep ? 2u : 1u) << path;
    }
  }
  EXPECT_EQ(FileText(target + ".qmdownload"), "no such file");
}

TEST_F(Download, ThatFindsItsPlaceTakenKeepsTheBytes) {
  WebService web;
  web.On("/a", {.body = "bytes"});
  std::filesystem::create_directory(target);

  CHttpRequest copy(96, web.Url("/a"), target, 0);
  ASSERT_TRUE(engine.Run(copy));
  EXPECT_EQ(copy.GetErrorCode(), 100023200);
  EXPECT_FALSE(copy.IsDownloadComplete());
  EXPECT_EQ(FileText(target + ".qmdownload"), "bytes");

  Welm::Time::SetClockForTesting([] {
    return Welm::Time::FromExploded(
        true, {.year = 2026, .month = 12, .day_of_month = 19, .hour = 15, .minute = 30});
  });
  CHttpRequest move(96, web.Url("/a"), target, 1);
  ASSERT_TRUE(engine.Run(move));
  Welm::Time::SetClockForTesting({});
  EXPECT_TRUE(move.IsDownloadComplete());
  EXPECT_EQ(move.GetDownloadFilePath(), folder / "report(20261219_153000).pdf");
  EXPECT_EQ(FileText(move.GetDownloadFilePath()), "bytes");

  CHttpRequest nowhere(96, web.Url("/a"), folder / "none/a", 1);
  ASSERT_TRUE(engine.Run(nowhere));
  EXPECT_EQ(nowhere.GetErrorCode(), 100023200);
}

TEST_F(Download, OfAnEncryptedFileGivesItsPlainBytesOrNothing) {
  WebService web;
  const std::string key(32, 'k'), iv(16, 'i'), plain = Random(400'000);
  std::string encrypted;
  ASSERT_TRUE(crypto::Encrypt(crypto::Aes256(Welm::EncryptAlg::Cbc), key, iv, plain, encrypted));
  web.On("/a", {.body = encrypted});
  web.On("/forged", {.body = encrypted.substr(0, encrypted.size() - 5)});

  NV_webservice::QuroCryptoUtilImp crypto;
  for (const std::string path : {"/a", "/forged"}) {
    const std::string place = folder / path.substr(1);
    HttpFormItem item;
    item.crypto = &crypto;
    item.key = key;
    item.iv = iv;
    item.path = place;
    item.algorithm = 1;
    CHttpRequest request(96, web.Url(path), place, 0);
    ASSERT_TRUE(request.AddFormItem(item));
    ASSERT_TRUE(engine.Run(request));
    EXPECT_EQ(request.IsDownloadComplete(), path == "/a");
    EXPECT_EQ(request.GetErrorCode(), path == "/a" ? 100000200 : 100023200);
  }
  EXPECT_EQ(FileText(folder / "a"), plain);
  EXPECT_THAT(Names(), ElementsAre("a"));
}

}  // namespace
