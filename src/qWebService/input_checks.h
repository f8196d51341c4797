// Checks of values that came with a URL from outside: they can be read only when they pass.
#pragma once

#include <cstdint>
#include <optional>

#include "platform/text.h"

namespace Welm {

template <class Value>
class WelmBaseUnsafeClass {
 public:
  virtual ~WelmBaseUnsafeClass() = default;

  void SetValue(const Value& value) {
    m_value = value;
    m_isSafe.reset();
  }
  bool IsSafe() {
    if (m_value && !m_isSafe) m_isSafe = Check(*m_value);
    return m_isSafe.value_or(false);
  }
  /// False, and `value` unchanged, for a value that doesn't pass.
  bool GetSafeValue(Value& value) {
    if (!IsSafe()) return false;
    value = *m_value;
    return true;
  }

 protected:
  virtual bool Check(const Value& value) const = 0;

 private:
  std::optional<Value> m_value;
  std::optional<bool> m_isSafe;  // empty until somebody asks
};

}  // namespace Welm

/// A URL that leads to the product.
struct InputUrlDomainCheck : Welm::WelmBaseUnsafeClass<Welm::CStringT> {
  bool Check(const Welm::CStringT& url) const override;
};
/// Digits only.
struct InputUrlMeetingIDCheck : Welm::WelmBaseUnsafeClass<Welm::CStringT> {
  bool Check(const Welm::CStringT& id) const override;
};
struct InputUrlBrowserCheck : Welm::WelmBaseUnsafeClass<Welm::CStringT> {
  bool Check(const Welm::CStringT& name) const override;
};
/// A way of signing in.
struct InputUrlStypeCheck : Welm::WelmBaseUnsafeClass<int32_t> {
  bool Check(const int32_t& loginKind) const override;
};
