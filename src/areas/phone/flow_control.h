// Whether a request may leave now, after how many of its kind and key have left of late.
#pragma once

#include <deque>

#include "phone/phone_service_api.h"

/// Whole seconds. A time in the future counts as long past: the clock was set back since.
int64_t SecondsSince(Welm::Time then, Welm::Time now);

class RequestTracker : public IRequestTracker {
 public:
  using Config = NV_webservice::RequestTrackerConfig;

  explicit RequestTracker(const Config& config) : m_config(config) {}

  bool IsBreakerOn() const override { return m_isBreakerOn; }
  Welm::Time GetLastDoneTime() const override { return m_lastDone; }

  void NoteReply(Welm::Time now) { m_lastDone = now; }
  bool HadRecentReply(Welm::Time now) const;

  /// Counts a request, also one that is refused later.
  void Record(Welm::Time now);

  enum class Answer { kGo, kWait, kRefused };
  /// A burst switches the breaker on. While it is on, every now and then a request shows whether
  /// the burst is over, at first soon and then less and less often.
  Answer Process(int32_t type, Welm::Time now);

 private:
  bool IsHot() const;

  const Config m_config;
  std::deque<Welm::Time> m_sendTimes;  // no more than make a burst
  Welm::Time m_lastDone;
  bool m_isBreakerOn = false;
  Welm::Time m_breakerTime;      // when it was switched on, or last tried
  int64_t m_detectInterval = 0;  // until the next attempt
};
