#include "areas/calendar_mail/event_times.h"
#include "areas/calendar_mail/json_parts.h"
#include "areas/calendar_mail/providers/google/client.h"
#include "platform/json.h"

using namespace NV_webservice::httprequest;
using Text = Welm::CStringT;
using Welm::Take;

namespace {

constexpr char kCalendars[] = "calendar/v3/calendars";
constexpr char kMyCalendars[] = "calendar/v3/users/me/calendarList";

Draft& EventsOf(Draft& draft, const Text& calendarId) {
  return draft.Segment(Escaped(calendarId)).Path("events");
}

Draft& ToEvent(Draft& draft, const Text& calendarId, const Text& eventId) {
  return EventsOf(draft, calendarId).Segment(Escaped(eventId));
}

}  // namespace

// Lists of events.

namespace {

bool ReadEvents(const Json::Value& json, std::vector<GoogleCalendarEvent>& events) {
  const Json::Value& items = Welm::Member(json, "items");
  for (const Json::Value& element : items) {
    GoogleCalendarEvent event;
    if (!ReadGoogleEvent(element, event)) continue;
    Take(json, {{"accessRole", event.m_accessRole}});
    events.push_back(std::move(event));
  }
  return items.isArray();
}

int32_t CodeOfRefusal(Reply& reply) {
  constexpr int32_t kEnoughForToday = 5019;
  Text message;
  if (const Json::Value* json = reply.Json())
    Take(Welm::Member(*json, "error"), {{"message", message}});
  return message == "Daily Limit Exceeded" ? kEnoughForToday : UnreadableFromGoogle(reply);
}

}  // namespace

/// Google may cut a list anywhere, so its pages are told as one.
struct CQuroGoogleWebAPI::EventList {
  bool onlyChanges;
  Text url;  // of the first page
  std::vector<Event> events;
  int pagesLeft = 100;  // a server that never ends is left
};

bool CQuroGoogleWebAPI::SendForEvents(Draft& draft, bool onlyChanges, Text& id) {
  for (const char* const type : {"default", "focusTime", "outOfOffice"}) {
    draft.Query("eventTypes", type);
  }
  return SendForPage(draft, std::make_shared<EventList>(onlyChanges), id);
}

bool CQuroGoogleWebAPI::SendForPage(Draft& draft, const std::shared_ptr<EventList>& list,
                                    Text& id) {
  return Send(draft, id, [this, list](Reply& reply) {
    const CHttpRequest& request = reply.Request();
    if (list->url.empty()) list->url = request.GetURL();
    Text syncToken, nextPage;
    int32_t code = ReadFromGoogle(reply, [&](const Json::Value& json) {
      if (!ReadEvents(json, list->events)) return false;
      Take(json, {{"nextSyncToken", syncToken}, {"nextPageToken", nextPage}});
      return true;
    });
    if (!reply.HasFailed() && reply.Status() == 403) code = CodeOfRefusal(reply);
    if (!nextPage.empty()) {
      Draft next = AskAs(request.GetRequestInfo().bearer, kGet, kCalendars, 120);
      next.Link(list->url)
          .Query("pageToken", Escaped(nextPage))
          .Id(request.GetRequestID())
          .RefuseIf(--list->pagesLeft == 0);
      Text sameId;
      if (SendForPage(next, list, sameId)) return;
      code = UnreadableFromGoogle(reply);
    }
    if (code) list->events.clear();  // half a list is none
    if (m_sink) {
      m_sink->OnListCalendar(request.GetRequestID(), code, list->events, syncToken,
                             list->onlyChanges);
    }
  });
}

bool CQuroGoogleWebAPI::ListCalendar(const Secret& token, const Text& calendarId, Text& id) {
  const Period today = Today();
  Draft draft = AskAs(token, kGet, kCalendars, 120);
  EventsOf(draft, calendarId)
      .Query("singleEvents", "true")
      .Query("timeMax", Escaped(FormatUTCTime(today.end)))
      .Query("timeMin", Escaped(FormatUTCTime(today.begin)))
      .Query("timeZone", Escaped(Welm::GetCurrentTimeZone()));
  return SendForEvents(draft, false, id);
}

bool CQuroGoogleWebAPI::ListCalendarChanges(const Secret& token, const Text& calendarId,
                                            const Text& syncToken, Text& id) {
  Draft draft = AskAs(token, kGet, kCalendars, 120);
  EventsOf(draft, calendarId)
      .Needs(syncToken)
      .Query("timeZone", "UTC")
      .Query("syncToken", AsGiven(syncToken));
  return SendForEvents(draft, true, id);
}

// The user's calendars.

namespace {

bool ReadCalendar(const Json::Value& json, GoogleCalendarListEntry& calendar) {
  for (const char* const name : {"id", "summary", "accessRole"}) {
    if (Welm::Member(json, name).isNull()) return false;
  }
  Take(json, {{"id", calendar.m_id},
              {"summary", calendar.m_summary},
              {"accessRole", calendar.m_accessRole},
              {"primary", calendar.m_isPrimary}});
  return true;
}

}  // namespace

