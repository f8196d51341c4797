// The log: a file, and the last 8 MiB in memory. Names and sizes may stand in it; tokens,
// passwords, keys, codes and message texts never do.
//
//   Log(LogLevel::Warning, "[TokenInvalidHandler::Handle] code = ", code);
#pragma once

#include <atomic>
#include <charconv>
#include <concepts>
#include <cstdint>
#include <cstring>
#include <string>
#include <string_view>

#include "platform/text.h"

namespace Welm {

enum class LogLevel : int { Info, Warning, Error, Off };

/// Every area of the module can have a number of its own, by which its lines are dumped.
constexpr int kGeneralLog = 0;

extern std::atomic<LogLevel> g_logLevel;

/// Ask before preparing anything that is costly to write.
inline bool IsLogging(LogLevel level) {
  return level >= g_logLevel.load(std::memory_order_relaxed) && level != LogLevel::Off;
}
void SetLogLevel(LogLevel lowest);

/// One line of up to 2,048 bytes; what is longer is cut.
class LogLine {
 public:
  LogLine& operator<<(std::string_view text) {
    const size_t length = std::min(text.size(), sizeof m_text - m_length);
    memcpy(m_text + m_length, text.data(), length);
    m_length += length;
    return *this;
  }
  LogLine& operator<<(const char* text) {
    return *this << std::string_view(text ? text : "(null)");
  }
  LogLine& operator<<(bool value) { return *this << (value ? "true" : "false"); }
  LogLine& operator<<(char c) { return *this << std::string_view(&c, 1); }
  LogLine& operator<<(std::integral auto number) { return AddNumber(number); }
  /// Without an exponent, so that sizes and times can be read.
  LogLine& operator<<(std::floating_point auto number) {
    return AddNumber(number, std::chars_format::fixed);
  }
  /// A secret never reaches the log.
  template <std::same_as<CSensitiveStringT> Secret>
  LogLine& operator<<(const Secret&) = delete;

  std::string_view View() const { return {m_text, m_length}; }

 private:
  template <class... Format>
  LogLine& AddNumber(auto number, Format... format) {
    char digits[350];
    const auto [end, error] = std::to_chars(digits, digits + sizeof digits, number, format...);
    return *this << std::string_view(digits, end - digits);
  }

  char m_text[2048];
  size_t m_length = 0;
};

void WriteLog(LogLevel level, int module, std::string_view text);

template <class... Pieces>
void LogFrom(int module, LogLevel level, const Pieces&... pieces) {
  if (!IsLogging(level)) return;
  LogLine line;
  (line << ... << pieces);
  WriteLog(level, module, line.View());
}

template <class... Pieces>
void Log(LogLevel level, const Pieces&... pieces) {
  LogFrom(kGeneralLog, level, pieces...);
}

/// An empty path closes the file. Lines reach it in blocks, at the latest with FlushLog, which the
/// idle tick calls, and at once from WARNING on.
bool OpenLogFile(const std::string& path);
void FlushLog();

/// What memory holds: everything, or the lines of one module. With its `end`, ResetLog leaves what
/// others have logged since.
std::string DumpLog(uint64_t* end = nullptr);
std::string DumpLog(int module);
void ResetLog(uint64_t end = UINT64_MAX);

}  // namespace Welm
