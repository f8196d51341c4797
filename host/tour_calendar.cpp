#include <json/value.h>

#include <cstdio>

#include "calendar_mail/calendar_requests.h"
#include "host/tour.h"
#include "platform/json.h"

namespace {

/// The host fills the record, and finds the answer in it.
template <class Record>
Json::Value Ask(Tour& tour, Record& record) {
  record.m_baseUrl = tour.service;
  record.m_calendarId = "primary";
  record.m_startDateTime = "2024-05-01T00:00:00Z";
  record.m_endDateTime = "2024-05-02T00:00:00Z";
  const bool isAnswered = tour.api.SendTypedRequest(&record, 1) &&
                          tour.module.TickUntil([&] { return record.m_replyStatus != 0; });
  Require(isAnswered && record.m_result == 0, "no reply from the calendar");
  Json::Value reply;
  Require(Welm::ParseJson(record.m_responseBody, reply), "an unreadable reply from the calendar");
  return reply;
}

}  // namespace

void ShowCalendar(Tour& tour) {
  if (tour.service.empty()) return;
  CalendarListEventsRequest list(CalendarWorker_Quro_ListEvents);
  const Json::Value events = Ask(tour, list)["items"];
  CalendarInsertEventRequest lunch(CalendarWorker_Quro_InsertEvent);
  lunch.m_summary = "Lunch";
  const Json::Value added = Ask(tour, lunch);
  Require(added["summary"] == "Lunch", "the new event has lost its name");
  printf("calendar %u events, 1 added\n", events.size());
}