bool CQuroGoogleWebAPI::GetMyCalendarList(const Secret& token, const Text& pageToken, Text& id) {
  Draft draft = AskAs(token, kGet, kMyCalendars, 121);
  draft.Query("maxResults", 250);
  if (!pageToken.empty()) draft.Query("pageToken", AsGiven(pageToken));
  return Send(draft, id, [this](Reply& reply) {
    std::vector<GoogleCalendarListEntry> calendars;
    Text nextPage;
    const int32_t code = ReadFromGoogle(reply, [&](const Json::Value& json) {
      for (const Json::Value& element : Welm::Member(json, "items")) {
        GoogleCalendarListEntry calendar;
        if (ReadCalendar(element, calendar)) calendars.push_back(std::move(calendar));
      }
      Take(json, {{"nextPageToken", nextPage}});
      return Welm::Member(json, "items").isArray();
    });
    if (m_sink) m_sink->OnGetMyCalendarList(reply.Id(), code, calendars, nextPage);
  });
}

bool CQuroGoogleWebAPI::GetMyCalendar(const Secret& token, const Text& calendarId, Text& id) {
  Draft draft = AskAs(token, kGet, kMyCalendars, 119);
  draft.Segment(Escaped(calendarId));
  return Send(draft, id, [this](Reply& reply) {
    GoogleCalendarListEntry calendar;
    const int32_t code = ReadFromGoogle(
        reply, [&](const Json::Value& json) { return ReadCalendar(json, calendar); });
    if (m_sink) m_sink->OnGetMyCalendar(reply.Id(), code, calendar);
  });
}

namespace {

/// Of all calendars, up to the first one that can't be read.
bool ReadBusyPeriods(const Json::Value& json, std::vector<GoogleBusyPeriod>& periods) {
  const Json::Value& calendars = Welm::Member(json, "calendars");
  for (const Json::Value& calendar : calendars) {
    if (calendar.isNull()) continue;
    const Json::Value& busy = Welm::Member(calendar, "busy");
    if (!busy.isArray()) return false;
    for (const Json::Value& element : busy) {
      if (Welm::Member(element, "start").isNull() || Welm::Member(element, "end").isNull())
        continue;
      GoogleBusyPeriod& period = periods.emplace_back();
      Take(element, {{"start", period.m_start}, {"end", period.m_end}});
    }
  }
  return !calendars.isNull();
}

}  // namespace

bool CQuroGoogleWebAPI::GetFreeBusyStatus(const Secret& token, const Text& calendarId, Text& id) {
  const Period today = Today();
  Json::Value json;
  json["timeMin"] = FormatUTCTimeSeconds(today.begin);
  json["timeMax"] = FormatUTCTimeSeconds(today.end);
  json["timeZone"] = Welm::GetCurrentTimeZone();
  json["items"][0]["id"] = calendarId;
  Draft draft = AskAs(token, kPost, "calendar/v3/freeBusy", 132);
  draft.Needs(calendarId).Header("Accept", "application/json").Json(json);
  return Send(draft, id, [this](Reply& reply) {
    std::vector<GoogleBusyPeriod> periods;
    const int32_t code = ReadFromGoogle(
        reply, [&](const Json::Value& json) { return ReadBusyPeriods(json, periods); });
    if (m_sink) m_sink->OnGetFreeBusyStatus(reply.Id(), code, periods);
  });
}

// Single events.

namespace {

int32_t ReadEvent(Reply& reply, GoogleCalendarEvent& event) {
  return ReadFromGoogle(reply,
                        [&](const Json::Value& json) { return ReadGoogleEvent(json, event); });
}

Json::Value Moment(Welm::Time time) {
  return ::Moment(FormatUTCTime(time), Welm::GetCurrentTimeZone());
}

Json::Value Day(Welm::Time::Exploded day) {
  Text date;
  date.Format("%04d-%02d-%02d", day.year, day.month, day.day_of_month);
  return Welm::ObjectOf({{"date", date}, {"dateTime", Json::nullValue}});
}

/// An event's last day is the one before its end, so an end in the course of a day means the next.
Json::Value EndDay(Welm::Time end) {
  Welm::Time::Exploded day;
  end.Explode(true, day);
  if (day.hour || day.minute || day.second) {
    constexpr int kNoon = 12;  // from there, a day leads to the next one also when clocks change
    day.hour = kNoon;
    (Welm::Time::FromExploded(true, day) + Welm::TimeDelta::FromSeconds(24 * 60 * 60))
        .Explode(true, day);
  }
  return Day(day);
}

Json::Value TimesOf(const NewMeeting& meeting) {
  return Welm::ObjectOf({{"start", Moment(meeting.start)}, {"end", Moment(meeting.end)}});
}

void AddAttendees(Json::Value& json, std::span<const Text> addresses) {
  for (const Text& address : addresses) {
    json["attendees"].append(Json::objectValue)["email"] = address;
  }
}

}  // namespace

