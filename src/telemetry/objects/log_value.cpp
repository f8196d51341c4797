#include "telemetry/log_value.h"

#include <compare>
#include <type_traits>

bool QLogValue::Equals(const QLogValue& a, const QLogValue& b) {
  const auto equals = [&b]<class T>(const T& value) {
    if constexpr (std::is_same_v<T, std::monostate> || std::is_same_v<T, Elements>) {
      return false;
    } else {
      const T* other = b.get<T>();
      return other && *other == value;
    }
  };
  return std::visit(equals, a.m_value);
}

bool operator<(const QLogValue& a, const QLogValue& b) {
  const double* x = a.get<double>();
  const double* y = b.get<double>();
  // A set needs an order in which NaN has a place, too.
  if (x && y) return std::weak_order(*x, *y) < 0;
  return a.m_value < b.m_value;
}
