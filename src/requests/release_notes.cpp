#include "requests/release_notes.h"

#include <response.pb.h>

#include "model/options.h"
#include "model/reply_models.h"
#include "model/user_profile.h"
#include "platform/deployment.h"
#include "platform/host.h"
#include "platform/machine.h"
#include "platform/settings.h"
#include "requests/shared_parts.h"
#include "web_service_host_app.h"

using com::norvane::webapp::proto::Response;

namespace {

/// Channels "0" and "1" have names that only this deployment's servers know.
Welm::CStringT NameOfChannel(const Welm::CStringT& channel) {
  const auto names = Welm::DeploymentList("updates", "channels");
  const size_t number = channel == "0" ? 0 : channel == "1" ? 1 : names.size();
  return number < names.size() ? names[number] : channel;
}

void AddVersionPolicy(HubCore& hub, Draft& draft, IQuroUpdatePolicy& policy, bool manual) {
  Welm::CStringT token;
  if (hub.context.m_pAppInstance) hub.context.m_pAppInstance->GetDmToken(token);
  draft.Param("dm-token", hub.context.ForServer(draft.Request().GetURL(), token));
  if (policy.IsUpdateSpecificVersion()) {
    draft.Param("qdmTargetV", policy.GetUpdateSpecificVersion());
  } else {
    draft.Param("channel", NameOfChannel(policy.GetAU2UpdatingChannel()));
  }
  if (manual && policy.IsLimitManualUpdateVersion()) draft.Param("manual_limit_version", 1);
}

std::shared_ptr<CNVUserProfile> ReadProfile(const Response& reply) {
  const auto profile = MakeProfile(reply);
  if (!reply.has_meeting()) return profile;
  const auto& meeting = reply.meeting();
  if (meeting.has_int32value53()) profile->meetingField53Flag = meeting.int32value53() == 1;
  if (meeting.has_int64value116()) profile->meetingField116Flag = meeting.int64value116() & 1;
  profile->ReadCalloutCountriesFromProto(meeting);
  return profile;
}

void ReadBilling(const Response& reply, ReleaseNotes& notes) {
  if (!reply.profile().has_billingstatus()) return;
  const auto& billing = reply.profile().billingstatus();
  notes.m_billingStatus = billing.status();
  if (billing.has_int32value2()) notes.m_billingValue2 = billing.int32value2();
  if (billing.has_int32value3()) notes.m_billingValue3 = billing.int32value3();
}

}  // namespace

void AddUpdatePolicy(HubCore& hub, Draft& draft, bool manual) {
  constexpr int kAsksLikeUser = 82, kStaysAt32Bit = 86;
  auto* const policy =
      static_cast<IQuroUpdatePolicy*>(Welm::GetQuroCommonInterface(IQuroUpdatePolicy::kClassId));
  if (!manual && !(policy && policy->IsAU2Configured())) manual = Welm::IsPolicyOn(kAsksLikeUser);
  draft.Version().Param("os", "mac").Param("upgrade64Bit", Welm::IsPolicyOn(kStaysAt32Bit) ? 0 : 1);
  if (manual) draft.Param("type", "manual");
  if (policy && policy->IsAU2Enabled()) AddVersionPolicy(hub, draft, *policy, manual);
  draft.Header("cpu-arch", Welm::GetPackageArchitecture());
}

bool ReadReleaseNotes(HubCore& hub, const Response& reply, ReleaseNotes& notes) {
  if (reply.has_profile()) {
    ReadBranding(reply.profile(), notes.m_brandingImageUrl, notes.m_roomBrandingImageUrl);
    notes.m_profile = ReadProfile(reply);
    ReadBilling(reply, notes);
  }
  notes.m_meetingItem = MakeItem(hub, reply);
  if (const std::string* const luv = FindOption(reply.keyvaloptions54(), "lhs_luv")) {
    notes.m_lhsLuv = *luv;
  }
  if (!reply.has_clientversion() || !reply.has_releasenotes()) return false;
  notes.m_clientVersion = reply.clientversion();
  notes.m_releaseNotes = reply.releasenotes();
  notes.m_autoUpdate = reply.autoupdate();
  return true;
}
