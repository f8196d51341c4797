#include "catalogue/settings.h"

#include <response.pb.h>

#include "areas/catalogue/catalogue.h"
#include "model/options.h"
#include "platform/json.h"
#include "records/catalogue_proto.h"
#include "requests/draft.h"
#include "requests/typed_row.h"
#include "serialize/record.h"

namespace {

using namespace com::norvane::webapp::proto;

RequestPtr CreateGetWebSettingsRequest(HubCore& core, GetWebSettingsRequest& r) {
  Json::Value versions;
  for (const GetWebSettingsRequest::Version& version : r.m_versions) {
    Json::Value& item = versions.append({});
    item["type"] = version.m_type;
    item["version"] = version.m_version;
    for (const Welm::CStringT& id : version.m_featureIds) item["featureIds"].append(id);
  }
  return Post(core.context, core.GetAccountServerURL(), "profile/proto/getSettingsByVersion")
      .Version()
      .Param("featureVersion", Welm::CStringT(Welm::WriteJson(versions)))
      .TrackingHeader()
      .Finish();
}

void ReadProfile(GetWebSettingsRequest& r, const UserProfile& profile) {
  const MessengerOptions& options = profile.messengeroptions();
  if (options.has_im_options()) r.m_messengerOption7 = options.im_options();
  if (options.has_int64value28()) r.m_messengerOption28 = options.int64value28();
  if (options.has_announcementinfo()) r.m_announcementInfo = options.announcementinfo();
  if (!profile.int64values191().empty()) {
    r.m_field191.assign(profile.int64values191().begin(), profile.int64values191().end());
  }
  for (const OptionsChangedKVProto& option : profile.optionschangedkvs()) {
    Append(option.featureids(), r.m_changedOptions[option.key()]);
  }
}

void ReadPolicies(GetWebSettingsRequest& r, const ChatModerationPolicyListProto& policies) {
  constexpr int32_t kOfChats = 1, kOfMeetings = 2;
  for (const ChatModerationPolicyProto& policy : policies.policies()) {
    const int32_t type = policy.int32value8();
    if (type == kOfChats) FromProtoToData(policy, r.m_chatPolicies.emplace_back());
    if (type == kOfMeetings) FromProtoToData(policy, r.m_meetingPolicies.emplace_back());
  }
}

void ReadWebSettings(GetWebSettingsRequest& r, const Response& reply) {
  if (reply.has_classifications()) FromProtoToData(reply.classifications(), r.m_classifications);
  ReadProfile(r, reply.profile());
  ReadPolicies(r, reply.cmpolicies());
  Take(reply.keyvaloptions75(), {{"1", r.m_setting1},
                                 {"2", r.m_setting2},
                                 {"7", r.m_setting7},
                                 {"8", r.m_setting8},
                                 {"9", r.m_setting9}});
}

constexpr TypedRow kRows[] = {
    Row<CreateGetWebSettingsRequest>(43, FromAnyMessage<ReadWebSettings>),
};

}  // namespace

const std::span<const TypedRow> g_settingRequests = kRows;
