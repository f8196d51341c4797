#pragma once

#include "account/country_codes.h"
#include "core/hub_core.h"

class CountryCodes : public virtual ICountryCodes {
 public:
  explicit CountryCodes(HubCore& hub);
  bool GetCountryCode(Welm::CStringT& requestId) override;

 private:
  HubCore& m_hub;
};
