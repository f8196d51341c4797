// The monitor log's place in the hub: its five channels, and what they need to know.
#pragma once

#include "core/hub_core.h"
#include "core/hub_service.h"
#include "platform/files.h"
#include "telemetry/monitor_log/monitor_log_service.h"

class MonitorLogs : public HubService, NV_webservice::IMonitorLogPreprocessor {
 public:
  using Text = Welm::CStringT;

  /// Without an uploader all items wait.
  explicit MonitorLogs(HubCore& core, NV_webservice::LogUploader* uploader = nullptr)
      : m_core(core), m_uploader(uploader) {}

  NV_webservice::qMonitorLogService& GetChannel(NV_webservice::MonitorLogChannel channel);

  void AfterInit() override;
  void BeforeTerm() override;
  void OnIdle(Welm::Time now) override;

 private:
  void PrepareItem(NV_webservice::IMonitorLogItem& item) override;
  bool SetLogFilesHost(const Text& host) override;
  MonitorLogCollectorConfig GetCollectorConfig(int32_t channel) override;
  void SetCollectorConfig(int32_t channel, const MonitorLogCollectorConfig& config) override;
  Welm::Worker* GetWorker() override { return m_core.worker.get(); }
  const Text& GetHashSeed() override;
  void ReloadHashSeed() override;
  Text Hash(const Text& value, const Text& key) override;
  bool OwnsFiles() override;

  HubCore& m_core;
  NV_webservice::LogUploader* const m_uploader;
  Text m_hashSeed;
  Welm::File m_lock;  // open while this process owns the files of the channels
  Welm::Time m_lastTry;

  NV_webservice::qMonitorLogService m_channels[5] = {
      // in the order of the tick
      NV_webservice::qMonitorLogService(NV_webservice::kClientTelemetry),
      NV_webservice::qMonitorLogService(NV_webservice::kMeetingTelemetry),
      NV_webservice::qMonitorLogService(NV_webservice::kGeneralChannel),
      NV_webservice::qMonitorLogService(NV_webservice::kPhoneChannel),
      NV_webservice::qMonitorLogService(NV_webservice::kChatPerformanceChannel)};
};
