#include "areas/calls/meeting_diagnostics.h"

#include "httprequest/url_parts.h"
#include "net_diagnostic_sink.h"
#include "platform/json.h"
#include "qNet/url_request_client.h"

namespace {

Json::Value MakeRecord(const char* kind, const char* action) {
  Json::Value record;
  record["msg_type"] = kind;
  record["action"] = action;
  record["worker"] = "webservice";
  return record;
}

void Describe(const MeetingDiagnostics::Part& part, const char* name, Json::Value& payload) {
  if (part.requestId.empty()) return;
  Json::Value& described = payload[name];
  described["request_id"] = std::string(part.requestId);
  Welm::CStringT scheme, host, path, query;
  if (NV_webservice::httprequest::SplitURL(part.url, scheme, host, path, query)) {
    described["domain"] = std::string(host);
  }
}

}  // namespace

void MeetingDiagnostics::Mark(CHttpRequest& request) const {
  if (!m_hub.HasNetDiagHandler()) return;
  auto policy = request.GetConnectionPolicy();
  policy.diagnostics = 1;
  request.SetConnectionPolicy(policy);
}

void MeetingDiagnostics::ReportStart(const Part& direct, const Part& proxy,
                                     const Part& alternate) const {
  if (!m_hub.HasNetDiagHandler()) return;
  Json::Value record = MakeRecord("start", m_action);
  Json::Value& payload = record["payload"] = Json::objectValue;
  Describe(direct, "main_request", payload);
  Describe(proxy, "proxy_request", payload);
  Describe(alternate, "cluster_request", payload);
  m_hub.RunNetDiagHandler(direct.requestId, INetDiagnosticListener::kStart,
                          Welm::WriteJson(record));
}

void MeetingDiagnostics::ReportEnd(const CHttpRequest* request, const Welm::CStringT& meetingId,
                                   int64_t meetingNumber) const {
  if (!request || !m_hub.HasNetDiagHandler()) return;
  // Whoever matches the records looks for this action, also when a meeting was joined.
  Json::Value record = MakeRecord("update", "start_instance_meeting");
  const auto& policy = request->GetConnectionPolicy();
  Json::Value& info = record["extend_info"];
  if (!policy.raceId.empty()) info["main_request_id"] = std::string(policy.raceId);
  info["request_id"] = std::string(request->GetRequestID());
  if (!meetingId.empty()) info["meeting_id"] = std::string(meetingId);
  if (meetingNumber > 0) info["meeting_num"] = Json::Int64(meetingNumber);
  info["pk_result"] = policy.raceWon ? "success" : "failed";
  if (const Json::Value* const transfer = request->GetDiagnostics()) record["payload"] = *transfer;

  const Welm::CStringT& key = policy.raceId.empty() ? qNet::ReportedId(*request) : policy.raceId;
  m_hub.RunNetDiagHandler(key, INetDiagnosticListener::kUpdate, Welm::WriteJson(record));
}
