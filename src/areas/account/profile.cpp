#include "areas/account/profile.h"

#include <response.pb.h>

#include <algorithm>

#include "areas/account/sign_in_data.h"
#include "areas/account/signed_in_profile.h"
#include "model/options.h"
#include "platform/numbers.h"
#include "records/account_proto.h"
#include "telemetry/quro_perfmetrics.h"

using com::norvane::webapp::proto::Response;
using Sink = INVWebServiceSink;
using Text = Welm::CStringT;

namespace {

constexpr int32_t kProfile = 67, kProfileOptions = 68;
constexpr Welm::PerfEvent kProfileOptionsMeasure{
    .fetch = e_quro_perfmetrics_Perfmetrics_fetch_event_request_optionkeys};

constexpr ClassicRow kCalls[] = {
    {kProfile, "NVWS::RDF_GetUserProfile", kProfileConduct, TellProfile<&Sink::OnGetUserProfile>}};
constexpr ClassicRow kOptionsCall{.type = kProfileOptions,
                                  .label = "request_optionkeys",
                                  .conduct = {.badStatus = Notice::After,
                                              .unreadable = Notice::After,
                                              .refused = Notice::After,
                                              .isSentAgain = true},
                                  .event = kProfileOptionsMeasure};

// Which passwords a host's meetings may have.

struct PasswordRule {
  const char* name;
  int64_t bit;
  int32_t least, most;  // of its value; 0: it is a truth value
};
/// "alpabetrule" is the server's own spelling.
constexpr PasswordRule kPasswordRules[] = {
    {"onlynumberrule", 0x01, 0, 0},   {"lengthrule", 0x02, 4, 10}, {"alpabetrule", 0x04, 0, 0},
    {"numberrule", 0x08, 0, 0},       {"specialrule", 0x10, 0, 0}, {"combinerule", 0x20, 0, 0},
    {"consecutiverule", 0x40, 1, 10},
};

bool IsSet(const PasswordRule& rule, const Text& value) {
  if (!rule.most) return value == "true" || value == "1";
  int32_t number = 0;
  Welm::StringToInt(value, number);
  return number >= rule.least && number <= rule.most;
}

int64_t ReadPasswordRules(const CNVUserProfile& profile) {
  int64_t bits = 0;
  for (const auto& option : profile.GetKeyValOptions2()) {
    Text name = option.key.value;
    Welm::welm_astr_lwr(name);
    for (const PasswordRule& rule : kPasswordRules) {
      if (name == rule.name && IsSet(rule, option.val.value)) bits |= rule.bit;
    }
  }
  return bits;
}

/// What an earlier reply has said about somebody stays when this one doesn't say it again.
void ReadBossProfiles(Account& account, const Response& reply, std::vector<AltHostInfo_s>& hosts) {
  for (int i = 0; i < reply.althosts_size(); ++i) {
    if (!reply.althosts(i).has_bossprofile()) continue;
    auto& profile = account.hub.user.bossProfiles[hosts[i].id];
    if (!profile) profile = std::make_shared<CNVUserProfile>();
    profile->ReadFromProto(reply.althosts(i).bossprofile());
    profile->ruleBits = ReadPasswordRules(*profile);
    hosts[i].bossProfile = profile;
  }
}

void ReadInfo(Account& account, const Response& reply, ProfileOptionKeysInfo_s& r) {
  FromProtoToData(reply, static_cast<ProfileOptionKeysData&>(r));
  const auto profile = MakeProfile(reply);
  if (profile && reply.has_maximumdialincountry()) {
    ApplyHostMaximumDialinCountry(reply.maximumdialincountry(), profile->GetMaximumdialincountry());
  }
  r.profile = profile;
  ReadBossProfiles(account, reply, r.altHosts);
  SortHosts(r.altHosts);
}

// What the reply changes.

void TakePhoneKey(HubCore& hub, const Response& reply) {
  Welm::CSensitiveStringT key;
  Take(reply.profile().keyvaloptions67(), {{"pak", key}});
  if (!key.IsEmpty()) {
    for (HubService* service : hub.services) service->KeysRenewed({}, key);
  }
  hub.sinks.Notify(&Sink::OnAccessKeyResult, reply.result());
}

void TakeSampling(HubCore& hub, const Response& reply) {
  if (reply.has_collectionsamplingconfig()) {
    hub.sampling.UpdateAndSaveSamplingConfig(reply.collectionsamplingconfig(), true, true);
  } else if (std::ranges::count(reply.optionkeys(), "TelemetrySampling")) {
    hub.sampling.LoadSamplingConfig();
  }
}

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

/// The reply to a question for options.
static void ReadOptions(Account& account, Account::CHttpRequest& request, bool failed) {
  Judge(account.hub, kOptionsCall, request, failed, [&account](const ClassicReply& r) {
    CWelmPerfTelemetry::AddPerfTelemetryEndWithID(kProfileOptionsMeasure, {}, r.id);
    ProfileOptionKeysInfo_s info;
    info.requestId = r.id;
    const auto question = Kept<ProfileQuestion>(r.request);
    info.userIds = question.userIds;
    info.optionKeys = question.optionKeys;
    if (r.hub.user.Owns(r.request)) {
      ReadInfo(account, r.message, info);
      if (r.code == 0 && r.message.has_frenloauthinfo()) {
        FromProtoToData(r.message.frenloauthinfo(), info.frenloAuth);
        TellConnection(r.hub, r.request, r.message);
      }
      const bool hasLeft = !r.hub.user.Owns(r.request);  // a sink has signed out
      if (r.code == 0 && r.message.has_profile() && !hasLeft) TakePhoneKey(r.hub, r.message);
      TakeSampling(r.hub, r.message);
    }
    r.hub.sinks.Notify(&Sink::OnGetUserProfileAsOptionKeys, r.id, r.code, info);
  });
}

Profile::Profile(Account& account) : m_account(account) {
  AddCalls(account.hub, kCalls);
  account.hub.completions.Add(kProfileOptions,
                              [&account](Account::CHttpRequest& request, bool failed) {
                                ReadOptions(account, request, failed);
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
