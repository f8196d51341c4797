// A user's tokens, calendar and contacts at Google.
#pragma once

#include "areas/calendar_mail/providers/client_calls.h"
#include "calendar_mail/providers/google.h"

class CQuroGoogleWebAPI : public IQuroGoogleWebAPI, public HubService {
 public:
  explicit CQuroGoogleWebAPI(HubCore& core);

  void SetSink(IQuroGoogleWebAPISink* sink) { m_sink = sink; }
  void SetContactsSink(IQuroThirdPartyContactsSink* sink) { m_contactsSink = sink; }
  bool HasSink() const { return m_sink; }
  void SignedOut() override { EndCalls(m_core); }

  bool GetAccessToken(const Secret& authorisationCode, const Text& clientId,
                      const Secret& clientSecret, const Text& redirectUri, const Text& grantType,
                      Text& id) override;
  bool RefreshAccessToken(const Secret& refreshToken, const Text& clientId,
                          const Secret& clientSecret, const Text& grantType, Text& id) override;
  bool RefreshAccessTokenEx(const Secret& refreshToken, const Text& refreshUrl, Text& id) override;
  bool GetUserProfile(const Secret& token, Text& id) override;

  bool ListCalendar(const Secret& token, const Text& calendarId, Text& id) override;
  bool ListCalendarChanges(const Secret& token, const Text& calendarId, const Text& syncToken,
                           Text& id) override;
  bool Events_Get(const Secret& token, const Text& calendarId, const Text& eventId,
                  const Text& context, Text& id) override;
  bool GetMyCalendarList(const Secret& token, const Text& pageToken, Text& id) override;
  bool GetMyCalendar(const Secret& token, const Text& calendarId, Text& id) override;
  bool GetFreeBusyStatus(const Secret& token, const Text& calendarId, Text& id) override;

  bool Events_Insert(const Secret& token, const Text& calendarId, const NewMeeting& meeting,
                     Text& id) override;
  bool Events_Update(const Secret& token, const Text& calendarId, const Text& eventId,
                     const NewMeeting& meeting, Text& id) override;
  bool Events_Patch(const Secret& token, const Text& calendarId, const Text& eventId,
                    const Text& recurringEventId, const MeetingChange& change, Text& id) override;
  bool Events_Batch(const Secret& token, const Text& calendarId,
                    const std::vector<GoogleCalendarEvent>& events, Text& id) override;
  bool Events_Delete(const Secret& token, const Text& calendarId, const Text& eventId, Text& id,
                     bool sendUpdates) override;

  bool ListFolders(const Secret& token, Text& id) override;
  bool RetrieveAllContacts(const Secret& token, const Text& pageToken, Text& id) override;
  bool CreateContact(const Secret& token, const ThirdPartyContact& contact, Text& id) override;
  bool UpdateContact(const Secret& token, const ThirdPartyContact& contact, Text& id) override;

 private:
  using HttpMethod = NV_webservice::httprequest::HttpMethod;
  using Event = GoogleCalendarEvent;

  Draft Ask(HttpMethod method, const Text& server, const char* path, int32_t type);
  Draft AskAs(const Secret& token, HttpMethod method, const char* path, int32_t type);
  bool Send(Draft& draft, Text& id, ReplyReader read);

  struct EventList;
  bool SendForEvents(Draft& draft, bool onlyChanges, Text& id);
  bool SendForPage(Draft& draft, const std::shared_ptr<EventList>& list, Text& id);
  /// For one event, as Google has it afterwards.
  using EventNotice = void (IQuroGoogleWebAPISink::*)(const Text&, int32_t, const Event&);
  bool SendForEvent(Draft& draft, EventNotice notice, Text& id);

  // Contacts.
  struct Update;
  Draft AskPeople(const Secret& token, HttpMethod method, int32_t type);
  bool SendForContacts(Draft& draft, Text& id, ReplyReader read);
  bool SendUpdate(const Update& update, const Json::Value& person, Text& id);
  bool Repeat(const Update& update);
  void TellContact(Reply& reply);

  HubCore& m_core;
  IQuroGoogleWebAPISink* m_sink = nullptr;
  IQuroThirdPartyContactsSink* m_contactsSink = nullptr;
};

/// What the transfer says of a reply. 0: there is a text to read.
int32_t CodeOfGoogle(const Reply& reply);
/// For a text that isn't what was asked for.
inline int32_t UnreadableFromGoogle(const Reply& reply) {
  return int32_t(reply.Request().GetErrorCode());
}
/// 0: `read` has found what was asked for.
int32_t ReadFromGoogle(Reply& reply, const std::function<bool(const Json::Value& json)>& read);

/// False for an event without an id, and for one that the user has declined; what was read until
/// then stays in the record.
bool ReadGoogleEvent(const Json::Value& json, GoogleCalendarEvent& event);
