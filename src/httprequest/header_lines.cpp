#include "httprequest/header_lines.h"

#include <algorithm>

#include "platform/numbers.h"
#include "platform/text.h"

namespace NV_webservice::httprequest {

std::string_view Trimmed(std::string_view text) {
  const auto isBlank = [](char c) { return c == ' ' || c == '\t' || c == '\r' || c == '\n'; };
  while (!text.empty() && isBlank(text.front())) text.remove_prefix(1);
  while (!text.empty() && isBlank(text.back())) text.remove_suffix(1);
  return text;
}

int32_t StatusOf(std::string_view line) {
  const size_t blank = line.find(' ');
  if (!line.starts_with("HTTP/") || blank == line.npos) return 0;
  const std::string_view rest = line.substr(blank + 1);
  int32_t status = 0;
  Welm::ReadNumber(rest.substr(0, rest.find(' ')), status);
  return status;
}

bool IsOneOf(std::string_view name, std::span<const std::string_view> names) {
  return std::ranges::any_of(
      names, [&](std::string_view each) { return Welm::CompareAnyCase(name, each) == 0; });
}

/// These describe the client, the body and the wanted reply.
bool IsForAnybody(std::string_view line) {
  constexpr std::string_view kNames[] = {
      "accept",     "accept-encoding", "content-type",   "expect",           "range",
      "user-agent", "quro-file-path",  "quro-file-size", "quro-file-sha256",
  };
  return IsOneOf(line.substr(0, line.find_first_of(":;")), kNames);
}

bool SplitHeader(std::string_view line, std::string_view& name, std::string_view& value) {
  const size_t colon = line.find(':');
  if (colon == line.npos) return false;
  name = Trimmed(line.substr(0, colon));
  value = Trimmed(line.substr(colon + 1));
  return true;
}

namespace {

/// The value of a line with that name. False for any other line.
bool ReadValue(std::string_view line, std::string_view name, std::string_view& value) {
  const auto isOtherLetter = [](char a, char b) { return (a | 32) != (b | 32); };  // cheap
  if (line.size() <= name.size() || isOtherLetter(line[0], name[0])) return false;
  if (Welm::CompareAnyCase(line.substr(0, name.size()), name) != 0) return false;
  std::string_view found;
  return SplitHeader(line, found, value) && found.size() == name.size();
}

}  // namespace

std::vector<Welm::CStringT> FindHeaders(const std::vector<Welm::CStringT>& lines,
                                        std::string_view name) {
  std::vector<Welm::CStringT> values;
  std::string_view value;
  for (const Welm::CStringT& line : lines) {
    if (!name.empty() && ReadValue(line, name, value)) values.emplace_back(value);
  }
  return values;
}

std::string_view FindHeader(const std::vector<Welm::CStringT>& lines, std::string_view name) {
  std::string_view value;
  for (const Welm::CStringT& line : lines) {
    if (ReadValue(line, name, value)) return value;
  }
  return {};
}

bool FindHeader(const std::vector<Welm::CStringT>& lines, std::string_view name,
                Welm::CStringT& value) {
  std::string_view found;
  for (const Welm::CStringT& line : lines) {
    if (name.empty() || !ReadValue(line, name, found)) continue;
    value = found;
    return true;
  }
  return false;
}

}  // namespace NV_webservice::httprequest
