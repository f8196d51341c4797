// A user's account at an Exchange server.
#pragma once

#include "areas/calendar_mail/exchange_text.h"
#include "areas/calendar_mail/providers/client_calls.h"
#include "calendar_mail/providers/exchange.h"

class SoapReply;

class CQuroExchangeWebService : public IQuroExchangeWebService, public HubService {
 public:
  explicit CQuroExchangeWebService(HubCore& core);

  void SetSink(IQuroExchangeWebServiceSink* sink) { m_sink = sink; }
  void SetContactsSink(IQuroThirdPartyContactsSink* sink) { m_contactsSink = sink; }
  bool HasSink() const { return m_sink; }
  void SignedOut() override;

  bool Init(const ExchangeAccount& account, bool force) override;
  bool SetAccessToken(const Secret& token) override;
  bool SetAuthenticationMethod(int32_t method) override;

  bool EWS_Autodiscover(Text& id) override;
  bool EWS_GetAuthenticationMethods(Text& id) override { return AskForMethods(id, false); }

  bool EWS_FindItem(const Text& email, Text& id, const Text& mailbox) override;
  bool EWS_GetItem(const Text& itemId, const Text& changeKey, Text& id, const Text& mailbox,
                   const Text& email, const Text& tag) override;
  bool EWS_GetItems(const Events& items, Text& id, const Text& mailbox, const Text& email,
                    const Events& occurrences) override;
  bool EWS_CreateItem(const NewMeeting& meeting, const Text& email, Text& id, const Text& mailbox,
                      const Text& owner) override;
  bool EWS_UpdateItem(const Text& itemId, const Text& changeKey, const MeetingChange& change,
                      Text& id, const Text& mailbox, const Text& email) override;
  bool EWS_DeleteItem(const Text& itemId, const Text& changeKey, Text& id, const Text& mailbox,
                      const Text& email) override;
  bool EWS_DeclineItem(const Text& itemId, const Text& changeKey, Text& id, const Text& mailbox,
                       const Text& email, const Text& message) override;
  bool EWS_DeleteRecurringItem(const Text& itemId, const Text& changeKey, Text& id,
                               const Text& mailbox, const Text& email, bool wholeSeries) override;
  bool EWS_UpdateItems(const Events& items, const Text& mailbox, Text& id,
                       const Text& email) override;
  bool EWS_GetFolderProperties(const Text& ownerEmail, const Text& mailbox, Text& id) override;

  bool EWS_ListContactFolders(Text& id) override;
  bool EWS_GetRequestForRetrieveContactsIds(Text& id, int32_t offset, const Text& folderId,
                                            bool delayed) override;
  bool EWS_RetrieveAllContacts(Text& id, const std::vector<ThirdPartyContactId>& ids,
                               const Text& folderId) override;
  bool EWS_CreateContact(Text& id, const ThirdPartyContact& contact) override;
  bool EWS_AddPhoneNumber(Text& id, const ThirdPartyContact& contact) override;

 private:
  // The account's login. NTLM is what most servers offer.
  RequestPtr WithLogin(RequestPtr request, int32_t method) const;
  bool Send(Draft draft, Text& id, ReplyReader read);
  bool AskForMethods(Text& id, bool afterRefusal);
  static void LogReply(const Reply& reply);
  void CheckMethod(const Reply& reply, int32_t account);
  bool IsMethodAmong(int32_t methods) const;
  void TellRefusal(bool onlyForContacts = false);

  // The server's address, step by step.
  struct Search;
  bool Discover(const Search& search, Text& id);
  void OnDiscovered(const Search& search, Reply& reply);

  // The calendar.
  struct Whose {
    const Text& mailbox;  // empty: the user's own
    const Text& email;
  };
  bool SendMessage(int32_t type, const Whose& whose, const Markup& operation, Text& id,
                   ReplyReader read, Markup header = {});
  bool Learn(const ExchangeVersion& server);
  void AskForTimeZone();

  // Contacts.
  struct ContactPage;
  bool AskForIds(const ContactPage& page, Text& id);
  void OnContactIds(const ContactPage& page, const Reply& reply);
  Draft ContactMessage(int32_t type, const Markup& operation);
  void TellContact(const Reply& reply, const char* operation, ThirdPartyContact contact);

  HubCore& m_core;
  IQuroExchangeWebServiceSink* m_sink = nullptr;
  IQuroThirdPartyContactsSink* m_contactsSink = nullptr;

  ExchangeAccount m_account;
  int32_t m_accountNumber = 0;  // changes with the mailbox
  int32_t m_method = kExchangeNtlm;
  ExchangeVersion m_server;

  /// The machine's time zone, if the server knows it.
  struct TimeZone {
    Text id;
    bool isSettled = false;
    Text request;  // under way
  };
  TimeZone m_timeZone;
};
