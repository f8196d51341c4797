#pragma once

#include "account/user_api.h"
#include "core/hub_core.h"

class UserApi : public virtual IUserApi {
 public:
  explicit UserApi(HubCore& hub) : m_hub(hub) {}

  Text GetUserAPIServerURL(int32_t alternate) override {
    return m_hub.context.GetUserAPIServerURL(alternate);
  }
  Text GetUserAPIServerURL2() override { return m_hub.context.GetUserAPIServerURL2(); }
  void SetCookies(const Text& cookies) override;
  Text GetCookieString() override { return m_hub.context.GetCookieString(); }
  void SetUserSessionFlag(int32_t flag) override;

 private:
  HubCore& m_hub;
};
