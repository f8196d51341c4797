#include "httprequest/header_lines.h"

#include <strings.h>

namespace NV_webservice::httprequest {

std::string_view Trimmed(std::string_view text) {
  constexpr std::string_view kBlanks = " \t\r\n";
  const size_t start = text.find_first_not_of(kBlanks);
  if (start == text.npos) return {};
  return text.substr(start, text.find_last_not_of(kBlanks) - start + 1);
}

bool SplitHeader(std::string_view line, std::string_view& name, std::string_view& value) {
  const size_t colon = line.find(':');
  if (colon == line.npos) return false;
  name = Trimmed(line.substr(0, colon));
  value = Trimmed(line.substr(colon + 1));
  return true;
}

std::vector<Welm::CStringT> FindHeaders(const std::vector<Welm::CStringT>& lines,
                                        std::string_view name) {
  std::vector<Welm::CStringT> values;
  if (name.empty()) return values;
  for (const Welm::CStringT& line : lines) {
    std::string_view found, value;
    if (!SplitHeader(line, found, value) || found.size() != name.size()) continue;
    if (strncasecmp(found.data(), name.data(), name.size()) == 0) values.emplace_back(value);
  }
  return values;
}

bool FindHeader(const std::vector<Welm::CStringT>& lines, std::string_view name,
                Welm::CStringT& value) {
  const std::vector<Welm::CStringT> values = FindHeaders(lines, name);
  if (values.empty()) return false;
  value = values.front();
  return true;
}

}  // namespace NV_webservice::httprequest
