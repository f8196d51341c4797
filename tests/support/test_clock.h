// A clock that stands still until a test moves it.
#pragma once

#include <atomic>

#include "platform/time.h"

class TestClock {
 public:
  explicit TestClock(Welm::Time now = Welm::Time::FromTimeT(1800000000)) {
    Set(now);
    Welm::Time::SetClockForTesting([this] { return Now(); },
                                   [this] { return Welm::TimeDelta::FromMicroseconds(m_passed); });
  }
  ~TestClock() { Welm::Time::SetClockForTesting({}); }
  TestClock(const TestClock&) = delete;
  TestClock& operator=(const TestClock&) = delete;

  Welm::Time Now() const { return Welm::Time::FromMicroseconds(m_start + m_passed); }
  /// As a user does it: nothing gets older by that.
  void Set(Welm::Time now) { m_start = now.ToMicroseconds() - m_passed; }
  void Advance(Welm::TimeDelta by) { m_passed += by.InMicroseconds(); }

 private:
  std::atomic<int64_t> m_start = 0, m_passed = 0;  // workers read them, too
};
