// Settings that the host gives: application settings by key, policies by number.
#pragma once

#include <cstdint>

#include "platform/text.h"

namespace Welm {

/// The section of nearly every key.
constexpr const char* kQuroChatSection = "QuroChat";

/// What is written counts at once. It is kept for the next start, too, and then stands in for
/// settings that the host doesn't give.
class AppContext {
 public:
  /// False, and `value` unchanged, when the setting isn't there.
  bool Read(const char* key, CStringT& value, const char* section = kQuroChatSection) const;
  bool Read(const char* key, int32_t& value, const char* section = kQuroChatSection) const;
  void Write(const char* key, const CStringT& value, const char* section = kQuroChatSection);
};

/// The application's settings; null before the host has started.
AppContext* GetAppContext();

/// Policies: whether one is set, and its value. An empty text that is set differs from none.
bool QueryBooleanPolicyValueFromMemory(int policy, bool& value);
bool QueryIntPolicyValueFromMemory(int policy, int32_t& value);
bool QueryStringPolicyValueFromMemory(int policy, CStringT& value);
/// The same when it doesn't matter; an unset policy is off, or gives an empty text.
inline bool IsPolicyOn(int policy) {
  bool isOn = false;
  return QueryBooleanPolicyValueFromMemory(policy, isOn) && isOn;
}
CStringT QueryStringPolicyValueFromMemory(int policy);

/// Stores a user setting under its policy number.
void UpdateUserSettingAsString(int policy, const CStringT& value);

/// The host's side. With a new start, what it gives counts before what was written earlier.
void ForgetWrittenSettings();
void SetPolicy(int policy, const CStringT& value);
void ClearPolicy(int policy);

}  // namespace Welm
