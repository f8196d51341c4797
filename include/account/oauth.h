// What signing in through other services needs beside the sign-in itself.
#pragma once

#include <string>

#include "account/sign_in.h"

struct OAuthTokenInfo_s {
  Welm::CSensitiveStringT accessToken;
  Welm::CStringT displayName;
  Welm::CStringT pictureUrl;
  Welm::CStringT openId;
  int32_t isNewUser = 0;
};

class IOAuth {
 public:
  using Text = Welm::CStringT;
  using Secret = Welm::CSensitiveStringT;
  virtual ~IOAuth() = default;

  /// Whoever shows the verifier later is the one who has shown the challenge before.
  virtual bool GenerateCodeVerifierAndChallenge(Secret& verifier, Text& challenge,
                                                Text& escapedChallenge) = 0;
  /// So many letters, digits, "-" and "_".
  virtual bool GenerateRandomUrlSafeString(Text& text, uint32_t length) = 0;
  virtual std::string Base64UrlEncode(const std::string& bytes) = 0;

  /// Exchanges the code that another service has given for the user's account there.
  virtual int RequestOAuthTokenWithCode(const NV_webservice::OAuthLoginParams_s& params,
                                        Text& requestId) = 0;
};

class IOAuthSink {
 public:
  virtual ~IOAuthSink() = default;
  virtual void OnRequestOAuthTokenWithCode(const Welm::CStringT& /*id*/, int32_t /*code*/,
                                           const OAuthTokenInfo_s& /*info*/) {}
};
