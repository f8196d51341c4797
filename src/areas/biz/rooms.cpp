#include "biz/rooms.h"

#include <response.pb.h>

#include "areas/biz/biz_row.h"
#include "platform/json.h"

using com::norvane::webapp::proto::Response;
using Welm::Take;
using namespace NV_webservice::httprequest;

namespace {

RequestPtr AskCode(HubCore& core, const qDoQrActionRequestEntity& r, const char* path) {
  return ToOwnDomain(core, kPost, r.m_domain, path)
      .Param("t", r.m_t)
      .Param("ein", r.m_ein)
      .Finish();
}
/// Null: the reply is none, and the record says so.
const Response* ReadCode(qDoQrActionRequestEntity& r, Reply& reply) {
  constexpr int32_t kNoReply = 5;
  const Response* const message = r.m_success ? reply.Message() : nullptr;
  if (!message) {
    const bool wasAnswered = r.m_success;
    SetUnreadable(r);
    if (!wasAnswered) r.m_resultCode = kNoReply;
    return nullptr;
  }
  r.m_serverResult = message->result();
  const auto& error = message->readableerrorresp();
  if (error.has_desc()) r.m_readableErrorDesc = error.desc();
  return message;
}

RequestPtr AskQrData(HubCore& core, const qGetQrDataRequestEntity& r) {
  return AskCode(core, r, "nws/qh/1.0/qr/data");
}
void ReadQrData(qGetQrDataRequestEntity& r, Reply& reply) {
  const Response* const message = ReadCode(r, reply);
  if (!message) return;
  for (const auto& option : message->keyvaloptions54()) {
    if (option.has_key() && option.has_val()) r.m_qrData[option.key()] = option.val();
  }
}

RequestPtr AskQrAction(HubCore& core, const qDoQrActionRequestEntity& r) {
  return AskCode(core, r, "nws/qh/1.0/qr");
}
void ReadQrAction(qDoQrActionRequestEntity& r, Reply& reply) {
  ReadCode(r, reply);
}

RequestPtr AskCheckin(HubCore& core, const qWorkspaceAutoCheckinRequestEntity& r) {
  return ToOwnDomain(core, kPost, r.m_domain,
                     "nws/qh/1.0/core/workspace/qm/u/w/checkin/auto/network")
      .Json(Welm::ObjectOf({{"identifier", r.m_identifier}}))
      .Finish();
}
/// Without a body, the code is the one that the record had.
void ReadCheckin(qWorkspaceAutoCheckinRequestEntity& r, Reply& reply) {
  if (!reply.Body().empty()) {
    const Json::Value* const json = reply.Json();
    if (!json) return SetUnreadable(r);
    Take(*json, {{"code", r.m_code}, {"message", r.m_message}, {"data", r.m_data}});
  }
  r.m_resultCode = r.m_code;
}

RequestPtr AskDesk(HubCore& core, const qFetchWorkspaceDeskLocationRequestEntity& r) {
  return ToOwnDomain(core, kPost, r.m_domain, "nws/qh/1.0/core/workspace/qm/qmc/r/desk/location")
      .Json(Welm::ObjectOf({{"userId", r.m_userId}}))
      .Finish();
}
void ReadDesk(qFetchWorkspaceDeskLocationRequestEntity& r, const Json::Value& reply) {
  Take(reply, {{"code", r.m_code}, {"message", r.m_message}});
  Take(reply["data"], {{"workspaceId", r.m_workspaceId},
                       {"workspaceName", r.m_workspaceName},
                       {"locationId", r.m_locationId},
                       {"locationName", r.m_locationName}});
}

constexpr BizRow kRows[] = {
    Row<AskQrData, ReadQrData>(BizOperation::GetQrData, kNoSessionCheck | kReadsFailures),
    Row<AskQrAction, ReadQrAction>(BizOperation::DoQrAction, kNoSessionCheck | kReadsFailures),
    Row<AskCheckin, ReadCheckin>(BizOperation::WorkspaceAutoCheckin),
    Row<AskDesk, ReadDesk>(BizOperation::FetchWorkspaceDeskLocation),
};

}  // namespace

const std::span<const BizRow> g_roomCalls = kRows;
