// All that the host can ask about accounts.
#pragma once

#include "areas/account/account_calls.h"
#include "areas/account/captcha.h"
#include "areas/account/lookup.h"
#include "areas/account/oauth.h"
#include "areas/account/passwords.h"
#include "areas/account/profile.h"
#include "areas/account/second_factor.h"
#include "areas/account/session_keys.h"
#include "areas/account/sign_in.h"
#include "areas/account/sign_out.h"

class AccountApi : protected Account,
                   public AccountCalls,
                   public AccountLookup,
                   public Captcha,
                   public OAuth,
                   public Passwords,
                   public Profile,
                   public SecondFactor,
                   public SessionKeys,
                   public SignIn,
                   public SignOut {
 public:
  explicit AccountApi(HubCore& hub) : AccountApi(hub, *this) {}

 private:
  AccountApi(HubCore& hub, Account& account)
      : Account(hub),
        AccountCalls(hub),
        AccountLookup(account),
        Captcha(account),
        OAuth(account),
        Passwords(account),
        Profile(account),
        SecondFactor(account),
        SessionKeys(account),
        SignIn(account),
        SignOut(account) {}
};
