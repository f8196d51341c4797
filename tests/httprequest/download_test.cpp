// Downloads from a real web server, and what becomes of broken ones.
#include <gmock/gmock.h>
#include <sys/stat.h>

#include <filesystem>
#include <fstream>
#include <set>

#include "crypto/core/ciphers.h"
#include "crypto/core/gzip.h"
#include "crypto/core/hashes.h"
#include "crypto/crypto_util_imp.h"
#include "httprequest/growing_file.h"
#include "platform/time.h"
#include "tests/httprequest/engine.h"
#include "tests/support/bad_disk.h"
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
    request.EnableGzip({.gzip = 1, .sha256 = 1});  // which the server may leave aside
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
  std::string packed, rest;
  crypto::Gzip(bytes.substr(0, 1'000'000), packed);
  crypto::Gzip(bytes.substr(1'000'000), rest);
  packed += rest;  // servers may pack in pieces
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

  WebService web;
  packed[packed.size() - 5] ^= 1;  // in the check sum
  web.On("/damaged", {.headers = {"Content-Encoding: gzip"}, .body = packed});
  web.On("/page", {.headers = {"Content-Type: text/html; charset=UTF-8"}, .body = "page"});
  CHttpRequest damaged(96, web.Url("/damaged"), folder / "damaged", 0);
  CHttpRequest page(96, web.Url("/page"), folder / "page", 0);
  for (CHttpRequest* each : {&damaged, &page}) {
    each->EnableGzip({.gzip = 1, .extensionFromContentType = 1});
    ASSERT_TRUE(engine.Run(*each));
  }
  EXPECT_FALSE(damaged.IsDownloadComplete());
  EXPECT_EQ(page.GetDownloadFilePath(), folder / "page.html");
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
  const struct {
    const char* path;
    int32_t status;
    const char* explanation;
  } cases[] = {{"/none", 404, "no such file"}, {"/cut", -1, ""}};
  for (const auto& [path, status, explanation] : cases) {
    for (const int keep : {0, 1}) {
      WriteFile(target, "old");
      CHttpRequest request(96, web.Url(path), target, 0);
      request.EnableGzip({.keepPartialFile = keep});
      ASSERT_TRUE(engine.Run(request));
      EXPECT_EQ(request.GetHttpStatus(), status);
      EXPECT_STREQ(request.GetResponseData(), explanation);
      EXPECT_FALSE(request.IsDownloadComplete());
      EXPECT_EQ(FileText(target), "old");
      EXPECT_EQ(Names().size(), keep && status == -1 ? 2u : 1u) << path;
    }
  }
}

TEST_F(Download, SharesNoFileWithAnotherToTheSamePlace) {
  static constexpr size_t kHalf = 200'000;
  std::atomic<int> begun = 0;
  std::atomic<bool> first = false, second = false;  // may end
  WebService web;
  const auto serve = [&](char letter, std::atomic<bool>& mayEnd) {
    return ScriptedReply{.headers = {"Content-Length: " + std::to_string(2 * kHalf)},
                         .then = [&begun, &mayEnd, letter](Stream& stream) {
                           stream.Write(std::string(kHalf, letter));
                           ++begun;
                           while (!mayEnd && stream.Pause(1)) continue;
                           stream.Write(std::string(kHalf, letter));
                         }};
  };
  web.On("/a", serve('a', first));
  web.On("/b", serve('b', second));
  CHttpRequest a(96, web.Url("/a"), target, 0), b(96, web.Url("/b"), target, 0);
  ASSERT_TRUE(engine.runner->AddRequest(&a, 1));
  ASSERT_TRUE(engine.TickUntil([&] { return begun == 1; }));
  ASSERT_TRUE(engine.runner->AddRequest(&b, 1));
  ASSERT_TRUE(engine.TickUntil([&] { return begun == 2; }));
  first = true;
  ASSERT_TRUE(engine.TickUntil([&] { return engine.finished.size() == 1; }));
  EXPECT_TRUE(a.IsDownloadComplete());
  EXPECT_TRUE(FileText(target) == std::string(2 * kHalf, 'a'));
  second = true;
  ASSERT_TRUE(engine.TickUntil([&] { return engine.finished.size() == 2; }));
  EXPECT_TRUE(b.IsDownloadComplete());
  EXPECT_TRUE(FileText(target) == std::string(2 * kHalf, 'b'));
  EXPECT_THAT(Names(), ElementsAre("report.pdf"));
}

TEST_F(Download, NoLinkLeadsItIntoAnotherFile) {
  WebService web;
  web.On("/a", {.body = "bytes"});
  std::ofstream(folder / "thesis.doc") << "mine";
  std::filesystem::create_symlink("thesis.doc", target + ".qmdownload");
  CHttpRequest request(96, web.Url("/a"), target, 0);
  ASSERT_TRUE(engine.Run(request));
  EXPECT_EQ(FileText(folder / "thesis.doc"), "mine");
  EXPECT_EQ(FileText(target), "bytes");
  EXPECT_THAT(Names(), testing::UnorderedElementsAre("report.pdf", "thesis.doc"));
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
  EXPECT_EQ(nowhere.GetHttpStatus(), -1);
  EXPECT_EQ(nowhere.GetErrorCode(), 100023200);
}

