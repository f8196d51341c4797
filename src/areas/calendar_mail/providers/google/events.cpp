// Events as Google writes them.
#include "areas/calendar_mail/providers/google/client.h"

#include <cstring>

#include "platform/json.h"
#include "platform/numbers.h"

using Text = Welm::CStringT;
using Welm::Take;

namespace {

void ReadNumber(const Text& text, GoogleCalendarEvent& event) {
  Welm::StringToInt64(text, event.m_meetingNumber);
}

/// Those that others may see come first, so that the user's own ones take their place.
void ReadProperties(const Json::Value& json, GoogleCalendarEvent& event) {
  for (const char* const kind : {"shared", "private"}) {
    Text number;
    Take(Welm::Member(json, kind), {{"QURO_CheckInStatus", event.m_checkInStatus},
                                    {"EVENT-USER-ID", event.m_eventUserId},
                                    {"QURO_AbsentTimesForRecurringMeeting", event.m_absentTimes},
                                    {"QURO_ConferenceNumber", event.m_conferenceNumber},
                                    {"QURO_ConferencePassword", event.m_conferencePassword},
                                    {"qmMeetingNum", number}});
    ReadNumber(number, event);
  }
}

/// An event without hours lasts whole days.
void ReadTimes(const Json::Value& json, GoogleCalendarEvent& event) {
  const Json::Value &start = Welm::Member(json, "start"), &end = Welm::Member(json, "end");
  const bool hasHours =
      !Welm::Member(start, "dateTime").isNull() || !Welm::Member(end, "dateTime").isNull();
  const bool hasDays = !Welm::Member(start, "date").isNull() && !Welm::Member(end, "date").isNull();
  event.m_isAllDay = hasDays && !hasHours;
  const char* const member = event.m_isAllDay ? "date" : "dateTime";
  Take(start, {{member, event.m_start}});
  Take(end, {{member, event.m_end}});
}

bool IsDeclined(const Json::Value& attendees) {
  for (const Json::Value& attendee : attendees) {
    if (Welm::Member(attendee, "self") == true)
      return Welm::Member(attendee, "responseStatus") == "declined";
  }
  return false;
}

/// All that stands behind the mark. False: there is none.
bool TakeBehind(const Text& url, const char* mark, Text& password) {
  const int at = url.Find(mark);
  if (at >= 0) password = url.substr(at + strlen(mark));
  return at >= 0;
}

void ReadConference(const Json::Value& json, GoogleCalendarEvent& event) {
  Text password;
  for (const Json::Value& entry : Welm::Member(json, "entryPoints")) {
    Text type, uri;
    Take(entry, {{"entryPointType", type}, {"uri", uri}});
    if (type == "phone") {
      event.m_phoneUri = uri;
      event.m_phonePin.clear();  // of another number
      Take(entry, {{"pin", event.m_phonePin}});
    } else if (type == "video") {
      event.m_videoUri = uri;
      password.clear();
      const bool hasPassword = !Welm::Member(entry, "password").isNull();
      Take(entry, {{hasPassword ? "password" : "passcode", password}});
    } else if (type == "sip") {
      event.m_sipUri = uri;
    }
  }
  Take(json, {{"conferenceId", event.m_conferenceId}});
  Take(Welm::Member(json, "conferenceSolution"), {{"name", event.m_conferenceSolutionName}});

  Text& known = event.m_conferencePassword;
  TakeBehind(event.m_videoUri, "?pwd=", known) || TakeBehind(event.m_videoUri, "&pwd=", known);
  if (known.empty()) known = password;

  Text number;
  const Json::Value& parameters = Welm::Member(Welm::Member(json, "parameters"), "addOnParameters");
  Take(Welm::Member(parameters, "parameters"), {{"realMeetingId", number}});
  ReadNumber(number, event);
}

void ReadAttachments(const Json::Value& json, std::vector<CalendarAttachmentItem>& attachments) {
  if (!json.isArray()) return;
  for (const Json::Value& element : json) {
    CalendarAttachmentItem attachment;
    Take(element, {{"title", attachment.m_title}, {"fileUrl", attachment.m_fileUrl}});
    attachment.m_attachmentName = attachment.m_title;  // where hosts find it at all providers
    if (!attachment.m_title.empty() && !attachment.m_fileUrl.empty()) {
      attachments.push_back(std::move(attachment));
    }
  }
}

int32_t RecurrenceOf(const GoogleCalendarEvent& event) {
  const bool isInstance = !event.m_recurringEventId.empty(), isSeries = !event.m_recurrence.empty();
  if (isInstance && isSeries) return 0;
  return isInstance ? kGoogleInstance : isSeries ? kGoogleSeries : kGoogleSingle;
}

}  // namespace

bool ReadGoogleEvent(const Json::Value& json, GoogleCalendarEvent& event) {
  if (Welm::Member(json, "id").isNull()) return false;
  Text visibility, type, transparency;
  Take(json, {{"id", event.m_id},
              {"summary", event.m_summary},
              {"description", event.m_description},
              {"recurringEventId", event.m_recurringEventId},
              {"location", event.m_location},
              {"updated", event.m_updated},
              {"visibility", visibility}});
  event.m_isPrivate = visibility == "private";
  ReadTimes(json, event);
  Take(json["creator"], {{"email", event.m_creatorEmail}, {"displayName", event.m_creatorName}});
  Take(json["organizer"],
       {{"email", event.m_organizerEmail}, {"displayName", event.m_organizerName}});
  ReadProperties(json["extendedProperties"], event);
  if (IsDeclined(json["attendees"])) return false;

  ReadConference(json["conferenceData"], event);
  ReadAttachments(json["attachments"], event.m_attachments);
  Take(json, {{"htmlLink", event.m_htmlLink},
              {"status", event.m_status},
              {"created", event.m_created},
              {"guestsCanSeeOtherGuests", event.m_guestsCanSeeOtherGuests},
              {"eventType", type},
              {"transparency", transparency}});
  Take(json["originalStartTime"],
       {{"dateTime", event.m_originalStartTime}, {"timeZone", event.m_originalStartTimeZone}});
  if (json["recurrence"].isArray()) event.m_recurrence = Welm::WriteJson(json["recurrence"]);
  event.m_recurrenceType = RecurrenceOf(event);
  event.m_isOutOfOffice = type == "outOfOffice";
  event.m_isFocusTime = type == "focusTime";
  event.m_isOpaque = transparency != "transparent";
  return true;
}
