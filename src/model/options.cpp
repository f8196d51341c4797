#include "model/options.h"

#include <profile.pb.h>

#include <algorithm>

#include "platform/numbers.h"
#include "serialize/utf8.h"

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

void ForEachOption(
    const KeyValOptions& options,
    const std::function<void(const std::string& key, const std::string& value)>& use) {
  for (const auto& option : options) {
    if (option.has_key() && option.has_val()) use(option.key(), option.val());
  }
}

void AddOption(KeyValOptions* options, const std::string& key, const std::string& value) {
  auto& option = *options->Add();
  option.set_key(Utf8(key));
  option.set_val(Utf8(value));
}
