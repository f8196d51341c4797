#include "qWebService/monitor_logs.h"

#include <fcntl.h>

#include <algorithm>

#include "crypto/core/hashes.h"
#include "crypto/encodings.h"
#include "platform/guid.h"
#include "platform/host.h"
#include "platform/machine.h"
#include "platform/stores.h"
#include "web_service_host_app.h"

using NV_webservice::MonitorLogChannel;
using NV_webservice::qMonitorLogService;
using Welm::CStringT;

namespace {

/// Hours have two places, the other parts only those that they need; readers of the log expect it.
CStringT TimeText(Welm::Time time) {
  Welm::Time::Exploded t;
  time.Explode(false, t);
  CStringT text;
  text.Format("%d/%d/%d %2d:%d:%d", t.month, t.day_of_month, t.year, t.hour, t.minute, t.second);
  return text;
}

CStringT MakeHashSeed() {
  CStringT seed = Welm::WelmGUID().GetStr(1);
  std::erase(seed, '-');
  Welm::welm_astr_lwr(seed);
  return seed;
}

}  // namespace

qMonitorLogService& MonitorLogs::GetChannel(MonitorLogChannel channel) {
  return *std::ranges::find(m_channels, channel, &qMonitorLogService::GetChannel);
}

void MonitorLogs::AfterInit() {
  m_core.sampling.SetMainProcess(Welm::IsPTProcess());
  for (qMonitorLogService& channel : m_channels) {
    const bool isSampled = channel.GetChannel() != NV_webservice::kChatPerformanceChannel;
    channel.InitWith(m_uploader, *this, m_core.crypto, isSampled ? &m_core.sampling : nullptr);
  }
}

void MonitorLogs::OnIdle(Welm::Time now) {
  if (!m_core.worker) return;  // hosts may tick before the start and after the end
  for (qMonitorLogService& channel : m_channels) channel.HeartBeat(now);
}

void MonitorLogs::BeforeTerm() {
  m_lastTry = {};  // another process may have ended just now
  for (qMonitorLogService& channel : m_channels) channel.WriteRest();
  m_core.worker->Wait();
  m_lock = {};  // for the next process
  m_lastTry = {};
}

/// The lock is taken when a channel first has a use for its file: a process in which nobody signs
/// in leaves it to others. The system takes it away from a process that ends, however it does. The
/// files themselves are replaced now and then, so the lock stands beside them.
bool MonitorLogs::OwnsFiles() {
  constexpr int32_t kSecondsBetweenTries = 60;
  if (m_lock) return true;
  if (!m_core.worker) return false;  // the host has ended, or not yet started
  const Welm::Time now = Welm::Time::Now();
  if (!NV_webservice::HasPassed(m_lastTry, kSecondsBetweenTries, now)) return false;
  m_lastTry = now;
  const auto folder = Welm::CFileName::GetSpecialDirectory(Welm::CFileName::kDataFolder, 1);
  if (folder.empty()) return false;
  Welm::File lock(folder + "/monitorlog.lock", O_RDWR | O_CREAT);
  if (lock && lock.Lock(false)) m_lock = std::move(lock);
  return bool(m_lock);
}

void MonitorLogs::PrepareItem(NV_webservice::IMonitorLogItem& item) {
  INVWebServiceHostApp* const app = m_core.context.m_pAppInstance;
  item.SetString(8, m_core.user.id);
  item.SetString(60, m_core.user.accountId);
  if (app) item.SetString(6, app->GetClientGUID());
  item.SetString(7, Welm::GetCurrentVersion());
  item.SetString(10, "mac");
  item.SetString(2, "QURO");
  item.SetString(0, TimeText(Welm::Time::Now()));
}

bool MonitorLogs::SetLogFilesHost(const Text& host) {
  if (host.empty()) return false;
  m_core.user.logFilesServer = "https://" + host;
  return true;
}

MonitorLogCollectorConfig MonitorLogs::GetCollectorConfig(int32_t channel) {
  return m_core.context.GetCollectionOption(channel);
}

void MonitorLogs::SetCollectorConfig(int32_t channel, const MonitorLogCollectorConfig& config) {
  m_core.context.SetCollectionOption(channel, config);
}

const CStringT& MonitorLogs::GetHashSeed() {
  auto* const store = Welm::GetQuroAppPropDataApi();
  if (m_hashSeed.empty() && store) {
    m_hashSeed = store->ReadOrMake("com.duve.hash.seed", Welm::kQuroChatSection, MakeHashSeed);
  }
  if (m_hashSeed.empty()) m_hashSeed = MakeHashSeed();
  return m_hashSeed;
}

void MonitorLogs::ReloadHashSeed() {
  m_hashSeed.clear();
  GetHashSeed();
}

CStringT MonitorLogs::Hash(const Text& value, const Text& key) {
  constexpr size_t kLength = 16;
  if (value.empty() || key.empty()) return {};
  return crypto::ToBase64(crypto::Sha256(key + value)).substr(0, kLength);
}
