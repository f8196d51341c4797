// What the user changes in his own account.
#pragma once

#include <cstdint>

#include "platform/text.h"
#include "shared_models.h"

struct PMIChangeInfo_s {
  MeetingItemPtr meetingItem;  // the changed meeting; null: the reply has none
};

class IProfileEdits {
 public:
  using Text = Welm::CStringT;
  using Secret = Welm::CSensitiveStringT;
  virtual ~IProfileEdits() = default;

  /// The number of the user's personal meeting.
  virtual bool ModifyPMI(uint64_t oldPMI, uint64_t newPMI, Text& requestId) = 0;
  /// Where he usually calls in from.
  virtual bool ModifyCountryCode(const Text& country, Text& requestId) = 0;
  virtual bool ModifyVanityURL(const Text& name, Text& requestId) = 0;
  virtual bool ModifyPassword(const Secret& oldPassword, const Secret& newPassword,
                              Text& requestId) = 0;
};

class IProfileEditsSink {
 public:
  using Text = Welm::CStringT;
  virtual ~IProfileEditsSink() = default;

  enum ProfileField : int32_t { kOtherField, kCallInCountry, kVanityURL, kPassword };

  virtual void OnModifyPMI(const Text& /*id*/, int32_t /*code*/, const PMIChangeInfo_s& /*info*/) {}
  /// `value` is what the server says now; of a password, the new web token; of a refusal, why.
  virtual void OnModifyProfileField(const Text& /*id*/, int32_t /*code*/, int32_t /*field*/,
                                    const Text& /*value*/) {}
};
