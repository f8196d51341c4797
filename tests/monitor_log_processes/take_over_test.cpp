#include <gmock/gmock.h>

#include "platform/host.h"
#include "qWebService/monitor_logs.h"
#include "telemetry/monitor_log/monitor_log_stream.h"
#include "tests/monitor_log_processes/host_process.h"
#include "tests/support/temp_folder.h"
#include "tests/support/test_clock.h"

using testing::HasSubstr;

namespace {

struct Server : NV_webservice::LogUploader {
  bool Send(NV_webservice::LogUpload upload, Done done) override {
    texts += upload.text;
    Welm::QuroWorkerFactory::GetDefaultMessageLoop().Post([done] { done(0, R"({"result":0})"); });
    return true;
  }
  std::string texts;
};

}  // namespace

TEST(MonitorLogTakeOverTest, HappensWithinAMinuteOfADeath) {
  const TempFolder folder, notes;
  constexpr int kNoServer = 0;
  HostProcess first(folder.Path(), notes / "journal", kNoServer);
  std::string lines;
  const auto readFile = [&] { return Welm::ReadFile(folder / "qmonitorlog.bin", lines); };
  while (!readFile() || lines.empty()) std::this_thread::yield();

  TestClock clock;
  Welm::HostData data;
  data.dataFolder = folder.Path();
  Welm::StartHost(data);
  HubCore core;
  core.worker = Welm::QuroWorkerFactory::MakeWorker();
  core.worker->Start();
  core.crypto.SetProtectionSecrets(kLogSecret, "");
  Server server;
  MonitorLogs logs(core, &server);
  logs.AfterInit();
  const auto tick = [&](int seconds) {
    clock.Advance(Welm::TimeDelta::FromSeconds(seconds));
    logs.OnIdle(clock.Now());
    core.worker->Wait();
    Welm::QuroWorkerFactory::GetDefaultMessageLoop().Drain();
  };

  auto& channel = logs.GetChannel(NV_webservice::kGeneralChannel);
  auto item = channel.CreateLogItem();
  item->SetEvent("Chat", "ChatTelemetries", "ChatTelemetries", "mine");
  EXPECT_TRUE(channel.AddLogItem(std::move(item), 1));
  for (int i = 0; i < 10; ++i) tick(30);
  EXPECT_THAT(server.texts, HasSubstr("mine"));
  EXPECT_EQ(std::ranges::count(server.texts, '\n'), 1) << "the file belongs to the first process";

  first.Kill();
  ASSERT_TRUE(readFile());
  const auto stored = NV_webservice::ReadFileLines(lines, core.crypto);
  ASSERT_FALSE(stored.empty());
  tick(60);
  tick(30);
  for (const std::string& text : stored) EXPECT_THAT(server.texts, HasSubstr(text));

  logs.BeforeTerm();
  Welm::StartHost({});
}
