#pragma once

#include "account/profile.h"
#include "areas/account/account.h"
#include "requests/profile_requests.h"

/// False when nothing was sent.
bool AskForOptions(Account& account, const ProfileQuestion& question, Welm::CStringT& requestId);
/// The answer comes like any other to the host.
void AskForOption(Account& account, const char* key);

class Profile : public virtual IProfile {
 public:
  explicit Profile(Account& account);

  bool GetUserProfile(Text& requestId) override;
  bool GetUserProfileAsOptionKeys(Text& requestId, const Texts& userIds, const Texts& optionKeys,
                                  const std::map<Text, Text>& keyValues, int32_t useLocalAddress,
                                  const Text& localAddress) override;
  bool GetUserProfileOptionKeys(Text& requestId, const Texts& userIds, const Texts& optionKeys,
                                int32_t useLocalAddress, const Text& localAddress) override;
  bool GetProfileOptionKey(Text& requestId, const Text& optionKey) override;
  bool GetProfileOptionKeysWithLocalAddress(Text& requestId, const Texts& optionKeys) override;
  bool GetScheduleForUsers(const Texts& userIds, Text& requestId) override;
  bool GetJoinMeetingPolicy(Text& requestId) override;
  void SetStoredText(const Text& bookmarkHash) override {
    m_account.hub.context.m_bookmarkHash = bookmarkHash;
  }

 private:
  Account& m_account;
};
