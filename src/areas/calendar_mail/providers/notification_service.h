// Calendars and contacts that the product's own servers read and change at other providers, in the
// user's name.
#pragma once

#include "areas/calendar_mail/providers/client_calls.h"
#include "calendar_mail/providers/notification_service.h"

class CQuroNWSWebService : public IQuroNWSWebService, public HubService, private TypedCalls {
 public:
  explicit CQuroNWSWebService(HubCore& core) : TypedCalls(core, 250, 300) {}

  void SetSink(IQuroNWSEventsSink* sink) { m_sink = sink; }
  void SetContactsSink(IQuroThirdPartyContactsSink* sink) { m_contactsSink = sink; }
  bool HasSink() const { return m_sink; }
  void SignedOut() override {
    EndCalls();
    m_busy.clear();
  }

  bool NWS_ListEvents(Welm::Time start, Welm::Time end, const Text& context) override;
  bool NWS_DeleteEvent(Text& id, const Text& eventId, const Text& context) override;
  bool NWS_GetEvent(Text& id, const Text& eventId, const Text& tag, const Text& context) override;

  bool NWS_ListFolders(Text& id) override;
  bool NWS_ListContacts(Text& id, const Text& folderId, int32_t offset, int32_t pageSize) override;
  bool NWS_GetContact(Text& id, const Text& contactId, const Text& action) override;
  bool NWS_CreateContact(Text& id, const ThirdPartyContact& contact) override;
  bool NWS_UpdateContact(Text& id, const ThirdPartyContact& contact) override;
  bool NWS_DeleteContact(Text& id, const Text& contactId) override;

 private:
  using Call = GraphWebRequestBase;
  using HttpMethod = NV_webservice::httprequest::HttpMethod;

  Draft Ask(HttpMethod method, const char* path);
  Draft AskForEvents(HttpMethod method);
  Draft AskForContacts(HttpMethod method, const char* path);
  void ReadReply(BaseRequest& typed, Reply& reply) override;

  bool SendContact(int32_t typedId, Draft draft, const Json::Value& contact, Text& id);
  void TellContact(const Call& call);
  void TellPage(const Call& call, const Text& folderId);

  IQuroNWSEventsSink* m_sink = nullptr;
  IQuroThirdPartyContactsSink* m_contactsSink = nullptr;
  std::map<Text, int32_t> m_busy;  // how often in a row, by folder
};
