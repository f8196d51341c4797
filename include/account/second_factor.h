// The second step of a sign-in: codes by message, one-time passwords, and the user's other devices.
#pragma once

#include <cstdint>

#include "platform/text.h"

struct MFALoginParams_s {
  Welm::CSensitiveStringT mfaToken;  // from the sign-in's result
  Welm::CSensitiveStringT mfaCode;   // as the user has typed it
  int32_t mfaType = 0;               // 1 to 4
};

/// What another device has learned about a sign-in that waits for its approval.
struct OtpNotifyInfo_s {
  Welm::CStringT from;
  Welm::CSensitiveStringT code;
  int32_t stopPolling = 0;  // not 0: nobody asks any more whether it was approved
};

/// Each operation returns false when nothing was sent.
class ISecondFactor {
 public:
  using Text = Welm::CStringT;
  using Secret = Welm::CSensitiveStringT;
  virtual ~ISecondFactor() = default;

  // Codes by message.

  virtual int SendSMSCodeForLogin(const Text& countryCode, const Text& phoneNumber,
                                  Text& requestId) = 0;
  virtual int LoginWithMFACode(const MFALoginParams_s& params) = 0;
  /// Kind 2 reaches the server as 0, kind 3 as 1, and others not at all.
  virtual int MFACode(const Secret& token, int32_t kind, Text& requestId) = 0;

  // One-time passwords.

  virtual int LoginWithOTPCode(const Secret& code, Text& requestId) = 0;
  virtual int RequestResendOTPCode(Text& requestId) = 0;

  // Approval by another device of the user.

  virtual void SetOtpNotifyInfo(const OtpNotifyInfo_s& info) = 0;
  /// An empty code or sender stands for that of `SetOtpNotifyInfo`.
  virtual int RequestOtpNotificationConfirm(int32_t allow, Text& requestId, const Secret& code,
                                            const Text& from) = 0;
  virtual int RequestResendOTPNotification(Text& requestId) = 0;
  /// Waits no longer, and asks for a one-time password in place of the approval.
  virtual int VerifyOtpNotifyByCode() = 0;
  /// Asks whether the sign-in was approved, until there is an answer.
  virtual int RequestCheckOtpNotifyRespond(uint32_t delayMs) = 0;
  virtual void StopOtpNotifyPolling() = 0;
};

class ISecondFactorSink {
 public:
  using Text = Welm::CStringT;
  virtual ~ISecondFactorSink() = default;

  virtual void OnSendSMSCodeForLogin(const Text& /*id*/, int32_t /*code*/) {}
  virtual void OnMFACode(const Text& /*id*/, int32_t /*code*/) {}
  virtual void OnRequestResendOTPCode(const Text& /*id*/, int32_t /*code*/) {}
  virtual void OnRequestOtpNotificationConfirm(const Text& /*id*/, int32_t /*code*/,
                                               const Text& /*resetPasswordUrl*/) {}
  virtual void OnRequestResendOTPNotification(const Text& /*id*/, int32_t /*code*/) {}
  /// After each question. 1246: there is no answer yet.
  virtual void OnRequestCheckOtpNotifyRespond(const Text& /*id*/, int32_t /*code*/) {}
};
