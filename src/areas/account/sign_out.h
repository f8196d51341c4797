#pragma once

#include "account/sign_out.h"
#include "areas/account/account.h"

class SignOut : public virtual ISignOut {
 public:
  explicit SignOut(Account& account);
  bool Logout(const Welm::CStringT& code, Welm::CStringT& requestId,
              const LogoutDeviceInfo_s* device) override;

 private:
  void ForgetUser();
  void EndWhatWaits();

  Account& m_account;
};
