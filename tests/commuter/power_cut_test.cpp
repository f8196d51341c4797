// Whenever the power goes, the next run ends with the right file.
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <atomic>
#include <set>

#include "commuter/state_file.h"
#include "crypto/core/hashes.h"
#include "tests/commuter/transfer_fixture.h"
#include "tests/support/recording_files.h"
#include "tests/support/upload_service.h"

namespace {

struct PowerCutTest : TransferTest {
  /// No byte that the state claims may be missing.
  void CheckClaims(const std::string& left) const {
    commuter::DownloadState state;
    if (!state.Read(BytesOf(left + "/.file.bin.qmfragcfg"), key)) return;
    std::string data = BytesOf(left + "/file.bin.qmdownload");
    data.resize(file.size());
    size_t begin = 0;
    for (const commuter::Fragment& fragment : state.fragments) {
      const size_t length = size_t(fragment.next) - begin;
      const bool isThere = length == 0 || data.substr(begin, length) == file.substr(begin, length);
      EXPECT_TRUE(isThere) << begin;
      begin = size_t(fragment.End());
    }
  }

  /// What is remembered of an upload; empty when nothing is.
  static std::string StateIn(const std::string& left) {
    for (const auto& entry : std::filesystem::recursive_directory_iterator(left)) {
      if (entry.path().extension() == ".qmupldcfg") return BytesOf(entry.path());
    }
    return {};
  }

  /// Parts that needn't be sent again; -1 when nothing is remembered.
  int64_t RememberedParts() const {
    commuter::UploadState state;
    if (!state.Read(StateIn(home.Path()), key)) return -1;
    return std::ranges::count_if(state.parts, [](const auto& part) { return !part.tag.empty(); });
  }

  const std::string key = UseKnownTransferKey();
  const std::string file = Pattern(5'000'000);
};

TEST_F(PowerCutTest, ADownloadIsRightInTheEnd) {
  const RecordingFiles files(folder.Path());
  const auto isFirstHalfKnown = [&] {
    commuter::DownloadState state;
    return state.Read(BytesOf(folder / ".file.bin.qmfragcfg"), key) &&
           state.fragments.front().remaining == 0;
  };
  // What comes while the disk is busy is remembered all at once. There would be few moments.
  web.On("/x", [&](const ReceivedRequest& request) {
    if (!request.Header("Range").starts_with("bytes=0-")) WaitUntil(isFirstHalfKnown);
    return FileReply(request, file);
  });
  {
    TransferRun run;
    const auto request = Download(web.Url("/x"), folder / "file.bin");
    ASSERT_TRUE(run.engine.Run(*request));
  }
  web.On("/x", [&](const ReceivedRequest& request) { return FileReply(request, file); });
  Welm::SetFilesForTesting(nullptr);
  EXPECT_THAT(files.Operations(), testing::Contains(testing::StartsWith("sync")));

  std::set<std::string> moments;  // many look the same
  int resumed = 0;
  TransferRun run;
  files.AtEveryPowerCut([&](const std::string& left) {
    const std::string target = left + "/file.bin";
    if (BytesOf(target) == file) return;  // it was in place
    const std::string data = BytesOf(target + ".qmdownload");
    const std::string state = BytesOf(left + "/.file.bin.qmfragcfg");
    if (!moments.insert(crypto::Sha256(data + state)).second) return;
    CheckClaims(left);
    const size_t before = web.Requests().size();
    const auto request = Download(web.Url("/x"), target);
    ASSERT_TRUE(run.engine.Run(*request));
    ASSERT_TRUE(BytesOf(target) == file) << "at moment " << moments.size();
    EXPECT_FALSE(std::filesystem::exists(left + "/.file.bin.qmfragcfg"));
    const auto requests = web.Requests();
    const bool isFresh =
        requests.size() > before && requests[before].Header("Range") == "bytes=0-4194303";
    resumed += !isFresh;
  });
  EXPECT_GT(moments.size(), 5u);
  EXPECT_GT(resumed, 0);
}

TEST_F(PowerCutTest, AnUploadIsRightInTheEnd) {
  const std::string source = folder / "file.bin", large = Pattern(7'000'000);
  ASSERT_TRUE(Welm::ReplaceFile(source, large));
  UploadService uploads(web);
  std::atomic<int> requests = 0;
  uploads.onRequest = [&](const ReceivedRequest&) {  // each part is remembered for itself
    WaitUntil([&, before = requests++] { return RememberedParts() >= before; });
  };
  const RecordingFiles files(home.Path());
  {
    TransferRun run;
    const auto request = Upload(web.Url("/upload"), source);
    ASSERT_TRUE(run.engine.Run(*request));
  }
  Welm::SetFilesForTesting(nullptr);
  uploads.onRequest = [](const ReceivedRequest&) {};

  std::set<std::string> states;  // many moments look the same
  int resumed = 0;
  files.AtEveryPowerCut([&](const std::string& left) {
    if (!states.insert(StateIn(left)).second) return;
    Welm::StartHost({.dataFolder = left + "/data"});
    const size_t before = uploads.Parts().size();
    TransferRun run;
    const auto request = Upload(web.Url("/upload"), source);
    ASSERT_TRUE(run.engine.Run(*request));
    ASSERT_EQ(request->GetHttpStatus(), 200);
    EXPECT_TRUE(uploads.Files().back() == large);
    resumed += uploads.Parts().size() - before < 2;
  });
  EXPECT_GE(states.size(), 4u);
  EXPECT_GE(resumed, 2);
}

}  // namespace
