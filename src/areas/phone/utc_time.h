// Moments as the phone's servers write them.
#pragma once

#include <cstdio>

#include "platform/time.h"

/// Of the form 2024-03-05T08:09:10.123Z, or without milliseconds. No time when more is missing.
inline Welm::Time ParseUtcTimestamp(const std::string& text) {
  constexpr int kUpToSeconds = 6;
  Welm::Time::Exploded t;
  const int read = sscanf(text.c_str(), "%d-%d-%dT%d:%d:%d.%dZ", &t.year, &t.month, &t.day_of_month,
                          &t.hour, &t.minute, &t.second, &t.millisecond);
  return read >= kUpToSeconds ? Welm::Time::FromExploded(false, t) : Welm::Time();
}
