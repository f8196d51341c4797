// An event as Google's calendars and the product's own understand it.
#pragma once

#include <json/value.h>

#include "calendar_mail/calendar_requests.h"

Json::Value DocumentOf(const CalendarInsertEventRequest& event);

/// False when a change refuses the whole request.
bool DocumentOf(const CalendarRequest::ChangeMap& changes, Json::Value& document);

/// None comes earlier than `earliest` minutes before the event; 4 weeks before it is the most.
Json::Value RemindersOf(const std::vector<CalendarReminderItem>& reminders, int32_t earliest = 0);
