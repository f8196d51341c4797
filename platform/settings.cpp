#include "platform/settings.h"

#include <map>
#include <mutex>
#include <optional>

#include "platform/host.h"
#include "platform/numbers.h"
#include "platform/stores.h"

namespace Welm {
namespace {

using Key = std::pair<std::string, std::string>;

struct Settings {
  std::mutex mutex;
  std::map<Key, CStringT> changed;  // on top of what the host gave at its start
  std::map<int, CStringT> policies;
};

Settings& All() {
  static Settings& settings = *new Settings;  // lives as long as any thread
  return settings;
}

/// Apart from what the property store holds besides.
std::string StoredSection(const char* section) {
  return std::string("settings.") + section;
}

std::optional<CStringT> FindPolicy(int policy) {
  std::lock_guard lock(All().mutex);
  const auto found = All().policies.find(policy);
  if (found == All().policies.end()) return {};
  return found->second;
}

}  // namespace

bool AppContext::Read(const char* key, CStringT& value, const char* section) const {
  const Key wanted(section, key);
  std::lock_guard lock(All().mutex);
  if (const auto found = All().changed.find(wanted); found != All().changed.end()) {
    value = found->second;
    return true;
  }
  if (const auto found = Host().settings.find(wanted); found != Host().settings.end()) {
    value = found->second;
    return true;
  }
  auto* const store = GetQuroAppPropDataApi();
  return store && store->Read(key, value, StoredSection(section).c_str());
}

bool AppContext::Read(const char* key, int32_t& value, const char* section) const {
  CStringT text;
  return Read(key, text, section) && StringToInt(text, value);
}

void AppContext::Write(const char* key, const CStringT& value, const char* section) {
  std::lock_guard lock(All().mutex);
  All().changed[Key(section, key)] = value;
  if (auto* const store = GetQuroAppPropDataApi()) {
    store->WriteSoon(key, value, StoredSection(section).c_str());
  }
}

AppContext* GetAppContext() {
  static AppContext context;
  return Host().dataFolder.empty() ? nullptr : &context;
}

bool QueryBooleanPolicyValueFromMemory(int policy, bool& value) {
  const auto text = FindPolicy(policy);
  if (!text) return false;
  value = *text == "1" || *text == "true";
  return true;
}

bool QueryIntPolicyValueFromMemory(int policy, int32_t& value) {
  const auto text = FindPolicy(policy);
  return text && StringToInt(*text, value);
}

bool QueryStringPolicyValueFromMemory(int policy, CStringT& value) {
  const auto text = FindPolicy(policy);
  if (text) value = *text;
  return text.has_value();
}

CStringT QueryStringPolicyValueFromMemory(int policy) {
  return FindPolicy(policy).value_or(CStringT());
}

void UpdateUserSettingAsString(int policy, const CStringT& value) {
  SetPolicy(policy, value);
}

void ForgetWrittenSettings() {
  std::lock_guard lock(All().mutex);
  All().changed.clear();
}

void SetPolicy(int policy, const CStringT& value) {
  std::lock_guard lock(All().mutex);
  All().policies[policy] = value;
}

void ClearPolicy(int policy) {
  std::lock_guard lock(All().mutex);
  All().policies.erase(policy);
}

}  // namespace Welm
