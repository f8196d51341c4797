#include "areas/account/profile.h"

#include <response.pb.h>

#include "areas/account/profile_options.h"
#include "areas/account/signed_in_profile.h"

namespace {

constexpr int32_t kProfile = 67;

constexpr ClassicRow kCalls[] = {{kProfile, "NVWS::RDF_GetUserProfile", kProfileConduct,
                                  TellProfile<&INVWebServiceSink::OnGetUserProfile>}};

}  // namespace

/// Without a key the reply is a whole profile, and read as such.
bool AskForOptions(Account& account, const ProfileQuestion& question, Welm::CStringT& requestId) {
  const int32_t type = question.optionKeys.empty() ? kProfile : kProfileOptions;
  if (!Submit(account.hub, requestId, AskForProfile(account.hub, question, type).Keep(question))) {
    return false;
  }
  CWelmPerfTelemetry::AddPerfTelemetryStartWithID(kProfileOptionsMeasure, {}, requestId);
  return true;
}

void AskForOption(Account& account, const char* key) {
  Welm::CStringT requestId;
  AskForOptions(account, {.optionKeys = {key}}, requestId);
}

Profile::Profile(Account& account) : m_account(account) {
  AddCalls(account.hub, kCalls);
  account.hub.completions.Add(kProfileOptions,
                              [&account](Account::CHttpRequest& request, bool failed) {
                                ReadProfileOptions(account, request, failed);
                              });
}

bool Profile::GetUserProfile(Text& requestId) {
  return Submit(m_account.hub, requestId, AskForProfile(m_account.hub, {}, kProfile));
}

bool Profile::GetUserProfileAsOptionKeys(Text& requestId, const Texts& userIds,
                                         const Texts& optionKeys,
                                         const std::map<Text, Text>& keyValues,
                                         int32_t useLocalAddress, const Text& localAddress) {
  const Text& known = localAddress.empty() ? m_account.hub.localAddress : localAddress;
  return AskForOptions(m_account,
                       {.optionKeys = optionKeys,
                        .userIds = userIds,
                        .keyValues = keyValues,
                        .localAddress = useLocalAddress ? known : Text()},
                       requestId);
}

bool Profile::GetUserProfileOptionKeys(Text& requestId, const Texts& userIds,
                                       const Texts& optionKeys, int32_t useLocalAddress,
                                       const Text& localAddress) {
  return Profile::GetUserProfileAsOptionKeys(requestId, userIds, optionKeys, {}, useLocalAddress,
                                             localAddress);
}

bool Profile::GetProfileOptionKey(Text& requestId, const Text& optionKey) {
  return AskForOptions(m_account, {.optionKeys = optionKey.empty() ? Texts() : Texts{optionKey}},
                       requestId);
}

bool Profile::GetProfileOptionKeysWithLocalAddress(Text& requestId, const Texts& optionKeys) {
  return Profile::GetUserProfileOptionKeys(requestId, {}, optionKeys, 1, {});
}

bool Profile::GetScheduleForUsers(const Texts& userIds, Text& requestId) {
  return AskForOptions(m_account, {.optionKeys = {"ScheduleFor"}, .userIds = userIds}, requestId);
}

bool Profile::GetJoinMeetingPolicy(Text& requestId) {
  return AskForOptions(m_account, {.optionKeys = {"join_meeting_policy"}}, requestId);
}
