#include "biz/huddles.h"

#include "areas/biz/biz_row.h"
#include "platform/json.h"

using Welm::Take;
using namespace NV_webservice::httprequest;

void ReadJson(const Json::Value& json, HuddleSpotItem& spot) {
  Take(json, {{"spotId", spot.m_spotId},
              {"channelId", spot.m_channelId},
              {"spotName", spot.m_spotName},
              {"spotType", spot.m_spotType},
              {"activeMemberNumber", spot.m_activeMemberNumber}});
}
void ReadJson(const Json::Value& json, HuddleParticipantItem& person) {
  Take(json,
       {{"userId", person.m_userId}, {"accountId", person.m_accountId}, {"email", person.m_email}});
}

namespace {

RequestPtr AskCreate(HubCore& core, const qCreateHuddleRequestEntity& r) {
  return ToWebServer(core, kPost, "conf/save/channel_huddle")
      .Needs(r.m_channelId)
      .Json(Welm::ObjectOf({{"channelId", r.m_channelId}, {"channelType", r.m_channelType}}))
      .Finish();
}
void ReadCreate(qCreateHuddleRequestEntity& r, const Json::Value& reply) {
  Take(reply, {{"errorCode", r.m_errorCode}, {"result", r.m_result}});
}

RequestPtr AskMetadata(HubCore& core, const qFetchHuddleMetadataRequestEntity& r) {
  return ToOwnDomain(core, kPost, r.m_domain, "conf/detail/spots")
      .Query("spotId", Escaped(r.m_spotId))
      .Finish();
}
/// Each spot writes the same members, so of each the last one counts.
void ReadMetadata(qFetchHuddleMetadataRequestEntity& r, const Json::Value& reply) {
  Take(reply, {{"errorCode", r.m_errorCode}, {"errorMessage", r.m_errorMessage}});
  std::vector<Json::Value> spots;
  Take(reply["result"], {{"spotList", spots}});
  for (const Json::Value& spot : spots) {
    Take(spot, {{"spotId", r.m_replySpotId},
                {"spotName", r.m_spotName},
                {"joinLink", r.m_joinLink},
                {"activeMemberNumber", r.m_activeMemberNumber}});
  }
}

RequestPtr AskActive(HubCore& core, const qGetActiveHuddlesRequestEntity& r) {
  return ToOwnDomain(core, kPost, r.m_domain, "conf/active/spots").Param("qak", r.m_qak).Finish();
}
void ReadActive(qGetActiveHuddlesRequestEntity& r, const Json::Value& reply) {
  Take(reply, {{"errorCode", r.m_errorCode}, {"errorMessage", r.m_errorMessage}});
  Take(reply["result"], {{"spotList", r.m_spots}});
}

RequestPtr AskParticipants(HubCore& core, const qGetHuddleParticipantsRequestEntity& r) {
  return ToOwnDomain(core, kPost, r.m_domain, "conf/spot/active_members")
      .Needs(r.m_spotId)
      .Param("spotId", r.m_spotId)
      .Finish();
}
void ReadParticipants(qGetHuddleParticipantsRequestEntity& r, const Json::Value& reply) {
  if (!reply.isMember("result")) return;
  Take(reply, {{"errorCode", r.m_errorCode}});
  Take(reply["result"], {{"users", r.m_participants}});
}

RequestPtr AskExists(HubCore& core, const qHuddleExistsRequestEntity& r) {
  return ToWebServer(core, kPost, "conf/detail/spots")
      .Needs(r.m_qak)
      .Needs(r.m_spotId)
      .Param("qak", r.m_qak)
      .Param("spotId", r.m_spotId)
      .Version()
      .Finish();
}
void ReadExists(qHuddleExistsRequestEntity& r, const Json::Value& reply) {
  Take(reply, {{"errorCode", r.m_errorCode}, {"status", r.m_exists}});
}

RequestPtr AskLeave(HubCore& core, const qLeaveHuddleUpdateTovaUserInfoRequestEntity& r) {
  Draft draft = ToOwnDomain(core, kPost, r.m_domain, "setuserinfo");
  if (!r.m_body.empty()) draft.Body(r.m_body, HttpBodyType(r.m_bodyKind));
  return draft.Finish();
}
void ReadLeave(qLeaveHuddleUpdateTovaUserInfoRequestEntity& r, const Json::Value& reply) {
  Take(reply, {{"errorCode", r.m_errorCode}, {"errorMessage", r.m_errorMessage}});
}

constexpr BizRow kRows[] = {
    Row<AskCreate, ReadCreate>(BizOperation::CreateHuddle),
    Row<AskMetadata, ReadMetadata>(BizOperation::FetchHuddleMetadata),
    Row<AskActive, ReadActive>(BizOperation::GetActiveHuddles),
    Row<AskParticipants, ReadParticipants>(BizOperation::GetHuddleParticipants),
    Row<AskExists, ReadExists>(BizOperation::HuddleExists),
    Row<AskLeave, ReadLeave>(BizOperation::LeaveHuddleUpdateTovaUserInfo),
};

}  // namespace

const std::span<const BizRow> g_huddleCalls = kRows;
