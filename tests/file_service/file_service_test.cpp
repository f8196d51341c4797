// Files between a host that writes down what it hears and a scripted storage.
#include <fstream>

#include "areas/file_service/file_services.h"
#include "platform/files.h"
#include "tests/support/ranged_file.h"
#include "tests/support/served_hub.h"
#include "tests/support/upload_service.h"

using testing::ElementsAre;
using testing::IsEmpty;
using testing::StartsWith;
using Text = Welm::CStringT;

namespace {

struct FileHost : RecordingHost, IQuroFileServiceSink {
  using Text = Welm::CStringT;
  void OnRequestIssue(const Text&, int32_t, uint32_t) override {}
  void BeforeFileRequest() override {
    if (beforeRequest) beforeRequest();
  }
  Text GetFileServerURL(int32_t kind, int32_t subKind) override {
    return kind == 9 ? "" : server + (subKind ? "/alt/" : "/");
  }
  void NotifyLocalAddressChanged(const Text&, const Text&) override {}

  void OnUploadFile(const UploadFileResult_s& r) override {
    EXPECT_GT(r.uploadedSize, 0);
    Note("OnUploadFile", r.result, r.storageObject, r.fileId, r.response, r.scope, r.encryption);
  }
  void OnUploadFile3rdParty(const ThirdPartyUploadResult_s& r) override {
    Note("OnUploadFile3rdParty", r.result, r.response);
  }
  void OnUploadAttachment(const Text&, int32_t result, int64_t size) override {
    Note("OnUploadAttachment", result, size);
  }
  void OnDownloadFileResult(const DownloadFileResult_s& r) override {
    Note("OnDownloadFileResult", r.result, r.requestFailed, r.preview, r.upstreamError);
  }
  void OnDownloadAttachment(const Text&, int32_t result, const Text& path) override {
    Note("OnDownloadAttachment", result, path.substr(path.rfind('/') + 1));
  }
  void OnDeleteFile(const Text&, int32_t result, const Text& id) override {
    Note("OnDeleteFile", result, id);
  }
  void OnUpdateFile(const Text&, int32_t result, const Text& id, int64_t modified) override {
    Note("OnUpdateFile", result, id, modified);
  }
  void OnGetPublicDownloadLink(const Text&, int32_t result, const Text& link) override {
    Note("OnGetPublicDownloadLink", result, link);
  }
  void OnBufferTotalSize(const Text&, uint64_t size) override { Note("OnBufferTotalSize", size); }
  uint32_t OnBufferData(const Text&, const char* data, uint32_t length) override {
    bytes.append(data, length);
    return length;
  }
  void OnDownloadToBufferDone(const Text&, int32_t result) override {
    Note("OnDownloadToBufferDone", result);
  }

  Text server;
  std::string bytes;
  std::function<void()> beforeRequest;
};

struct BothServices : FileServices {
  using FileServices::FileServices;
  using FileServices::PhoneFileService;
};

class FileServiceTest : public ServedHub<FileHost> {
 protected:
  FileServiceTest() {
    Welm::SetDeploymentForTesting(R"({"file_service": {"fixed_iv": "864209753bbq"}})");
    host.server = web.Url();
    core.client->SetRunnerOptions(4);
    services.SetFileServiceSink(&host);
    std::ofstream(source) << "content";
  }

  std::string BytesOf(const std::string& path) {
    std::string bytes;
    Welm::ReadFile(path, bytes);
    return bytes;
  }

