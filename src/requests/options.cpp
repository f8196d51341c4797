#include "requests/options.h"

#include <profile.pb.h>

#include <algorithm>

#include "platform/numbers.h"

void ReadOption(const std::string& value, int32_t& target) {
  Welm::StringToInt(value, target);
}

void ReadOption(const std::string& value, uint32_t& target) {
  Welm::StringToUInt(value, target);
}

void Take(const KeyValOptions& options, std::initializer_list<OptionTarget> wanted) {
  for (const auto& option : options) {
    if (!option.has_key() || !option.has_val()) continue;
    const auto target = std::ranges::find(wanted, option.key(), &OptionTarget::Key);
    if (target != wanted.end()) target->Read(option.val());
  }
}

const std::string* FindOption(const KeyValOptions& options, std::string_view key) {
  const auto option =
      std::ranges::find_if(options, [&](const auto& o) { return o.has_key() && o.key() == key; });
  return option != options.end() && option->has_val() ? &option->val() : nullptr;
}
