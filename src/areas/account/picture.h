#pragma once

#include "account/picture.h"
#include "core/hub_core.h"

class Picture : public virtual IPicture {
 public:
  explicit Picture(HubCore& hub);

  bool UserUploadPicture(const Text& path, Text& requestId) override;
  bool UserUpdateProfile(const Text& firstName, const Text& lastName, const Text& displayName,
                         const Text& source, Text& requestId) override;
  bool UpdateMmzRegion(const Text& region, Text& requestId) override;

 private:
  HubCore& m_hub;
};
