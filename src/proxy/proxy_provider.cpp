#include "proxy/proxy_provider.h"

#include <chrono>
#include <utility>

#include "platform/log.h"
#include "proxy/system_settings.h"

namespace QuroProxy {

void ProxyProvider::Start(Welm::Worker& worker) {
  std::lock_guard lock(m_mutex);
  if (m_worker) return;
  m_worker = &worker;
  m_stop = std::stop_source();
  ForgetAll();
  m_forgottenAt = Welm::Time::Uptime();
}

void ProxyProvider::Stop() {
  std::lock_guard lock(m_mutex);
  m_worker = nullptr;
  m_stop.request_stop();
  m_ways.reset();
  m_hasProxies = false;
  ForgetAll();
}

void ProxyProvider::ForgetAll() {
  // Who waits already waits no longer because of one more change.
  if (m_known == m_wanted) m_forgottenAt = Welm::Time::Uptime();
  ++m_wanted;
  m_lastDetection = {};
}

void ProxyProvider::HeartBeat(Welm::Time now) {
  std::lock_guard lock(m_mutex);
  if (!m_worker || m_isBusy) return;
  const Welm::TimeDelta age = now - m_lastDetection;
  if (m_lastDetection.IsNull() || age < Welm::TimeDelta() || age.InSeconds() >= m_interval) {
    Welm::Log(Welm::LogLevel::Info, "[ProxyProvider::HeartBeat] needDetect, d.InSeconds() ",
              m_lastDetection.IsNull() ? -1 : age.InSeconds());
    m_lastDetection = now;
    Post(&ProxyProvider::Detect);
  } else if (!m_newURLs.empty()) {
    Post(&ProxyProvider::ResolveURLs);
  }
}

void ProxyProvider::Post(void (ProxyProvider::*job)()) {
  m_isBusy = m_worker->Post([self = shared_from_this(), job] { (*self.*job)(); });
}

// On the worker.

void ProxyProvider::Detect() {
  std::unique_lock lock(m_mutex);
  const int wanted = m_wanted;
  const std::stop_token stop = m_stop.get_token();
  m_newURLs = m_urls;
  lock.unlock();

  auto ways = std::make_shared<const ProxyWays>(GetCurrentProxyConfig(), stop);
  LogProxyConfig(ways->Config());
  ResolveURLs(*ways);

  lock.lock();
  m_isBusy = false;
  if (stop.stop_requested()) return;
  m_ways.swap(ways);
  m_hasProxies = m_ways->Config().HasProxies();
  m_known = wanted;
  // Unless another one has become due meanwhile.
  if (!m_lastDetection.IsNull()) m_lastDetection = Welm::Time::Now();
  lock.unlock();  // before the old script goes, which takes a while
}

void ProxyProvider::ResolveURLs() {
  std::unique_lock lock(m_mutex);
  const auto ways = m_ways;
  lock.unlock();
  if (ways) ResolveURLs(*ways);
  lock.lock();
  m_isBusy = false;
}

void ProxyProvider::ResolveURLs(const ProxyWays& ways) {
  const auto end = std::chrono::steady_clock::now() + std::chrono::seconds(2);
  std::unique_lock lock(m_mutex);
  while (!m_newURLs.empty() && std::chrono::steady_clock::now() < end) {
    const Welm::CStringT url = m_newURLs.extract(m_newURLs.begin()).value();
    lock.unlock();
    ways.Find(url);
    lock.lock();
  }
}

// What may be known.

bool ProxyProvider::IsDetected() const {
  std::lock_guard lock(m_mutex);
  return m_known == m_wanted;
}

bool ProxyProvider::HasProxyConfig() const {
  std::lock_guard lock(m_mutex);
  return m_hasProxies;
}

ProxyConfig ProxyProvider::GetCurrentProxyConfig() const {
  std::unique_lock lock(m_mutex);
  const auto settings = m_clientSettings;
  lock.unlock();
  return settings ? ReadClientSettings(*settings) : ReadSystemSettings();
}

ProxyProvider::Answer ProxyProvider::FindWay(const Welm::CStringT& url, bool mayWait,
                                             ProxyWay& way) {
  constexpr int64_t kWorthWaiting = 5;  // seconds
  way.clear();
  std::unique_lock lock(m_mutex);
  if (!m_worker) return kFound;
  if (m_known != m_wanted) {
    const Welm::TimeDelta waited = Welm::Time::Uptime() - m_forgottenAt;
    return waited.InSeconds() <= kWorthWaiting ? kDetecting : kFound;
  }
  const auto ways = m_ways;
  if (mayWait) {
    lock.unlock();
    way = ways->Find(url);
    return kFound;
  }
  auto known =
      ways->FindKnown(url, [&] { return m_worker->Post([ways, url] { ways->Find(url); }); });
  if (!known) return kDeciding;
  way = std::move(*known);
  return kFound;
}

// Reasons to detect again.

void ProxyProvider::RequestDetect() {
  std::lock_guard lock(m_mutex);
  ForgetAll();
}

void ProxyProvider::SetClientProxySettings(const ClientProxySettings& settings) {
  std::lock_guard lock(m_mutex);
  m_clientSettings = settings;
  m_hasProxies = false;
  ForgetAll();
}

void ProxyProvider::SetProxyMode(int32_t mode) {
  std::lock_guard lock(m_mutex);
  if (std::exchange(m_mode, mode) != mode) m_lastDetection = {};
}

void ProxyProvider::ExpireDetectTime() {
  constexpr int64_t kYoung = 10;  // seconds
  std::lock_guard lock(m_mutex);
  if ((Welm::Time::Now() - m_lastDetection).InSeconds() >= kYoung) m_lastDetection = {};
}

void ProxyProvider::SetDetectInterval(int64_t seconds) {
  std::lock_guard lock(m_mutex);
  m_interval = seconds > 0 ? seconds : kUsualInterval;
}

void ProxyProvider::AddURLs(const std::vector<Welm::CStringT>& urls) {
  constexpr size_t kMostURLs = 500;  // the ways of all others are found when somebody asks
  std::lock_guard lock(m_mutex);
  for (const Welm::CStringT& url : urls) {
    // Different paths on one server have the same way.
    const Welm::CStringT shown = UrlTarget(url).shown;
    if (shown.empty()) continue;
    if (m_urls.size() >= kMostURLs) m_urls.clear();
    if (m_urls.insert(shown).second) m_newURLs.insert(shown);
  }
}

}  // namespace QuroProxy
