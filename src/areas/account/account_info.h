#pragma once

#include "account/account_info.h"
#include "core/hub_core.h"

class AccountInfo : public virtual IAccountInfo {
 public:
  explicit AccountInfo(HubCore& hub);
  bool GetAccountInfo(Welm::CStringT& requestId) override;

 private:
  HubCore& m_hub;
};
