#pragma once

#include "account/oauth.h"
#include "areas/account/account.h"

class OAuth : public virtual IOAuth {
 public:
  explicit OAuth(Account& account);

  bool GenerateCodeVerifierAndChallenge(Secret& verifier, Text& challenge,
                                        Text& escapedChallenge) override;
  bool GenerateRandomUrlSafeString(Text& text, uint32_t length) override;
  std::string Base64UrlEncode(const std::string& bytes) override;
  int RequestOAuthTokenWithCode(const NV_webservice::OAuthLoginParams_s& params,
                                Text& requestId) override;

 private:
  Account& m_account;
};
