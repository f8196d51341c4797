// Signing in, in every way that there is, and signing up.
#pragma once

#include "records/sign_in.h"
#include "shared_models.h"

/// How the user's account came to be: 0: Facebook; 11: phone; 24: OAuth; 101: single sign-on; 28 is
/// the server's own. Others count as 100.
using QuroSnsType = int32_t;

/// What another service has said about the user.
namespace NV_webservice {
struct OAuthLoginParams_s {
  Welm::CStringT appId;
  Welm::CStringT openId;
  Welm::CSensitiveStringT accessToken;
  int32_t snsType = 0;  // 24: OAuth; to exchange a code also 27: Microsoft
  Welm::CStringT pn;
  Welm::CStringT smsCode;
  Welm::CStringT code;
  Welm::CStringT birthday;
  Welm::CSensitiveStringT idToken;
  Welm::CStringT qsToken;
  Welm::CStringT backUrl;
  int32_t encryptAccessToken = 0;  // not 0: the exchange of a code sends the access token, too
};
}  // namespace NV_webservice

struct QHLoginParam_s {
  int32_t loginType = 0;  // 1: a room system
  Welm::CStringT deviceId;
};

/// What servers learn about the client's policies with every sign-in.
struct LpVOpVValues_s {
  Welm::CStringT lpV, opV;
};

struct LoginResult_s : LoginResultData {
  UserProfilePtr profile;  // null: the reply has none
};

/// Each operation returns 0 when nothing was sent, and then no sink is called: something that it
/// needs is empty, or the deployment file names no web server. `domain` takes that one's place; it
/// may be empty, as may be `roomEmail`. It is the user's own choice, never that of a link: what its
/// server answers may name the web server from then on.
class ISignIn {
 public:
  using Text = Welm::CStringT;
  using Secret = Welm::CSensitiveStringT;
  virtual ~ISignIn() = default;

  /// One of `smsCode` and `password` is needed.
  struct LoginPhoneParams_s {
    Text smsCode;
    Secret password;
    Text phoneNumber;
    Text countryCode;
    Text birthday;
  };

  virtual int Signup(const Text& firstName, const Text& lastName, const Text& email,
                     const Text& unused1, const Text& unused2, Text& requestId,
                     const Text& birthday) = 0;

  /// `fromSignUp` not 0: right after `Signup`.
  virtual int Login(const Text& email, const Secret& password, const Text& domain,
                    const Text& roomEmail, int32_t fromSignUp, Text& requestId) = 0;
  virtual int LoginQuroWithToken(const Secret& token, const Text& roomEmail, Text& requestId,
                                 const Text& domain, QuroSnsType type) = 0;
  virtual int LoginQuroWithPhone(const LoginPhoneParams_s& params, Text& requestId) = 0;
  virtual int LoginWithOAuthToken(const NV_webservice::OAuthLoginParams_s& params,
                                  Text& requestId) = 0;
  /// Of a room system.
  virtual int Login(const QHLoginParam_s& params, Text& requestId) = 0;
  /// A launch token and its code verifier may take the place of the access token, here and below.
  virtual int LoginWithFB(const Secret& accessToken, const Text& domain, Text& requestId,
                          int32_t agreed, const Text& roomEmail, const Secret& launchToken,
                          const Secret& codeVerifier) = 0;
  virtual int LoginWithGoogleWithOAuth(const Secret& accessToken, const Text& email,
                                       const Text& roomEmail, Text& requestId, int32_t agreed,
                                       const Text& domain, const Secret& launchToken,
                                       const Secret& codeVerifier) = 0;
  virtual int LoginWithSSOToken(const Secret& token, Text& requestId, const Text& roomEmail,
                                const Secret& launchToken, const Secret& codeVerifier,
                                const Text& domain) = 0;
  virtual int LoginWithASToken(const Secret& token, Text& requestId) = 0;
  virtual int LoginWithDeviceID(const Text& deviceId, Text& requestId) = 0;
  virtual int LoginMicrosoft(const Secret& token, Text& requestId) = 0;

  /// Further servers, for sign-ins with a token of Quro, OAuth, Facebook, Google or SSO.
  virtual void SetLoginUrlMarkers(const std::vector<Text>& servers) = 0;
  virtual void SetLpVOpVValues(const LpVOpVValues_s& values) = 0;
};

class ISignInSink {
 public:
  using Text = Welm::CStringT;
  virtual ~ISignInSink() = default;

  virtual void OnSignup(const Text& /*id*/, int32_t /*code*/) {}
  /// Once for each sign-in, unless the host signs out meanwhile, and once more when another device
  /// has approved it.
  virtual void OnLoginResult(const LoginResult_s& /*result*/) {}
  /// After the result, unless the server has set its flag, or the host signs out within that call.
  virtual void OnLoginReplyHandled() {}
  /// Kind 1: `info` begins with the link to a meeting; 2: how the user reaches the platform for
  /// employees.
  virtual void OnUserInfoRecordChanged(const Text& /*userId*/, int32_t /*kind*/,
                                       const FrenloAuthInfo& /*info*/) {}
};
