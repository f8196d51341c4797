// What the engine asks the hub about its own web addresses.
#pragma once

#include <vector>

#include "platform/text.h"

namespace NV_webservice::httprequest {

class IWebAddresses {
 public:
  virtual ~IWebAddresses() = default;
  /// The address of the product's web site, such as "https://w.example".
  virtual Welm::CStringT GetWebAddress() = 0;
  /// Further sites whose links count as own ones.
  virtual const std::vector<Welm::CStringT>& GetOwnOrigins() = 0;
};

}  // namespace NV_webservice::httprequest
