#include "platform/text.h"

#include <openssl/crypto.h>

#include <algorithm>
#include <cstdarg>
#include <cstdio>

namespace Welm {
namespace {

constexpr const char* kBlanks = "\n\r \t";

/// The order of an empty text or a null pointer against anything; `both` compares two real texts.
int CompareWith(const CStringT& text, const char* other, int (*both)(const char*, const char*)) {
  if (text.empty()) return !other || !*other ? 0 : -1;
  return other ? both(text.c_str(), other) : 1;
}

}  // namespace

int CompareAnyCase(std::string_view a, std::string_view b) {
  const auto lower = [](char c) { return uint8_t(c >= 'A' && c <= 'Z' ? c + 'a' - 'A' : c); };
  const auto [x, y] = std::ranges::mismatch(a, b, {}, lower, lower);
  if (x == a.end() || y == b.end()) return int(x != a.end()) - int(y != b.end());
  return lower(*x) - lower(*y);
}

char* CStringT::GetBufferSetLength(size_t length) {
  resize(length);
  return length ? data() : nullptr;
}

int CStringT::Compare(const char* other) const {
  return CompareWith(*this, other, strcmp);
}

int CStringT::CompareNoCase(const char* other) const {
  return CompareWith(*this, other,
                     [](const char* a, const char* b) { return CompareAnyCase(a, b); });
}

int CStringT::Find(std::string_view pattern, int start) const {
  if (start < 0 || size_t(start) > size()) return -1;
  const size_t at = find(pattern, start);
  return at == npos ? -1 : int(at);
}

int CStringT::FindSz(const char* pattern) const {
  if (empty() || !pattern) return -1;
  const char* found = strstr(c_str(), pattern);
  return found ? int(found - c_str()) : -1;
}

int CStringT::Tokenize(char separator, int start, CStringT& token) const {
  if (start < 0 || size_t(start) >= size()) return 0;
  const char* from = c_str() + start;
  const char* end = separator ? strchr(from, separator) : nullptr;
  if (!end) {
    token = CStringT(from, size() - start);
    return int(size());
  }
  token = CStringT(from, end - from);
  return int(end - c_str()) + 1;
}

void CStringT::TrimLeft() {
  erase(0, find_first_not_of(kBlanks));
}

void CStringT::TrimRight() {
  erase(find_last_not_of(kBlanks) + 1);
}

void CStringT::Format(const char* format, ...) {
  va_list arguments;
  va_start(arguments, format);
  va_list again;
  va_copy(again, arguments);
  const int length = vsnprintf(nullptr, 0, format, arguments);
  va_end(arguments);
  std::string text;
  if (length > 0) {
    text.resize(length);
    vsnprintf(text.data(), length + 1, format, again);
  }
  va_end(again);
  swap(text);  // last, since an argument may be this very text
}

void CSensitiveStringT::Assign(std::string_view text) {
  CSensitiveStringT fresh;
  fresh.Reserve(text.size());
  fresh.Append(text);
  Swap(fresh);
}

void CSensitiveStringT::Append(std::string_view text) {
  if (text.empty()) return;
  if (m_length + text.size() > m_capacity) {
    CSensitiveStringT larger;
    larger.Reserve(m_length + text.size());
    larger.Append(View());
    larger.Append(text);
    Swap(larger);
    return;
  }
  memcpy(m_bytes + m_length, text.data(), text.size());
  m_length += text.size();
}

void CSensitiveStringT::Clear() {
  if (!m_bytes) return;
  OPENSSL_cleanse(m_bytes, m_capacity + 1);
  delete[] m_bytes;
  m_bytes = nullptr;
  m_length = m_capacity = 0;
}

void CSensitiveStringT::Reserve(size_t length) {
  if (!length) return;
  m_bytes = new char[length + 1]();
  m_capacity = length;
}

void Cleanse(std::string& text) {
  text.resize(text.capacity());
  OPENSSL_cleanse(text.data(), text.size());
  text.clear();
}

void welm_astr_lwr(std::string& text) {
  for (char& c : text) {
    if (c >= 'A' && c <= 'Z') c += 'a' - 'A';
  }
}

}  // namespace Welm
