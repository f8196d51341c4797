// The state of many events, written with one request.
#include "areas/calendar_mail/event_json.h"
#include "areas/calendar_mail/event_properties.h"
#include "areas/calendar_mail/providers/graph/client.h"
#include "core/constants.h"
#include "platform/json.h"
#include "result_codes.h"

using namespace NV_webservice::httprequest;
using Text = Welm::CStringT;

namespace {

/// Also inside the body, no id may leave its place.
Text Below(Draft& draft, const char* parent, const Text& id) {
  return id.empty() ? Text() : parent + draft.SegmentOf(AsGiven(Escaped(id).text)) + "/";
}

Json::Value Part(const Text& url, const CalendarEventItem& event) {
  Json::Value part;
  part["method"] = "PATCH";
  part["url"] = url;
  part["headers"]["Content-Type"] = "application/json";
  const auto add = [&part](const char* name, const Text& value) {
    if (!value.empty()) AddGraphProperty(part["body"], name, value);
  };
  add("QURO_AbsentTimesForRecurringMeeting", event.m_absentTimes);
  add("QURO_CheckInStatus", event.m_checkInStatusText);
  return part;
}

/// 0 when at least one event was written.
int32_t ReadParts(const Text& body, std::vector<CalendarEventItem>& events) {
  Json::Value json;
  if (!Welm::ParseJson(body, json)) return ResultCode::kIncomplete;
  for (const Json::Value& part : Welm::Member(json, "responses")) {
    if (Welm::Member(part, "status") != 200) continue;
    CalendarEventItem event;
    if (!ParseEventItem(Welm::Member(part, "body"), event)) events.push_back(std::move(event));
  }
  return events.empty() ? ResultCode::kIncomplete : 0;
}

}  // namespace

bool CQuroGraphWebService::Graph_QHUpdateItems(Text& id, const Text& calendarId,
                                               const std::vector<CalendarEventItem>& events) {
  Draft draft = Ask(kPost, g_GraphBatchHost);
  const Text calendar = (m_userId.empty() ? "me/" : Below(draft, "users/", m_userId)) +
                        Below(draft, "calendars/", calendarId) + "events/";
  Json::Value json;
  Json::Value& parts = json["requests"] = Json::arrayValue;
  for (size_t i = 0; i < events.size(); ++i) {
    if (events[i].m_itemId.empty()) continue;
    const Text eventId = draft.SegmentOf(AsGiven(Escaped(events[i].m_itemId).text));
    Json::Value part = Part(calendar + eventId + EventQuery(), events[i]);
    part["id"] = std::to_string(i + 1);
    if (!parts.empty()) part["dependsOn"].append(parts[parts.size() - 1]["id"]);
    parts.append(std::move(part));
  }

  draft.Path("$batch").RefuseIf(!m_sink || events.empty()).Json(json);
  return Send(157, draft.Finish(), id, [this](const Call& call) {
    Events written;
    const int32_t code = call.m_result ? call.m_result : ReadParts(call.m_responseBody, written);
    if (m_sink) m_sink->OnQHUpdateItems(call.m_requestId, code, written);
  });
}
