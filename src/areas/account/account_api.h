// All that the host can ask about accounts.
#pragma once

#include "areas/account/captcha.h"
#include "areas/account/lookup.h"
#include "areas/account/oauth.h"
#include "areas/account/second_factor.h"
#include "areas/account/session_keys.h"
#include "areas/account/sign_in.h"
#include "areas/account/sign_out.h"

class AccountApi : protected Account,
                   public AccountLookup,
                   public Captcha,
                   public OAuth,
                   public SecondFactor,
                   public SessionKeys,
                   public SignIn,
                   public SignOut {
 public:
  explicit AccountApi(HubCore& hub)
      : Account(hub),
        AccountLookup(static_cast<Account&>(*this)),
        Captcha(static_cast<Account&>(*this)),
        OAuth(static_cast<Account&>(*this)),
        SecondFactor(static_cast<Account&>(*this)),
        SessionKeys(static_cast<Account&>(*this)),
        SignIn(static_cast<Account&>(*this)),
        SignOut(static_cast<Account&>(*this)) {}
};
