// Signing out.
#pragma once

#include <cstdint>

#include "platform/text.h"

struct LogoutDeviceInfo_s {
  Welm::CStringT deviceId;
  Welm::CStringT resource;
};

class ISignOut {
 public:
  virtual ~ISignOut() = default;
  /// Nothing of the user's stays, whatever comes of the request. `code` and `device` may be empty.
  virtual bool Logout(const Welm::CStringT& code, Welm::CStringT& requestId,
                      const LogoutDeviceInfo_s* device = nullptr) = 0;
};

class ISignOutSink {
 public:
  virtual ~ISignOutSink() = default;
  virtual void OnLogout(const Welm::CStringT& /*id*/, int32_t /*code*/) {}
};
