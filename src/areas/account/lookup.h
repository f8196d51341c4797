#pragma once

#include "account/lookup.h"
#include "areas/account/account.h"

class AccountLookup : public virtual IAccountLookup {
 public:
  explicit AccountLookup(Account& account);
  int QuerySSOVanityURL(const Welm::CStringT& email, Welm::CStringT& requestId) override;

 private:
  void OnRouted(Account::CHttpRequest& request, bool failed, const Welm::CStringT& email);
  bool AskForVanityURL(const Welm::CStringT& email);

  Account& m_account;
};
