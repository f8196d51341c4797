#include "proxy/pac_time.h"

#include <algorithm>
#include <array>
#include <vector>

namespace QuroProxy {
namespace {

constexpr std::string_view kWeekdays[] = {"SUN", "MON", "TUE", "WED", "THU", "FRI", "SAT"};
constexpr std::string_view kMonths[] = {"JAN", "FEB", "MAR", "APR", "MAY", "JUN",
                                        "JUL", "AUG", "SEP", "OCT", "NOV", "DEC"};

/// The largest unit comes first. What isn't asked for stays 0.
using Moment = std::array<int, 3>;

struct Field {
  size_t place;  // in a moment
  int value;
};
using Fields = std::vector<Field>;

template <size_t N>
int IndexOf(std::string_view word, const std::string_view (&words)[N]) {
  const auto place = std::ranges::find(words, word);
  return place == std::end(words) ? -1 : int(place - words);
}

Welm::Time::Exploded TakeParts(PacTimeArguments& arguments, Welm::Time now) {
  const bool isLocal = arguments.empty() || arguments.back().word != "GMT";
  if (!isLocal) arguments = arguments.first(arguments.size() - 1);
  Welm::Time::Exploded parts;
  now.Explode(isLocal, parts);
  return parts;
}

/// Whether now is that moment, or between two that are given by the same fields.
bool IsNowIn(std::span<const Field> fields, const Moment& now) {
  if (fields.empty()) return false;
  const auto first = fields.first(fields.size() / 2), second = fields.subspan(first.size());
  const bool isRange = std::ranges::equal(first, second, {}, &Field::place, &Field::place);

  Moment from{}, to{}, present{};
  for (const Field& field : fields) present[field.place] = now[field.place];
  for (const Field& field : isRange ? first : fields) from[field.place] = field.value;
  for (const Field& field : isRange ? second : fields) to[field.place] = field.value;
  return from <= to ? from <= present && present <= to : from <= present || present <= to;
}

}  // namespace

bool WeekdayRange(PacTimeArguments arguments, Welm::Time now) {
  const auto parts = TakeParts(arguments, now);
  Fields fields;
  for (const PacTimeArgument& argument : arguments) {
    const int weekday = IndexOf(argument.word, kWeekdays);
    if (weekday < 0) return false;
    fields.push_back({0, weekday});
  }
  return IsNowIn(fields, {parts.day_of_week});
}

bool DateRange(PacTimeArguments arguments, Welm::Time now) {
  enum { kYear, kMonth, kDay };
  constexpr int kLastDay = 31;
  const auto parts = TakeParts(arguments, now);
  Fields fields;
  for (const auto& [word, number] : arguments) {
    const int month = IndexOf(word, kMonths) + 1;
    if (!word.empty() && !month) return false;
    fields.push_back(month               ? Field{kMonth, month}
                     : number > kLastDay ? Field{kYear, number}
                                         : Field{kDay, number});
  }
  return IsNowIn(fields, {parts.year, parts.month, parts.day_of_month});
}

bool TimeRange(PacTimeArguments arguments, Welm::Time now) {
  const auto parts = TakeParts(arguments, now);
  const size_t half = std::clamp<size_t>(arguments.size() / 2, 1, 3);
  Fields fields;
  for (const PacTimeArgument& argument : arguments) {
    fields.push_back({fields.size() % half, argument.number});
  }
  return IsNowIn(fields, {parts.hour, parts.minute, parts.second});
}

}  // namespace QuroProxy
