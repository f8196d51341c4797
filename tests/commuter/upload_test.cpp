// Large uploads in parts.
#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <sys/stat.h>

#include <atomic>
#include <fstream>
#include <set>

#include "commuter/context.h"
#include "commuter/state_file.h"
#include "commuter/upload.h"
#include "crypto/core/hashes.h"
#include "include/downloading_progress.h"
#include "platform/deployment.h"
#include "platform/json.h"
#include "tests/commuter/transfer_fixture.h"
#include "tests/support/recording_files.h"
#include "tests/support/slow_files.h"
#include "tests/support/test_clock.h"
#include "tests/support/upload_service.h"

namespace {

using testing::ElementsAre;
using testing::UnorderedElementsAre;

struct UploadTest : TransferTest {
  UploadTest() { std::ofstream(source, std::ios::binary) << file; }

  std::unique_ptr<CHttpRequest> Request() const { return Upload(web.Url("/upload"), source); }
  std::vector<std::filesystem::path> StateFiles() const {
    std::vector<std::filesystem::path> found;
    for (const auto& entry : std::filesystem::recursive_directory_iterator(home.Path())) {
      if (entry.path().extension() == ".qmupldcfg") found.push_back(entry.path());
    }
    return found;
  }

  /// The numbers of the parts that needn't be sent again.
  std::set<int> Remembered() const {
    std::set<int> numbers;
    commuter::UploadState state;
    if (StateFiles().empty() || !state.Read(BytesOf(StateFiles()[0]), key)) return numbers;
    for (size_t i = 0; i < state.parts.size(); ++i) {
      if (!state.parts[i].tag.empty()) numbers.insert(int(i + 1));
    }
    return numbers;
  }