bool CQuroGoogleWebAPI::SendForEvent(Draft& draft, EventNotice notice, Text& id) {
  return Send(draft, id, [this, notice](Reply& reply) {
    GoogleCalendarEvent event;
    const int32_t code = ReadEvent(reply, event);
    if (m_sink) (m_sink->*notice)(reply.Id(), code, event);
  });
}

bool CQuroGoogleWebAPI::Events_Get(const Secret& token, const Text& calendarId, const Text& eventId,
                                   const Text& context, Text& id) {
  Draft draft = AskAs(token, kGet, kCalendars, 133);
  ToEvent(draft, calendarId, eventId);
  return Send(draft, id, [this, context](Reply& reply) {
    constexpr int32_t kCancelled = 5035;
    GoogleCalendarEvent event;
    int32_t code = ReadEvent(reply, event);
    if (!code && !event.m_status.CompareNoCase("cancelled")) code = kCancelled;
    if (m_sink) m_sink->OnEventsGet(reply.Id(), code, event, context);
  });
}

bool CQuroGoogleWebAPI::Events_Insert(const Secret& token, const Text& calendarId,
                                      const NewMeeting& m, Text& id) {
  Json::Value json = TimesOf(m), shared;
  AddAttendees(json, m.attendees);
  SetTexts(json, {{"description", m.body}, {"location", m.location}, {"summary", m.subject}});
  SetTexts(shared, {{"QURO_CheckInStatus", m.checkIn ? "1" : ""},
                    {"EVENT-USER-ID", m.eventUserId},
                    {"QURO_EventOptions", m.eventUserId.empty() ? "" : "512"},
                    {"QURO_ConferenceNumber", m.conferenceNumber},
                    {"QURO_ConferencePassword", m.conferencePassword}});
  if (!shared.isNull()) json["extendedProperties"]["shared"] = shared;

  Draft draft = AskAs(token, kPost, kCalendars, 122);
  EventsOf(draft, calendarId).Query("sendUpdates", "all").Json(json);
  return SendForEvent(draft, &IQuroGoogleWebAPISink::OnEventsInsert, id);
}

bool CQuroGoogleWebAPI::Events_Update(const Secret& token, const Text& calendarId,
                                      const Text& eventId, const NewMeeting& m, Text& id) {
  Json::Value json = TimesOf(m);
  AddAttendees(json, std::span(m.attendees).first(m.attendees.empty() ? 0 : 1));
  SetTexts(json, {{"description", m.body}, {"summary", m.subject}});
  Draft draft = AskAs(token, kPut, kCalendars, 123);
  ToEvent(draft, calendarId, eventId).Json(json);
  return SendForEvent(draft, &IQuroGoogleWebAPISink::OnEventsUpdate, id);
}

bool CQuroGoogleWebAPI::Events_Patch(const Secret& token, const Text& calendarId,
                                     const Text& eventId, const Text& recurringEventId,
                                     const MeetingChange& change, Text& id) {
  Json::Value json(Json::objectValue);
  const bool isAllDay = change.isAllDay.value_or(false);
  if (change.start) {
    Welm::Time::Exploded day;
    change.start->Explode(true, day);
    json["start"] = isAllDay ? Day(day) : Moment(*change.start);
  }
  if (change.end) json["end"] = isAllDay ? EndDay(*change.end) : Moment(*change.end);
  if (!isAllDay) {
    for (const char* const name : {"start", "end"}) {
      if (json.isMember(name)) json[name]["date"] = Json::nullValue;
    }
  }
  if (!change.propertyName.empty()) {
    json["extendedProperties"]["private"][change.propertyName] = change.propertyValue;
  }

  const bool isOfSeries = change.propertyName == "QURO_AbsentTimesForRecurringMeeting";
  Draft draft = AskAs(token, kPatch, kCalendars, 125);
  ToEvent(draft, calendarId, isOfSeries ? recurringEventId : eventId).Json(json);
  return SendForEvent(draft, &IQuroGoogleWebAPISink::OnEventsPatch, id);
}

bool CQuroGoogleWebAPI::Events_Delete(const Secret& token, const Text& calendarId,
                                      const Text& eventId, Text& id, bool sendUpdates) {
  Draft draft = AskAs(token, kDelete, kCalendars, 124);
  ToEvent(draft, calendarId, eventId);
  if (sendUpdates) draft.Query("sendUpdates", "all");
  return Send(draft, id, [this](Reply& reply) {
    constexpr int32_t kDeleted = 204;
    const bool isDeleted = !reply.HasFailed() && reply.Status() == kDeleted;
    int32_t code = isDeleted ? 0 : CodeOfGoogle(reply);
    if (!isDeleted && !code) code = UnreadableFromGoogle(reply);
    if (m_sink) m_sink->OnEventsDelete(reply.Id(), code);
  });
}
