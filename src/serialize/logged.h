// Log lines for values on their way into a record. A field list says which may be shown.
#pragma once

#include <utility>

#include "platform/log.h"

constexpr int kPhoneLog = 1025;

/// Of a long list the log shows the first elements and the count, so that it keeps other lines,
/// too.
class ListLog {
 public:
  explicit ListLog(int count) : m_count(count), m_outer(s_full) {}
  ~ListLog() { s_full = m_outer; }
  ListLog(const ListLog&) = delete;

  /// Before each element.
  void Next() {
    constexpr int kShown = 10;
    if (m_index++ == kShown && !s_full) s_full = this;
  }

  /// Asked before each value.
  static bool Takes() {
    if (!Welm::IsLogging(Welm::LogLevel::Info)) return false;
    if (s_full && !std::exchange(s_full->m_isTold, true)) {
      Welm::LogFrom(kPhoneLog, Welm::LogLevel::Info, "[qp_common] list, size : ", s_full->m_count);
    }
    return !s_full;
  }

 private:
  static inline constinit thread_local ListLog* s_full = nullptr;  // the outermost such list
  const int m_count;
  ListLog* const m_outer;
  int m_index = 0;
  bool m_isTold = false;
};

template <class T>
const T& Logged(const char* label, const T& value) {
  if (ListLog::Takes()) {
    Welm::LogFrom(kPhoneLog, Welm::LogLevel::Info, "[qp_common] ", label, ": ", value);
  }
  return value;
}

/// Shows only the first half of a name or address.
inline const std::string& LoggedHalf(const char* label, const std::string& value) {
  if (!ListLog::Takes()) return value;
  const std::string_view half(value.data(), value.size() / 2);
  Logged(label, value.empty() ? std::string() : std::string(half) + "...");
  return value;
}

/// For what people have said or written.
inline const std::string& LoggedLength(const char* label, const std::string& value) {
  Logged(label, value.size());
  return value;
}
