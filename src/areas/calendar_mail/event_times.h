// Times as calendars on the net write them.
#pragma once

#include "platform/time.h"

/// In UTC, such as "2024-03-05T09:30:00.250Z"; empty for no time.
Welm::CStringT FormatUTCTime(Welm::Time time, bool withMilliseconds = true);
inline Welm::CStringT FormatUTCTimeSeconds(Welm::Time time) {
  return FormatUTCTime(time, false);
}

struct Period {
  Welm::Time begin;
  Welm::Time end;
};

/// 24 hours from the midnight that has begun the day, also when the clocks change.
Period Today();
/// Today unless both times are given.
inline Period PeriodOrToday(Welm::Time begin, Welm::Time end) {
  return begin.IsNull() || end.IsNull() ? Today() : Period{begin, end};
}
