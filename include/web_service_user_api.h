// What concerns the user who is signed in.
#pragma once

#include <cstdint>
#include <vector>

#include "account/captcha.h"
#include "account/lookup.h"
#include "account/oauth.h"
#include "account/second_factor.h"
#include "account/session_keys.h"
#include "account/sign_in.h"
#include "account/sign_out.h"
#include "platform/text.h"

class INVWebServiceUserAPI : public virtual IAccountLookup,
                             public virtual ICaptcha,
                             public virtual IOAuth,
                             public virtual ISecondFactor,
                             public virtual ISessionKeys,
                             public virtual ISignIn,
                             public virtual ISignOut {
 public:
  virtual ~INVWebServiceUserAPI() = default;

  virtual void SetExtraWebURLs(const std::vector<Welm::CStringT>& urls) = 0;

  /// Not 0: requests go to the account's own fixed web server.
  virtual void SetUseStoredServerURL(int32_t flag) = 0;
  virtual int32_t GetNetworkFlag() = 0;
};
