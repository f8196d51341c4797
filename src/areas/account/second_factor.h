#pragma once

#include "account/second_factor.h"
#include "areas/account/account.h"

/// Asks until there is an answer. False without somebody to ask about.
bool AskWhetherApproved(Account& account, int32_t delayMs);

class SecondFactor : public virtual ISecondFactor {
 public:
  explicit SecondFactor(Account& account);

  int SendSMSCodeForLogin(const Text& countryCode, const Text& phoneNumber,
                          Text& requestId) override;
  int LoginWithMFACode(const MFALoginParams_s& params) override;
  int MFACode(const Secret& token, int32_t kind, Text& requestId) override;

  int LoginWithOTPCode(const Secret& code, Text& requestId) override;
  int RequestResendOTPCode(Text& requestId) override;

  void SetOtpNotifyInfo(const OtpNotifyInfo_s& info) override;
  int RequestOtpNotificationConfirm(int32_t allow, Text& requestId, const Secret& code,
                                    const Text& from) override;
  int RequestResendOTPNotification(Text& requestId) override;
  int VerifyOtpNotifyByCode() override;
  int RequestCheckOtpNotifyRespond(uint32_t delayMs) override {
    return AskWhetherApproved(m_account, int32_t(delayMs));
  }
  void StopOtpNotifyPolling() override { State().stopsPolling = true; }

 private:
  using CHttpRequest = Account::CHttpRequest;

  SignInState& State() { return m_account.signIn; }
  void ReadOtpToken(CHttpRequest& request, bool failed);
  void ReadAnswer(CHttpRequest& request, bool failed);
  void AskAgain(const CHttpRequest& request);

  Account& m_account;
};
