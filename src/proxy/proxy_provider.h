// Knows the ways through proxies, and finds out anew when they may have changed. Any thread may
// ask. Detections run on a worker and share ownership of the provider.
#pragma once

#include <memory>

#include "platform/worker.h"
#include "proxy/proxy_ways.h"

namespace QuroProxy {

class ProxyProvider : public std::enable_shared_from_this<ProxyProvider> {
 public:
  static constexpr int64_t kUsualInterval = 1800;  // seconds between two detections

  /// The worker must outlive `Stop`.
  void Start(Welm::Worker& worker);
  /// Ends what is under way. What others have set stays for the next start.
  void Stop();
  /// Starts what is due. On the host thread.
  void HeartBeat(Welm::Time now);

  // What may be known.

  bool IsDetected() const;
  /// Whether the settings named proxies when they were last read.
  bool HasProxyConfig() const;
  /// Reads the settings afresh and changes nothing.
  ProxyConfig GetCurrentProxyConfig() const;

  enum Answer {
    kFound,
    kDetecting,  // for so short a time that it is worth waiting
    kDeciding,   // the worker asks a script
  };
  /// With `mayWait` a script is asked here and now, which may take two seconds.
  Answer FindWay(const Welm::CStringT& url, bool mayWait, ProxyWay& way);

  // Reasons to detect again. The first two make what is known worthless.

  void RequestDetect();
  void SetClientProxySettings(const ClientProxySettings& settings);
  void SetProxyMode(int32_t mode);
  void ExpireDetectTime();

  void SetDetectInterval(int64_t seconds);
  /// Their ways are found before anybody asks.
  void AddURLs(const std::vector<Welm::CStringT>& urls);

 private:
  void Detect();
  void ResolveURLs();
  /// Takes two seconds or little more. What is left then comes with one of the next ticks.
  void ResolveURLs(const ProxyWays& ways);
  /// Gives the worker something to do, unless it still has.
  void Post(void (ProxyProvider::*job)());
  void ForgetAll();

  mutable std::mutex m_mutex;               // guards all below
  Welm::Worker* m_worker = nullptr;         // null: stopped
  std::stop_source m_stop;                  // of this start
  std::shared_ptr<const ProxyWays> m_ways;  // null before the first detection

  int m_wanted = 0;               // how often everything was forgotten
  int m_known = -1;               // that count when the last detection began
  Welm::TimeDelta m_forgottenAt;  // since when others wait: the uptime
  Welm::Time m_lastDetection;     // no time: one is due
  bool m_hasProxies = false;
  bool m_isBusy = false;
  int64_t m_interval = kUsualInterval;
  int32_t m_mode = 0;

  std::optional<ClientProxySettings> m_clientSettings;  // none: the system's count
  std::set<Welm::CStringT> m_urls;
  std::set<Welm::CStringT> m_newURLs;  // of these, those whose ways are still to be found
};

}  // namespace QuroProxy
