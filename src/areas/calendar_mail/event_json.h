// Events as Microsoft Graph writes them, and after it the product's notification service. What a
// member should not be is passed over. All answer 0, or kIncomplete for what can't be used.
#pragma once

#include <json/value.h>

#include "calendar_mail/calendar_events.h"

/// A cancelled event can't be used, nor one without an id.
int32_t ParseEventItem(const Json::Value& json, CalendarEventItem& event);

/// A reply with one event.
int32_t ParseEventData(std::string_view body, CalendarEventItem& event);

/// A page of events, which are added to `events`. `nextLink` leads to the next page; it changes
/// only when the page says something about that.
int32_t ParseEventListData(std::string_view body, Welm::CStringT& nextLink,
                           std::vector<CalendarEventItem>& events);
