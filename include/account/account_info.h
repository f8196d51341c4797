// What the server knows of the signed-in user's account.
#pragma once

#include <cstdint>

#include "platform/text.h"
#include "shared_models.h"

class IAccountInfo {
 public:
  virtual ~IAccountInfo() = default;
  virtual bool GetAccountInfo(Welm::CStringT& requestId) = 0;
};

class IAccountInfoSink {
 public:
  virtual ~IAccountInfoSink() = default;
  /// Null: the reply has no profile.
  virtual void OnGetAccountInfo(const Welm::CStringT& /*id*/, int32_t /*code*/,
                                const UserProfilePtr& /*profile*/) {}
};
