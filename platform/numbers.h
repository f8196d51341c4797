// Decimal texts of numbers, and back: the whole text is a number, or nothing is read.
#pragma once

#include <charconv>
#include <concepts>
#include <cstdint>

#include "platform/text.h"

namespace Welm {

/// False for anything but a whole decimal number that fits; `number` is then left alone.
template <std::integral N>
bool ReadNumber(std::string_view text, N& number) {
  N read{};
  const char* end = text.data() + text.size();
  const auto [stop, error] = std::from_chars(text.data(), end, read);
  if (error != std::errc() || stop != end) return false;
  number = read;
  return true;
}

inline bool StringToInt(std::string_view text, int32_t& n) {
  return ReadNumber(text, n);
}
inline bool StringToUInt(std::string_view text, uint32_t& n) {
  return ReadNumber(text, n);
}
inline bool StringToInt64(std::string_view text, int64_t& n) {
  return ReadNumber(text, n);
}

inline void IntToString(int32_t n, CStringT& text) {
  text = std::to_string(n);
}
inline void UIntToString(uint32_t n, CStringT& text) {
  text = std::to_string(n);
}
inline void Int64ToString(int64_t n, CStringT& text) {
  text = std::to_string(n);
}
inline CStringT Int64ToStringEx(int64_t n) {
  return std::to_string(n);
}
inline void BoolToString(bool value, CStringT& text) {
  text = value ? "true" : "false";
}

}  // namespace Welm
