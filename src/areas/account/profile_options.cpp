#include "areas/account/profile_options.h"

#include <response.pb.h>

#include <algorithm>

#include "account/profile.h"
#include "areas/account/sign_in_data.h"
#include "areas/account/signed_in_profile.h"
#include "platform/numbers.h"
#include "records/account_proto.h"
#include "requests/options.h"
#include "requests/profile_requests.h"

using com::norvane::webapp::proto::Response;
using Sink = INVWebServiceSink;
using Text = Welm::CStringT;

namespace {

constexpr ClassicRow kCall{kProfileOptions,
                           "request_optionkeys",
                           {.badStatus = Notice::After,
                            .unreadable = Notice::After,
                            .refused = Notice::After,
                            .isSentAgain = true}};

// Which passwords a host's meetings may have.

struct PasswordRule {
  const char* name;
  int64_t bit;
  int32_t least, most;  // of its value; 0: it is a truth value
};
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

void ReadProfileOptions(Account& account, Account::CHttpRequest& request, bool failed) {
  Judge(account.hub, kCall, request, failed, [&account](const ClassicReply& r) {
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
        TellConnection(r.hub, r.message);
      }
      if (r.code == 0 && r.message.has_profile()) TakePhoneKey(r.hub, r.message);
      TakeSampling(r.hub, r.message);
    }
    r.hub.sinks.Notify(&Sink::OnGetUserProfileAsOptionKeys, r.id, r.code, info);
  });
}