TEST_F(Download, ThatFindsNoRoomIsNoSuccess) {
  WebService web;
  web.On("/a", {.body = "bytes"});
  WriteFile(target, "old");
  BadDisk disk(folder.Path());
  disk.mostAtOnce = 0;
  CHttpRequest request(96, web.Url("/a"), target, 0);
  request.EnableGzip({.keepPartialFile = 1});
  ASSERT_TRUE(engine.Run(request));
  EXPECT_EQ(request.GetErrorCode(), 100023200);
  EXPECT_FALSE(request.IsDownloadComplete());
  EXPECT_EQ(FileText(target), "old");
  EXPECT_THAT(Names(), ElementsAre("report.pdf"));
}

/// Has room for so many bytes, whatever is removed later.
struct SmallDisk : BadDisk {
  using BadDisk::BadDisk;
  ssize_t Write(int fd, const char* bytes, size_t length) override {
    if (length > room) return errno = ENOSPC, -1;
    room -= length;
    return BadDisk::Write(fd, bytes, length);
  }
  std::atomic<size_t> room = 1'000'000;
};

TEST_F(Download, ThatFindsNoRoomUnpackedLeavesNothing) {
  WebService web;
  std::string packed;
  crypto::Gzip(std::string(3'000'000, 'a'), packed);
  web.On("/a", {.headers = {"Content-Encoding: gzip"}, .body = packed});
  const SmallDisk disk(folder.Path());
  CHttpRequest request(96, web.Url("/a"), target, 0);
  request.EnableGzip({.gzip = 1});
  ASSERT_TRUE(engine.Run(request));
  EXPECT_EQ(request.GetCurlCode(), 23);
  EXPECT_FALSE(request.IsDownloadComplete());
  EXPECT_THAT(Names(), testing::IsEmpty());
}

/// A file that travels under this key.
const std::string kKey(32, 'k'), kIv(16, 'i');
HttpFormItem Encrypted(const std::string& place) {
  static NV_webservice::QuroCryptoUtilImp crypto;
  HttpFormItem item;
  item.crypto = &crypto;
  item.key = kKey;
  item.iv = kIv;
  item.path = place;
  item.algorithm = 1;
  return item;
}

std::string Encrypt(const std::string& plain) {
  std::string encrypted;
  const auto* const cipher = crypto::Aes256(Welm::EncryptAlg::Cbc);
  EXPECT_TRUE(crypto::Encrypt(cipher, kKey, kIv, plain, encrypted));
  return encrypted;
}

TEST_F(Download, IsWholeOrNotThereAfterAPowerCut) {
  WebService web;
  web.On("/plain", {.body = "bytes"});
  web.On("/encrypted", {.body = Encrypt("bytes")});
  for (const std::string path : {"/plain", "/encrypted"}) {
    const RecordingFiles files(folder.Path());
    CHttpRequest request(96, web.Url(path), target, 0);
    if (path == "/encrypted") request.AddFormItem(Encrypted(target));
    ASSERT_TRUE(engine.Run(request));
    std::set<std::string> found;
    files.AtEveryPowerCut([&](const std::string& rebuilt) {
      const bool exists = std::filesystem::exists(rebuilt + "/report.pdf");
      found.insert(exists ? FileText(rebuilt + "/report.pdf") : "none");
    });
    EXPECT_THAT(found, ElementsAre("bytes", "none")) << path;
    std::filesystem::remove(target);
  }
}

TEST_F(Download, OfAnEncryptedFileGivesItsPlainBytesOrNothing) {
  WebService web;
  const std::string plain = Random(400'000), encrypted = Encrypt(plain);
  web.On("/a", {.body = encrypted});
  web.On("/forged", {.body = encrypted.substr(0, encrypted.size() - 5)});

  for (const std::string path : {"/a", "/forged"}) {
    const std::string place = folder / path.substr(1);
    CHttpRequest request(96, web.Url(path), place, 0);
    ASSERT_TRUE(request.AddFormItem(Encrypted(place)));
    ASSERT_TRUE(engine.Run(request));
    EXPECT_EQ(request.IsDownloadComplete(), path == "/a");
    EXPECT_EQ(request.GetErrorCode(), path == "/a" ? 100000200 : 100023200);
  }
  EXPECT_EQ(FileText(folder / "a"), plain);
  EXPECT_THAT(Names(), ElementsAre("a"));
}

/// Ends after everything else, like a thread that goes on while the process exits.
[[gnu::init_priority(101)]] GrowingName g_last;

TEST(DownloadAtTheEnd, OfTheProcessMayStillFinish) {
  const auto quit = [] {
    g_last = GrowingName("/a");
    exit(0);
  };
  EXPECT_EXIT(quit(), testing::ExitedWithCode(0), "");
}

}  // namespace
