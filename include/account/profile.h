// The signed-in user's profile, whole or by the keys of its options.
#pragma once

#include <map>

#include "records/account.h"
#include "shared_models.h"

struct ProfileOptionKeysInfo_s : ProfileOptionKeysData {
  UserProfilePtr profile;  // null: the reply has none
};

class IProfile {
 public:
  using Text = Welm::CStringT;
  using Texts = std::vector<Text>;
  virtual ~IProfile() = default;

  virtual bool GetUserProfile(Text& requestId) = 0;

  /// Options of these users, or of the signed-in one. With `useLocalAddress` the server learns the
  /// given address of this device; in place of an empty one, the one that the module knows.
  virtual bool GetUserProfileAsOptionKeys(Text& requestId, const Texts& userIds,
                                          const Texts& optionKeys,
                                          const std::map<Text, Text>& keyValues,
                                          int32_t useLocalAddress, const Text& localAddress) = 0;
  virtual bool GetUserProfileOptionKeys(Text& requestId, const Texts& userIds,
                                        const Texts& optionKeys, int32_t useLocalAddress,
                                        const Text& localAddress) = 0;
  /// Without a key it asks for the whole profile.
  virtual bool GetProfileOptionKey(Text& requestId, const Text& optionKey) = 0;
  virtual bool GetProfileOptionKeysWithLocalAddress(Text& requestId, const Texts& optionKeys) = 0;
  virtual bool GetScheduleForUsers(const Texts& userIds, Text& requestId) = 0;
  virtual bool GetJoinMeetingPolicy(Text& requestId) = 0;

  /// The hash of the bookmarks that the host has: servers send them again when they have changed.
  virtual void SetStoredText(const Text& bookmarkHash) = 0;
};

class IProfileSink {
 public:
  virtual ~IProfileSink() = default;

  /// Null: the reply has no profile.
  virtual void OnGetUserProfile(const Welm::CStringT& /*id*/, int32_t /*code*/,
                                const UserProfilePtr& /*profile*/) {}
  virtual void OnGetUserProfileAsOptionKeys(const Welm::CStringT& /*id*/, int32_t /*code*/,
                                            const ProfileOptionKeysInfo_s& /*info*/) {}
};
