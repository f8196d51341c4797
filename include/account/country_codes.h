// The countries that the account may call.
#pragma once

#include <vector>

#include "records/records.h"

class ICountryCodes {
 public:
  virtual ~ICountryCodes() = default;
  virtual bool GetCountryCode(Welm::CStringT& requestId) = 0;
};

class ICountryCodesSink {
 public:
  virtual ~ICountryCodesSink() = default;
  virtual void OnGetCountryCode(const Welm::CStringT& /*id*/, int32_t /*code*/,
                                const std::vector<CountryCodeRecord>& /*countries*/) {}
};
