// The library's own reader follows the C++ locale of the process: once a host has set a German one,
// it refuses every text with a fraction.
#include <charconv>
#include <cmath>
#include <exception>
#include <utility>

#include "platform/json.h"

namespace Welm {
namespace {

constexpr int kDeepest = 200;  // hosts may call from threads with a small stack

void AppendUtf8(std::string& text, uint32_t character) {
  if (character < 0x80) {
    text += char(character);
    return;
  }
  constexpr uint8_t kLead[] = {0, 0xC0, 0xE0, 0xF0};
  int rest = character < 0x800 ? 1 : character < 0x10000 ? 2 : 3;
  text += char(kLead[rest] | character >> 6 * rest);
  while (rest-- > 0) text += char(0x80 | (character >> 6 * rest & 0x3F));
}

/// Also takes what people leave in a file: comments, and a comma behind the last element. What
/// follows the value is ignored.
class JsonReader {
 public:
  explicit JsonReader(std::string_view text) : m_at(text.data()), m_end(m_at + text.size()) {
    Accept("\uFEFF");
  }

  bool ReadValue(Json::Value& value, int depth = 1) {
    SkipBlanks();
    if (m_at == m_end || depth > kDeepest) return false;
    switch (*m_at) {
      case '{':
        return ReadObject(value, depth);
      case '[':
        return ReadList(value, depth);
      case '"':
        return ReadText(value);
      case 't':
        value = true;
        return Accept("true");
      case 'f':
        value = false;
        return Accept("false");
      case 'n':
        value = Json::Value();  // of a name that occurs twice, the last value counts
        return Accept("null");
      default:
        return ReadNumber<int64_t>(value) || ReadNumber<uint64_t>(value) ||
               ReadNumber<double>(value) ||
               // too small for a double, which is 0 then
               (ReadNumber<long double, double>(value) && std::isfinite(value.asDouble()));
    }
  }

 private:
  bool ReadObject(Json::Value& value, int depth) {
    value = Json::Value(Json::objectValue);
    ++m_at;
    while (!AcceptMark('}')) {
      std::string_view name;
      if (!ReadText(name)) return false;
      Json::Value& member = *value.demand(name.data(), name.data() + name.size());
      if (!AcceptMark(':') || !ReadValue(member, depth + 1)) return false;
      if (!AcceptMark(',')) return AcceptMark('}');
    }
    return true;
  }

  bool ReadList(Json::Value& value, int depth) {
    value = Json::Value(Json::arrayValue);
    ++m_at;
    while (!AcceptMark(']')) {
      if (!ReadValue(value.append(Json::Value()), depth + 1)) return false;
      if (!AcceptMark(',')) return AcceptMark(']');
    }
    return true;
  }

  bool ReadText(Json::Value& value) {
    std::string_view text;
    if (!ReadText(text)) return false;
    value = Json::Value(text.data(), text.data() + text.size());
    return true;
  }

  /// `text` is good until the next one is read.
  bool ReadText(std::string_view& text) {
    if (!Accept("\"")) return false;
    m_unescaped.clear();
    while (true) {
      const char* const begin = m_at;
      while (m_at != m_end && *m_at != '"' && *m_at != '\\') ++m_at;
      text = {begin, size_t(m_at - begin)};
      if (Accept("\"")) break;
      m_unescaped += text;
      if (!Unescape()) return false;
    }
    if (!m_unescaped.empty()) text = m_unescaped.append(text);
    return true;
  }

  bool Unescape() {
    if (Accept("\\u")) return UnescapeCharacter();
    if (m_end - m_at < 2) return false;
    constexpr std::string_view kNames = "\"\\/bfnrt", kMeant = "\"\\/\b\f\n\r\t";
    const size_t which = kNames.find(m_at[1]);
    if (which == kNames.npos) return false;
    m_unescaped += kMeant[which];
    m_at += 2;
    return true;
  }

  /// Half a character, as in a text that a server has cut, doesn't make the whole reply unreadable.
  bool UnescapeCharacter() {
    constexpr uint32_t kUnreadable = 0xFFFD;
    uint32_t character = 0, second = 0;
    if (!ReadHex(character)) return false;
    if (character >> 10 == 0xD800 >> 10) {
      const char* const behind = m_at;
      if (Accept("\\u") && ReadHex(second) && second >> 10 == 0xDC00 >> 10) {
        character = 0x10000 + ((character & 0x3FF) << 10 | (second & 0x3FF));
      } else {
        m_at = behind;
      }
    }
    AppendUtf8(m_unescaped, character >> 11 == 0xD800 >> 11 ? kUnreadable : character);
    return true;
  }

  bool ReadHex(uint32_t& number) {
    if (m_end - m_at < 4) return false;
    const char* const end = m_at + 4;
    return std::from_chars(std::exchange(m_at, end), end, number, 16).ptr == end;
  }

  /// False when such a number can't hold it.
  template <class Number, class Kept = Number>
  bool ReadNumber(Json::Value& value) {
    const char* const digits = m_at + (*m_at == '-');
    if (digits == m_end || *digits < '0' || *digits > '9') return false;  // "inf", for example
    Number number;
    const auto [end, error] = std::from_chars(m_at, m_end, number);
    const bool goesOn = end != m_end && (*end == '.' || *end == 'e' || *end == 'E');
    if (error != std::errc() || goesOn) return false;
    value = Kept(number);
    m_at = end;
    return true;
  }

  bool Accept(std::string_view word) {
    if (!std::string_view(m_at, m_end - m_at).starts_with(word)) return false;
    m_at += word.size();
    return true;
  }

  /// With the blanks on both sides.
  bool AcceptMark(char mark) {
    SkipBlanks();
    if (m_at == m_end || *m_at != mark) return false;
    ++m_at;
    SkipBlanks();
    return true;
  }

  void SkipBlanks() {
    while (m_at != m_end && *m_at <= '/') {
      if (*m_at == '/') {
        if (!SkipComment()) return;
      } else if (*m_at == ' ' || *m_at == '\n' || *m_at == '\r' || *m_at == '\t') {
        ++m_at;
      } else {
        return;
      }
    }
  }

  bool SkipComment() {
    const std::string_view rest(m_at, m_end - m_at);
    const std::string_view end = rest.starts_with("//") ? "\n" : "*/";
    if (end == "*/" && !rest.starts_with("/*")) return false;
    const size_t at = rest.find(end, 2);
    m_at = at == rest.npos ? m_end : m_at + at + end.size();
    return true;
  }

  const char* m_at;
  const char* const m_end;
  std::string m_unescaped;
};

}  // namespace

bool ParseJson(std::string_view text, Json::Value& json) {
  try {
    Json::Value parsed;
    if (!JsonReader(text).ReadValue(parsed)) return false;
    json = std::move(parsed);
    return true;
  } catch (const std::exception&) {  // the text is larger than the memory
    return false;
  }
}

}  // namespace Welm
