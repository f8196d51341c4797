#include "biz/assistant.h"

#include <response.pb.h>

#include "areas/biz/biz_row.h"
#include "crypto/encodings.h"

using com::norvane::webapp::proto::Response;
using namespace NV_webservice::httprequest;

namespace {

RequestPtr AskEnable(HubCore& core, const qEnableAIFeatureRequestEntity& r) {
  return ToOwnDomain(core, kPost, r.m_domain, "conf/save_requester")
      .Param("meetingId", r.m_meetingId)
      .Param("feature", r.m_feature)
      .Param("requesterId", r.m_requesterId)
      .Param("requesterName", r.m_requesterName)
      .Param("isGuest", TrueOrFalse(r.m_isGuest))
      .Param("utk", r.m_utk)
      .Finish();
}

RequestPtr AskUpdateSetting(HubCore& core, const qUpdateAISettingToWebRequestEntity& r) {
  return ToOwnDomain(core, kPost, r.m_domain, "conf/update_setting")
      .Param("meetingId", r.m_meetingId)
      .Param("feature", r.m_feature)
      .Param("value", TrueOrFalse(r.m_value))
      .Param("utk", r.m_utk)
      .Finish();
}

RequestPtr AskPrivilege(HubCore& core, const qCheckCMRPrivilegeInAIRequestEntity& r) {
  return ToAnyDomain(core, kPost, r.m_domain, "cmr/chksrau")
      .HeaderIfSet("imak", r.m_imak)
      .Param("mn", r.m_mn)
      .Param("st", r.m_st)
      .Finish();
}
void ReadPrivilege(qCheckCMRPrivilegeInAIRequestEntity& r, const Response& reply) {
  if (reply.has_int64value46()) r.m_value = reply.int64value46();
  const auto& storage = reply.cmrstroage();
  if (storage.has_detaillink()) r.m_detailLink = storage.detaillink();
  if (storage.has_privilegeflag()) r.m_storageFlag = storage.privilegeflag();
  if (storage.has_recordingtoken()) r.m_recordingToken = storage.recordingtoken();
  if (storage.has_privilegeamount()) r.m_storageValue = storage.privilegeamount();
}

RequestPtr AskDeleteAssets(HubCore& core, const qToDeleteAIVeltoAssetsRequestEntity& r) {
  return ToAnyDomain(core, kPost, r.m_domain, "conf/delete_assets")
      .Param("meetingToken", r.m_meetingToken)
      .Param("meetingId", r.m_meetingId)
      .Param("features", r.m_features)
      .Param("stopTime", r.m_stopTime)
      .Finish();
}

RequestPtr AskFeedback(HubCore& core, const qQuroIQFeedbackQueryRequestEntity& r) {
  return ToWebServer(core, kPost, "conf/feedback/meeting_query", kMeetingServer)
      .Param("meetingId", r.m_meetingId)
      .Param("taskId", r.m_taskId)
      .Param("email", crypto::ToBase64(r.m_email))
      .Param("feedback", r.m_feedback)
      .Param("userId", r.m_userId)
      .HeaderIfSet("x-qm-mid", r.m_meetingId)
      .Version()
      .Finish();
}

RequestPtr AskSummary(HubCore& core, const qMeetingSummaryViewRequestEntity& r) {
  constexpr char kPath[] = "rest/meeting/view_summary/";
  Draft draft = r.m_domain.empty() ? ToWebServer(core, kGet, kPath)
                                   : ToOwnDomain(core, kGet, r.m_domain, kPath);
  return draft.Query("meetingId", Escaped(r.m_meetingId))
      .HeaderIfSet("X-Client-Type", r.m_clientType)
      .Finish();
}
void ReadSummary(qMeetingSummaryViewRequestEntity& r, const std::string& body) {
  r.m_summary = body;
}

constexpr BizRow kRows[] = {
    Row<AskEnable>(BizOperation::EnableAIFeature),
    Row<AskUpdateSetting>(BizOperation::UpdateAISettingToWeb),
    Row<AskPrivilege, ReadPrivilege>(BizOperation::CheckCMRPrivilegeInAI, kNoSessionCheck),
    Row<AskDeleteAssets, ReadResult<qToDeleteAIVeltoAssetsRequestEntity>>(
        BizOperation::ToDeleteAIVeltoAssets, kNoSessionCheck),
    Row<AskFeedback>(BizOperation::QuroIQFeedbackQuery),
    Row<AskSummary, ReadSummary>(BizOperation::MeetingSummaryView),
};

}  // namespace

const std::span<const BizRow> g_assistantCalls = kRows;
