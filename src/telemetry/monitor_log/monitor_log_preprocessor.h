// What a channel asks of the hub that it belongs to.
#pragma once

#include "platform/worker.h"
#include "records/server_domains.h"
#include "telemetry/monitor_log_item.h"

namespace NV_webservice {

struct IMonitorLogPreprocessor {
  using Text = Welm::CStringT;

  virtual ~IMonitorLogPreprocessor() = default;

  /// Says in the item who uses the client, and when.
  virtual void PrepareItem(IMonitorLogItem& item) = 0;
  virtual bool SetLogFilesHost(const Text& host) = 0;
  virtual MonitorLogCollectorConfig GetCollectorConfig(int32_t channel) = 0;
  virtual void SetCollectorConfig(int32_t channel, const MonitorLogCollectorConfig& config) = 0;
  /// Null before the host has started and after it has ended.
  virtual Welm::Worker* GetWorker() = 0;
  virtual const Text& GetHashSeed() = 0;
  virtual void ReloadHashSeed() = 0;
  /// Called on any thread. Empty without a key.
  virtual Text Hash(const Text& value, const Text& key) = 0;
  /// Several processes share the files of the channels; only one at a time may touch them. Asked by
  /// a channel that is about to.
  virtual bool OwnsFiles() = 0;
};

}  // namespace NV_webservice
