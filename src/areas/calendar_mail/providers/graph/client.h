// A user's calendar and contacts at Microsoft Graph.
#pragma once

#include "areas/calendar_mail/providers/client_calls.h"
#include "calendar_mail/providers/graph.h"

class CQuroGraphWebService : public IQuroGraphWebService, public HubService, private TypedCalls {
 public:
  explicit CQuroGraphWebService(HubCore& core) : TypedCalls(core, 150, 199) {}

  void SetSink(IQuroGraphCalendarSink* sink) { m_sink = sink; }
  void SetContactsSink(IQuroGraphContactsSink* sink) { m_contactsSink = sink; }
  bool HasSink() const { return m_sink; }
  void SignedOut() override;

  bool SetAccessInfo(const Secret& token, const Text& host, const Text& userId) override;
  void SetUnauthorizedListener(IQuroGraphUnauthorizedListener* listener) override {
    m_listener = listener;
  }

  bool Graph_ListItems(Welm::Time start, Welm::Time end, const Text& calendarId,
                       const Text& nextLink, bool withAttachments) override;
  bool Graph_GetItem(const Text& eventId, Text& id, const Text& context,
                     const Text& calendarId) override;
  bool Graph_DeleteItem(Text& id, const Text& eventId, const Text& calendarId) override;
  bool Graph_CreateItem(Text& id, const Text& calendarId, const NewMeeting& meeting,
                        const Text& timeZone) override;
  bool Graph_UpdateItem(Text& id, const Text& calendarId, const Text& eventId,
                        const GraphEventPatch& patch) override;
  bool Graph_DeclineItem(Text& id, const Text& calendarId, const Text& eventId, const Text& comment,
                         bool sendResponse) override;
  bool Graph_QHUpdateItems(Text& id, const Text& calendarId,
                           const std::vector<CalendarEventItem>& events) override;
  bool Graph_GetAttachment(Text& id, const Text& calendarId, const Text& eventId,
                           const Text& attachmentId, const Text& path) override;
  bool Graph_ListEventInstances(const Text& eventId, Welm::Time start, Welm::Time end,
                                const Text& calendarId) override;

  bool Graph_ListContactFolders(Text& id) override;
  bool Graph_RetrieveAllContacts(Text& id, const Text& folderId, const Text& nextLink) override;
  bool Graph_CreateContact(Text& id, const ThirdPartyContact& contact) override;
  bool Graph_UpdateContact(Text& id, const ThirdPartyContact& contact) override;
  bool Graph_GetContact(const Text& path, const Text& action) override;
  bool Graph_RefreshContacts(const Text& folderId, const Text& deltaLink) override;

 private:
  using Call = GraphWebRequestBase;
  using Events = std::vector<CalendarEventItem>;
  using HttpMethod = NV_webservice::httprequest::HttpMethod;

  Draft Ask(HttpMethod method, const Text& server);
  void ReadReply(BaseRequest& typed, Reply& reply) override;

  /// Below the user's mailbox, and the calendar unless it is his own.
  Draft Calendar(HttpMethod method, const Text& calendarId);
  Draft Event(HttpMethod method, const Text& calendarId, const Text& eventId);
  Draft& FollowLink(Draft& draft, const Text& link);

  struct EventList;
  using EventsNotice = void (IQuroGraphCalendarSink::*)(const Text&, int32_t, const Events&);
  bool SendForEvents(int32_t typedId, Draft& draft, EventsNotice notice);
  bool SendForPage(Draft& draft, const std::shared_ptr<EventList>& list);

  Draft Contacts(HttpMethod method);
  Draft& Page(Draft& draft, const Text& folderId);
  bool SendContact(int32_t typedId, Draft& draft, bool isComplete, Text& id);
  void TellContact(const Call& call);
  /// How a folder's page has ended. Microsoft may want to be left alone for a while.
  int32_t ResultOfPage(const Call& call, const Text& folderId);

  Text m_server;  // with "https://"; empty: unknown
  Secret m_token;
  Text m_userId;  // empty: the token's own
  IQuroGraphCalendarSink* m_sink = nullptr;
  IQuroGraphContactsSink* m_contactsSink = nullptr;
  IQuroGraphUnauthorizedListener* m_listener = nullptr;
  std::map<Text, Text> m_patience;  // how many seconds a folder's next request waits
};

/// Asks for all of an event, with the product's properties.
Draft& AddEventQuery(Draft& draft, bool withAttachments = false);
/// The same for an address inside a body, with its "?".
const Welm::CStringT& EventQuery();
