// Inviting people to chat, and the user's personal audio conferences.
#pragma once

#include <cstdint>

#include "platform/text.h"

class IBuddyInvitation {
 public:
  virtual ~IBuddyInvitation() = default;
  virtual bool AddBuddyByEmail(const Welm::CStringT& email, Welm::CStringT& requestId) = 0;
  virtual bool GetUserPACInfo(Welm::CStringT& requestId) = 0;
};

class IBuddyInvitationSink {
 public:
  virtual ~IBuddyInvitationSink() = default;
  virtual void OnAddBuddyByEmail(const Welm::CStringT& /*id*/, int32_t /*code*/,
                                 const Welm::CStringT& /*buddyJid*/) {}
  /// `reply` is the whole message in Base64.
  virtual void OnGetUserPACInfo(const Welm::CStringT& /*id*/, int32_t /*code*/,
                                const Welm::CStringT& /*reply*/) {}
};
