#pragma once

#include "account/profile_edits.h"
#include "core/hub_core.h"

class ProfileEdits : public virtual IProfileEdits {
 public:
  explicit ProfileEdits(HubCore& hub);

  bool ModifyPMI(uint64_t oldPMI, uint64_t newPMI, Text& requestId) override;
  bool ModifyCountryCode(const Text& country, Text& requestId) override;
  bool ModifyVanityURL(const Text& name, Text& requestId) override;
  bool ModifyPassword(const Secret& oldPassword, const Secret& newPassword,
                      Text& requestId) override;

 private:
  HubCore& m_hub;
};
