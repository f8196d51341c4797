// The library's own writer follows the locale that a host has set: a Persian one has a decimal
// point of its own.
#include <charconv>
#include <cmath>

#include "platform/json.h"

namespace Welm {
namespace {

void AppendWhole(std::string& json, auto number) {
  char digits[24];
  json.append(digits, std::to_chars(digits, digits + sizeof digits, number).ptr);
}

void AppendText(std::string& json, std::string_view text) {
  constexpr std::string_view kMeant = "\"\\\b\f\n\r\t", kNames = "\"\\bfnrt";
  constexpr char kHex[] = "0123456789abcdef";
  json += '"';
  for (const char c : text) {
    if (const size_t which = kMeant.find(c); which != kMeant.npos) {
      json += {'\\', kNames[which]};
    } else if (uint8_t(c) < ' ') {
      json.append("\\u00") += {kHex[c >> 4], kHex[c & 15]};
    } else {
      json += c;
    }
  }
  json += '"';
}

void Append(std::string& json, const Json::Value& value) {
  switch (value.type()) {
    case Json::nullValue:
      json += "null";
      break;
    case Json::intValue:
      AppendWhole(json, value.asInt64());
      break;
    case Json::uintValue:
      AppendWhole(json, value.asUInt64());
      break;
    case Json::realValue:
      AppendNumber(json, value.asDouble());
      break;
    case Json::booleanValue:
      json += value.asBool() ? "true" : "false";
      break;
    case Json::stringValue: {
      const char *begin, *end;
      value.getString(&begin, &end);
      AppendText(json, {begin, end});
      break;
    }
    case Json::arrayValue:
    case Json::objectValue: {
      const bool isList = value.isArray();
      json += isList ? '[' : '{';
      for (auto at = value.begin(); at != value.end(); ++at) {
        if (at != value.begin()) json += ',';
        if (!isList) {
          const char* end;
          const char* const name = at.memberName(&end);
          AppendText(json, {name, end});
          json += ':';
        }
        Append(json, *at);
      }
      json += isList ? ']' : '}';
    }
  }
}

}  // namespace

void AppendNumber(std::string& json, double number) {
  if (!std::isfinite(number)) {
    json += std::isnan(number) ? "null" : number > 0 ? "1e+9999" : "-1e+9999";
    return;
  }
  char digits[32];
  const char* const end =
      std::to_chars(digits, digits + sizeof digits, number, std::chars_format::general, 17).ptr;
  const std::string_view text(digits, end);
  json += text;
  if (text.find_first_of(".e") == text.npos) json += ".0";
}

std::string WriteJson(const Json::Value& json) {
  std::string text;
  Append(text, json);
  return text;
}

}  // namespace Welm
