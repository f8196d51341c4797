// The text class of every interface and record: UTF-8 by convention, any bytes in fact.
#pragma once

#include <concepts>
#include <cstring>
#include <functional>
#include <string>
#include <string_view>
#include <type_traits>

namespace Welm {

/// Like strcasecmp in the C locale: in a Turkish one "ID" and "id" are different words.
int CompareAnyCase(std::string_view a, std::string_view b);

class CStringT : public std::string {
 public:
  CStringT() = default;
  CStringT(const char* text) : std::string(text ? text : "") {}
  CStringT(const char* bytes, size_t length) : std::string(bytes, length) {}
  CStringT(std::string text) : std::string(std::move(text)) {}
  CStringT(std::string_view text) : std::string(text) {}
  CStringT(size_t count, char c) : std::string(count, c) {}

  CStringT& operator=(const char* text) {
    assign(text ? text : "");
    return *this;
  }

  size_t GetLength() const { return size(); }
  const char* GetCData() const { return c_str(); }
  bool IsEmpty() const { return empty(); }

  /// Sets the length; bytes that are added are 0. Null when `length` is 0.
  char* GetBufferSetLength(size_t length);

  /// Like strcmp and strcasecmp; a null pointer counts as an empty text.
  int Compare(const char* other) const;
  int CompareNoCase(const char* other) const;

  /// The index of the first occurrence at or after `start`, or -1.
  int Find(std::string_view pattern, int start = 0) const;
  int FindSz(const char* pattern) const;

  /// Walks a separated list: begin with `start` 0 and pass the result back until it is 0.
  int Tokenize(char separator, int start, CStringT& token) const;

  void TrimLeft();
  void TrimRight();

  void Format(const char* format, ...) __attribute__((format(printf, 2, 3)));
};

namespace detail {
inline std::string_view Bytes(const char* text) {
  return text ? text : "";
}
inline std::string_view Bytes(const char& c) {
  return {&c, 1};
}
inline std::string_view Bytes(std::string_view text) {
  return text;
}

template <class T>
concept Text = std::same_as<std::remove_cvref_t<T>, CStringT>;
}  // namespace detail

/// One template in place of the inherited operators, which a mixed pair would find ambiguous.
template <class L, class R>
requires((detail::Text<L> || detail::Text<R>)&&requires(L&& l, R&& r) {
  detail::Bytes(l);
  detail::Bytes(r);
}) CStringT
operator+(L&& left, R&& right) {
  const std::string_view first = detail::Bytes(left);
  const std::string_view second = detail::Bytes(right);
  CStringT sum;
  sum.reserve(first.size() + second.size());
  sum.append(first).append(second);
  return sum;
}

/// A text for passwords, session values and tokens. Every byte that it held is cleared before its
/// memory is freed, and it can't be logged.
class CSensitiveStringT {
 public:
  CSensitiveStringT() = default;
  CSensitiveStringT(const char* text) : CSensitiveStringT(std::string_view(text ? text : "")) {}
  CSensitiveStringT(std::string_view text) { Assign(text); }
  CSensitiveStringT(const std::string& text) { Assign(text); }
  CSensitiveStringT(const CSensitiveStringT& other) { Assign(other.View()); }
  CSensitiveStringT(CSensitiveStringT&& other) noexcept { Swap(other); }
  ~CSensitiveStringT() { Clear(); }

  CSensitiveStringT& operator=(const CSensitiveStringT& other) {
    Assign(other.View());
    return *this;
  }
  CSensitiveStringT& operator=(CSensitiveStringT&& other) noexcept {
    Swap(other);
    return *this;
  }

  void Assign(std::string_view text);
  void Append(std::string_view text);
  void Clear();

  std::string_view View() const { return {GetCData(), m_length}; }
  const char* GetCData() const { return m_bytes ? m_bytes : ""; }
  size_t GetLength() const { return m_length; }
  bool IsEmpty() const { return m_length == 0; }
  bool empty() const { return IsEmpty(); }  // as of any other text

  /// A copy as plain text; the caller decides how long it lives.
  CStringT Reveal() const { return CStringT(View()); }

  friend bool operator==(const CSensitiveStringT& a, const CSensitiveStringT& b) {
    return a.View() == b.View();
  }

 private:
  void Swap(CSensitiveStringT& other) noexcept {
    std::swap(m_bytes, other.m_bytes);
    std::swap(m_length, other.m_length);
    std::swap(m_capacity, other.m_capacity);
  }
  void Reserve(size_t length);

  char* m_bytes = nullptr;  // followed by a 0 byte
  size_t m_length = 0;
  size_t m_capacity = 0;
};

/// Overwrites the text's whole buffer, then empties it.
void Cleanse(std::string& text);

/// Lower-cases ASCII letters in place.
void welm_astr_lwr(std::string& text);

}  // namespace Welm

template <>
struct std::hash<Welm::CStringT> : std::hash<std::string> {};
