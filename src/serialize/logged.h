// Log lines for values on their way into a record. A field list says which may be shown.
#pragma once

#include "platform/log.h"

constexpr int kPhoneLog = 1025;

template <class T>
const T& Logged(const char* label, const T& value) {
  Welm::LogFrom(kPhoneLog, Welm::LogLevel::Info, "[qp_common] ", label, ": ", value);
  return value;
}

/// Shows only the first half of a name or address.
inline const std::string& LoggedHalf(const char* label, const std::string& value) {
  const std::string_view half(value.data(), value.size() / 2);
  Logged(label, value.empty() ? std::string() : std::string(half) + "...");
  return value;
}

/// For what people have said or written.
inline const std::string& LoggedLength(const char* label, const std::string& value) {
  Logged(label, value.size());
  return value;
}
