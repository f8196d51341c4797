// The requests that sign a user in, one chain for each way. They all go to one address, and the
// kind of the sign-in stands in its query.
#pragma once

#include "account/second_factor.h"
#include "account/sign_in.h"
#include "requests/draft.h"

struct LoginDeviceParams_s {
  Welm::CStringT pn, deviceId, roomEmail, hashMacAddress;
};
LoginDeviceParams_s FillLoginDeviceParams(CNVWebServiceContext& context,
                                          const Welm::CStringT& roomEmail = {});

/// Where a sign-in goes, and what it comes from.
struct SignInPlace {
  CNVWebServiceContext& context;
  LoginDeviceParams_s device;
  Welm::CStringT server;  // empty: the usual one
};

/// A launch token counts only with its code verifier.
struct SignInTokens {
  Welm::CSensitiveStringT access, launch, codeVerifier;

  bool AreMissing() const {
    return access.IsEmpty() && (launch.IsEmpty() || codeVerifier.IsEmpty());
  }
};

/// What servers want to know of a device before they let it in.
Draft& AddCommonLoginParams(Draft& draft, const SignInPlace& at);

/// What the host calls "mid".
Welm::CStringT MidOf(const CNVWebServiceContext& context);

/// Accounts of the government stay on its own server.
Welm::CStringT ServerForSSO(CNVWebServiceContext& context, const Welm::CStringT& server);

RequestPtr CreateLoginRequest(const SignInPlace& at, const Welm::CStringT& email,
                              const Welm::CSensitiveStringT& password, bool fromSignUp);
RequestPtr CreateLoginWithTokenRequest(const SignInPlace& at, const Welm::CSensitiveStringT& token,
                                       QuroSnsType type);
RequestPtr CreateLoginWithSSOTokenRequest(const SignInPlace& at, const SignInTokens& tokens,
                                          const Welm::CSensitiveStringT& asToken);
RequestPtr CreateLoginWithFBRequest(const SignInPlace& at, const SignInTokens& tokens, bool agreed);
RequestPtr CreateLoginWithGoogleRequest(const SignInPlace& at, const SignInTokens& tokens,
                                        const Welm::CStringT& email, bool agreed);
RequestPtr CreateLoginMicrosoftRequest(const SignInPlace& at, const Welm::CSensitiveStringT& token);
RequestPtr CreateLoginWithOAuthTokenRequest(const SignInPlace& at,
                                            const NV_webservice::OAuthLoginParams_s& p);
RequestPtr CreateLoginWithPhoneRequest(const SignInPlace& at, const ISignIn::LoginPhoneParams_s& p);
RequestPtr CreateLoginWithDeviceIDRequest(const SignInPlace& at);
RequestPtr CreateLoginWithMFACodeRequest(const SignInPlace& at, const MFALoginParams_s& p);
RequestPtr CreateLoginWithOTPCodeRequest(const SignInPlace& at, const Welm::CSensitiveStringT& code,
                                         const Welm::CSensitiveStringT& token);
RequestPtr CreateQHLoginRequest(CNVWebServiceContext& context, const QHLoginParam_s& p,
                                const Welm::CStringT& server);
