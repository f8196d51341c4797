#include "serialize/utf8.h"

#include <cstdint>
#include <cstring>

namespace {

constexpr uint64_t kBeyondAscii = 0x8080'8080'8080'8080;

/// How many bytes the first character has; 0 when there is none.
size_t LengthOfFirst(std::string_view text) {
  const auto byte = [&](size_t i) { return uint8_t(text[i]); };
  const uint8_t lead = byte(0);
  if (lead < 0x80) return 1;
  const size_t length = lead < 0xC2 ? 0 : lead < 0xE0 ? 2 : lead < 0xF0 ? 3 : lead < 0xF5 ? 4 : 0;
  if (length == 0 || length > text.size()) return 0;
  // These keep out what has a shorter form, surrogates, and what lies beyond U+10FFFF.
  const uint8_t least = lead == 0xE0 ? 0xA0 : lead == 0xF0 ? 0x90 : 0x80;
  const uint8_t most = lead == 0xED ? 0x9F : lead == 0xF4 ? 0x8F : 0xBF;
  if (byte(1) < least || byte(1) > most) return 0;
  for (size_t i = 2; i < length; ++i) {
    if ((byte(i) & 0xC0) != 0x80) return 0;
  }
  return length;
}

size_t LengthOfValid(std::string_view text) {
  size_t valid = 0;
  while (valid < text.size()) {
    uint64_t block = kBeyondAscii;
    if (text.size() - valid >= sizeof block) memcpy(&block, text.data() + valid, sizeof block);
    const size_t next = block & kBeyondAscii ? LengthOfFirst(text.substr(valid)) : sizeof block;
    if (next == 0) break;
    valid += next;
  }
  return valid;
}

}  // namespace

std::string Utf8(std::string_view text) {
  size_t valid = LengthOfValid(text);
  std::string utf8(text.substr(0, valid));
  while (valid < text.size()) {
    utf8 += "\uFFFD";
    text.remove_prefix(valid + 1);
    valid = LengthOfValid(text);
    utf8 += text.substr(0, valid);
  }
  return utf8;
}
