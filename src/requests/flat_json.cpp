#include "requests/flat_json.h"

#include "httprequest/header_lines.h"

using NV_webservice::httprequest::Trimmed;

namespace {

/// What stands in quotes is whole, and an escaped quote doesn't end it.
size_t FindOutsideQuotes(std::string_view text, char wanted) {
  bool isQuoted = false;
  for (size_t i = 0; i < text.size(); ++i) {
    if (text[i] == '"') isQuoted = !isQuoted;
    if (text[i] == '\\' && isQuoted)
      ++i;
    else if (text[i] == wanted && !isQuoted)
      return i;
  }
  return text.npos;
}

bool IsQuoted(const Welm::CStringT& text) {
  return text.starts_with('"') && text.ends_with('"');
}

/// Without its quotes, unless there is nothing between them.
Welm::CStringT Unquoted(const Welm::CStringT& text) {
  return IsQuoted(text) && text.size() > 2 ? Welm::CStringT(text.substr(1, text.size() - 2)) : text;
}

void Add(std::string_view pair, FlatJson& values) {
  const size_t colon = FindOutsideQuotes(pair, ':');
  if (colon == pair.npos || colon == 0 || colon + 1 == pair.size()) return;
  const Welm::CStringT key = Trimmed(pair.substr(0, colon));
  if (IsQuoted(key)) values[Unquoted(key)] = Unquoted(Trimmed(pair.substr(colon + 1)));
}

}  // namespace

bool ParseFlatJsonObject(FlatJson& values, const Welm::CStringT& text) {
  values.clear();
  if (text.size() < 2 || text.front() != '{' || text.back() != '}') return false;
  std::string_view rest(text);
  rest = rest.substr(1, rest.size() - 2);
  while (!rest.empty()) {
    const size_t comma = FindOutsideQuotes(rest, ',');
    Add(rest.substr(0, comma), values);
    rest.remove_prefix(comma == rest.npos ? rest.size() : comma + 1);
  }
  return true;
}

void GetFlatJsonValue(const FlatJson& values, const Welm::CStringT& key, Welm::CStringT& value) {
  const auto found = values.find(key);
  if (!key.empty() && found != values.end()) value = found->second;
}
