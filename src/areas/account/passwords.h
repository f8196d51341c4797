#pragma once

#include "account/passwords.h"
#include "areas/account/account.h"

class Passwords : public virtual IPasswords {
 public:
  explicit Passwords(Account& account);

  bool SendActivationEmail(const Text& firstName, const Text& lastName, const Text& email,
                           Text& requestId) override;
  bool ForgotPassword(const Text& email, Text& requestId) override;
  bool SetPassword(int32_t isReset, const Text& email, const Secret& password, const Secret& code,
                   const Text& firstName, const Text& lastName, Text& requestId) override;

 private:
  HubCore& m_hub;
};
