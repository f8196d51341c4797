#include "biz/device_management.h"

#include <response.pb.h>

#include "areas/biz/biz_row.h"
#include "platform/json.h"
#include "platform/machine.h"
#include "result_codes.h"

using Welm::Take;
using namespace NV_webservice::httprequest;

struct PolicyItem {
  Welm::CStringT id, value;
};

void ReadJson(const Json::Value& json, PolicyItem& item) {
  Take(json, {{"id", item.id}, {"val", item.value}});
}

namespace {

RequestPtr AskKickout(HubCore& core, const qKickoutDeviceRequestEntity& r) {
  return ToOwnDomain(core, kPost, r.m_domain, "user/device/kickout")
      .Param("deviceIdentifier", r.m_deviceIdentifier)
      .Finish();
}

/// Null when the server has given no code; else its payload, which may be anything.
template <class Record>
const Json::Value* ReadPayload(Record& r, Reply& reply) {
  const Json::Value* const json = reply.Json();
  if (!json || !json->isObject() || !(*json)["ret_code"].isInt()) return nullptr;
  r.m_retDesc.clear();
  Take(*json, {{"ret_code", r.m_resultCode}, {"ret_desc", r.m_retDesc}});
  return &(*json)["payload"];
}

RequestPtr AskEnrollment(HubCore& core, const qQDMEnrollmentRequestEntity& r) {
  return ToOwnDomain(core, kPost, r.m_domain, "app/enrollment")
      .Json(Welm::ObjectOf({{"device_id", r.m_deviceId},
                            {"device_name", r.m_deviceName},
                            {"enroll_code", r.m_enrollCode.Reveal()},
                            {"serial_number", r.m_serialNumber},
                            {"mac_address", r.m_macAddress},
                            {"os", r.m_os},
                            {"os_version", r.m_osVersion},
                            {"platform", r.m_platform},
                            {"vendor", r.m_vendor},
                            {"model", r.m_model},
                            {"app_version", r.m_appVersion},
                            {"qdm_device_id", r.m_qdmDeviceId},
                            {"client_type", r.m_clientType}}))
      .NoCommonHeaders()
      .Finish();
}
void ReadEnrollment(qQDMEnrollmentRequestEntity& r, Reply& reply) {
  r.m_resultCode = ResultCode::kIncomplete;
  const Json::Value* const payload = r.m_success ? ReadPayload(r, reply) : nullptr;
  if (!payload) {
    r.m_success = 0;
  } else if (r.m_resultCode == 0) {
    Take(*payload, {{"domain", r.m_enrolledDomain}, {"dm_token", r.m_dmToken}});
  }
}

/// An update may carry members of the host's own, in place of those that are there.
void AddUpdate(const qQDMSyncPolicyRequestEntity& r, Json::Value& command) {
  command["payload"]["type"] = "UPDATE_DEVICE";
  Json::Value extra;
  if (!Welm::ParseJson(r.m_extraFields, extra) || !extra.isObject()) return;
  for (const std::string& name : extra.getMemberNames()) command[name] = extra[name];
}
void AddRetrieval(const qQDMSyncPolicyRequestEntity& r, Json::Value& command) {
  Json::Value& payload = command["payload"];
  payload["type"] = "RETRIEVE_COMMAND";
  payload["data"]["attrs"] = "qm_client_policy";
  payload["data"]["retrieve"] = "SET_CONFIG";
  if (!r.m_etag.empty()) payload["data"]["etag"] = r.m_etag;
}
RequestPtr AskPolicy(HubCore& core, const qQDMSyncPolicyRequestEntity& r) {
  Json::Value command;
  command["device_id"] = r.m_deviceId;
  command["app_version"] = std::string(Welm::GetDisplayVersion());
  command["client_type"] = 0;
  r.m_command == "UPDATE_DEVICE" ? AddUpdate(r, command) : AddRetrieval(r, command);
  Draft draft = ToOwnDomain(core, kPost, r.m_domain, "app/cmd");
  draft.Json(command).NoCommonHeaders();
  if (r.m_dmToken.IsEmpty()) {
    draft.HeaderLine("Authorization: Bearer ");
  } else {
    draft.Bearer(r.m_dmToken.Reveal());
  }
  return draft.Finish();
}

/// The first value of an item stays.
void ReadItems(const Json::Value& policy, const char* name,
               std::map<Welm::CStringT, Welm::CStringT>& items) {
  std::vector<PolicyItem> read;
  Take(policy, {{name, read}});
  for (const auto& [id, value] : read) {
    if (!id.empty() && !value.empty()) items.emplace(id, value);
  }
}
void ReadPolicy(qQDMSyncPolicyRequestEntity& r, Reply& reply) {
  constexpr int32_t kNotEnrolled = 401, kUsualInterval = 6;
  if (reply.Status() == kNotEnrolled) {
    r.m_resultCode = kNotEnrolled;
    return;
  }
  if (!r.m_success) return;
  const Json::Value* const payload = ReadPayload(r, reply);
  if (!payload) return SetUnreadable(r);
  if (r.m_resultCode || !payload->isObject() || !(*payload)["data"].isObject()) return;
  const Json::Value& data = (*payload)["data"];
  r.m_newDmToken.Clear();
  r.m_pollingInterval = kUsualInterval;
  Take(data, {{"dm_token", r.m_newDmToken}, {"polling_interval", r.m_pollingInterval}});
  const Json::Value& policy = data["qm_client_policy"];
  Take(policy, {{"etag", r.m_policyEtag}});
  ReadItems(policy, "items", r.m_policyItems);
  ReadItems(policy, "recommendItems", r.m_recommendItems);
}

constexpr BizRow kRows[] = {
    Row<AskKickout, ReadResult<qKickoutDeviceRequestEntity>>(BizOperation::KickoutDevice),
    Row<AskEnrollment, ReadEnrollment>(BizOperation::QDMEnrollment,
                                       kRacesProxy | kNoSessionCheck | kReadsFailures),
    Row<AskPolicy, ReadPolicy>(BizOperation::QDMSyncPolicy,
                               kRacesProxy | kNoSessionCheck | kReadsFailures),
};

}  // namespace

const std::span<const BizRow> g_deviceCalls = kRows;
