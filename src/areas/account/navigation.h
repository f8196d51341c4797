#pragma once

#include "account/navigation.h"
#include "core/hub_core.h"

class Navigation : public virtual INavigation {
 public:
  explicit Navigation(HubCore& hub);
  int SubmitNavIconList(const Welm::CStringT& icons, int32_t reset) override;

 private:
  HubCore& m_hub;
};
