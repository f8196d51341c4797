#include "areas/calendar_mail/event_json.h"

#include <json/writer.h>
#include <tinyxml2.h>

#include <algorithm>

#include "areas/calendar_mail/event_properties.h"
#include "platform/json.h"
#include "result_codes.h"

namespace {

using Text = Welm::CStringT;
using Welm::Take;

/// Times come in UTC, with fractions of a second that nobody needs.
Text WholeSeconds(Text time) {
  if (time.empty()) return time;
  time.resize(std::min(time.find('.'), time.size()));
  if (!time.ends_with('Z')) time += 'Z';
  return time;
}

void TakeTime(const Json::Value& json, const char* name, Text& time) {
  Text given;
  Take(json, {{name, given}});
  if (!given.empty()) time = WholeSeconds(std::move(given));
}

/// HTML goes to the host as the text of an element, by which it knows it.
Text AsElement(const Text& html) {
  tinyxml2::XMLPrinter printer(nullptr, true);
  printer.OpenElement("t:Body");
  printer.PushText(html.c_str());
  printer.CloseElement(true);
  return printer.CStr();
}

void TakeBody(const Json::Value& json, Text& body) {
  Text type;
  Take(json, {{"contentType", type}});
  if (type.empty() || !Welm::Member(json, "content").isString()) return;
  Take(json, {{"content", body}});
  if (type == "html") body = AsElement(body);
}

int32_t TypeNamed(const Text& name) {
  constexpr std::string_view kNames[] = {"singleInstance", "seriesMaster", "occurrence",
                                         "exception"};
  const auto* const found = std::ranges::find(kNames, std::string_view(name));
  return found == std::end(kNames) ? kOtherItem : int32_t(found - kNames) + kSingleItem;
}

Text ResponseNamed(const Text& name) {
  for (const char* const response : {"accepted", "declined"}) {
    if (!name.CompareNoCase(response)) return response;
  }
  return "needsAction";
}

void TakeAttendee(const Json::Value& json, CalendarAttendeeItem& attendee) {
  if (!json.isObject() || !json.isMember("status") || !json.isMember("emailAddress")) return;
  Text response;
  Take(json["status"], {{"response", response}});
  if (!response.empty()) attendee.m_responseStatus = ResponseNamed(response);
  Take(json["emailAddress"], {{"name", attendee.m_displayName}, {"address", attendee.m_email}});
}

void TakeProperties(const Json::Value& json, CalendarEventItem& event) {
  if (!json.isArray()) return;
  for (const Json::Value& property : json) {
    if (property.isNull()) continue;
    if (!property.isObject() || !property.isMember("id") || !property.isMember("value")) return;
    Text id, value;
    Take(property, {{"id", id}, {"value", value}});
    ReadEventProperty(NameOfGraphProperty(id), value, event);
  }
}

void TakeAttachments(const Json::Value& json, std::vector<CalendarAttachmentItem>& attachments) {
  if (!json.isArray()) return;
  for (const Json::Value& element : json) {
    CalendarAttachmentItem attachment;
    Take(element, {{"id", attachment.m_attachmentId}, {"name", attachment.m_attachmentName}});
    if (attachment.m_attachmentId.empty() || attachment.m_attachmentName.empty()) return;
    attachments.push_back(std::move(attachment));
  }
}

Text Written(const Json::Value& json) {
  static const Json::StreamWriterBuilder builder;
  return Json::writeString(builder, json);
}

}  // namespace

int32_t ParseEventItem(const Json::Value& json, CalendarEventItem& event) {
  if (!json.isObject() || json["isCancelled"] == true) return ResultCode::kIncomplete;
  Text location, type;
  Take(json, {{"id", event.m_itemId},
              {"changeKey", event.m_changeKey},
              {"subject", event.m_subject},
              {"originalStart", event.m_originalStart},
              {"sensitivity", event.m_sensitivityText},
              {"showAs", event.m_freeBusyStatus},
              {"isAllDay", event.m_isAllDay},
              {"isOrganizer", event.m_isOrganizer},
              {"iCalUId", event.m_uid},
              {"seriesMasterId", event.m_seriesMasterId},
              {"webLink", event.m_webLink},
              {"hideAttendees", event.m_hideAttendees},
              {"type", type}});
  if (event.m_itemId.empty()) return ResultCode::kIncomplete;
  event.m_isOrganizerKnown |= json["isOrganizer"].isBool();
  event.m_isOutOfOffice |= !event.m_freeBusyStatus.CompareNoCase("OOF");
  if (!type.empty()) event.m_itemType = TypeNamed(type);

  TakeBody(json["body"], event.m_body);
  Take(json["location"], {{"displayName", location}});
  if (!location.empty()) event.m_location = location;
  TakeTime(json["start"], "dateTime", event.m_start);
  TakeTime(json["end"], "dateTime", event.m_end);
  TakeTime(json, "lastModifiedDateTime", event.m_lastModified);
  Take(Welm::Member(json["organizer"], "emailAddress"),
       {{"name", event.m_organizerName}, {"address", event.m_organizerEmail}});

  if (const Json::Value& attendees = json["attendees"]; attendees.isArray()) {
    for (const Json::Value& attendee : attendees) {
      TakeAttendee(attendee, event.m_attendees.emplace_back());
    }
  }
  TakeProperties(json["singleValueExtendedProperties"], event);
  TakeAttachments(json["attachments"], event.m_attachments);
  if (!json["recurrence"].isNull()) event.m_recurrence = Written(json["recurrence"]);
  return 0;
}

int32_t ParseEventData(std::string_view body, CalendarEventItem& event) {
  Json::Value json;
  if (!Welm::ParseJson(body, json)) return ResultCode::kIncomplete;
  if (!json.isObject() || !json.isMember("data")) return ParseEventItem(json, event);
  const Json::Value& data = json["data"];
  return data.isArray() && !data.empty() ? ParseEventItem(data[0], event) : ResultCode::kIncomplete;
}

int32_t ParseEventListData(std::string_view body, Text& nextLink,
                           std::vector<CalendarEventItem>& events) {
  Json::Value json;
  if (!Welm::ParseJson(body, json) || !json.isObject()) return ResultCode::kIncomplete;
  if (json.isMember("@odata.nextLink")) {
    nextLink.clear();
    Take(json, {{"@odata.nextLink", nextLink}});
  }
  const Json::Value& list = json[json.isMember("value") ? "value" : "data"];
  if (!list.isArray()) return ResultCode::kIncomplete;

  const size_t known = events.size();
  for (const Json::Value& element : list) {
    if (ParseEventItem(element, events.emplace_back())) events.pop_back();
  }
  return list.empty() || events.size() > known ? 0 : ResultCode::kIncomplete;
}
