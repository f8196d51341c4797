#include "httprequest/doubtful_connections.h"

#include <algorithm>
#include <atomic>
#include <chrono>

namespace NV_webservice::httprequest {
namespace {

using Welm::TimeDelta;

/// Routes and name servers follow some moments after a change. What was made until then doesn't
/// count either.
constexpr auto kUnsettled = TimeDelta::FromSeconds(5);
std::atomic<TimeDelta> g_settledAt = TimeDelta();

/// Since the last call. Only the steady clock stands still meanwhile.
bool HasSlept() {
  constexpr int64_t kLong = 10;
  const auto awake = std::chrono::steady_clock::now().time_since_epoch();
  const int64_t asleep = Welm::Time::Uptime().InSeconds() -
                         std::chrono::duration_cast<std::chrono::seconds>(awake).count();
  static std::atomic<int64_t> before = asleep;
  return asleep - before.exchange(asleep) > kLong;
}

}  // namespace

void DoubtConnections() {
  g_settledAt = Welm::Time::Uptime() + kUnsettled;
}

void DoubtConnections(TimeDelta waitsSince) {
  const bool isLeftAlready = waitsSince < g_settledAt.load();
  if (!isLeftAlready) DoubtConnections();
}

int64_t ConnectionKey() {
  if (HasSlept()) DoubtConnections();
  const TimeDelta settledAt = g_settledAt;
  return settledAt.InMicroseconds() + (Welm::Time::Uptime() >= settledAt);
}

long LongestAddressAge() {
  const int64_t seconds = (Welm::Time::Uptime() - g_settledAt.load()).InSeconds();
  return long(std::clamp<int64_t>(seconds, 0, 60));
}

}  // namespace NV_webservice::httprequest
