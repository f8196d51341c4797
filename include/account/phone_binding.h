// The phone number that belongs to the account, and which numbers belong to other users.
#pragma once

#include <vector>

#include "chat/phone_contacts.h"

class IPhoneBinding {
 public:
  using Text = Welm::CStringT;
  virtual ~IPhoneBinding() = default;

  /// The server sends a code to the phone. It may ask for a captcha first.
  virtual bool PhoneRegister(const Text& phoneNumber, const Text& countryCode, const Text& deviceId,
                             const Text& captchaCode, Text& requestId) = 0;
  virtual bool PhoneVerifyCode(const Text& phoneNumber, const Text& deviceId, const Text& smsCode,
                               Text& requestId) = 0;
  virtual bool PhoneUnregister(const Text& phoneNumber, const Text& deviceId, Text& requestId) = 0;
  virtual bool PhoneQueryContact(const std::vector<Text>& phoneNumbers, const Text& ownNumber,
                                 const Text& deviceId, Text& requestId) = 0;
};

class IPhoneBindingSink {
 public:
  using Text = Welm::CStringT;
  using Secret = Welm::CSensitiveStringT;
  virtual ~IPhoneBindingSink() = default;

  /// `number` is the server's; the host gives it its meaning.
  virtual void OnPhoneRegister(const Text& /*id*/, int32_t /*code*/, int32_t /*number*/,
                               const Text& /*countryCode*/, const Text& /*phoneNumber*/,
                               const Secret& /*chatToken*/, const Text& /*jid*/) {}
  virtual void OnPhoneVerifyCode(const Text& /*id*/, int32_t /*code*/, const Secret& /*chatToken*/,
                                 const Text& /*jid*/) {}
  virtual void OnPhoneUnregister(const Text& /*id*/, int32_t /*code*/) {}
  virtual void OnPhoneQueryContact(const Text& /*id*/, int32_t /*code*/,
                                   const CMobileMessagerBuddyList& /*buddies*/) {}
};
