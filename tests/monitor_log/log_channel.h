// One channel of the monitor log with everything around it, under a clock that stands still.
#pragma once

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "crypto/crypto_util_imp.h"
#include "platform/files.h"
#include "platform/host.h"
#include "platform/json.h"
#include "telemetry/monitor_log/monitor_log_service.h"
#include "telemetry/monitor_log/monitor_log_stream.h"
#include "tests/support/temp_folder.h"
#include "tests/support/test_clock.h"

/// The hub, as far as a channel needs it.
struct LogHub : NV_webservice::IMonitorLogPreprocessor {
  LogHub() { worker.Start(); }

  void PrepareItem(NV_webservice::IMonitorLogItem& item) override { item.SetString(10, "mac"); }
  bool SetLogFilesHost(const Text&) override { return true; }
  MonitorLogCollectorConfig GetCollectorConfig(int32_t) override { return config; }
  void SetCollectorConfig(int32_t, const MonitorLogCollectorConfig& c) override { config = c; }
  Welm::Worker* GetWorker() override { return &worker; }
  const Text& GetHashSeed() override { return seed; }
  void ReloadHashSeed() override {}
  Text Hash(const Text& value, const Text& key) override { return key.empty() ? "" : value + key; }
  bool OwnsFiles() override { return ownsFiles; }

  /// Waits for the file jobs, and brings their results back.
  void FinishFileJobs() {
    worker.Wait();
    Welm::QuroWorkerFactory::GetDefaultMessageLoop().Drain();
  }

  TestClock clock;
  Welm::Worker worker;
  MonitorLogCollectorConfig config = {.m_url = "collector.example", .m_collectionOn = 1};
  Text seed = "seed";
  bool ownsFiles = true;
};

/// The server; it answers when a test says so.
struct LogServer : NV_webservice::LogUploader {
  bool Send(NV_webservice::LogUpload upload, Done done) override {
    uploads.push_back(std::move(upload));
    waiting = std::move(done);
    return accepts;
  }
  void Answer(int result = 0, std::string_view body = R"({"result":0})") {
    std::exchange(waiting, {})(result, body);
  }

  std::vector<NV_webservice::LogUpload> uploads;
  Done waiting;
  bool accepts = true;
};

/// The titles of log lines.
inline std::vector<std::string> TitlesOf(const std::string& lines) {
  std::vector<std::string> titles;
  std::istringstream stream(lines);
  for (std::string line; std::getline(stream, line);) {
    Json::Value json;
    EXPECT_TRUE(Welm::ParseJson(line, json)) << line;
    titles.push_back(json["title"].asString());
  }
  return titles;
}

class LogChannel {
 public:
  LogChannel(LogHub& hub, NV_webservice::LogUploader* server,
             NV_webservice::QuroCryptoUtilImp& protector,
             NV_webservice::MonitorLogChannel number = NV_webservice::kGeneralChannel)
      : m_hub(hub), m_service(number) {
    m_service.InitWith(server, hub, protector, nullptr);
  }

  NV_webservice::qMonitorLogService* operator->() { return &m_service; }

  /// An item that the default configuration lets pass.
  bool Add(const std::string& title, int32_t priority = 3) {
    auto item = m_service.CreateLogItem();
    item->SetEvent("Chat", "ChatTelemetries", "ChatTelemetries", "");
    item->SetString(149, title);
    return m_service.AddLogItem(std::move(item), priority);
  }

  /// The next heartbeat, and whatever it starts with the file.
  void Beat() {
    m_hub.FinishFileJobs();
    m_hub.clock.Advance(Welm::TimeDelta::FromMicroseconds(500));
    m_service.HeartBeat(Welm::Time::Now());
    m_hub.FinishFileJobs();
  }

 private:
  LogHub& m_hub;
  NV_webservice::qMonitorLogService m_service;
};

class MonitorLogTest : public testing::Test {
 protected:
  MonitorLogTest() {
    Welm::HostData data;
    data.dataFolder = m_folder.Path();
    Welm::StartHost(data);
    m_protector.SetProtectionSecrets("secret", "");
  }
  ~MonitorLogTest() override { Welm::StartHost({}); }

  void Wait(int seconds) { m_hub.clock.Advance(Welm::TimeDelta::FromSeconds(seconds)); }

  /// What the file holds, read by another start of the client.
  std::vector<std::string> Stored(const std::string& name = "qmonitorlog.bin") {
    std::string lines, texts;
    Welm::ReadFile(m_folder / name, lines);
    for (const std::string& text : NV_webservice::ReadFileLines(lines, m_protector)) texts += text;
    return TitlesOf(texts);
  }

  TempFolder m_folder;
  NV_webservice::QuroCryptoUtilImp m_protector;
  LogHub m_hub;
  LogServer m_server;
};