  BothServices services{core};
  IQuroFileService& files = *services.GetFileService();
  IQuroFileService& phone = services.PhoneFileService();
  const std::string source = m_folder / "a b.txt", target = m_folder / "target";
};

TEST_F(FileServiceTest, SaysWhatItWants) {
  web.On("", {.status = 200, .headers = {"Quro-File-ID: f"}, .body = "/abcd"});
  const std::pair<std::string, std::function<bool()>> cases[] = {
      {"GET /file/f%2F1%2B?v=6.0.2.33403&preview=1&business=im&decryptType=1&channel=3&channel=7",
       [&] {
         return files.DownloadFile({.fileId = "f/1%2B",
                                    .localPath = target,
                                    .preview = true,
                                    .channels = {7, 3},
                                    .business = FileBusiness::kIm},
                                   id);
       }},
      {"GET /alt/qurofile/download?v=6.0.2.33403&objkey=k%261%2B&burst=1&business=imchat",
       [&] {
         return files.DownloadFile({.objectKey = "k&1%2B",
                                    .localPath = target,
                                    .server = {.subKind = 1},
                                    .burst = true,
                                    .business = FileBusiness::kImChat,
                                    .qmkToken = "t"},
                                   id);
       }},
      {"GET /file/f%2B/attach//a%20smile?v=6.0.2.33403&match=true&business=imcustomemoji",
       [&] {
         return files.DownloadAttachment({.localPath = target,
                                          .fileId = "f%2B",
                                          .attachName = "x",
                                          .emojiName = "a%20smile",
                                          .business = FileBusiness::kCustomEmoji,
                                          .match = true},
                                         id);
       }},
      {"GET /file/f/attach/preview/?v=6.0.2.33403",
       [&] {
         return files.DownloadAttachment(
             {.localPath = target, .fileId = "f", .attachKind = AttachmentKind::kPreview}, id);
       }},
      {"GET /any?sig=1",
       [&] {
         return files.DownloadFileFromURL(
             {.downloadURL = web.Url("/any?sig=1"), .localPath = target}, id);
       }},
      {"POST /third/upload?v=6.0.2.33403&validate=false&business=qh&name=a%20b.txt",
       [&] {
         return files.UploadFile3rdParty({.localPath = source, .business = FileBusiness::kQh}, id);
       }},
      {"POST /file/f%2B/attach/preview?v=6.0.2.33403&name=a%20b.txt",
       [&] {
         return files.UploadAttachment(
             {.localPath = source, .fileId = "f%2B", .attachKind = AttachmentKind::kPreview}, id);
       }},
      {"POST /qurofile/update?v=6.0.2.33403",
       [&] {
         return files.UpdateFile({.fileName = "n", .localPath = source, .updateKind = 3}, id);
       }},
      {"DELETE /file/f%2B/delete?v=6.0.2.33403&business=none&draft=true",
       [&] {
         return files.DeleteFile({.fileId = "f%2B", .business = FileBusiness::kNone, .draft = true},
                                 id);
       }},
      {"GET /file/f%2B?v=6.0.2.33403&mode=share&cdn=false&relative_expire=60",
       [&] {
         return files.GetPublicDownloadLink(
             {.requiredText1 = "a", .requiredText2 = "b", .fileId = "f%2B", .relativeExpire = 60},
             id);
       }},
  };
  for (const auto& [line, ask] : cases) {
    ASSERT_TRUE(ask()) << line;
    EXPECT_THAT(Hear(), testing::SizeIs(1)) << line;
    const ReceivedRequest sent = web.Requests().back();
    EXPECT_EQ(sent.method + " " + sent.target, line);
    EXPECT_EQ(sent.Header("Quro-File-Origin"), "redirect=support_auth");
  }
  const ReceivedRequest update = web.Requests("/qurofile/update")[0];
  EXPECT_EQ(update.Field("length"), "7");
  EXPECT_EQ(update.Field("digest"),
            "ed7002b439e9ac845f22357d822bac1444730fbdb6016d3ec9432297b9ec9f73");
  EXPECT_EQ(update.Field("fileName"), "");
}

TEST_F(FileServiceTest, RefusesWhatNamesNothing) {
  EXPECT_FALSE(files.DownloadFile({.localPath = target}, id));
  EXPECT_FALSE(files.DownloadFile({.fileId = "f"}, id));
  EXPECT_FALSE(files.DownloadFile({.fileId = "f", .localPath = target, .server = {9}}, id));
  EXPECT_FALSE(files.DownloadAttachment({.localPath = target, .attachName = "x"}, id));
  EXPECT_FALSE(files.DownloadToBuffer({.url = web.Url("/x"), .sink = &host}, id));
  EXPECT_FALSE(files.DownloadToBuffer({.url = web.Url("/x"), .rangeLength = 1}, id));
  EXPECT_FALSE(files.UploadFile({}, id));
  EXPECT_FALSE(phone.UploadFile({.localPath = m_folder / "no-type"}, id));
  EXPECT_FALSE(files.DeleteFile({}, id));
  EXPECT_FALSE(files.GetPublicDownloadLink({.requiredText1 = "a", .fileId = "f"}, id));
  EXPECT_FALSE(files.CancelRequest("", 0));
  EXPECT_TRUE(files.CancelRequest("nobody", 0));
  host.beforeRequest = [&] { core.context.m_pAppInstance = nullptr; };
  EXPECT_FALSE(files.DownloadFile({.fileId = "f", .localPath = target}, id));
  EXPECT_THAT(web.Requests(), IsEmpty());
}

TEST_F(FileServiceTest, AnUploadTellsServerAndLibraryTheSame) {
  web.On("/qurofile/upload",
         {.status = 201, .headers = {"Quro-File-ID: f1", "Quro-File-Scope: 3"}, .body = "ok"});
  FileUploadParams_s p{.localPath = source, .userJid = "u@x", .sessionJid = "s@x"};
  p.preSessionJid = "p@x";
  p.cipher.algorithm = 2;
  p.chatMsgType = 0;
  p.business = FileBusiness::kCustomEmoji;
  p.businessCode = "b c%2B";
  p.validate = p.noPreview = p.isReplyFile = true;
  p.draft = "d";
  p.channel = 4;
  p.context = {.type = "t", .timeStamp = "5"};
  p.meta = FileUploadMeta{.open = true, .ownerId = "o"};
  p.ops = {{.op = FileUploadOp_s::kFrame, .size = "1x1", .offset = 0}};
  p.attachments = {{.attachmentLocation = "l", .type = "t", .subType = "s"}};
  p.bearerToken = "token";
  ASSERT_TRUE(files.UploadFile(p, id));
  EXPECT_THAT(Hear(), ElementsAre("OnUploadFile(0, , f1, ok, 3, )"));

  const ReceivedRequest sent = web.Requests()[0];
  EXPECT_EQ(sent.target,
            "/qurofile/upload?v=6.0.2.33403&attr=aesAlg:2&attr=ChatMsgType:0"
            "&attr=businessCode:b%20c%2B&validate=true&business=imcustomemoji&dup=true&draft=true"
            "&name=a%20b.txt&channel=4&mkpreview=0&attr=replyFile:true"
            "&ops=%5B%7B%22offset%22%3A0%2C%22op%22%3A%22frame%22%2C%22size%22%3A%221x1%22%7D%5D");
  EXPECT_EQ(sent.Header("X-Quro-Userjid"), "u@x");
  EXPECT_EQ(sent.Header("X-Quro-Session"), "");
  EXPECT_EQ(sent.Header("X-Quro-Guid"), id.substr(1, id.size() - 2));
  EXPECT_EQ(sent.Header("X-Quro-Context"), R"({"id":"","srvId":"","timeStamp":"5","type":"t"})");
  EXPECT_EQ(sent.Header("Quro-File-Meta"),
            R"({"createNew":true,"draft":true,"open":true,"ownerId":"o"})");
  EXPECT_EQ(sent.Header("Authorization"), "Bearer token");
  EXPECT_EQ(sent.Field("source"), "content");
  EXPECT_EQ(sent.Field("attachs"),
            "[{\"attachmentLocation\":\"l\",\"subType\":\"s\",\"type\":\"t\"}]\n");
}

TEST_F(FileServiceTest, UploadResultsAreToldInFull) {
  const std::pair<ScriptedReply, std::string> cases[] = {
      {{.body = "no id"}, "OnUploadFile(100, , , no id, 0, )"},
      {{.headers = {"quro-x-s3obj: o", "Quro-File-Scope: x", "Quro-File-Encryption: e"}},
       "OnUploadFile(0, o, , , 0, e)"},
      {{.status = 413, .headers = {"Quro-File-ID: f"}, .body = "large"},
       "OnUploadFile(100000413, , , large, 0, )"}};
  for (const auto& [reply, note] : cases) {
    web.On("/qurofile/upload", reply);
    ASSERT_TRUE(files.UploadFile({.localPath = source}, id));
    EXPECT_THAT(Hear(), ElementsAre(note));
  }
}

TEST_F(FileServiceTest, ADownloadTellsWhyItFailed) {
  const auto refused = [](int status, const char* error, const char* upstream) {
    ScriptedReply reply{.status = status};
    if (*error) reply.headers.push_back(std::string("x-unified-error: ") + error);
    if (*upstream) reply.headers.push_back(std::string("x-unified-upstream-error: ") + upstream);
    return reply;
  };
  const std::tuple<ScriptedReply, std::string, std::string> cases[] = {
      {{.body = "x"}, "0, false, false, 0", "0"},
      {refused(404, "3006", "30005"), "5063, true, false, 30005", "5061"},
      {refused(404, "3006", ""), "5061, true, false, 0", "5061"},
      {refused(403, "3005", "12"), "5062, true, false, 12", "5062"},
      {refused(403, "3005", "30005"), "5063, true, false, 30005", "5062"},
      {refused(500, "4004", "7"), "5063, true, false, 7", "5063"},
      {refused(500, "", ""), "100000500, true, false, 0", "100000500"},
      {{.status = 202, .body = "later"}, "100000202, true, false, 0", "100000202"},
  };
  for (const auto& [reply, file, attachment] : cases) {
    web.On("", reply);
    ASSERT_TRUE(files.DownloadFile({.fileId = "f", .localPath = target}, id));
    EXPECT_THAT(Hear(), ElementsAre("OnDownloadFileResult(" + file + ")"));
    ASSERT_TRUE(
        files.DownloadAttachment({.localPath = target, .fileId = "f", .attachName = "a"}, id));
    EXPECT_THAT(Hear(), ElementsAre("OnDownloadAttachment(" + attachment + ", target)"));
  }
}

TEST_F(FileServiceTest, ADownloadThatGoesOnLaterTellsWhatWasAnswered) {
  const std::pair<ScriptedReply, std::string> cases[] = {
      {{.body = "a file", .break_after = 1}, "100018200, false, false, 0"},
      {{.status = 202, .body = "later"}, "100002202, true, false, 0"},
      {{.status = 404}, "5061, true, false, 0"}};
  for (const auto& [reply, result] : cases) {
    web.On("/file/f", reply);
    ASSERT_TRUE(
        files.DownloadFile({.fileId = "f", .localPath = target, .keepPartialFile = true}, id));
    EXPECT_THAT(Hear(), ElementsAre("OnDownloadFileResult(" + result + ")"));
  }
}

TEST_F(FileServiceTest, LinksLeadToTheServerThatGaveThem) {
  for (const std::string& named : {std::string(), web.Url()}) {
    for (const auto& [body, note] :
         {std::pair("/abcd", "0, " + web.Url("/abcd")), {"abcd", "-1, "}}) {
      web.On("/file/f", {.body = body});
      ASSERT_TRUE(files.GetPublicDownloadLink(
          {.requiredText1 = "a", .requiredText2 = "b", .fileId = "f", .server = {.host = named}},
          id));
      EXPECT_THAT(Hear(), ElementsAre("OnGetPublicDownloadLink(" + std::string(note) + ")"));
    }
  }
}

TEST_F(FileServiceTest, AFileIsDeletedOnce) {
  web.InTurn("/file/f/delete",
             {{.status = 500}, {.headers = {"Quro-File-ID: f"}}, {.status = 404}});
  host.server = "";
  EXPECT_FALSE(files.DeleteFile({.fileId = "f"}, id));  // never sent, so it doesn't count
  host.server = web.Url();
  for (const char* note : {"100000500, ", "0, f", "100000404, "}) {
    ASSERT_TRUE(files.DeleteFile({.fileId = "f"}, id));
    EXPECT_FALSE(files.DeleteFile({.fileId = "f"}, id));
    EXPECT_THAT(Hear(), ElementsAre("OnDeleteFile(" + std::string(note) + ")"));
  }
  EXPECT_FALSE(files.DeleteFile({.fileId = "f"}, id));
  files.ClearPendingDeletes();
  EXPECT_TRUE(files.DeleteFile({.fileId = "f"}, id));
  files.CancelRequest(id, 0);
  EXPECT_TRUE(files.DeleteFile({.fileId = "f"}, id));
}

TEST_F(FileServiceTest, BytesGoToTheirSinkUntilItIsRemoved) {
  const std::string file = Pattern(300'000);
  web.On("/x", [&](const ReceivedRequest& request) { return FileReply(request, file); });
  const DownloadToBufferParams_s range{web.Url("/x"), 1000, 200'000, &host};
  ASSERT_TRUE(files.DownloadToBuffer(range, id));
  EXPECT_THAT(Hear(2), ElementsAre("OnBufferTotalSize(300000)", "OnDownloadToBufferDone(0)"));
  EXPECT_TRUE(host.bytes == file.substr(1000, 200'000));
  EXPECT_NE(web.Requests()[0].Header("x-qm-presig"), "");
  EXPECT_EQ(web.Requests()[0].Header("QM-CID"), "");

  ASSERT_TRUE(phone.DownloadToBuffer(range, id));  // and the phone's replies find the phone
  EXPECT_THAT(Hear(2).back(), "OnDownloadToBufferDone(0)");
  host.bytes.clear();
  ASSERT_TRUE(files.DownloadToBuffer(range, id));
  files.RemoveSink(&host);
  ASSERT_TRUE(files.DownloadFile({.fileId = "f", .localPath = target}, id));
  files.AddSink(&host);
  EXPECT_THAT(Hear(), ElementsAre(StartsWith("OnDownloadFileResult")));
  EXPECT_EQ(host.bytes, "");
}

TEST_F(FileServiceTest, ASinkHearsAsOftenAsItWasAdded) {
  services.SetFileServiceSink(&host);
  ASSERT_TRUE(files.DownloadFile({.fileId = "f", .localPath = target}, id));
  EXPECT_EQ(Hear(2).size(), 2u);
  services.RemoveFileServiceSink(&host, nullptr);
  ASSERT_TRUE(files.DownloadFile({.fileId = "f", .localPath = target}, id));
  EXPECT_EQ(Hear().size(), 1u);
  core.context.m_pAppInstance = nullptr;
  EXPECT_EQ(services.GetFileService(), nullptr);
}

TEST_F(FileServiceTest, ProgressIsToldWhileItsSinkIsThere) {
  struct Progress : IQPAdvDownloadingProgress {
    int32_t OnProgress(const Text&, double, double now) override { return seen = int32_t(now); }
    int32_t seen = 0;
  } progress;
  const std::string file = Pattern(5'000'000);
  web.On("/file/f", {.body = file});
  for (const bool isThere : {true, false, true}) {
    progress.seen = 0;
    ASSERT_TRUE(
        files.DownloadFile({.fileId = "f", .localPath = target, .progress = {&progress}}, id));
    if (!isThere) files.RemoveProgressSink(&progress);
    EXPECT_THAT(Hear(), ElementsAre(StartsWith("OnDownloadFileResult(0")));
    EXPECT_EQ(progress.seen != 0, isThere);
  }
}

TEST_F(FileServiceTest, EncryptedFilesComeBackAsTheyWere) {
  web.On("/qurofile/upload", {.headers = {"Quro-File-ID: f"}});
  for (const int32_t algorithm : {1, 2}) {
    FileCipher cipher{.key = "0123456789abcdef0123456789abcdef", .iv = "864209753bbq"};
    cipher.algorithm = algorithm;
    if (algorithm == 1) cipher.iv = "0123456789abcdef";
    ASSERT_TRUE(files.UploadFile({.localPath = source, .cipher = cipher}, id));
    EXPECT_THAT(Hear(), ElementsAre(StartsWith("OnUploadFile(0")));
    const std::string sealed = web.Requests("/qurofile/upload").back().Field("source");
    EXPECT_NE(sealed, "content");
    web.On("/file/f", {.body = sealed});
    if (algorithm == 2) cipher.iv = "";  // then the built-in one
    ASSERT_TRUE(files.DownloadFile({.fileId = "f", .localPath = target, .cipher = cipher}, id));
    EXPECT_THAT(Hear(), ElementsAre(StartsWith("OnDownloadFileResult(0")));
    EXPECT_EQ(BytesOf(target), "content");
  }
}

TEST_F(FileServiceTest, ALargeFileGoesThroughTheLibrary) {
  UploadService storage(web);
  const std::string file = Pattern(11'000'000);
  std::ofstream(source) << file;
  ASSERT_TRUE(files.UploadFile({.localPath = source, .userJid = "u@x", .sessionJid = "s@x"}, id));
  EXPECT_THAT(Hear(), ElementsAre(StartsWith("OnUploadFile(")));
  ASSERT_EQ(storage.Files().size(), 1u);
  EXPECT_TRUE(storage.Files()[0] == file);

  web.On("/file/f", [&](const ReceivedRequest& request) { return FileReply(request, file); });
  ASSERT_TRUE(
      files.DownloadFile({.fileId = "f", .localPath = target, .keepPartialFile = true}, id));
  EXPECT_THAT(Hear(), ElementsAre("OnDownloadFileResult(0, false, false, 0)"));
  EXPECT_TRUE(BytesOf(target) == file);
}

TEST_F(FileServiceTest, OnlyTheProductsOwnServersLearnWhoAsks) {
  web.On("/x", {.body = "x"});
  const std::string foreign = "https://localhost:" + std::to_string(web.Port()) + "/x";
  for (const std::string& url : {foreign, web.Url("/x")}) {
    ASSERT_TRUE(
        files.DownloadFileFromURL({.downloadURL = url, .localPath = target, .qmkToken = "t"}, id));
    EXPECT_THAT(Hear(), ElementsAre(StartsWith("OnDownloadFileResult(0")));
  }
  EXPECT_EQ(web.Requests("/x")[0].Header("QM-CID"), "");
  EXPECT_EQ(web.Requests("/x")[0].Header("Cookie"), "");
  EXPECT_THAT(web.Requests("/x")[1].Header("Cookie"), testing::HasSubstr("qmk=t"));
}

TEST_F(FileServiceTest, ForgetsHowFarADownloadCame) {
  for (const char* name : {".t.qmfragcfg", "t.qmdownload"}) std::ofstream(m_folder / name) << "x";
  files.DeleteResumeFiles(m_folder / "t");
  EXPECT_FALSE(std::filesystem::exists(m_folder / ".t.qmfragcfg"));
  EXPECT_FALSE(std::filesystem::exists(m_folder / "t.qmdownload"));
  Text digest = "old";
  files.GetFileDigest(m_folder / "missing", digest);
  EXPECT_EQ(digest, "old");
}

TEST(DownloadPath, KeepsToItsFolder) {
  for (const auto& [path, kept] : {std::pair("/data/../x", "/data/x"),
                                   {"../../x", "x"},
                                   {"../", ""},
                                   {"a/..", "a/.."},
                                   {"x/..\\../y", "x/y"},
                                   {"/files/../../etc/x", "/files/etc/x"}}) {
    EXPECT_EQ(SanitizeDownloadPath(path), kept);
  }
}

}  // namespace
