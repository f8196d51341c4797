#include "areas/calendar_mail/event_batch.h"

#include "areas/calendar_mail/json_parts.h"
#include "platform/json.h"

namespace {

using Text = Welm::CStringT;

/// Each on a line of its own. Empty texts are left out.
Text Lines(std::initializer_list<JsonText> members) {
  Text lines;
  for (const auto& [name, text] : members) {
    if (text.empty()) continue;
    lines += (lines.empty() ? "\r\n\"" : ",\r\n\"") + Text(name) + "\":" + Welm::WriteJson(text);
  }
  return lines;
}

Text ChangesOf(const CalendarBatchEventItem& event) {
  Text lines = Lines({{"summary", event.m_summary},
                      {"description", event.m_description},
                      {"location", event.m_location}});
  const Text properties = Lines({{"QURO_CheckInStatus", event.m_checkInValue},
                                 {"QURO_AbsentTimesForRecurringMeeting", event.m_absentTimes}});
  if (!properties.empty()) {
    lines += lines.empty() ? "\r\n" : ",\r\n";
    lines += "\"extendedProperties\": {\"private\": {" + properties + "}}";
  }
  return "{" + lines + "\r\n}\r\n";
}

/// Also inside the body, no id may leave its place.
Text Segment(Draft& draft, const Text& id) {
  return draft.SegmentOf(AsGiven(Escaped(id).text));
}

}  // namespace

void WriteEventBatch(Draft& draft, std::string_view calendars, const Text& calendarId,
                     const std::vector<CalendarBatchEventItem>& events) {
  const Text path = "PATCH " + Text(calendars) + Segment(draft, calendarId) + "/events/";
  Text body;
  int part = 0;
  for (const CalendarBatchEventItem& event : events) {
    const Text& id = event.m_absentTimes.empty() ? event.m_eventId : event.m_recurringEventId;
    body += "\r\n--END_OF_PART\r\nContent-Type: application/http\r\nContent-ID: ";
    body += std::to_string(++part) + "\r\nContent-Transfer-Encoding:binary\r\n\r\n";
    body += path + Segment(draft, id) + "\r\nContent-Type: application/json\r\n\r\n";
    body += ChangesOf(event);
  }
  if (part) body += "\r\n--END_OF_PART--\r\n";
  draft.Header("Content-Type", "multipart/mixed; boundary=END_OF_PART")
      .Body(body, NV_webservice::httprequest::kNoContentType);
}
