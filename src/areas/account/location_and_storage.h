#pragma once

#include "account/location_and_storage.h"
#include "core/hub_core.h"

class LocationAndStorage : public virtual ILocationAndStorage {
 public:
  explicit LocationAndStorage(HubCore& hub);
  bool QueryIPLocation(Welm::CStringT& requestId) override;
  bool GetUserCMRStorageInfo(Welm::CStringT& requestId) override;

 private:
  HubCore& m_hub;
};
