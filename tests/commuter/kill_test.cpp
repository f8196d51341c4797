// The program is killed time and again, and its transfers go on.
#include <gtest/gtest.h>
#include <signal.h>
#include <sys/wait.h>
#include <unistd.h>

#include <fstream>
#include <random>

#include "commuter/state_file.h"
#include "tests/commuter/transfer_fixture.h"
#include "tests/support/upload_service.h"
#include "tests/support/web_service_process.h"

namespace {

constexpr int kKills = 30;
constexpr int32_t kSlow = 6'000'000;  // bytes per second and stream, while it may be killed

using Maker = std::function<std::unique_ptr<CHttpRequest>()>;

/// Performs the request in a process of its own.
pid_t Start(const Maker& make, bool isSlow) {
  const pid_t process = fork();
  if (process != 0) return process;
  TransferRun run;
  run.engine.runner->SetLimitFlag(isSlow);
  const auto request = make();
  request->SetTransferSessionOption(kSlow);
  const bool isDone = run.engine.runner->AddRequest(request.get(), 1) &&
                      run.engine.TickUntil([&] { return !run.engine.finished.empty(); }) &&
                      request->GetHttpStatus() == 200;
  _exit(isDone ? 0 : 1);
}

/// Kills it at random moments until it has come to its end. `onRun` is told before each run. The
/// first one lives until the others have something to go on with.
void KillTimeAndAgain(
    const Maker& make, const std::function<void()>& onRun,
    const std::function<bool()>& hasBegun = [] { return true; }) {
  std::mt19937 random(17);
  std::uniform_int_distribution<int> moment(20, 160);
  for (int kills = 0;; ++kills) {
    onRun();
    const pid_t process = Start(make, kills < kKills);
    if (kills < kKills) {
      usleep(useconds_t(moment(random)) * 1000);
      if (kills == 0) WaitUntil(hasBegun);
      kill(process, SIGKILL);
    }
    int status = 0;
    waitpid(process, &status, 0);
    if (!WIFSIGNALED(status)) {
      ASSERT_EQ(WEXITSTATUS(status), 0);
      ASSERT_GE(kills, kKills / 2) << "too fast to be killed often";
      return;
    }
  }
}

/// No fixture with a server of its own: processes begin before there are threads.
struct KillTest : testing::Test {
  KillTest() { Welm::StartHost({.dataFolder = folder / "data"}); }
  ~KillTest() override { Welm::StartHost({}); }

  /// What the service has written down, one request a line.
  std::vector<std::string> Log() const {
    std::ifstream log(folder / "log");
    std::vector<std::string> lines;
    for (std::string line; std::getline(log, line);) lines.push_back(line);
    return lines;
  }

  TempFolder folder, downloads;
  const std::string file = Pattern(50'000'000);
};

TEST_F(KillTest, ADownloadNeverBeginsAgain) {
  const WebServiceProcess web([this](WebService& service) {
    service.On("/x", [this](const ReceivedRequest& request) {
      std::ofstream(folder / "log", std::ios::app)
          << request.Header("Run") << " " << request.Header("Range") << "\n";
      return FileReply(request, file);
    });
  });
  const std::string key = UseKnownTransferKey(), target = downloads / "file.bin";
  // The service may write down what a run asked for when that run is long dead.
  int run = 0;
  std::vector<std::string> neverAsked;
  const auto hasBegun = [&] {
    commuter::DownloadState state;
    return state.Read(BytesOf(downloads / ".file.bin.qmfragcfg"), key) &&
           state.fragments.front().next > 0;
  };
  const auto begin = [&] {
    ++run;
    const bool wasDone = std::filesystem::exists(target);  // and killed before it could tell
    if (hasBegun() && !wasDone) neverAsked.push_back(std::to_string(run) + " bytes=0-4194303");
  };
  const auto make = [&] {
    auto request = Download(web.Url("/x"), target);
    request->AddHeader("Run: " + std::to_string(run));
    return request;
  };
  KillTimeAndAgain(make, begin, hasBegun);
  EXPECT_TRUE(BytesOf(target) == file);
  EXPECT_TRUE(IsAlone(target));
  EXPECT_FALSE(neverAsked.empty());
  const auto log = Log();
  for (const std::string& first : neverAsked) EXPECT_EQ(std::ranges::count(log, first), 0) << first;
}

TEST_F(KillTest, AnUploadNeverBeginsAgain) {
  const WebServiceProcess web([this](WebService& service) {
    auto* const uploads = new UploadService(service);  // lives as long as its process
    service.On("/result", [this, uploads](const ReceivedRequest&) {
      const bool isRight = uploads->Files() == std::vector{file};
      return ScriptedReply{.body = isRight ? "right" : "wrong"};
    });
  });
  const std::string source = downloads / "file.bin";
  std::ofstream(source, std::ios::binary) << file;
  KillTimeAndAgain([&] { return Upload(web.Url("/upload"), source); }, [] {});
  Engine engine;
  CHttpRequest result(7, web.Url("/result"), kGet);
  ASSERT_TRUE(engine.Run(result));
  EXPECT_STREQ(result.GetResponseData(), "right");
}

}  // namespace
