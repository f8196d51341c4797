#pragma once

#include "account/sign_out.h"
#include "areas/account/account.h"

/// The user leaves, and with him all that is known of him and whatever waits. Returns the number of
/// the first request that belongs to the next one.
int64_t ForgetUser(Account& account);

class SignOut : public virtual ISignOut {
 public:
  explicit SignOut(Account& account);
  bool Logout(const Welm::CStringT& code, Welm::CStringT& requestId,
              const LogoutDeviceInfo_s* device) override;

 private:
  Account& m_account;
};
