// The events of a calendar.
#include "areas/calendar_mail/event_json.h"
#include "areas/calendar_mail/event_properties.h"
#include "areas/calendar_mail/event_times.h"
#include "areas/calendar_mail/json_parts.h"
#include "areas/calendar_mail/providers/graph/client.h"
#include "platform/json.h"
#include "result_codes.h"

using namespace NV_webservice::httprequest;
using Text = Welm::CStringT;

namespace {

constexpr int32_t kPageSize = 1000;

Draft& PreferText(Draft& draft) {
  return draft.Header("Prefer", R"(outlook.body-content-type="text")");
}

/// The same for times of the reply.
Draft& PreferUtc(Draft& draft) {
  return draft.Header("Prefer", R"(outlook.timezone="Greenwich Standard Time")");
}

const Text& Expansion() {
  static const Text text = ExpandGraphProperties(
      {"QURO_CheckInStatus", "EVENT-USER-ID", "QURO_AbsentTimesForRecurringMeeting",
       "QURO_ConferenceNumber", "QURO_ConferencePassword"});
  return text;
}

}  // namespace

Draft& AddEventQuery(Draft& draft, bool withAttachments) {
  Text expansion = Expansion();
  if (withAttachments) expansion += Escaped(",attachments($select=id,name,size)").text;
  return draft.Query("$select", "*").Query("$expand", AsGiven(expansion));
}

const Text& EventQuery() {
  static const Text query = "?$select=*&$expand=" + Expansion();
  return query;
}

Draft CQuroGraphWebService::Calendar(HttpMethod method, const Text& calendarId) {
  Draft draft = Ask(method, m_server);
  m_userId.empty() ? draft.Path("me") : draft.Path("users").Segment(Escaped(m_userId));
  if (!calendarId.empty()) draft.Path("calendars").Segment(Escaped(calendarId));
  draft.RefuseIf(!m_sink);
  return draft;
}

Draft CQuroGraphWebService::Event(HttpMethod method, const Text& calendarId, const Text& eventId) {
  Draft draft = Calendar(method, calendarId);
  draft.Path("events").Segment(Escaped(eventId));
  return draft;
}

// Reading.

/// All pages are told as one list. It travels from page to page, so that several at the same time
/// stay apart.
struct CQuroGraphWebService::EventList {
  int32_t typedId;
  EventsNotice notice;
  Secret token;  // of the user who has asked, though there may be another one by now
  Events events;
  int pagesLeft = 100;  // a server that never ends is left
};

bool CQuroGraphWebService::SendForEvents(int32_t typedId, Draft& draft, EventsNotice notice) {
  return SendForPage(draft, std::make_shared<EventList>(typedId, notice, m_token));
}

bool CQuroGraphWebService::SendForPage(Draft& draft, const std::shared_ptr<EventList>& list) {
  Text id;
  return Send(list->typedId, PreferText(draft).Finish(), id, [this, list](const Call& call) {
    Text nextLink;
    int32_t code = call.m_result;
    if (!code) code = ParseEventListData(call.m_responseBody, nextLink, list->events);
    if (!code && !nextLink.empty()) {
      Draft next = Calendar(kGet, {});
      FollowLink(next, nextLink).Bearer(list->token.Reveal()).RefuseIf(--list->pagesLeft == 0);
      if (SendForPage(next, list)) return;
      code = ResultCode::kIncomplete;
    }
    if (m_sink) (m_sink->*list->notice)(call.m_requestId, code, list->events);
  });
}

bool CQuroGraphWebService::Graph_ListItems(Welm::Time start, Welm::Time end, const Text& calendarId,
                                           const Text& nextLink, bool withAttachments) {
  Draft draft = Calendar(kGet, calendarId);
  if (nextLink.empty()) {
    const Period period = PeriodOrToday(start, end);
    if (calendarId.empty()) draft.Path("calendar");
    draft.Path("calendarView")
        .Query("startDateTime", FormatUTCTime(period.begin))
        .Query("endDateTime", FormatUTCTime(period.end))
        .Query("$top", kPageSize)
        .Query("$orderby", "start/datetime");
    AddEventQuery(draft, withAttachments);
  } else {
    FollowLink(draft, nextLink);
  }
  return SendForEvents(151, draft, &IQuroGraphCalendarSink::OnListItems);
}

bool CQuroGraphWebService::Graph_ListEventInstances(const Text& eventId, Welm::Time start,
                                                    Welm::Time end, const Text& calendarId) {
  Draft draft = Event(kGet, calendarId, eventId);
  draft.RefuseIf(start.IsNull() || end.IsNull())
      .Path("instances")
      .Query("startDateTime", FormatUTCTime(start))
      .Query("endDateTime", FormatUTCTime(end))
      .Query("$top", kPageSize);
  return SendForEvents(159, draft, &IQuroGraphCalendarSink::OnListEventInstances);
}

bool CQuroGraphWebService::Graph_GetItem(const Text& eventId, Text& id, const Text& context,
                                         const Text& calendarId) {
  Draft draft = Event(kGet, calendarId, eventId);
  return Send(152, AddEventQuery(draft).Finish(), id, [this, context](const Call& call) {
    CalendarEventItem event;
    const int32_t code = call.m_result ? call.m_result : ParseEventData(call.m_responseBody, event);
    if (m_sink) m_sink->OnGetItem(call.m_requestId, code, event, context);
  });
}

