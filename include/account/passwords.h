// For accounts that nobody is signed in to yet: their activation and their passwords.
#pragma once

#include <cstdint>

#include "platform/text.h"

class IPasswords {
 public:
  using Text = Welm::CStringT;
  using Secret = Welm::CSensitiveStringT;
  virtual ~IPasswords() = default;

  virtual bool SendActivationEmail(const Text& firstName, const Text& lastName, const Text& email,
                                   Text& requestId) = 0;
  virtual bool ForgotPassword(const Text& email, Text& requestId) = 0;
  /// With the code of one of these mails. Success may sign the user in: then OnLoginResult follows.
  virtual bool SetPassword(int32_t isReset, const Text& email, const Secret& password,
                           const Secret& code, const Text& firstName, const Text& lastName,
                           Text& requestId) = 0;
};

class IPasswordsSink {
 public:
  using Text = Welm::CStringT;
  virtual ~IPasswordsSink() = default;

  virtual void OnSendActivationEmail(const Text& /*id*/, int32_t /*code*/) {}
  virtual void OnForgotPassword(const Text& /*id*/, int32_t /*code*/) {}
  virtual void OnSetPassword(const Text& /*id*/, int32_t /*code*/) {}
};
