// uses: telemetry crypto
// Hands items to a channel of the monitor log that keeps 2,400, and to an empty one.
#include <cstdio>
#include <filesystem>

#include "bench/pairs.h"
#include "crypto/crypto_util_imp.h"
#include "platform/host.h"
#include "telemetry/monitor_log/monitor_log_item.h"
#include "telemetry/monitor_log/monitor_log_service.h"

namespace {

using Items = std::vector<NV_webservice::IMonitorLogService::Item>;

struct Hub : NV_webservice::IMonitorLogPreprocessor {
  void PrepareItem(NV_webservice::IMonitorLogItem&) override {}
  bool SetLogFilesHost(const Text&) override { return false; }
  MonitorLogCollectorConfig GetCollectorConfig(int32_t) override { return {}; }
  void SetCollectorConfig(int32_t, const MonitorLogCollectorConfig&) override {}
  Welm::Worker* GetWorker() override { return nullptr; }
  const Text& GetHashSeed() override { return seed; }
  void ReloadHashSeed() override {}
  Text Hash(const Text&, const Text&) override { return {}; }
  bool OwnsFiles() override { return false; }

  Text seed;
};

Items MakeItems(int count) {
  static int number = 0;
  Items items;
  for (int i = 0; i < count; ++i) {
    auto item = std::make_unique<NV_webservice::MonitorLogItem>();
    item->SetEventByIds(1, 59, 229, 0);
    item->SetString(149, std::to_string(++number) + std::string(200, 'x'));
    for (const int key : {110, 111, 118, 131}) item->SetInt(key, i);
    items.push_back(std::move(item));
  }
  return items;
}

struct Channel {
  Channel() { service.InitWith(nullptr, hub, protector, nullptr); }

  void Add(Items items) {
    for (auto& item : items) service.AddLogItem(std::move(item), 0);
  }
  /// The time of one item, in seconds.
  double TimeWith(int kept) {
    constexpr int kAdded = 90;  // a full list would be emptied
    service.Clear();
    Add(MakeItems(kept));
    Items items = MakeItems(kAdded);
    return SecondsOf([&] { Add(std::move(items)); }) / kAdded;
  }

  Hub hub;
  NV_webservice::QuroCryptoUtilImp protector;
  NV_webservice::qMonitorLogService service{NV_webservice::kGeneralChannel};
};

}  // namespace

int main() {
  Welm::HostData data;
  data.dataFolder = std::filesystem::temp_directory_path() / "monitor-log-bench";
  Welm::StartHost(data);

  Channel channel;
  std::vector<double> full, empty;
  for (int i = 0; i < 101; ++i) {
    full.push_back(channel.TimeWith(2400));
    empty.push_back(channel.TimeWith(0));
  }
  for (auto* const times : {&full, &empty}) std::ranges::sort(*times);
  const double slow = full[full.size() / 2], quick = empty[empty.size() / 2];
  printf("an item takes %.0f ns beside 2,400 others, %.0f ns alone: %.2f times as long\n",
         slow * 1e9, quick * 1e9, slow / quick);
  std::filesystem::remove_all(data.dataFolder);
}
