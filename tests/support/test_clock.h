// A clock that stands still until a test moves it.
#pragma once

#include <atomic>

#include "platform/time.h"

class TestClock {
 public:
  explicit TestClock(Welm::Time now = Welm::Time::FromTimeT(1800000000)) {
    Set(now);
    Welm::Time::SetClockForTesting([this] { return Now(); });
  }
  ~TestClock() { Welm::Time::SetClockForTesting({}); }
  TestClock(const TestClock&) = delete;
  TestClock& operator=(const TestClock&) = delete;

  Welm::Time Now() const { return Welm::Time::FromMicroseconds(m_now); }
  void Set(Welm::Time now) { m_now = now.ToMicroseconds(); }
  void Advance(Welm::TimeDelta by) { m_now += by.InMicroseconds(); }

 private:
  std::atomic<int64_t> m_now;  // workers read it, too
};
