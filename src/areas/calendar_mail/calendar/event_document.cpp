#include "areas/calendar_mail/calendar/event_document.h"

#include <algorithm>

#include "areas/calendar_mail/calendar/changes.h"
#include "platform/json.h"

namespace {

using Text = Welm::CStringT;

constexpr const char* kVisibilities[] = {"default", "public", "private", "confidential"};

bool IsText(const Text& text, const char* word) {
  return !text.CompareNoCase(word);
}

// A new event.

Json::Value DateOrMoment(const Text& time, const CalendarInsertEventRequest& event) {
  return event.m_isAllDay ? Welm::ObjectOf({{"date", time}}) : Moment(time, event.m_timeZone);
}

/// Nobody can be invited without an address.
void AddGuests(const std::vector<CalendarAttendeeItem>& guests, Json::Value& list) {
  for (const CalendarAttendeeItem& guest : guests) {
    if (guest.m_email.empty()) continue;
    Json::Value json;
    SetTexts(json, {{"displayName", guest.m_displayName},
                    {"email", guest.m_email},
                    {"responseStatus", guest.m_responseStatus}});
    json["optional"] = guest.m_isOptional;
    json["resource"] = guest.m_isResource;
    list.append(json);
  }
}

Json::Value AttachmentsOf(const std::vector<CalendarAttachmentItem>& attachments) {
  Json::Value list(Json::arrayValue);
  for (const CalendarAttachmentItem& attachment : attachments) {
    if (attachment.m_title.empty() || attachment.m_fileId.empty()) continue;
    Json::Value json;
    SetTexts(json, {{"title", attachment.m_title},
                    {"fileId", attachment.m_fileId},
                    {"fileUrl", attachment.m_fileUrl},
                    {"iconLink", attachment.m_iconLink},
                    {"mimeType", attachment.m_mimeType}});
    list.append(json);
  }
  return list;
}

void SetAbsence(const CalendarInsertEventRequest& event, Json::Value& document) {
  document["eventType"] = "outOfOffice";
  SetTexts(document, {{"autoDecline", event.m_autoDecline}});
  document["autoDeclineMessage"] = event.m_autoDeclineMessage;
  document["outOfOfficeStatus"] = event.m_outOfOfficeStatus;
}

void SetMeeting(const CalendarInsertEventRequest& event, Json::Value& document) {
  if (!event.m_attendees.empty() || !event.m_rooms.empty()) {
    Json::Value& guests = document["attendees"] = Json::arrayValue;
    AddGuests(event.m_attendees, guests);
    AddGuests(event.m_rooms, guests);
  }
  SetTexts(document, {{"description", event.m_description},
                      {"location", event.m_location},
                      {"colorId", event.m_colorId}});
  document["extendedProperties"]["shared"] = SharedProperties(event);
  document["guestsCanInviteOthers"] = event.m_guestsCanInviteOthers;
  document["guestsCanModify"] = event.m_guestsCanModify;
  document["guestsCanSeeOtherGuests"] = event.m_guestsCanSeeOtherGuests;
  const bool hasOwnReminders = !event.m_useDefaultReminders && !event.m_reminders.empty();
  document["reminders"]["useDefault"] = !hasOwnReminders;
  if (hasOwnReminders) document["reminders"]["overrides"] = RemindersOf(event.m_reminders);
  if (!event.m_isBusy) document["transparency"] = "transparent";
  if (!event.m_attachments.empty()) document["attachments"] = AttachmentsOf(event.m_attachments);
}

// A changed event.

/// Dates and moments exclude each other, so each clears the other.
void ChangeTime(const CalendarRequest::ChangeMap& changes, const char* key, bool isAllDay,
                Json::Value& moment) {
  const Text time = TextOf(changes, key), zone = TextOf(changes, "timeZone");
  if (time.empty() || !changes.contains("timeZone") || (zone.empty() && !isAllDay)) return;
  moment = Json::objectValue;
  moment["date"] = isAllDay ? Json::Value(time) : Json::Value();
  moment["dateTime"] = isAllDay ? Json::Value() : Json::Value(time);
  moment["timeZone"] = isAllDay ? Json::Value() : Json::Value(zone);
}

bool ChangeTimes(const CalendarRequest::ChangeMap& changes, Json::Value& document) {
  if (!changes.contains("isAllDayEvent")) return true;
  const Text isAllDay = TextOf(changes, "isAllDayEvent");
  if (!IsText(isAllDay, "true") && !IsText(isAllDay, "false")) return false;
  for (const auto& [key, member] : {std::pair("tmStart", "start"), std::pair("tmEnd", "end")}) {
    Json::Value moment;
    ChangeTime(changes, key, IsText(isAllDay, "true"), moment);
    if (!moment.isNull()) document[member] = moment;
  }
  return true;
}

bool ChangeMeeting(const CalendarRequest::ChangeMap& changes, Json::Value& document) {
  if (!ApplyChanges(g_guestChanges, changes, document)) return false;
  AddRooms(changes, document);
  const Text transparency = TextOf(changes, "transparency");
  const bool isBusy = IsText(transparency, "busy");
  if (!transparency.empty()) {
    if (!isBusy && !IsText(transparency, "free")) return false;
    document["transparency"] = isBusy ? "opaque" : "transparent";
  }
  if (IsText(TextOf(changes, "attendeesOmitted"), "true")) document["attendeesOmitted"] = true;
  return true;
}

}  // namespace

Json::Value DocumentOf(const CalendarInsertEventRequest& event) {
  Json::Value document, recurrence;
  SetTexts(document, {{"id", event.m_eventId}, {"summary", event.m_summary}});
  document["start"] = DateOrMoment(event.m_startDateTime, event);
  document["end"] = DateOrMoment(event.m_endDateTime, event);
  if (Welm::ParseJson(event.m_recurrence, recurrence)) document["recurrence"] = recurrence;
  const Text visibility = WordAt(kVisibilities, event.m_visibility);
  SetTexts(document, {{"visibility", visibility}});
  event.m_isOutOfOffice ? SetAbsence(event, document) : SetMeeting(event, document);
  return document;
}

bool DocumentOf(const CalendarRequest::ChangeMap& changes, Json::Value& document) {
  document = Json::objectValue;
  if (!ChangeTimes(changes, document) || !ApplyChanges(g_eventChanges, changes, document)) {
    return false;
  }
  if (!IsText(TextOf(changes, "isOutOfOffice"), "true")) return ChangeMeeting(changes, document);
  if (IsText(TextOf(changes, "autoDecline"), "both")) document.removeMember("recurrence");
  return ApplyChanges(g_absenceChanges, changes, document);
}

Json::Value RemindersOf(const std::vector<CalendarReminderItem>& reminders, int32_t earliest) {
  constexpr const char* kMethods[] = {"popup", "email"};
  constexpr int32_t kFourWeeks = 40320;
  Json::Value list(Json::arrayValue);
  for (const CalendarReminderItem& reminder : reminders) {
    Json::Value json;
    const Text method = WordAt(kMethods, reminder.m_method);
    SetTexts(json, {{"method", method}});
    json["minutes"] = std::clamp(reminder.m_minutes, earliest, kFourWeeks);
    list.append(json);
  }
  return list;
}
