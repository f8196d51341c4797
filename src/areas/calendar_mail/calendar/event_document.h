// An event as Google's calendars and the product's own understand it.
#pragma once

#include "areas/calendar_mail/json_parts.h"
#include "calendar_mail/calendar_requests.h"

/// What the product knows of a new meeting, for all who may see it. Microsoft gets it, too.
template <class Event>
Json::Value SharedProperties(const Event& event) {
  Json::Value shared;
  if (event.m_checkInStatus) shared["QURO_CheckInStatus"] = "1";
  SetTexts(shared, {{"EVENT-USER-ID", event.m_eventUserId},
                    {"QURO_ConferenceNumber", event.m_conferenceNumber},
                    {"QURO_ConferencePassword", event.m_conferencePassword},
                    {"qmMeetingNum", event.m_meetingNumber},
                    {"qmCreateEventType", event.m_createEventType}});
  return shared;
}

Json::Value DocumentOf(const CalendarInsertEventRequest& event);

/// False when a change refuses the whole request.
bool DocumentOf(const CalendarRequest::ChangeMap& changes, Json::Value& document);

/// None comes earlier than `earliest` minutes before the event; 4 weeks before it is the most.
Json::Value RemindersOf(const std::vector<CalendarReminderItem>& reminders, int32_t earliest = 0);
