#include "areas/phone/flow_control.h"

#include <algorithm>
#include <limits>

#include "platform/log.h"

int64_t SecondsSince(Welm::Time then, Welm::Time now) {
  return then > now ? std::numeric_limits<int64_t>::max() : (now - then).InSeconds();
}

bool RequestTracker::HadRecentReply(Welm::Time now) const {
  constexpr int64_t kRecent = 180;
  return SecondsSince(m_lastDone, now) < kRecent;
}

void RequestTracker::Record(Welm::Time now) {
  const size_t most = size_t(std::max(m_config.burstCount, 1));
  while (m_sendTimes.size() >= most) m_sendTimes.pop_front();
  m_sendTimes.push_back(now);
}

bool RequestTracker::IsHot() const {
  return m_config.burstCount > 0 && m_sendTimes.size() >= size_t(m_config.burstCount) &&
         SecondsSince(m_sendTimes.front(), m_sendTimes.back()) <= m_config.windowSeconds;
}

RequestTracker::Answer RequestTracker::Process(int32_t type, Welm::Time now) {
  if (!m_isBreakerOn) {
    if (!IsHot()) return Answer::kGo;
    m_isBreakerOn = true;
    m_breakerTime = now;
    m_detectInterval = m_config.initialDetectInterval;
    Welm::Log(Welm::LogLevel::Warning,
              "[RequestTracker::Process] enable circuit breaker, request type  : ", type,
              ", begin time : ", now.ToTimeTInMS(), " , next detect time : ", m_detectInterval);
    return Answer::kWait;
  }
  if (SecondsSince(m_breakerTime, now) <= m_detectInterval) return Answer::kRefused;
  if (!IsHot()) {
    m_isBreakerOn = false;
    return Answer::kGo;
  }
  m_breakerTime = now;
  m_detectInterval = std::min<int64_t>(2 * m_detectInterval, m_config.maxDetectInterval);
  return m_detectInterval == m_config.maxDetectInterval ? Answer::kWait : Answer::kRefused;
}
