// Microsoft Graph.
#include "areas/calendar_mail/calendar/calendar_row.h"
#include "areas/calendar_mail/calendar/changes.h"
#include "areas/calendar_mail/calendar/event_document.h"
#include "areas/calendar_mail/event_properties.h"
#include "platform/json.h"

namespace {

using namespace calendar_rows;
using Text = Welm::CStringT;

// Where an event is: in the mailbox of the user or of somebody else, and there in a calendar.

Draft& EnterMailbox(Draft& draft, const Text& userId) {
  return userId.empty() ? draft.Path("me") : draft.Path("users").Segment(Escaped(userId));
}

Draft& EnterCalendar(Draft& draft, const Text& calendarId) {
  return calendarId.empty() ? draft : draft.Path("calendars").Segment(Escaped(calendarId));
}

/// Here the default calendar may be called "primary", too.
Draft& EnterNamedCalendar(Draft& draft, const Text& calendarId) {
  return calendarId.CompareNoCase("primary") ? EnterCalendar(draft, calendarId)
                                             : draft.Path("calendar");
}

Draft& EnterEvent(Draft& draft, const CalendarGraphEventRequest& r) {
  EnterCalendar(EnterMailbox(draft, r.m_userId), r.m_calendarId);
  return draft.Path("events").Segment(Escaped(r.m_eventId));
}

Draft& EnterAttachments(Draft& draft, const CalendarGraphEventRequest& r) {
  EnterNamedCalendar(EnterMailbox(draft, r.m_userId), r.m_calendarId);
  return draft.Path("events").Segment(Escaped(r.m_eventId)).Path("attachments");
}

// What requests have in common.

Draft& TypedJson(Draft& draft) {
  return draft.Header("Content-Type", "application/json");
}

Draft& JsonBody(Draft& draft, const Json::Value& document) {
  return TypedJson(draft).Body(Welm::WriteJson(document), kNoContentType);
}

Draft& Prefer(Draft& draft, const Text& timeZone) {
  Text wanted = "outlook.body-content-type=\"html\"";
  if (!timeZone.empty()) wanted += ",outlook.timezone=\"" + timeZone + "\"";
  return draft.Header("Prefer", wanted);
}

template <class Record>
void WritePage(Draft& draft, const Record& r) {
  draft.Query("startDateTime", Escaped(r.m_startDateTime))
      .Query("endDateTime", Escaped(r.m_endDateTime))
      .Query("$top", 1000);
  WriteQuery(draft, BuildGraphEventQuery());
}

// Reading.

void WriteEventList(Draft& draft, CalendarGraphListEventsRequest& r) {
  Prefer(TypedJson(draft), "UTC").Needs(r.m_startDateTime).Needs(r.m_endDateTime);
  if (!r.m_nextLink.empty()) {
    draft.Link(r.m_nextLink);
    return;
  }
  if (r.m_sharedCalendarOwner) {
    draft.Path("users").Segment(Escaped(r.m_calendarId)).Path("calendar");
  } else {
    EnterMailbox(draft, r.m_userId);
    r.m_calendarId.empty() ? draft.Path("calendar") : EnterCalendar(draft, r.m_calendarId);
  }
  WritePage(draft.Path("calendarView"), r);
}

void WriteEventInstances(Draft& draft, CalendarGraphEventInstancesRequest& r) {
  Prefer(draft, "UTC")
      .Needs(r.m_eventId)
      .Needs(r.m_startDateTime)
      .Needs(r.m_endDateTime)
      .Needs(r.m_guardText);
  if (!r.m_nextLink.empty()) {
    draft.Link(r.m_nextLink);
  } else {
    WritePage(EnterEvent(draft, r).Path("instances"), r);
  }
}

void WriteEventQuery(Draft& draft, CalendarGraphEventRequest& r) {
  Prefer(TypedJson(draft), "UTC");
  WriteQuery(EnterEvent(draft, r), BuildGraphEventQuery());
}

void WriteCalendarList(Draft& draft, CalendarGraphListCalendarsRequest& r) {
  TypedJson(draft);
  r.m_nextLink.empty() ? draft.Path("me/calendars").Query("$top", 30) : draft.Link(r.m_nextLink);
}

void WriteFreeBusy(Draft& draft, CalendarGraphFreeBusyRequest& r) {
  draft.Needs(r.m_startDateTime)
      .Needs(r.m_endDateTime)
      .Needs(r.m_timeZone)
      .RefuseIf(r.m_schedules.empty());
  Json::Value document;
  document["schedules"] = Welm::ArrayOf(r.m_schedules);
  document["startTime"] = Moment(r.m_startDateTime, r.m_timeZone);
  document["endTime"] = Moment(r.m_endDateTime, r.m_timeZone);
  JsonBody(draft.Path("me/calendar/getSchedule"), document)
      .Header("Prefer", "outlook.timezone=\"" + r.m_timeZone + "\"");
}

// Writing.

/// The zone stands beside the time. Dates keep their "-".
Json::Value MomentWithoutZone(const Text& time, const Text& zone) {
  const size_t clock = time.find('T'), designator = time.find_last_of("Z+-");
  const bool hasZone = clock != time.npos && designator != time.npos && designator > clock;
  return Moment(hasZone ? Text(time.substr(0, designator)) : time, zone);
}

void AddGuests(const std::vector<CalendarAttendeeItem>& guests, Json::Value& list) {
  for (const CalendarAttendeeItem& guest : guests) {
    if (guest.m_email.empty()) continue;
    Json::Value& json = list.append(Json::objectValue);
    json["emailAddress"]["address"] = guest.m_email;
    json["emailAddress"]["name"] =
        guest.m_displayName.empty() ? guest.m_email : guest.m_displayName;
    json["type"] = guest.m_isResource ? "resource" : guest.m_isOptional ? "optional" : "required";
  }
}

/// Names with ";" between them.
Json::Value LocationsOf(const Text& locations) {
  Json::Value list(Json::arrayValue);
  for (size_t begin = 0; begin <= locations.size();) {
    const size_t end = std::min(locations.find(';', begin), locations.size());
    if (end > begin) {
      list.append(Json::objectValue)["displayName"] = locations.substr(begin, end - begin);
    }
    begin = end + 1;
  }
  return list;
}

Json::Value HtmlBody(const Text& content) {
  return Welm::ObjectOf({{"contentType", "HTML"}, {"content", content}});
}

Json::Value DocumentOf(const CalendarGraphInsertEventRequest& r) {
  constexpr const char* kSensitivities[] = {"", "normal", "private", "confidential"};
  const Text sensitivity = WordAt(kSensitivities, r.m_sensitivity);
  const auto moment = r.m_isAllDay ? Moment : MomentWithoutZone;
  Json::Value document, recurrence, info;
  info["shared"] = SharedProperties(r);
  document["isAllDay"] = r.m_isAllDay;
  document["start"] = moment(r.m_startDateTime, r.m_timeZone);
  document["end"] = moment(r.m_endDateTime, r.m_timeZone);
  SetTexts(document, {{"subject", r.m_subject}, {"sensitivity", sensitivity}});
  if (!r.m_description.empty()) document["body"] = HtmlBody(r.m_description);
  if (!r.m_attendees.empty() || !r.m_rooms.empty()) {
    Json::Value& guests = document["attendees"] = Json::arrayValue;
    AddGuests(r.m_attendees, guests);
    AddGuests(r.m_rooms, guests);
  }
  if (!r.m_location.empty()) document["locations"] = LocationsOf(r.m_location);
  AddGraphProperty(document, "qmMeetingNum", r.m_meetingNumber);
  AddGraphProperty(document, "qmMeetingInfoEx", Welm::WriteJson(info));
  if (Welm::ParseJson(r.m_recurrence, recurrence)) document["recurrence"] = recurrence;
  document["showAs"] = r.m_isOutOfOffice ? "oof" : r.m_isBusy ? "busy" : "free";
  if (!r.m_attachments.empty()) document["isDraft"] = true;  // until they are there
  return document;
}

void WriteNewEvent(Draft& draft, CalendarGraphInsertEventRequest& r) {
  draft.Needs(r.m_startDateTime).Needs(r.m_endDateTime);
  EnterCalendar(EnterMailbox(draft, r.m_userId), r.m_calendarId).Path("events");
  WriteQuery(draft, BuildGraphEventQuery());
  JsonBody(Prefer(draft, r.m_timeZone), DocumentOf(r));
}

// Changes. Their names are those of other calendars.

bool ChangeTimes(const CalendarRequest::ChangeMap& changes, Json::Value& document) {
  const Text isAllDay = TextOf(changes, "isAllDayEvent"), zone = TextOf(changes, "timeZone");
  const bool lastsAllDay = !isAllDay.CompareNoCase("true");
  if (changes.contains("isAllDayEvent")) {
    if (!lastsAllDay && isAllDay.CompareNoCase("false")) return false;
    document["isAllDay"] = lastsAllDay;
  }
  for (const auto& [key, member] : {std::pair("tmStart", "start"), std::pair("tmEnd", "end")}) {
    const Text time = TextOf(changes, key);
    if (time.empty() || zone.empty()) continue;
    document[member] = lastsAllDay ? Moment(time, zone) : MomentWithoutZone(time, zone);
  }
  return true;
}

void ChangeProperties(const Text& properties, Json::Value& document) {
  Json::Value json;
  if (!Welm::ParseJson(properties, json)) return;
  Json::Value number;
  if (json.isObject()) Welm::Take(json["shared"], {{"qmMeetingNum", number}});
  if (number.isString()) AddGraphProperty(document, "qmMeetingNum", number.asString());
  AddGraphProperty(document, "qmMeetingInfoEx", properties);
}

void ChangeVisibility(const CalendarRequest::ChangeMap& changes, Json::Value& document) {
  const Text transparency = TextOf(changes, "transparency");
  for (const char* word : {"busy", "free"}) {
    if (!transparency.CompareNoCase(word)) document["showAs"] = word;
  }
  if (!TextOf(changes, "isOutOfOffice").CompareNoCase("true")) document["showAs"] = "oof";
  const Text visibility = TextOf(changes, "visibility");
  const bool isNormal = visibility == "default" || visibility == "public";
  if (!visibility.empty()) document["sensitivity"] = isNormal ? Text("normal") : visibility;
}

void WriteEventChanges(Draft& draft, CalendarPatchEventRequest& r) {
  const CalendarRequest::ChangeMap& changes = r.m_changes;
  EnterCalendar(EnterMailbox(draft, TextOf(changes, "userID")), TextOf(changes, "calendarId"))
      .Path("events")
      .Segment(Escaped(TextOf(changes, "eventId")));
  WriteQuery(draft, BuildGraphEventQuery());

  Json::Value document;
  draft.RefuseIf(!ChangeTimes(changes, document));
  ApplyChanges(g_graphChanges, changes, document);
  AddRooms(changes, document);
  if (changes.contains("description")) {
    document["body"] = HtmlBody(TextOf(changes, "description"));
  }
  if (changes.contains("location")) {
    document["locations"] = LocationsOf(TextOf(changes, "location"));
  }
  ChangeProperties(TextOf(changes, "extendedProperties"), document);
  ChangeVisibility(changes, document);
  document["isDraft"] = false;
  JsonBody(Prefer(draft, TextOf(changes, "displayTimeZone")), document);
}

void WriteDeletion(Draft& draft, CalendarGraphEventRequest& r) {
  EnterEvent(draft, r);
}

// Attachments.

void WriteAttachment(Draft& draft, CalendarGraphUploadAttachmentRequest& r) {
  draft.Needs(r.m_attachmentName).Needs(r.m_contentBytes);
  EnterAttachments(draft, r).NeverGiveUp().EndsWithOwner();

  Json::Value document;
  document["@odata.type"] = "#microsoft.graph.fileAttachment";
  document["name"] = r.m_attachmentName;
  document["contentBytes"] = r.m_contentBytes;
  JsonBody(draft, document);
}

void WriteAttachmentQuery(Draft& draft, CalendarGraphDownloadAttachmentRequest& r) {
  EnterAttachments(draft, r).Segment(Escaped(r.m_attachmentId)).Path("$value");
  WriteDownload(draft, r);
}

void WriteAttachmentDeletion(Draft& draft, CalendarGraphDeleteAttachmentRequest& r) {
  EnterAttachments(draft, r).Segment(Escaped(r.m_attachmentId));
}

// Answers to an invitation, and its end.

Draft& EnterAnswer(Draft& draft, const CalendarGraphEventResponseRequest& r, const char* action) {
  return EnterNamedCalendar(draft.Path("me"), r.m_calendarId)
      .Path("events")
      .Segment(Escaped(r.m_eventId))
      .Path(action);
}

Json::Value CommentOf(const CalendarGraphEventResponseRequest& r) {
  Json::Value document;
  SetTexts(document, {{"comment", r.m_comment}});
  if (!r.m_comment.empty()) document["sendResponse"] = "true";  // as a text
  return document;
}

void WriteAcceptance(Draft& draft, CalendarGraphEventResponseRequest& r) {
  Json::Value document;
  SetTexts(document, {{"comment", r.m_comment}});
  JsonBody(EnterAnswer(draft, r, "accept"), document);
}

void WriteCancellation(Draft& draft, CalendarGraphEventResponseRequest& r) {
  JsonBody(EnterAnswer(draft, r, "cancel"), CommentOf(r));
}

void WriteProposal(Draft& draft, const CalendarGraphEventResponseRequest& r, const char* action) {
  Json::Value document = CommentOf(r);
  if (!r.m_proposedStart.empty() && !r.m_proposedEnd.empty()) {
    document["proposedNewTime"]["start"] = Moment(r.m_proposedStart, r.m_proposedTimeZone);
    document["proposedNewTime"]["end"] = Moment(r.m_proposedEnd, r.m_proposedTimeZone);
  }
  JsonBody(EnterAnswer(draft, r, action), document);
}
void WriteRefusal(Draft& draft, CalendarGraphEventResponseRequest& r) {
  WriteProposal(draft, r, "decline");
}
void WriteTentativeAcceptance(Draft& draft, CalendarGraphEventResponseRequest& r) {
  WriteProposal(draft, r, "tentativelyAccept");
}

template <auto write>
constexpr CalendarRow Row(int32_t code, HttpMethod method, int32_t success = 200) {
  return {code, 0, method, "", WriteParts<Escaping::kAll, write>, success};
}

constexpr CalendarRow kRows[] = {
    Row<WriteEventList>(9003, kGet),          Row<WriteEventQuery>(9004, kGet),
    Row<WriteDeletion>(9006, kDelete),        Row<WriteNewEvent>(9008, kPost, 201),
    Row<WriteEventChanges>(9009, kPatch),     Row<WriteCalendarList>(9010, kGet),
    Row<WriteFreeBusy>(9016, kPost),          Row<WriteAttachment>(9017, kPost, 201),
    Row<WriteAttachmentQuery>(9018, kGet),    Row<WriteAttachmentDeletion>(9019, kDelete),
    Row<WriteEventInstances>(9020, kGet),     Row<WriteAcceptance>(9021, kPost, 202),
    Row<WriteRefusal>(9022, kPost, 202),      Row<WriteTentativeAcceptance>(9023, kPost, 202),
    Row<WriteCancellation>(9024, kPost, 202),
};

}  // namespace

constinit const std::span<const CalendarRow> g_graphRows = kRows;