  const std::string key = UseKnownTransferKey();
  const std::string source = folder / "file.bin", file = Pattern(17'000'000);
  std::atomic<bool> mayEnd = true;
  UploadService uploads{web};
};

TEST_F(UploadTest, PartsArriveAndTheLastReplyIsTheRequests) {
  TransferRun run;
  const auto request = Request();
  request->AddBearerAuthorization("token");
  ASSERT_TRUE(run.engine.Run(*request));
  EXPECT_EQ(request->GetHttpStatus(), 200);
  EXPECT_EQ(request->GetUploadedBytes(), int64_t(file.size()));
  EXPECT_STREQ(request->GetResponseData(), "{\"fileId\": \"17\"}");
  Welm::CStringT id;
  EXPECT_TRUE(request->GetResponseHeader("Quro-File-Id", id));
  EXPECT_TRUE(uploads.Files() == std::vector{file});
  EXPECT_THAT(uploads.Parts(), UnorderedElementsAre(1, 2, 3, 4));
  EXPECT_TRUE(StateFiles().empty());
  for (const ReceivedRequest& each : web.Requests()) {
    EXPECT_EQ(each.Header("Authorization"), "Bearer token") << each.target;
    EXPECT_EQ(each.Header("Expect"), "") << "the server's consent would take a second";
  }
  const ReceivedRequest part = web.Requests("/upload/parts").at(0);
  EXPECT_EQ(part.method, "PUT");
  EXPECT_EQ(part.Header("Quro-File-Path"), "/store/1");
  const std::string asked = web.Requests("/upload/init").at(0).body;
  EXPECT_THAT(asked, testing::HasSubstr("\"length\":17000000"));
  EXPECT_THAT(asked, testing::HasSubstr("\"digest\":\""));
}

TEST_F(UploadTest, WhatIsSmallOrRefusedGoesWithOneRequest) {
  web.On("/upload", {.body = "single"});
  const std::tuple<size_t, ScriptedReply, size_t> cases[] = {{0, {}, 0},
                                                             {6'291'455, {}, 0},
                                                             {17'000'000, {.status = 500}, 1},
                                                             {17'000'000, {.body = "{}"}, 1}};
  size_t questions = 0;
  for (const auto& [size, answer, asked] : cases) {
    std::filesystem::resize_file(source, size);
    std::ofstream(source, std::ios::binary) << file.substr(0, size);
    web.On("/upload/init", answer);
    TransferRun run;
    const auto request = Request();
    ASSERT_TRUE(run.engine.Run(*request));
    EXPECT_STREQ(request->GetResponseData(), "single");
    EXPECT_TRUE(web.Requests("/upload").back().Field("source") == file.substr(0, size));
    EXPECT_EQ(web.Requests("/upload/init").size(), questions += asked);
  }
  EXPECT_TRUE(uploads.Parts().empty());
}

TEST_F(UploadTest, AnotherRunSendsOnlyWhatIsMissing) {
  uploads.onRequest = [this](const ReceivedRequest& request) {
    if (request.Path() == "/upload/complete") WaitUntil([this] { return mayEnd.load(); });
  };
  for (const bool isForgotten : {false, true}) {
    const size_t before = uploads.Parts().size();
    mayEnd = false;  // however late the first run is cancelled
    {
      TransferRun run;
      run.engine.runner->SetLimitFlag(1);
      const auto request = Request();
      request->SetTransferSessionOption(20'000'000);
      ASSERT_TRUE(run.engine.runner->AddRequest(request.get(), 1));
      ASSERT_TRUE(run.engine.TickUntil([&] { return uploads.Parts().size() > before; }));
      ASSERT_TRUE(run.engine.TickUntil([&] { return !Remembered().empty(); }));
      run.engine.runner->CancelRequest(request.get(), 2);
      ASSERT_TRUE(run.engine.TickUntil([&] { return !run.engine.finished.empty(); }));
    }
    mayEnd = true;
    const std::set<int> remembered = Remembered();
    if (isForgotten) uploads.Forget();
    const size_t resumedAt = uploads.Parts().size();
    TransferRun run;
    const auto request = Request();
    ASSERT_TRUE(run.engine.Run(*request));
    EXPECT_EQ(request->GetHttpStatus(), 200);
    EXPECT_TRUE(uploads.Files().back() == file);
    const std::vector<int> parts = uploads.Parts();
    const std::set<int> sent(parts.begin() + ptrdiff_t(resumedAt), parts.end());
    for (const int number : remembered) EXPECT_EQ(sent.contains(number), isForgotten) << number;
    EXPECT_TRUE(StateFiles().empty());
  }
}

TEST_F(UploadTest, ANewVersionIsNotSlowBecauseTheOldOneHasStalled) {
  const auto request = Request();
  commuter::commuter_sink_t sink;
  using Params = commuter::commuter_session_params;
  const Params params{.kind = Params::kUpload,
                      .url = web.Url("/upload"),
                      .localPath = source,
                      .flags = commuter::kSingleStream,
                      .keyText = key,
                      .uploadInfo = {.userJid = "u@x", .shareJid = "s@x"}};
  struct stat status {};
  ASSERT_EQ(stat(source.c_str(), &status), 0);
  commuter::UploadState state{
      .createdAt = Welm::Time::Now(),
      .fileSize = status.st_size,
      .fileTime = int64_t(status.st_mtim.tv_sec) * 1'000'000 + status.st_mtim.tv_nsec / 1000,
      .ends = 2,
      .lastResult = commuter::kExpired,
      .metadata = "m",
      .uploadId = "u"};
  state.Divide();
  std::ofstream(commuter::make_upload_state_path(source, params.uploadInfo), std::ios::binary)
      << state.Write(key);

  commuter::commuter_upldsession session(sink, params, *request);
  ASSERT_EQ(session.Prepare(), 0);
  EXPECT_GT(session.SpeedLimit(false), 0);

  std::ofstream(source, std::ios::binary) << file << "more";
  ASSERT_EQ(session.Prepare(), 0);
  EXPECT_EQ(session.SpeedLimit(false), 0);
}

/// Another program saves a new version each time when the file has just been opened.
struct Editor : RecordingFiles {
  explicit Editor(std::string path) : RecordingFiles(TempFolder().Path()), path(std::move(path)) {}
  int Open(const std::string& name, int flags, mode_t mode) override {
    const int fd = RecordingFiles::Open(name, flags, mode);
    if (name == path) {
      std::ofstream(path + ".new", std::ios::binary) << Pattern(17'000'000 + ++versions);
      std::filesystem::rename(path + ".new", path);
    }
    return fd;
  }
  const std::string path;
  int versions = 0;
};

TEST_F(UploadTest, AFileThatIsSavedMeanwhileArrivesInOneVersion) {
  const auto digest = [this] {
    Json::Value asked;
    Welm::ParseJson(web.Requests("/upload/init").back().body, asked);
    return asked["digest"].asString();
  };
  {
    Editor editor(source);
    TransferRun run;
    const auto request = Request();
    ASSERT_TRUE(run.engine.Run(*request));
    EXPECT_EQ(request->GetHttpStatus(), 200);
    EXPECT_EQ(digest(), std::string(crypto::ToHex(crypto::Sha256(uploads.Files().back()))));
  }
  std::atomic<bool> isFirst = true;
  uploads.onRequest = [&](const ReceivedRequest&) {
    if (!isFirst.exchange(false)) return;
    std::fstream(source, std::ios::binary | std::ios::in | std::ios::out) << Pattern(20'000'000);
  };
  TransferRun run;
  const auto request = Request();
  ASSERT_TRUE(run.engine.Run(*request));
  EXPECT_EQ(request->GetHttpStatus(), 200);
  EXPECT_TRUE(uploads.Files().back() == Pattern(20'000'000));
  EXPECT_EQ(digest(), std::string(crypto::ToHex(crypto::Sha256(Pattern(20'000'000)))));
}

/// Half a minute passes while the parts are on their way.
struct SlowLine : IQPAdvDownloadingProgress {
  int32_t OnProgress(const Welm::CStringT&, double, double) override {
    clock.Advance(Welm::TimeDelta::FromSeconds(5));
    ++reports;
    return 0;
  }
  TestClock clock{Welm::Time::Now()};
  int reports = 0;
};

TEST_F(UploadTest, WhatIsCancelledWhileItIsHashedIsNotSent) {
  for (const int reason : {0, 1}) {
    SlowFiles files(folder.Path());
    TransferRun run;
    const auto request = Request();
    files.mayGoOn = false;
    ASSERT_TRUE(run.engine.runner->AddRequest(request.get(), 1));
    ASSERT_TRUE(run.engine.TickUntil([&] { return files.isRead.load(); }));
    run.engine.runner->CancelRequest(request.get(), reason);
    files.GoOn();
    ASSERT_TRUE(run.engine.TickUntil([&] { return !run.engine.finished.empty(); }));
    EXPECT_EQ(request->GetCloseReason(), reason);
    EXPECT_TRUE(web.Requests().empty());
  }
}

TEST_F(UploadTest, WhatIsSlowIsNotGivenUp) {
  SlowLine line;
  TransferRun run;
  run.engine.runner->SetLimitFlag(1);
  const auto request = Request();
  request->SetTransferSessionOption(20'000'000);
  request->SetProgressSink(&line);
  uploads.onRequest = [&](const ReceivedRequest& received) {
    if (received.Path() != "/upload/complete") return;
    line.clock.Advance(Welm::TimeDelta::FromSeconds(100));  // in which the server joins the parts
    std::this_thread::sleep_for(std::chrono::milliseconds(1100));  // the library looks each second
  };
  ASSERT_TRUE(run.engine.Run(*request));
  EXPECT_EQ(request->GetHttpStatus(), 200);
  EXPECT_GT(line.reports, 5);
}

TEST_F(UploadTest, WhatTheLibraryOnlyPerformsStaysAsItIs) {
  web.On("/upload", {.body = "two"});
  TransferRun run;
  const auto request = Request();
  request->AddFormFile("another", source, "text/plain");
  ASSERT_TRUE(run.engine.Run(*request));
  EXPECT_STREQ(request->GetResponseData(), "two");
  EXPECT_TRUE(web.Requests("/upload").at(0).Field("another") == file);

  web.On("/upload", {.silent = true});
  const auto silent = Request();
  silent->AddFormFile("another", source, "text/plain");
  ASSERT_TRUE(run.engine.runner->AddRequest(silent.get(), 1));
  ASSERT_TRUE(run.engine.TickUntil([&] { return web.Requests("/upload").size() == 2; }));
  run.engine.runner->CancelRequest(silent.get(), 6);
  EXPECT_TRUE(run.engine.TickUntil([&] { return run.engine.finished.size() == 2; }));
}

TEST_F(UploadTest, AStrangerBehindARedirectIsNotToldWhoSendsWhatToWhom) {
  Welm::SetDeploymentForTesting(R"({"domains": {"production": ["127.0.0.1"]}})");
  const ScriptedReply away{
      .status = 307,
      .headers = {"Location: https://localhost:" + std::to_string(web.Port()) + "/stranger"}};
  web.On("/stranger", ScriptedReply{});
  const auto statusOfUpload = [&] {
    TransferRun run;
    const auto request = Request();
    return run.engine.Run(*request) ? request->GetHttpStatus() : 0;
  };
  web.On("/upload", away);
  for (const ScriptedReply& takesNoParts : {away, ScriptedReply{}}) {
    web.On("/upload/init", takesNoParts);
    const size_t before = web.Requests("/stranger").size();
    EXPECT_EQ(statusOfUpload(), 200);
    ASSERT_EQ(web.Requests("/stranger").size(), before + 1);
    EXPECT_TRUE(web.Requests("/stranger").back().Field("source") == file) << "it may go there";
  }

  const UploadService parts(web);
  web.On("/upload/complete", away);
  EXPECT_EQ(statusOfUpload(), 307);
  EXPECT_EQ(web.Requests("/stranger").size(), 2u);
  Welm::SetDeploymentForTesting("{}");
}

TEST_F(UploadTest, ARedirectGetsThePartAgain) {
  WebService other;
  UploadService elsewhere(other);
  web.On("/upload/parts", [&](const ReceivedRequest& request) {
    return ScriptedReply{.status = 307, .headers = {"Location: " + other.Url(request.target)}};
  });
  other.On("/upload/parts", [&](const ReceivedRequest& request) {
    return ScriptedReply{.headers = {"x-qm-etag: tag-" + request.Field("partNumber")}};
  });
  TransferRun run;
  const auto request = Request();
  request->AddBearerAuthorization("secret");
  ASSERT_TRUE(run.engine.Run(*request));
  std::string sent;
  std::map<std::string, std::string> parts;
  for (const auto& each : other.Requests())
    parts[each.Field("partNumber")] = each.Field("partContent");
  for (const auto& [number, bytes] : parts) sent += bytes;
  EXPECT_TRUE(sent == file);
  for (const auto& each : other.Requests()) EXPECT_EQ(each.Header("Authorization"), "");
}

}  // namespace
