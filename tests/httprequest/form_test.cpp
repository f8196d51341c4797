// Forms with files, as a real server receives them.
#include <curl/curl.h>
#include <gmock/gmock.h>

#include <fstream>

#include "crypto/core/ciphers.h"
#include "crypto/core/hashes.h"
#include "crypto/crypto_util_imp.h"
#include "httprequest/curl_request.h"
#include "tests/httprequest/engine.h"
#include "tests/support/slow_files.h"
#include "tests/support/temp_folder.h"
#include "tests/support/web_service.h"

namespace {

using testing::ElementsAre;

std::string WriteFile(const std::string& path, const std::string& bytes) {
  std::ofstream(path, std::ios::binary) << bytes;
  return path;
}

std::vector<std::string> Describe(const std::vector<FormField>& fields) {
  std::vector<std::string> lines;
  for (const FormField& f : fields) {
    lines.push_back(f.name + "|" + f.file_name + "|" + f.content_type + "|" + f.value);
  }
  return lines;
}

struct Form : testing::Test {
  TempFolder folder;
  WebService web;
  Engine engine;
  CHttpRequest request{7, web.Url("/up"), kPost};
};

HttpFormItem Encrypted(const std::string& path, int32_t algorithm) {
  HttpFormItem item;
  static NV_webservice::QuroCryptoUtilImp crypto;
  item.crypto = &crypto;
  item.key = std::string(32, 'k');
  item.iv = std::string(16, 'i');
  item.path = path;
  item.fieldName = "secret";
  item.contentType = "application/x-secret";
  item.fileName = "s.bin";
  item.algorithm = algorithm;
  item.blockSize = 1000;
  return item;
}

TEST_F(Form, CarriesAllKindsOfPartsAndTheirHashes) {
  web.On("/up", ScriptedReply{});
  const std::string text(300'000, 'x');
  const std::string plain = WriteFile(folder / "a.txt", text);
  request.AddParam("b", "2");
  request.AddParam("a", "1");
  request.AddFormFile("doc", plain, "text/x-own");
  request.AddFormBuffer("pic", "C:\\pictures\\p.png", "image/png", "12345", 5);
  request.AddFormItem(Encrypted(plain, 1));
  HttpFormItem evil = Encrypted(plain, 1);
  evil.contentType = "text/plain\r\nX-Evil: 1";
  EXPECT_FALSE(request.AddFormItem(evil));
  EXPECT_FALSE(request.AddFormFile("doc", plain, evil.contentType));
  ASSERT_TRUE(engine.Run(request));
  EXPECT_EQ(request.GetHttpStatus(), 200);

  const ReceivedRequest received = web.Requests().at(0);
  const auto fields = received.Fields();
  ASSERT_EQ(fields.size(), 5u);
  EXPECT_THAT(
      Describe({fields.begin(), fields.end() - 1}),
      ElementsAre("doc|a.txt|text/x-own|" + text, "pic|p.png|image/png|12345", "a|||1", "b|||2"));
  std::string decrypted;
  EXPECT_TRUE(crypto::Decrypt(crypto::Aes256(Welm::EncryptAlg::Cbc), std::string(32, 'k'),
                              std::string(16, 'i'), fields[4].value, decrypted));
  EXPECT_EQ(decrypted, text);

  std::vector<std::string> sizes, hashes;
  for (const std::string& line : received.headers) {
    if (line.starts_with("Quro-File-Size: ")) sizes.push_back(line.substr(16));
    if (line.starts_with("Quro-File-SHA256: ")) hashes.push_back(line.substr(18));
  }
  EXPECT_THAT(sizes, ElementsAre("300000", "5"));
  EXPECT_THAT(hashes, ElementsAre(crypto::ToHex(crypto::Sha256(text)),
                                  crypto::ToHex(crypto::Sha256("12345"))));
}

TEST_F(Form, TakesParamsBesideUploadFilesOnlyWhenAsked) {
  web.On("/up", ScriptedReply{});
  request.AddUploadFile(WriteFile(folder / "log.zip", "zip"));
  request.AddParam("a", "1");
  ASSERT_TRUE(engine.Run(request));

  const auto both = request.Clone();
  both->SetParamsAsMultipart(1);
  ASSERT_TRUE(engine.Run(*both));

  const char* file = "file|log.zip|application/octet-stream|zip";
  EXPECT_THAT(Describe(web.Requests().at(0).Fields()), ElementsAre(file));
  EXPECT_THAT(Describe(web.Requests().at(1).Fields()), ElementsAre(file, "a|||1"));
}

TEST_F(Form, SaysWhatAnUploadedFileHolds) {
  web.On("/up", ScriptedReply{});
  for (const char* name : {"me.JPG", "a.jpg.log", "jpg"}) {
    request.AddUploadFile(WriteFile(folder / name, "x"));
  }
  ASSERT_TRUE(engine.Run(request));
  EXPECT_THAT(Describe(web.Requests().at(0).Fields()),
              ElementsAre("file|me.JPG|image/jpeg|x", "file|a.jpg.log|application/octet-stream|x",
                          "file|jpg|application/octet-stream|x"));
}

TEST_F(Form, IsSentWholeAgainAfterARedirect) {
  web.On("/up", {.status = 302, .headers = {"Location: /there"}});
  web.On("/there", ScriptedReply{});
  const std::string text(500'000, 'y');
  request.AddFormFile("doc", WriteFile(folder / "a", text), "text/plain");
  request.AddFormItem(Encrypted(folder / "a", 2));
  ASSERT_TRUE(engine.Run(request));
  EXPECT_EQ(request.GetHttpStatus(), 200);
  const auto first = web.Requests("/up").at(0).Fields();
  const auto second = web.Requests("/there").at(0).Fields();
  EXPECT_EQ(second.at(0).value, text);
  EXPECT_EQ(second.at(1).value, first.at(1).value);
}

TEST_F(Form, EndsWhenAFileHasBecomeShorter) {
  const std::string path = WriteFile(folder / "a", std::string(500'000, 'y'));
  web.On("/up", [&](const ReceivedRequest&) {
    std::filesystem::resize_file(path, 100);
    return ScriptedReply{.status = 302, .headers = {"Location: /there"}};
  });
  request.AddFormFile("doc", path, "text/plain");
  request.AddParam("a", "1");
  ASSERT_TRUE(engine.Run(request));
  EXPECT_EQ(request.GetCurlCode(), CURLE_ABORTED_BY_CALLBACK);
  EXPECT_TRUE(web.Requests("/there").empty());
}

TEST_F(Form, IsCompleteWhenAnotherPerformsTheHandle) {
  web.On("/up", ScriptedReply{});
  request.AddFormItem(Encrypted(WriteFile(folder / "a", "text"), 1));
  ASSERT_EQ(request.Transfer().AddProxyInfo(), ProxyChoice::kGo);
  EXPECT_EQ(curl_easy_perform(request.Transfer().Handle()), CURLE_OK);
  EXPECT_EQ(web.Requests().at(0).Fields().at(0).value.size(), 16u);

  CHttpRequest missing(7, web.Url("/up"), kPost);
  missing.AddFormItem(Encrypted(folder / "none", 1));
  missing.Transfer().AddProxyInfo();
  EXPECT_NE(curl_easy_perform(missing.Transfer().Handle()), CURLE_OK);
  EXPECT_EQ(web.Requests().size(), 1u);
}

TEST_F(Form, IsHashedOnlyWhileSomebodyWaitsForIt) {
  const std::string film = WriteFile(folder / "film", "");
  std::filesystem::resize_file(film, uintmax_t(1) << 40);  // without any room on the disk
  const TempFolder others;
  SlowFiles files(others.Path());
  const auto begin = [&](CHttpRequest& upload) {
    upload.AddFormFile("doc", film, "text/plain", "digest");
    files.isRead = false;
    return engine.runner->AddRequest(&upload, 1) &&
           engine.TickUntil([&] { return files.isRead.load(); });
  };
  ASSERT_TRUE(begin(request));
  engine.runner->CancelRequest(&request, 1);
  ASSERT_TRUE(engine.TickUntil([&] { return !engine.finished.empty(); }));
  CHttpRequest last(7, web.Url("/up"), kPost);
  ASSERT_TRUE(begin(last));
  engine.runner->Stop();
}

TEST_F(Form, WithAMissingFileFailsBeforeAnythingIsSent) {
  const auto expectFailure = [&](const std::function<void(CHttpRequest&)>& add) {
    CHttpRequest failing(7, web.Url("/up"), kPost);
    add(failing);
    ASSERT_TRUE(engine.Run(failing));
    EXPECT_EQ(failing.GetHttpStatus(), 0);
    EXPECT_EQ(failing.GetErrorCode(), 100026000);
  };
  const std::string missing = folder / "none";
  expectFailure([&](CHttpRequest& r) { r.AddUploadFile(missing); });
  expectFailure([&](CHttpRequest& r) { r.AddFormFile("f", missing, "text/plain"); });
  expectFailure([&](CHttpRequest& r) { r.AddFormItem(Encrypted(missing, 1)); });
  EXPECT_TRUE(web.Requests().empty());
}

}  // namespace
