// Changes of several events as one request, and what became of each.
#include "areas/calendar_mail/event_batch.h"
#include "areas/calendar_mail/providers/google/client.h"
#include "httprequest/header_lines.h"
#include "platform/json.h"

using namespace NV_webservice::httprequest;
using Text = Welm::CStringT;

namespace {

/// Takes what stands before the blank line, and that line, off the front of `text`.
std::string_view TakeHead(std::string_view& text) {
  constexpr std::string_view kBlankLine = "\r\n\r\n";
  const size_t end = text.find(kBlankLine);
  const std::string_view head = text.substr(0, end);
  text = end == text.npos ? "" : text.substr(end + kBlankLine.size());
  return head;
}

/// The first header of that name. Case matters.
std::string_view HeaderIn(std::string_view head, std::string_view name) {
  while (!head.empty()) {
    const size_t end = head.find("\r\n"), colon = head.find(':');
    if (Trimmed(head.substr(0, colon)) == name) {
      return Trimmed(head.substr(colon + 1, end - colon - 1));
    }
    head = end == head.npos ? "" : head.substr(end + 2);
  }
  return {};
}

/// "response-7-1" answers part 7.
Text PartAnswered(std::string_view contentId) {
  constexpr std::string_view kAnswerTo = "response-";
  if (contentId.find(kAnswerTo) != contentId.npos) contentId.remove_prefix(kAnswerTo.size());
  return contentId.substr(0, contentId.find('-'));
}

GoogleBatchResult ReadPart(std::string_view part) {
  GoogleBatchResult result;
  const bool hasHeaders = !part.starts_with("\r\n");
  if (hasHeaders) {
    result.m_contentId = PartAnswered(HeaderIn(TakeHead(part), "Content-ID"));
  } else {
    part.remove_prefix(2);
  }
  const std::string_view head = TakeHead(part);
  const int32_t status = StatusOf(head.substr(0, head.find("\r\n")));
  if (status) result.m_status = status == 200 || status == 204 ? 0 : status;
  Json::Value json;
  if (Welm::ParseJson(part, json)) ReadGoogleEvent(json, result.m_event);
  return result;
}

/// False for anything but a reply in parts.
bool ReadParts(const Reply& reply, std::vector<GoogleBatchResult>& results) {
  constexpr std::string_view kInParts = "multipart/mixed; boundary=";
  Text type;
  if (!reply.Request().GetResponseHeader("Content-Type", type) || !type.starts_with(kInParts)) {
    return false;
  }
  const Text border = "--" + type.substr(kInParts.size());
  const std::string_view body = TrimmedBody(reply);
  size_t begin = body.find(border);
  if (begin == body.npos) return false;
  for (;;) {
    begin += border.size();
    const size_t end = body.find(border, begin);
    if (end == body.npos) return !results.empty();
    constexpr size_t kLineEnd = 2;  // one stands behind a border, and one before it
    const std::string_view part = body.substr(begin, end - begin);
    const bool isEmpty = part.size() < 2 * kLineEnd;
    results.push_back(isEmpty ? GoogleBatchResult()
                              : ReadPart(part.substr(kLineEnd, part.size() - 2 * kLineEnd)));
    begin = end;
  }
}

}  // namespace

bool CQuroGoogleWebAPI::Events_Batch(const Secret& token, const Text& calendarId,
                                     const std::vector<GoogleCalendarEvent>& events, Text& id) {
  std::vector<CalendarBatchEventItem> items;
  for (const GoogleCalendarEvent& event : events) {
    CalendarBatchEventItem& item = items.emplace_back();
    item.m_eventId = event.m_id;
    item.m_recurringEventId = event.m_recurringEventId;
    item.m_summary = event.m_summary;
    item.m_description = event.m_description;
    item.m_location = event.m_location;
    item.m_checkInValue = event.m_checkInStatus;
    item.m_absentTimes = event.m_absentTimes;
  }
  Draft draft = AskAs(token, kPost, "batch/calendar/v3", 126);
  WriteEventBatch(draft, "/calendar/v3/calendars/", calendarId, items);
  return Send(draft, id, [this](Reply& reply) {
    std::vector<GoogleBatchResult> results;
    int32_t code = CodeOfGoogle(reply);
    if (!code && !ReadParts(reply, results)) code = UnreadableFromGoogle(reply);
    if (m_sink) m_sink->OnEventsBatch(reply.Id(), code, results);
  });
}
