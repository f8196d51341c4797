// What concerns the user who is signed in.
#pragma once

#include <cstdint>
#include <vector>

#include "platform/text.h"

class INVWebServiceUserAPI {
 public:
  virtual ~INVWebServiceUserAPI() = default;

  virtual void SetExtraWebURLs(const std::vector<Welm::CStringT>& urls) = 0;

  /// Not 0: requests go to the account's own fixed web server.
  virtual void SetUseStoredServerURL(int32_t flag) = 0;
  virtual int32_t GetNetworkFlag() = 0;
};
