// A channel of the monitor log. It keeps what the host hands it, log lines also across the end of
// the process, and uploads it when the server wants it.
#pragma once

#include <cstdint>
#include <memory>

#include "platform/text.h"
#include "records/server_domains.h"
#include "telemetry/monitor_log_item.h"
#include "telemetry/snowplow_utils.h"

namespace Welm {
class Worker;
}

namespace NV_webservice {

class MonitorLogPolicy;

/// Everything but AddLogItem is called on the host thread.
class IMonitorLogService {
 public:
  using Text = Welm::CStringT;
  using Item = std::unique_ptr<IMonitorLogItem>;

  virtual ~IMonitorLogService() = default;

  /// An item that says who uses the client, and when. Telemetry items start empty.
  virtual Item CreateLogItem() = 0;
  virtual Item CreateCodecStrategyLogItem() = 0;
  virtual void ReleaseLogItem(Item item) = 0;
  virtual IMonitorLogItem::Object CreateSnowplowObject(QuroSnowplow::ObjectID id) = 0;

  /// False when the channel doesn't want the item. Priorities are 1 (at once), 2 and 3; 0 leaves
  /// that to the server. On another thread the answer only says that there was room for it.
  virtual bool AddLogItem(Item item, int32_t priority) = 0;
  /// Forgets all items, those in its file too.
  virtual void Clear() = 0;

  /// The server that takes log lines.
  virtual bool SetLogFilesHost(const Text& host) = 0;
  /// Where telemetry of that channel (3 or 4) is collected, and what may be.
  virtual bool GetCollectorConfig(int32_t channel, MonitorLogCollectorConfig& config) = 0;
  virtual bool SetCollectorConfig(int32_t channel, const MonitorLogCollectorConfig& config) = 0;

  /// What this installation mixes into hashed identifiers.
  virtual Text GetHashSeed() = 0;
  virtual void ReloadHashSeed() = 0;

  virtual const MonitorLogPolicy& GetPolicy() = 0;
  virtual void UpdatePolicy(const Text& json) = 0;
  virtual Welm::Worker* GetWorker() = 0;
};

}  // namespace NV_webservice
