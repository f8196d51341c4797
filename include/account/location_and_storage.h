// Where the client is, and how much room the user has for recordings in the cloud.
#pragma once

#include "records/account.h"

class ILocationAndStorage {
 public:
  virtual ~ILocationAndStorage() = default;
  virtual bool QueryIPLocation(Welm::CStringT& requestId) = 0;
  virtual bool GetUserCMRStorageInfo(Welm::CStringT& requestId) = 0;
};

class ILocationAndStorageSink {
 public:
  virtual ~ILocationAndStorageSink() = default;
  virtual void OnQueryIPLocation(const Welm::CStringT& /*id*/, int32_t /*code*/,
                                 const IPLocationInfo_s& /*location*/) {}
  virtual void OnGetUserCMRStorageInfo(const Welm::CStringT& /*id*/, int32_t /*code*/,
                                       const CMRStorageInfo_s& /*storage*/) {}
};
