// Points in time, in microseconds since 1970 (UTC). 0 means: no time.
#pragma once

#include <algorithm>
#include <compare>
#include <cstdint>
#include <ctime>
#include <functional>

#include "platform/text.h"

namespace Welm {

class TimeDelta {
 public:
  constexpr TimeDelta() = default;
  static constexpr TimeDelta FromMicroseconds(int64_t n) { return TimeDelta(n); }
  static constexpr TimeDelta FromMilliseconds(int64_t n) { return TimeDelta(n * 1000); }
  static constexpr TimeDelta FromSeconds(int64_t n) { return TimeDelta(n * 1000000); }

  /// Whole units; what is left over is cut off.
  constexpr int64_t InMicroseconds() const { return m_us; }
  constexpr int64_t InMilliseconds() const { return m_us / 1000; }
  constexpr int64_t InSeconds() const { return m_us / 1000000; }

  constexpr TimeDelta operator+(TimeDelta other) const { return TimeDelta(m_us + other.m_us); }
  constexpr TimeDelta operator-(TimeDelta other) const { return TimeDelta(m_us - other.m_us); }
  auto operator<=>(const TimeDelta&) const = default;

 private:
  explicit constexpr TimeDelta(int64_t us) : m_us(us) {}
  int64_t m_us = 0;
};

class Time {
 public:
  struct Exploded {
    int year = 0, month = 0, day_of_month = 0;  // month 1 to 12
    int hour = 0, minute = 0, second = 0, millisecond = 0;
    int day_of_week = 0;  // Sunday is 0
  };

  constexpr Time() = default;
  static Time Now();
  /// The server's time: the local clock moved by what SetServerTime learned.
  static Time MM_Now();
  static void SetServerTime(Time now);
  /// How long the machine has been on, asleep or awake. Ages are measured with it, since nobody can
  /// set it.
  static TimeDelta Uptime();

  static constexpr Time FromMicroseconds(int64_t us) { return Time(us); }
  static constexpr Time FromTimeT(time_t seconds) { return FromUnits(seconds, 1000000); }
  static constexpr Time FromTimeTInMS(int64_t ms) { return FromUnits(ms, 1000); }
  /// No time when the parts name none.
  static Time FromExploded(bool local, const Exploded& parts);

  constexpr int64_t ToMicroseconds() const { return m_us; }
  constexpr int64_t ToTimeTInMS() const { return m_us / 1000; }
  constexpr time_t ToTimeT() const { return m_us / 1000000; }
  void Explode(bool local, Exploded& parts) const;

  constexpr bool IsNull() const { return m_us == 0; }

  constexpr TimeDelta operator-(Time other) const {
    return TimeDelta::FromMicroseconds(m_us - other.m_us);
  }
  constexpr Time operator+(TimeDelta d) const { return Time(m_us + d.InMicroseconds()); }
  constexpr Time operator-(TimeDelta d) const { return Time(m_us - d.InMicroseconds()); }
  auto operator<=>(const Time&) const = default;

  /// Tests put their own clock in place; an empty function brings the system's back. Without
  /// `uptime`, that passes as the clock does.
  static void SetClockForTesting(std::function<Time()> clock,
                                 std::function<TimeDelta()> uptime = {});

 private:
  explicit constexpr Time(int64_t us) : m_us(us) {}
  /// Outsiders may name any number; what is more than 100,000 years away counts as no more.
  static constexpr Time FromUnits(int64_t count, int64_t us) {
    constexpr int64_t kFarthest = int64_t(100'000) * 365 * 86400 * 1'000'000;
    return Time(std::clamp(count, -kFarthest / us, kFarthest / us) * us);
  }
  int64_t m_us = 0;
};

/// The IANA name of the machine's time zone, such as "Europe/Berlin".
CStringT GetCurrentTimeZone();
/// Its name for people, such as "CET".
CStringT GetCurrentTimeZone_DisplayName();

}  // namespace Welm
