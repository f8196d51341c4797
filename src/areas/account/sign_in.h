#pragma once

#include "areas/account/account.h"
#include "areas/account/sign_in_requests.h"

class SignIn : public virtual ISignIn {
 public:
  explicit SignIn(Account& account);

  int Signup(const Text& firstName, const Text& lastName, const Text& email, const Text& unused1,
             const Text& unused2, Text& requestId, const Text& birthday) override;

  int Login(const Text& email, const Secret& password, const Text& domain, const Text& roomEmail,
            int32_t fromSignUp, Text& requestId) override;
  int LoginQuroWithToken(const Secret& token, const Text& roomEmail, Text& requestId,
                         const Text& domain, QuroSnsType type) override;
  int LoginQuroWithPhone(const LoginPhoneParams_s& params, Text& requestId) override;
  int LoginWithOAuthToken(const NV_webservice::OAuthLoginParams_s& params,
                          Text& requestId) override;
  int Login(const QHLoginParam_s& params, Text& requestId) override;
  int LoginWithFB(const Secret& accessToken, const Text& domain, Text& requestId, int32_t agreed,
                  const Text& roomEmail, const Secret& launchToken,
                  const Secret& codeVerifier) override;
  int LoginWithGoogleWithOAuth(const Secret& accessToken, const Text& email, const Text& roomEmail,
                               Text& requestId, int32_t agreed, const Text& domain,
                               const Secret& launchToken, const Secret& codeVerifier) override;
  int LoginWithSSOToken(const Secret& token, Text& requestId, const Text& roomEmail,
                        const Secret& launchToken, const Secret& codeVerifier,
                        const Text& domain) override;
  int LoginWithASToken(const Secret& token, Text& requestId) override;
  int LoginWithDeviceID(const Text& deviceId, Text& requestId) override;
  int LoginMicrosoft(const Secret& token, Text& requestId) override;

  void SetLoginUrlMarkers(const std::vector<Text>& servers) override {
    m_account.furtherServers = servers;
  }
  void SetLpVOpVValues(const LpVOpVValues_s& values) override;

 private:
  using PlainRace = Account::PlainRace;

  /// At the usual server, or at `server`.
  PlainRace Ways(const Text& server = {}) const;
  /// Also at the further servers that the host knows.
  PlainRace Everywhere(const Text& server = {}) const;
  SignInPlace At(const Text& server, const Text& roomEmail = {});
  int Race(Text& requestId, const PlainRace& ways, const Account::RequestMaker& make);

  Account& m_account;
};
