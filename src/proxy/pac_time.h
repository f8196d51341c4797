// The three functions of PAC scripts that look at the calendar or the clock. Their last argument
// may be "GMT"; otherwise the machine's time zone counts.
#pragma once

#include <span>
#include <string_view>

#include "platform/time.h"

namespace QuroProxy {

struct PacTimeArgument {
  std::string_view word;  // "MON", "JAN", "GMT"; empty for a number
  int number = 0;
};
using PacTimeArguments = std::span<const PacTimeArgument>;

/// ("MON") or ("MON", "FRI")
bool WeekdayRange(PacTimeArguments arguments, Welm::Time now);
/// A day, a month, a year or what is made of them, in this order; or two of them: (1, "JUN", 15,
/// "AUG"). A range without a year may lie across its end.
bool DateRange(PacTimeArguments arguments, Welm::Time now);
/// An hour; or two times that are hours, minutes and seconds: (8, 30, 17, 0).
bool TimeRange(PacTimeArguments arguments, Welm::Time now);

}  // namespace QuroProxy
