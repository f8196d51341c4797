// Changes of several events as one request. Google's calendars and the product's own understand it.
//
//   WriteEventBatch(draft, "/calendar/v3/calendars/", calendarId, events);
#pragma once

#include "calendar_mail/calendar_requests.h"
#include "requests/draft.h"

/// `calendars` is the path of the calendars on the server. Each event is one part of the body, and
/// its place there, counted from 1, the "Content-ID" to which the reply refers. An event with
/// absent times stands for its whole series.
void WriteEventBatch(Draft& draft, std::string_view calendars, const Welm::CStringT& calendarId,
                     const std::vector<CalendarBatchEventItem>& events);