bool CQuroGraphWebService::Graph_GetAttachment(Text& id, const Text& calendarId,
                                               const Text& eventId, const Text& attachmentId,
                                               const Text& path) {
  Draft draft = Event(kGet, calendarId, eventId);
  draft.Path("attachments").Segment(Escaped(attachmentId)).Path("$value").ToFile(path, 0, {});
  return Send(158, draft.Finish(), id, [this, path](const Call& call) {
    if (m_sink) m_sink->OnGetAttachment(call.m_requestId, call.m_result, path);
  });
}

// Writing.

namespace {

Json::Value PlainBody(const Text& text) {
  return Welm::ObjectOf({{"content", text}, {"contentType", "text"}});
}

Json::Value Attendees(const std::vector<Text>& addresses) {
  Json::Value json(Json::arrayValue);
  for (const Text& address : addresses) {
    if (!address.empty()) json.append(Json::objectValue)["emailAddress"]["address"] = address;
  }
  return json;
}

void AddPropertyIfSet(Json::Value& json, const char* name, const Text& value) {
  if (!value.empty()) AddGraphProperty(json, name, value);
}

}  // namespace

bool CQuroGraphWebService::Graph_CreateItem(Text& id, const Text& calendarId, const NewMeeting& m,
                                            const Text& timeZone) {
  const bool isZoneGiven = !timeZone.empty();
  const Text zone = isZoneGiven ? timeZone : Welm::GetCurrentTimeZone();
  Json::Value json;
  json["start"] = Moment(FormatUTCTime(m.start, !isZoneGiven), zone);
  json["end"] = Moment(FormatUTCTime(m.end, !isZoneGiven), zone);
  if (!m.subject.empty()) json["subject"] = m.subject;
  if (!m.body.empty()) json["body"] = PlainBody(m.body);
  if (!m.attendees.empty()) json["attendees"] = Attendees(m.attendees);
  if (!m.location.empty()) json["location"]["displayName"] = m.location;
  AddPropertyIfSet(json, "EVENT-USER-ID", m.eventUserId);
  AddPropertyIfSet(json, "QURO_EventOptions", m.eventUserId.empty() ? "" : "512");
  AddPropertyIfSet(json, "QURO_CheckInStatus", !m.checkIn ? "" : m.checkIn == 1 ? "1" : "0");
  AddPropertyIfSet(json, "QURO_ConferenceNumber", m.conferenceNumber);
  AddPropertyIfSet(json, "QURO_ConferencePassword", m.conferencePassword);

  Draft draft = Calendar(kPost, calendarId);
  PreferUtc(draft.Path("events")).RefuseIf(m.start.IsNull() || m.end.IsNull()).Json(json);
  return Send(155, AddEventQuery(draft).Finish(), id,
              [this, body = m.body, start = m.start, end = m.end](const Call& call) {
                CalendarEventItem event;
                int32_t code = call.m_result;
                if (code) {
                  event.m_body = body;
                } else {
                  code = ParseEventData(call.m_responseBody, event);
                  event.m_start = FormatUTCTimeSeconds(start);
                  event.m_end = FormatUTCTimeSeconds(end);
                }
                if (m_sink) m_sink->OnCreateItem(call.m_requestId, code, event);
              });
}

bool CQuroGraphWebService::Graph_UpdateItem(Text& id, const Text& calendarId, const Text& eventId,
                                            const GraphEventPatch& patch) {
  constexpr const char* kProperties[] = {"QURO_AbsentTimesForRecurringMeeting",
                                         "QURO_CheckInStatus",
                                         "EVENT-USER-ID",
                                         "QURO_CheckOutStatus",
                                         "QURO_ConferenceNumber",
                                         "QURO_ConferencePassword"};
  Json::Value json;
  if (patch.start) json["start"] = Moment(FormatUTCTime(*patch.start), patch.timeZone);
  if (patch.end) json["end"] = Moment(FormatUTCTime(*patch.end), patch.timeZone);
  if (patch.isAllDay) json["isAllDay"] = *patch.isAllDay;
  if (patch.subject) json["subject"] = *patch.subject;
  if (patch.body) json["body"] = PlainBody(*patch.body);
  if (patch.attendees) json["attendees"] = Attendees(*patch.attendees);
  if (patch.location) json["location"]["displayName"] = *patch.location;
  for (const char* const name : kProperties) {
    if (patch.propertyName == name) AddGraphProperty(json, name, patch.propertyValue);
  }

  Draft draft = Event(kPatch, calendarId, eventId);
  const bool hasTimes = patch.start || patch.end;
  PreferUtc(draft).RefuseIf(hasTimes && patch.timeZone.empty()).Json(json);
  return Send(153, AddEventQuery(draft).Finish(), id, [this](const Call& call) {
    CalendarEventItem event;
    const int32_t code = call.m_result ? call.m_result : ParseEventData(call.m_responseBody, event);
    if (m_sink) m_sink->OnUpdateItem(call.m_requestId, code, event);
  });
}

bool CQuroGraphWebService::Graph_DeleteItem(Text& id, const Text& eventId, const Text& calendarId) {
  return Send(154, Event(kDelete, calendarId, eventId).Finish(), id,
              [this, eventId](const Call& call) {
                if (m_sink) m_sink->OnDeleteItem(call.m_requestId, call.m_result, eventId);
              });
}

bool CQuroGraphWebService::Graph_DeclineItem(Text& id, const Text& calendarId, const Text& eventId,
                                             const Text& comment, bool sendResponse) {
  Json::Value json;
  if (!comment.empty()) json["comment"] = comment;
  json["sendResponse"] = sendResponse;
  Draft draft = Event(kPost, calendarId, eventId);
  draft.Path("decline").Json(json);
  return Send(156, draft.Finish(), id, [this, eventId](const Call& call) {
    if (m_sink) m_sink->OnDeclineItem(call.m_requestId, call.m_result, eventId);
  });
}
