#pragma once

#include "account/buddy_invitation.h"
#include "core/hub_core.h"

class BuddyInvitation : public virtual IBuddyInvitation {
 public:
  explicit BuddyInvitation(HubCore& hub);
  bool AddBuddyByEmail(const Welm::CStringT& email, Welm::CStringT& requestId) override;
  bool GetUserPACInfo(Welm::CStringT& requestId) override;

 private:
  HubCore& m_hub;
};
