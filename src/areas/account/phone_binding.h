#pragma once

#include "account/phone_binding.h"
#include "core/hub_core.h"

class PhoneBinding : public virtual IPhoneBinding {
 public:
  explicit PhoneBinding(HubCore& hub);

  bool PhoneRegister(const Text& phoneNumber, const Text& countryCode, const Text& deviceId,
                     const Text& captchaCode, Text& requestId) override;
  bool PhoneVerifyCode(const Text& phoneNumber, const Text& deviceId, const Text& smsCode,
                       Text& requestId) override;
  bool PhoneUnregister(const Text& phoneNumber, const Text& deviceId, Text& requestId) override;
  bool PhoneQueryContact(const std::vector<Text>& phoneNumbers, const Text& ownNumber,
                         const Text& deviceId, Text& requestId) override;

 private:
  HubCore& m_hub;
};
