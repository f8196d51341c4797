#include "platform/capabilities.h"

#include <mutex>
#include <set>

namespace {

struct Capabilities {
  std::mutex mutex;
  std::set<uint32_t> numbers;
  Welm::CStringT text;

  void Rewrite() {
    text.clear();
    if (numbers.empty()) return;
    const size_t digits = (*numbers.rbegin() - 1) / 4 + 1;
    std::string values(digits, 0);
    for (const uint32_t n : numbers) values[digits - 1 - (n - 1) / 4] |= 1 << (n - 1) % 4;
    for (const char value : values) text += "0123456789ABCDEF"[int(value)];
  }
};

Capabilities& All() {
  static Capabilities& capabilities = *new Capabilities;  // lives as long as any thread
  return capabilities;
}

template <class Change>
void ChangeNumbers(Change change) {
  Capabilities& all = All();
  std::lock_guard lock(all.mutex);
  change(all.numbers);
  all.numbers.erase(0);
  all.Rewrite();
}

}  // namespace

void qNetUtils_InitDefaultClientCap(const std::vector<uint32_t>& (*provider)()) {
  ChangeNumbers([&](auto& numbers) { numbers.insert(provider().begin(), provider().end()); });
}

void qNetUtils_InitClientCapCurrent(uint64_t mask) {
  ChangeNumbers([&](auto& numbers) {
    for (uint32_t n = 1; n <= 64; ++n) {
      if (mask >> (n - 1) & 1) numbers.insert(n);
    }
  });
}

void qNetUtils_UnitDefaultClientCap() {
  ChangeNumbers([](auto& numbers) { numbers.clear(); });
}

void qNetUtils_AddCapToClientCapMap(uint32_t capability) {
  if (capability > 4096) return;  // a text of a thousand digits helps nobody
  ChangeNumbers([&](auto& numbers) { numbers.insert(capability); });
}

void qNetUtils_RemoveCapFromClientCapMap(uint32_t capability) {
  ChangeNumbers([&](auto& numbers) { numbers.erase(capability); });
}

Welm::CStringT qNetUtils_GetDefaultClientCap(int) {
  std::lock_guard lock(All().mutex);
  return All().text;
}

Welm::CStringT WithoutCapability(Welm::CStringT capabilities, uint32_t number) {
  constexpr std::string_view kDigits = "0123456789ABCDEF";
  const size_t place = (number - 1) / 4;  // from the right
  if (number == 0 || place >= capabilities.size()) return capabilities;
  char& digit = capabilities[capabilities.size() - 1 - place];
  const size_t value = kDigits.find(digit);
  if (value != kDigits.npos) digit = kDigits[value & ~(size_t(1) << (number - 1) % 4)];
  return capabilities;
}
