// Calendar events that the web server keeps for its clients, and the user's bookmarks.
#pragma once

#include <map>
#include <vector>

#include "base_request.h"

struct NwsEventItem {
  Welm::CStringT m_eventId;
  Welm::CStringT m_etag;
  Welm::CStringT m_topic;
  Welm::CStringT m_description;
  Welm::CStringT m_startTime;
  Welm::CStringT m_endTime;
  Welm::CStringT m_organizerEmail;
  Welm::CStringT m_organizerName;
  bool m_isPrivate = false;
  bool m_isAllDay = false;
  Welm::CStringT m_recurringEventId;
  Welm::CStringT m_location;

  Welm::CStringT m_accessRole;
  std::vector<Welm::CStringT> m_effectiveRights;
  Welm::CStringT m_checkInStatus;
  Welm::CStringT m_absentTimes;
  Welm::CStringT m_conferenceNumber;
  Welm::CSensitiveStringT m_conferencePassword;
  Welm::CStringT m_eventUserId;
};

struct NwsClientEventList {
  int32_t m_code = -1;
  Welm::CStringT m_message;
  Welm::CStringT m_clientId;
  std::vector<NwsEventItem> m_events;
};

/// Texts as in "2024-01-02T03:04:05Z"; empty ones set no bound.
struct EventPeriod {
  Welm::CStringT m_startTime;
  Welm::CStringT m_endTime;
  Welm::CStringT m_timeZone;
};

struct CalendarEventsQueryRequest : BaseRequest {
  CalendarEventsQueryRequest() : BaseRequest(200) {}

  Welm::CStringT m_clientId;
  EventPeriod m_period;

  Welm::CStringT m_message;
  std::vector<NwsEventItem> m_events;
};

/// The same for several clients at once.
struct CalendarBatchEventsQueryRequest : BaseRequest {
  CalendarBatchEventsQueryRequest() : BaseRequest(201) {}

  std::vector<Welm::CStringT> m_clientIds;
  EventPeriod m_period;

  Welm::CStringT m_message;
  std::vector<NwsClientEventList> m_clients;
};

struct CalendarEventCreateRequest : BaseRequest {
  CalendarEventCreateRequest() : BaseRequest(202) {}

  Welm::CStringT m_clientId;
  EventPeriod m_period;
  Welm::CStringT m_topic;
  Welm::CStringT m_description;
  Welm::CStringT m_location;
  std::vector<Welm::CStringT> m_attendees;
  std::map<Welm::CStringT, Welm::CStringT> m_customProperties;

  Welm::CStringT m_message;
  NwsEventItem m_event;
};

struct CalendarEventDeleteRequest : BaseRequest {
  CalendarEventDeleteRequest() : BaseRequest(203) {}

  Welm::CStringT m_clientId;
  Welm::CStringT m_eventId;

  Welm::CStringT m_message;
  Welm::CStringT m_data;
};

/// Who has reserved the desk that the client is paired with.
struct DeskEventsQueryRequest : BaseRequest {
  DeskEventsQueryRequest() : BaseRequest(212) {}

  EventPeriod m_period;

  Welm::CStringT m_message;
  std::vector<NwsEventItem> m_events;
};

struct DeskEventWriteRequest : BaseRequest {
  DeskEventWriteRequest() : BaseRequest(213) {}

  Welm::CStringT m_eventId;
  EventPeriod m_period;
  Welm::CStringT m_customPropertyKey;
  Welm::CStringT m_customPropertyValue;

  Welm::CStringT m_message;
};

struct UserBookmark {
  Welm::CStringT m_name;
  Welm::CStringT m_url;
};

/// Replaces the bookmarks of the signed-in user.
struct UserBookmarksRequest : BaseRequest {
  UserBookmarksRequest() : BaseRequest(224) {}

  std::vector<UserBookmark> m_bookmarks;
  Welm::CStringT m_hashKey;
};
