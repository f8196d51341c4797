// One value of a telemetry property or of a monitor-log item.
#pragma once

#include <memory>
#include <string>
#include <utility>
#include <variant>
#include <vector>

namespace QuroSnowplow {
class ISnowplowObject;
}

/// Copies share a telemetry object; everything else is copied.
class QLogValue {
 public:
  enum Kind : int { Unset, Bool, Double, Int, Int64, String, Object, Array };
  using Elements = std::vector<QLogValue>;
  using SharedObject = std::shared_ptr<QuroSnowplow::ISnowplowObject>;

  QLogValue() = default;

  template <class T>
  explicit QLogValue(T value) : m_value(std::move(value)) {}

  Kind kind() const { return Kind(m_value.index()); }

  /// Null when the value is of another kind.
  template <class T>
  const T* get() const {
    return std::get_if<T>(&m_value);
  }
  template <class T>
  T* get() {
    return std::get_if<T>(&m_value);
  }

  /// Whether both are of one kind and hold the same. An unset value and an array equal nothing, not
  /// even themselves.
  static bool Equals(const QLogValue& a, const QLogValue& b);

  /// An order for sets: by kind, then by value, arrays by their elements.
  friend bool operator<(const QLogValue& a, const QLogValue& b);

 private:
  std::variant<std::monostate, bool, double, int, long long, std::string, SharedObject, Elements>
      m_value;
};
