#include "catalogue/events.h"

#include "areas/catalogue/catalogue.h"
#include "httprequest/account_id.h"
#include "httprequest/header_lines.h"
#include "platform/json.h"
#include "requests/draft.h"
#include "requests/typed_row.h"

namespace {

// Events are read.

/// "[read, write]" is a list that is kept as a text.
std::vector<Welm::CStringT> SplitRights(const std::string& text) {
  std::vector<Welm::CStringT> rights;
  const size_t begin = text.find('['), end = text.find(']');
  if (begin == text.npos || end == text.npos) return rights;
  const std::string_view list =
      std::string_view(text).substr(begin + 1, end > begin ? end - begin - 1 : text.npos);
  for (size_t next = 0; next < list.size();) {
    const size_t comma = std::min(list.find(',', next), list.size());
    rights.emplace_back(NV_webservice::httprequest::Trimmed(list.substr(next, comma - next)));
    next = comma + 1;
  }
  return rights;
}

/// False for what is no event.
bool ReadNwsEventItem(const Json::Value& json, NwsEventItem& event) {
  if (!json.isObject() || json["eventId"].isNull()) return false;
  Json::Value custom;
  std::string rights;
  Welm::Take(json, {{"eventId", event.m_eventId},
                    {"etag", event.m_etag},
                    {"topic", event.m_topic},
                    {"description", event.m_description},
                    {"startTime", event.m_startTime},
                    {"endTime", event.m_endTime},
                    {"organizerEmail", event.m_organizerEmail},
                    {"organizerName", event.m_organizerName},
                    {"privateEvent", event.m_isPrivate},
                    {"allDay", event.m_isAllDay},
                    {"recurringEventId", event.m_recurringEventId},
                    {"location", event.m_location},
                    {"customProperties", custom}});
  Welm::Take(custom, {{"AccessRole", event.m_accessRole},
                      {"EffectiveRights", rights},
                      {"QURO_CheckInStatus", event.m_checkInStatus},
                      {"QURO_AbsentTimesForRecurringMeeting", event.m_absentTimes},
                      {"QURO_ConferenceNumber", event.m_conferenceNumber},
                      {"QURO_ConferencePassword", event.m_conferencePassword},
                      {"EVENT-USER-ID", event.m_eventUserId}});
  event.m_effectiveRights = SplitRights(rights);
  return true;
}

void ReadEvents(const Json::Value& list, std::vector<NwsEventItem>& events) {
  if (!list.isArray()) return;
  for (const Json::Value& element : list) {
    NwsEventItem event;
    if (ReadNwsEventItem(element, event)) events.push_back(std::move(event));
  }
}

/// What all replies share. `data` is null unless the code is 0.
int32_t ReadEnvelope(const Json::Value& reply, Welm::CStringT& message, Json::Value& data) {
  int32_t code = kUnusableJson;
  Welm::Take(reply, {{"code", code}});
  if (code == 0) {
    Welm::Take(reply, {{"data", data}});
  } else if (code != kUnusableJson) {
    message.clear();
    Welm::Take(reply, {{"message", message}});
  }
  return code;
}

// Requests, each with its reply.

Draft ToEventService(CNVWebServiceContext& context, const BaseRequest& r,
                     NV_webservice::httprequest::HttpMethod method, std::string_view path) {
  return {context, method, context.GetNWSWebServerURL(r.m_typedRequestId), path,
          NV_webservice::httprequest::kTypedRequest};
}

Draft& AddPeriod(Draft& draft, const EventPeriod& period) {
  const std::pair<const char*, const Welm::CStringT&> bounds[] = {{"startTime", period.m_startTime},
                                                                  {"endTime", period.m_endTime},
                                                                  {"timeZone", period.m_timeZone}};
  for (const auto& [name, value] : bounds) {
    if (!value.empty()) draft.Query(name, Escaped(value));
  }
  return draft;
}

void Set(Json::Value& body, const char* name, const Welm::CStringT& value) {
  if (!value.empty()) body[name] = value;
}

constexpr char kEvents[] = "nws/calendar/1.0/events";
const HeaderChoice kWithNwsKey{.tokenKind = 2};

RequestPtr CreateCalendarEventsQueryRequest(CNVWebServiceContext& context,
                                            CalendarEventsQueryRequest& r) {
  Draft draft = ToEventService(context, r, NV_webservice::httprequest::kGet, kEvents);
  draft.Needs(r.m_clientId).Query("clientId", Escaped(r.m_clientId));
  return AddPeriod(draft, r.m_period).Common(kWithNwsKey).Finish();
}

template <class Request>
int32_t ReadEventList(Request& r, const Json::Value& reply) {
  Json::Value data;
  const int32_t code = ReadEnvelope(reply, r.m_message, data);
  if (code == 0 && !data.isArray()) return kUnusableJson;
  ReadEvents(data, r.m_events);
  return code;
}

RequestPtr CreateCalendarBatchEventsQueryRequest(CNVWebServiceContext& context,
                                                 CalendarBatchEventsQueryRequest& r) {
  Draft draft =
      ToEventService(context, r, NV_webservice::httprequest::kGet, "nws/calendar/1.0/batch/events");
  draft.RefuseIf(r.m_clientIds.empty());
  for (const Welm::CStringT& client : r.m_clientIds) draft.Query("clientList", Escaped(client));
  return AddPeriod(draft, r.m_period).Common(kWithNwsKey).Finish();
}

int32_t ReadClients(CalendarBatchEventsQueryRequest& r, const Json::Value& reply) {
  Json::Value data;
  const int32_t code = ReadEnvelope(reply, r.m_message, data);
  if (code != 0) return code;
  if (!data.isArray()) return kUnusableJson;
  for (const Json::Value& element : data) {
    NwsClientEventList& client = r.m_clients.emplace_back();
    Json::Value events;
    Welm::Take(element, {{"code", client.m_code},
                         {"message", client.m_message},
                         {"clientId", client.m_clientId},
                         {"events", events}});
    ReadEvents(events, client.m_events);
  }
  return 0;
}

RequestPtr CreateCalendarEventCreateRequest(CNVWebServiceContext& context,
                                            CalendarEventCreateRequest& r) {
  Json::Value body;
  body["clientId"] = r.m_clientId;
  body["startTime"] = r.m_period.m_startTime;
  body["endTime"] = r.m_period.m_endTime;
  Set(body, "timeZone", r.m_period.m_timeZone);
  Set(body, "topic", r.m_topic);
  Set(body, "description", r.m_description);
  Set(body, "location", r.m_location);
  for (const Welm::CStringT& attendee : r.m_attendees) body["attendees"].append(attendee);
  for (const auto& [name, value] : r.m_customProperties) body["customProperties"][name] = value;
  return ToEventService(context, r, NV_webservice::httprequest::kPost, kEvents)
      .Needs(r.m_clientId)
      .Json(body)
      .Common(kWithNwsKey)
      .Finish();
}

int32_t ReadCreatedEvent(CalendarEventCreateRequest& r, const Json::Value& reply) {
  Json::Value data;
  const int32_t code = ReadEnvelope(reply, r.m_message, data);
  if (code != 0) return code;
  NwsEventItem event;
  if (!ReadNwsEventItem(data, event)) return kUnusableJson;
  r.m_event = std::move(event);
  return 0;
}

RequestPtr CreateCalendarEventDeleteRequest(CNVWebServiceContext& context,
                                            CalendarEventDeleteRequest& r) {
  return ToEventService(context, r, NV_webservice::httprequest::kDelete, kEvents)
      .Needs(r.m_clientId)
      .Needs(r.m_eventId)
      .Query("clientId", Escaped(r.m_clientId))
      .Query("eventId", Escaped(r.m_eventId))
      .Common(kWithNwsKey)
      .Finish();
}

int32_t ReadDeletedEvent(CalendarEventDeleteRequest& r, const Json::Value& reply) {
  Json::Value data;
  const int32_t code = ReadEnvelope(reply, r.m_message, data);
  if (code == 0) r.m_data = data.isString() ? data.asString() : "";
  return code;
}

RequestPtr CreateDeskEventsQueryRequest(CNVWebServiceContext& context, DeskEventsQueryRequest& r) {
  Draft draft = ToEventService(context, r, NV_webservice::httprequest::kGet,
                               "nws/qh/1.0/core/desk/pqh/r/events");
  draft.Query("limit", 0);
  return AddPeriod(draft, r.m_period).Finish();
}

RequestPtr CreateDeskEventWriteRequest(CNVWebServiceContext& context, DeskEventWriteRequest& r) {
  Json::Value body(Json::objectValue);
  Set(body, "eventId", r.m_eventId);
  Set(body, "startTime", r.m_period.m_startTime);
  Set(body, "endTime", r.m_period.m_endTime);
  Set(body, "timeZone", r.m_period.m_timeZone);
  if (!r.m_customPropertyKey.empty() && !r.m_customPropertyValue.empty()) {
    body["customProperties"][r.m_customPropertyKey] = r.m_customPropertyValue;
  }
  return ToEventService(context, r, NV_webservice::httprequest::kPost,
                        "nws/qh/1.0/core/desk/pqh/w/event")
      .Json(body)
      .Finish();
}

int32_t ReadWrittenEvent(DeskEventWriteRequest& r, const Json::Value& reply) {
  Json::Value data;
  const int32_t code = ReadEnvelope(reply, r.m_message, data);
  return code == 0 && data != Json::Value(true) ? kUnusableJson : code;
}

/// The user stands in the query, since a form can't go beside the bookmarks.
RequestPtr CreateUserBookmarksRequest(CNVWebServiceContext& context, UserBookmarksRequest& r) {
  Json::Value body;
  Json::Value& bookmarks = body["bookmarks"];
  for (const UserBookmark& bookmark : r.m_bookmarks) {
    Json::Value& item = bookmarks.append({});
    item["name"] = bookmark.m_name;
    item["url"] = bookmark.m_url;
  }
  body["hashKey"] = r.m_hashKey;
  return Post(context, "user/bookmarks")
      .Query("userId", Escaped(NV_webservice::httprequest::GetCurrentAccountId()))
      .Json(body)
      .Finish();
}

constexpr TypedRow kRows[] = {
    Row<CreateCalendarEventsQueryRequest>(200, FromJson<ReadEventList<CalendarEventsQueryRequest>>),
    Row<CreateCalendarBatchEventsQueryRequest>(201, FromJson<ReadClients>),
    Row<CreateCalendarEventCreateRequest>(202, FromJson<ReadCreatedEvent>),
    Row<CreateCalendarEventDeleteRequest>(203, FromJson<ReadDeletedEvent>),
    Row<CreateDeskEventsQueryRequest>(212, FromJson<ReadEventList<DeskEventsQueryRequest>>),
    Row<CreateDeskEventWriteRequest>(213, FromJson<ReadWrittenEvent>),
    Row<CreateUserBookmarksRequest>(224),
};

}  // namespace

const std::span<const TypedRow> g_eventRequests = kRows;
