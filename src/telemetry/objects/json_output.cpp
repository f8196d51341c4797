#include "telemetry/objects/json_output.h"

#include <json/writer.h>

#include <algorithm>
#include <charconv>
#include <string_view>

#include "platform/json.h"

namespace QuroSnowplow {
namespace {

bool IsPlain(std::string_view text) {
  return std::ranges::all_of(text,
                             [](char c) { return c >= ' ' && c <= '~' && c != '"' && c != '\\'; });
}

}  // namespace

void TextOutput::Null() {
  Separate();
  m_target += "null";
}

void TextOutput::Text(const char* text) {
  Separate();
  const std::string_view plain = text;
  if (IsPlain(plain))
    m_target.append("\"").append(plain).append("\"");
  else
    m_target += Json::valueToQuotedString(text);
}

void TextOutput::Boolean(bool value) {
  Separate();
  m_target += value ? "true" : "false";
}

void TextOutput::Integer(long long value) {
  Separate();
  char digits[24];
  m_target.append(digits, std::to_chars(digits, digits + sizeof digits, value).ptr);
}

void TextOutput::Real(double value) {
  Separate();
  Welm::AppendNumber(m_target, value);
}

void TextOutput::BeginList() {
  Separate();
  m_target += '[';
  m_needsComma = false;
}

void TextOutput::EndList() {
  m_target += ']';
  m_needsComma = true;
}

}  // namespace QuroSnowplow
