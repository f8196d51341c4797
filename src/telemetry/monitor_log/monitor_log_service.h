// A channel of the monitor log at work: what it takes in, when it writes and when it uploads.
#pragma once

#include <mutex>
#include <thread>
#include <unordered_set>

#include "telemetry/monitor_log/log_uploader.h"
#include "telemetry/monitor_log/monitor_log_file.h"
#include "telemetry/monitor_log/monitor_log_policy.h"
#include "telemetry/monitor_log/monitor_log_preprocessor.h"
#include "telemetry/monitor_log/monitor_log_scheduler.h"
#include "telemetry/monitor_log/quro_monitor_log_sampling.h"
#include "telemetry/monitor_log_service.h"

namespace NV_webservice {

class MonitorLogItem;

/// The channels, by their numbers.
enum MonitorLogChannel : int32_t {
  kGeneralChannel,
  kPhoneChannel,
  kChatPerformanceChannel,
  kClientTelemetry,
  kMeetingTelemetry,
};
/// What makes them differ.
struct MonitorLogChannelRow {
  const char* fileName;
  const char* heartBeat;  // its name in measurements
  bool isTelemetry;
  int32_t MonitorLogCollectorConfig::*offSwitch;  // null: always on
};

class qMonitorLogService : public IMonitorLogService, public QuroSnowplow::ISnowplowCrypt {
 public:
  explicit qMonitorLogService(MonitorLogChannel channel);
  ~qMonitorLogService() override;
  qMonitorLogService(const qMonitorLogService&) = delete;

  /// Nothing is kept before. Without an uploader all items wait; without sampling all events pass.
  void InitWith(LogUploader* uploader, IMonitorLogPreprocessor& preprocessor,
                QuroCryptoUtilImp& protector, QuroMonitorLogSamplingUtil* sampling);
  void HeartBeat(Welm::Time now);
  MonitorLogChannel GetChannel() const { return m_channel; }

  /// Posts the last write; nothing is uploaded any more.
  void WriteRest();

  Item CreateLogItem() override;
  Item CreateCodecStrategyLogItem() override;
  void ReleaseLogItem(Item /*item*/) override {}
  IMonitorLogItem::Object CreateSnowplowObject(QuroSnowplow::ObjectID id) override;
  bool AddLogItem(Item item, int32_t priority) override;
  void Clear() override;

  bool SetLogFilesHost(const Text& host) override;
  bool GetCollectorConfig(int32_t channel, MonitorLogCollectorConfig& config) override;
  bool SetCollectorConfig(int32_t channel, const MonitorLogCollectorConfig& config) override;
  Text GetHashSeed() override;
  void ReloadHashSeed() override;

  const MonitorLogPolicy& GetPolicy() override { return m_policy; }
  void UpdatePolicy(const Text& json) override { m_policy.Parse(json, true); }
  Welm::Worker* GetWorker() override;

  std::string hash(const char* value, const char* key) override;

 private:
  struct QueuedItem {
    Item item;
    int32_t priority;
  };

  bool Enqueue(Item item, int32_t priority);
  void TakeQueue();
  void DropAll();

  bool IsAllowed(const MonitorLogItem& item);
  bool ReadAllowedItems();
  bool PrepareTelemetry(MonitorLogItem& item);

  bool HasStarted(Welm::Time now);
  bool CanUpload() const;
  bool IsTimeToUpload(Welm::Time now);
  void Upload(Welm::Time now);
  void OnUploaded(unsigned job, int result, std::string_view reply);
  /// False when the server didn't take the lines.
  bool ReadReply(std::string_view reply);

  const MonitorLogChannel m_channel;
  const MonitorLogChannelRow& m_row;
  const std::thread::id m_ownerThread = std::this_thread::get_id();

  Text m_folder;
  IMonitorLogPreprocessor* m_preprocessor = nullptr;
  QuroCryptoUtilImp* m_protector = nullptr;
  QuroMonitorLogSamplingUtil* m_sampling = nullptr;
  LogUploader* m_uploader = nullptr;

  MonitorLogPolicy m_policy;
  MonitorLogScheduler m_scheduler;
  MonitorLogFile m_file{m_scheduler};

  unsigned m_lastJob = 0;
  unsigned m_uploadJob = 0;  // in flight, or 0

  bool m_hasStarted = false;
  Welm::Time m_firstHeartBeat;
  Welm::Time m_lastHeartBeat;
  Welm::Time m_lastUpload;
  Welm::Time m_lastFailure;

  bool m_areAllowedItemsRead = false;
  std::unordered_set<Text> m_allowedTypes, m_allowedLocations, m_allowedEvents;

  std::mutex m_queueMutex;
  std::vector<QueuedItem> m_queue;  // what other threads have handed in

  const std::shared_ptr<char> m_life = std::make_shared<char>();  // late replies look for it
};

}  // namespace NV_webservice
