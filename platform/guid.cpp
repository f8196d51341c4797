#include "platform/guid.h"

#include <pthread.h>
#include <sys/random.h>

#include <cctype>
#include <cstdint>
#include <cstdlib>
#include <cstring>

namespace Welm {
namespace {

constexpr size_t kLength = 16;

/// Random bytes for the next identifiers: one call for many, since each costs as much.
struct Store {
  uint8_t bytes[64 * kLength];
  size_t used = sizeof bytes;
};
thread_local Store t_store;

void ForgetStore() {
  t_store.used = sizeof t_store.bytes;
}

void TakeRandom(uint8_t* bytes) {
  // A forked process would go on with the same ones.
  static const bool kMayKeep = pthread_atfork(nullptr, nullptr, ForgetStore) == 0;
  if (t_store.used == sizeof t_store.bytes || !kMayKeep) {
    // Two equal identifiers would mix up requests.
    constexpr size_t kMostAtOnce = 256;
    for (size_t at = 0; at < sizeof t_store.bytes; at += kMostAtOnce) {
      if (getentropy(t_store.bytes + at, kMostAtOnce) != 0) abort();
    }
    t_store.used = 0;
  }
  memcpy(bytes, t_store.bytes + t_store.used, kLength);
  t_store.used += kLength;
}

std::string RandomDigits() {
  uint8_t b[kLength];
  TakeRandom(b);
  b[6] = (b[6] & 0x0F) | 0x40;  // version 4
  b[8] = (b[8] & 0x3F) | 0x80;
  std::string text;
  text.reserve(36);
  for (size_t i = 0; i < sizeof b; ++i) {
    if (i == 4 || i == 6 || i == 8 || i == 10) text += '-';
    text += "0123456789ABCDEF"[b[i] >> 4];
    text += "0123456789ABCDEF"[b[i] & 15];
  }
  return text;
}

bool IsGuid(std::string_view digits) {
  if (digits.size() != 36) return false;
  for (size_t i = 0; i < digits.size(); ++i) {
    const bool dash = i == 8 || i == 13 || i == 18 || i == 23;
    if (dash ? digits[i] != '-' : !isxdigit(uint8_t(digits[i]))) return false;
  }
  return true;
}

}  // namespace

WelmGUID::WelmGUID(std::string_view text) {
  if (text.empty()) {
    m_digits = RandomDigits();
    return;
  }
  std::string_view digits = text;
  if (digits.size() == 38 && digits.front() == '{' && digits.back() == '}') {
    digits = digits.substr(1, 36);
  }
  m_isGuid = IsGuid(digits);
  m_digits = m_isGuid ? digits : text;
  if (!m_isGuid) return;
  for (char& c : m_digits) c = char(toupper(uint8_t(c)));
}

CStringT WelmGUID::GetStr(int form) const {
  return m_isGuid && form == 0 ? "{" + m_digits + "}" : m_digits;
}

}  // namespace Welm
