#include "platform/host_lists.h"

#include <arpa/inet.h>
#include <fnmatch.h>

#include "platform/numbers.h"

namespace {

bool ReadAddress(const std::string& text, uint32_t& address) {
  in_addr parsed;
  if (inet_pton(AF_INET, text.c_str(), &parsed) != 1) return false;
  address = ntohl(parsed.s_addr);
  return true;
}

bool ReadMask(const std::string& text, uint32_t& mask) {
  uint32_t bits;
  if (!Welm::StringToUInt(text, bits)) return ReadAddress(text, mask);
  if (bits > 32) return false;
  mask = bits ? ~uint32_t(0) << (32 - bits) : 0;
  return true;
}

/// Whether any entry matches; blanks around an entry don't count.
template <class Matches>
bool AnyEntry(std::string_view list, char separator, Matches matches) {
  while (!list.empty()) {
    const size_t end = std::min(list.find(separator), list.size());
    Welm::CStringT entry(list.substr(0, end));
    entry.TrimLeft();
    entry.TrimRight();
    if (!entry.empty() && matches(entry)) return true;
    list.remove_prefix(std::min(end + 1, list.size()));
  }
  return false;
}

}  // namespace

bool ipv4_match_mask_list(const std::string& host, std::string_view list, char separator) {
  uint32_t address;
  if (!ReadAddress(host, address)) return false;
  return AnyEntry(list, separator, [&](const std::string& entry) {
    const size_t slash = entry.find('/');
    uint32_t network, mask = ~uint32_t(0);
    if (!ReadAddress(entry.substr(0, slash), network)) return false;
    if (slash != entry.npos && !ReadMask(entry.substr(slash + 1), mask)) return false;
    return (address & mask) == (network & mask);
  });
}

bool regex_match_pattern_list(const std::string& host, std::string_view list, char separator) {
  std::string name = host;
  Welm::welm_astr_lwr(name);  // fnmatch would ask the user's locale
  return AnyEntry(list, separator, [&](std::string entry) {
    Welm::welm_astr_lwr(entry);
    return fnmatch(entry.c_str(), name.c_str(), 0) == 0;
  });
}
