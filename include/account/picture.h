// The user's picture and names.
#pragma once

#include <cstdint>

#include "platform/text.h"
#include "shared_models.h"

class IPicture {
 public:
  using Text = Welm::CStringT;
  virtual ~IPicture() = default;

  virtual bool UserUploadPicture(const Text& path, Text& requestId) = 0;
  /// A first or a last name is needed. `source` tells the server who asks, and may be empty.
  virtual bool UserUpdateProfile(const Text& firstName, const Text& lastName,
                                 const Text& displayName, const Text& source, Text& requestId) = 0;
  virtual bool UpdateMmzRegion(const Text& region, Text& requestId) = 0;
};

/// The profile is null when the reply has none.
class IPictureSink {
 public:
  using Text = Welm::CStringT;
  virtual ~IPictureSink() = default;

  /// Without a reply to read, the path is empty.
  virtual void OnUserUploadPicture(const Text& /*id*/, const Text& /*path*/, int32_t /*code*/,
                                   const UserProfilePtr& /*profile*/) {}
  virtual void OnUserUpdateProfile(const Text& /*id*/, int32_t /*code*/,
                                   const UserProfilePtr& /*profile*/) {}
};
