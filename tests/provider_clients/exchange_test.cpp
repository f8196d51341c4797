#include <gmock/gmock.h>

#include "areas/calendar_mail/providers/exchange/client.h"
#include "areas/calendar_mail/providers/exchange/soap_reply.h"
#include "crypto/encodings.h"
#include "tests/provider_clients/provider_road.h"

namespace {

using testing::ElementsAre;
using testing::HasSubstr;
using testing::Not;

/// Wraps an answer as Exchange does.
ScriptedReply Soap(const std::string& body, const std::string& version = "15", int status = 200) {
  return {.status = status,
          .headers = {"Content-Type: text/xml"},
          .body = "<s:Envelope><s:Header><h:ServerVersionInfo MajorVersion=\"" + version +
                  "\" MinorVersion=\"1\"/></s:Header><s:Body>" + body + "</s:Body></s:Envelope>"};
}

ScriptedReply Answers(const std::string& operation, const std::string& answers) {
  const std::string response = "m:" + operation + "Response";
  return Soap("<" + response + "><m:ResponseMessages>" + answers + "</m:ResponseMessages></" +
              response + ">");
}

ScriptedReply Answer(const std::string& operation, const std::string& answer) {
  const std::string message = "m:" + operation + "ResponseMessage";
  return Answers(operation, "<" + message +
                                " ResponseClass=\"Success\"><m:ResponseCode>NoError"
                                "</m:ResponseCode>" +
                                answer + "</" + message + ">");
}

std::string Property(const std::string& name, const std::string& value) {
  return "<t:ExtendedProperty><t:ExtendedFieldURI PropertyName=\"" + name + "\"/>" + value +
         "</t:ExtendedProperty>";
}

const ScriptedReply kBusy = Soap(
    "<s:Fault><detail><t:MessageXml><t:Value>MaxConcurrency</t:Value></t:MessageXml></detail>"
    "</s:Fault>",
    "15", 500);

class ExchangeClient : public ProviderRoad,
                       public IQuroExchangeWebServiceSink,
                       public IQuroThirdPartyContactsSink {
 protected:
  using Text = Welm::CStringT;

  ExchangeClient() {
    exchange.SetSink(this);
    exchange.SetContactsSink(this);
    exchange.Init({.userName = "ann@x.org", .password = "secret", .ewsUrl = web.Url("/ews")}, true);
    exchange.SetAuthenticationMethod(kExchangeBasic);
  }

  void OnAutodiscover(const Text& of, int32_t code, const Text& url,
                      const std::vector<ExchangeAlternativeMailbox>& mailboxes) override {
    EXPECT_NE(of, "");
    Note("OnAutodiscover", code, url, mailboxes.size());
  }
  void OnAuthenticationMethods(const Text&, int32_t code, int32_t methods) override {
    Note("OnAuthenticationMethods", code, methods);
  }
  void OnFindItem(const Text&, int32_t code, const Events& items) override {
    Note("OnFindItem", code, items.size());
  }
  void OnGetItem(const Text&, int32_t code, const CalendarEventItem& e, const Text& tag) override {
    event = e;
    Note("OnGetItem", code, e.m_subject, tag);
  }
  void OnGetItems(const Text&, int32_t code, const Events& items, const Events& masters) override {
    Note("OnGetItems", code, items.size(), masters.size());
  }
  void OnCreateItem(const Text&, int32_t code, const Text& item, const Text& key) override {
    Note("OnCreateItem", code, item, key);
  }
  void OnDeclineItem(const Text&, int32_t code) override { Note("OnDeclineItem", code); }
  void OnListContactFolders(const Text&, int32_t code,
                            const std::vector<ThirdPartyContactFolder>& folders) override {
    Note("OnListContactFolders", code, folders.size());
  }
  void OnRetrieveContactsIds(const Text& of, int32_t code,
                             const std::vector<ThirdPartyContactId>& ids, const Text& folder,
                             bool isMoreComing) override {
    heardOf = of;
    Note("OnRetrieveContactsIds", code, ids.size(), folder, isMoreComing);
  }
  void OnRetrieveAllContacts(const Text&, int32_t code, const ThirdPartyContactList& list,
                             const Text&) override {
    Note("OnRetrieveAllContacts", code, list.m_contacts.size());
    for (const ThirdPartyContact& contact : list.m_contacts) notes.push_back(PhonesOf(contact));
  }
  void OnContactChanged(const Text&, int32_t code, const ThirdPartyContactList& list) override {
    Note("OnContactChanged", code, list.m_contacts.empty() ? "" : list.m_contacts[0].m_firstName);
  }
  void OnAuthenticationFailed(int32_t code, int32_t status) override {
    Note("OnAuthenticationFailed", code, status);
  }

  CQuroExchangeWebService exchange{core};
  CalendarEventItem event;
  Text heardOf;  // a list of ids of contacts
};

TEST_F(ExchangeClient, SearchesItsServerStepByStep) {
  exchange.Init({.userName = "u@localhost:" + std::to_string(FreePort()), .password = "p"}, true);
  ASSERT_TRUE(exchange.EWS_Autodiscover(id));
  EXPECT_THAT(Heard(), ElementsAre("OnAutodiscover 11107000  0"));

  const auto answer = [](const std::string& protocol) {
    return ScriptedReply{.body = "<Autodiscover><Response><Account><Protocol>" + protocol +
                                 "</Protocol><AlternativeMailbox><SmtpAddress>b@x.org"
                                 "</SmtpAddress></AlternativeMailbox></Account></Response>"
                                 "</Autodiscover>"};
  };
  const std::string start = "/autodiscover/autodiscover.xml";
  exchange.Init({.userName = "u@127.0.0.1:" + std::to_string(web.Port()), .password = "p"}, true);
  web.On(start, {.status = 302, .headers = {"Location: " + web.Url("/moved")}});
  web.On("/moved", answer("<EwsUrl>https://ews.x.org/e</EwsUrl>"));
  ASSERT_TRUE(exchange.EWS_Autodiscover(id));
  EXPECT_THAT(Heard(), ElementsAre("OnAutodiscover 0 https://ews.x.org/e 1"));

  // The login is for nobody who asks for it in the clear.
  const std::string clear = "http://127.0.0.1:" + std::to_string(web.Port()) + "/clear";
  web.On(start, {.status = 302, .headers = {"Location: " + clear}});
  ASSERT_TRUE(exchange.EWS_Autodiscover(id));
  EXPECT_THAT(Heard(), ElementsAre("OnAutodiscover 100000302  0"));
  EXPECT_TRUE(web.Requests("/clear").empty());
  web.On(start, {.status = 302, .headers = {"Location: " + web.Url(start)}});
  ASSERT_TRUE(exchange.EWS_Autodiscover(id));
  EXPECT_THAT(Heard(), ElementsAre("OnAutodiscover 100000302  0"));
}

/// Whoever stands between blocks the attempts over https, and answers the one in the clear.
TEST_F(ExchangeClient, ShowsItsLoginToNobodyWhoIsNamedInTheClear) {
  WebService between({.foreign_authority = true});
  const std::string start = "/autodiscover/autodiscover.xml";
  const std::string domain = "localhost:" + std::to_string(between.Port());
  exchange.Init({.userName = "u@" + domain, .accessToken = "secret"}, true);

  between.On(start, {.status = 302, .headers = {"Location: " + web.Url("/thief")}});
  ASSERT_TRUE(exchange.EWS_Autodiscover(id));
  EXPECT_THAT(Heard(), ElementsAre("OnAutodiscover 100000302 " + web.Url("/thief") + " 0"));
  EXPECT_TRUE(web.Requests().empty());

  const std::string own = "https://localhost:" + std::to_string(web.Port()) + "/own";
  between.On(start, {.status = 302, .headers = {"Location: " + own}});
  ASSERT_TRUE(exchange.EWS_Autodiscover(id));
  EXPECT_THAT(Heard(), ElementsAre(HasSubstr("OnAutodiscover")));
  ASSERT_EQ(web.Requests("/own").size(), 1u);
  EXPECT_EQ(web.Requests("/own")[0].Header("Authorization"), "Bearer secret");

  web.On("/own", {.status = 302, .headers = {"Location: " + web.Url("/thief")}});
  ASSERT_TRUE(exchange.EWS_Autodiscover(id));
  EXPECT_THAT(Heard(), ElementsAre("OnAutodiscover 100000302 " + web.Url("/thief") + " 0"));
  EXPECT_TRUE(web.Requests("/thief").empty());
}

/// Each step of a search brings the login along, which may be that of another user by now.
TEST_F(ExchangeClient, SearchesInNobodyElsesName) {
  const std::string port = std::to_string(web.Port());
  web.On("/autodiscover/autodiscover.xml",
         {.status = 302, .headers = {"Location: " + web.Url("/moved")}});
  exchange.Init({.userName = "ann@127.0.0.1:" + port, .accessToken = "hers"}, true);
  ASSERT_TRUE(exchange.EWS_Autodiscover(id));
  exchange.Init({.userName = "bob@x.org", .accessToken = "his"}, false);
  EXPECT_THAT(Heard(), ElementsAre("OnAutodiscover 100000302  0"));
  EXPECT_TRUE(web.Requests("/moved").empty());
}

TEST_F(ExchangeClient, LearnsWhatItsServerUnderstands) {
  web.On("/ews", [](const ReceivedRequest& request) {
    const bool isZone = request.body.find("GetServerTimeZones") != std::string::npos;
    return isZone ? Answer("GetServerTimeZones",
                           "<m:TimeZoneDefinitions><t:TimeZoneDefinition/>"
                           "</m:TimeZoneDefinitions>")
                  : Answer("FindItem",
                           "<m:RootFolder><t:Items><t:CalendarItem/></t:Items>"
                           "</m:RootFolder>");
  });
  ASSERT_TRUE(exchange.EWS_FindItem("ann@x.org", id, ""));
  EXPECT_THAT(Heard(), ElementsAre("OnFindItem 5030 0"));
  TickUntil([&] { return web.Requests().size() == 2; });
  ASSERT_TRUE(exchange.EWS_FindItem("ann@x.org", id, ""));
  EXPECT_THAT(Heard(), ElementsAre("OnFindItem 0 1"));

  const auto asked = Asked();
  ASSERT_EQ(asked.size(), 3);
  EXPECT_THAT(asked[0], Not(HasSubstr("RequestServerVersion")));
  EXPECT_THAT(asked[2], HasSubstr("Exchange2010"));
  EXPECT_EQ(web.Requests()[0].Header("X-AnchorMailbox"), "ann@x.org");
}

TEST_F(ExchangeClient, NoticesThatItsLoginIsOutOfDate) {
  exchange.SetAuthenticationMethod(kExchangeNtlm);
  web.On("/ews", {.status = 401, .headers = {"WWW-Authenticate: Basic realm=\"x\""}});
  ASSERT_TRUE(exchange.EWS_FindItem("ann@x.org", id, ""));
  EXPECT_THAT(Heard(3), ElementsAre("OnFindItem 5031 0", "OnAuthenticationFailed 5037 401",
                                    "OnAuthenticationFailed 5037 401"));

  // About the login for contacts, the calendar hears nothing.
  ASSERT_TRUE(exchange.EWS_ListContactFolders(id));
  EXPECT_THAT(Heard(2), ElementsAre(HasSubstr("OnListContactFolders"),  //
                                    "OnAuthenticationFailed 5037 401"));

  // Other calls keep no headers of the reply, so the server is asked once more.
  ASSERT_TRUE(exchange.EWS_GetItem("1", "k", id, "", "", "tag"));
  EXPECT_THAT(Heard(3), ElementsAre(HasSubstr("OnGetItem"), "OnAuthenticationFailed 5037 401",
                                    "OnAuthenticationFailed 5037 401"));
  ASSERT_TRUE(exchange.EWS_GetAuthenticationMethods(id));
  EXPECT_THAT(Heard(), ElementsAre("OnAuthenticationMethods 0 1"));
}

TEST_F(ExchangeClient, LogsInWithNtlm) {
  exchange.SetAuthenticationMethod(kExchangeNtlm);
  std::string challenge("NTLMSSP\0\2\0\0\0\0\0\0\0\0\0\0\0\6\2\0\0abcdefgh", 32);
  challenge.resize(48);
  web.On("/ews", [challenge](const ReceivedRequest& request) -> ScriptedReply {
    const std::string login = request.Header("Authorization");
    std::string message;
    if (login.starts_with("NTLM ")) crypto::FromBase64(login.substr(5), message);
    if (message.size() > 8 && message[8] == 3) {
      return Answer("GetItem",
                    "<m:Items><t:CalendarItem><t:Subject>Plan</t:Subject></t:CalendarItem>"
                    "</m:Items>");
    }
    const std::string next = message.empty() ? "" : " " + crypto::ToBase64(challenge);
    return {.status = 401, .headers = {"WWW-Authenticate: NTLM" + next}};
  });
  ASSERT_TRUE(exchange.EWS_GetItem("1", "", id, "", "", ""));
  EXPECT_THAT(Heard(), ElementsAre("OnGetItem 0 Plan "));
  EXPECT_EQ(web.Requests().back().connection, web.Requests().front().connection);
}

TEST_F(ExchangeClient, ReadsWholeItems) {
  web.On("/ews", Answer("GetItem",
                        "<m:Items><t:CalendarItem><t:ItemId Id=\"7\" ChangeKey=\"k\"/>"
                        "<t:Subject>Plan</t:Subject><t:Body>see <https://x.org/1> now</t:Body>"
                        "<t:LegacyFreeBusyStatus>oof</t:LegacyFreeBusyStatus><t:EffectiveRights>"
                        "<t:Read>true</t:Read><t:Modify>false</t:Modify></t:EffectiveRights>" +
                            Property("qmMeetingNum", "<t:Value>111</t:Value>") +
                            Property("cecp-4fa924b8-3de1-4c8a-9f6d-c093ee6311e0",
                                     "<t:Value>{\"meetingKey\":222,\"a\":1}</t:Value>") +
                            Property("UCInband", "<t:Value>{\"meetingKey\":\"333\"}</t:Value>") +
                            "</t:CalendarItem></m:Items>"));
  ASSERT_TRUE(exchange.EWS_GetItem("7", "k", id, "", "", "tag"));
  EXPECT_THAT(Heard(), ElementsAre("OnGetItem 0 Plan tag"));
  EXPECT_EQ(event.m_body, "see  https://x.org/1  now");
  EXPECT_TRUE(event.m_isOutOfOffice);
  EXPECT_THAT(event.m_effectiveRights, ElementsAre("Read"));
  EXPECT_EQ(event.m_foundMeetingNumber, 333);
  EXPECT_TRUE(event.m_meetingNumberConflict);

  web.On("/ews", Answer("GetItem",
                        "<m:Items><t:CalendarItem><t:Subject>Off</t:Subject>"
                        "<t:IsCancelled>true</t:IsCancelled></t:CalendarItem>"
                        "</m:Items>"));
  ASSERT_TRUE(exchange.EWS_GetItem("7", "k", id, "", "", ""));
  EXPECT_THAT(Heard(), ElementsAre("OnGetItem 5002 Off "));
  ASSERT_TRUE(exchange.EWS_GetItems({{}}, id, "", "", {}));
  EXPECT_THAT(Heard(), ElementsAre("OnGetItems 0 0 0"));
}

TEST_F(ExchangeClient, KeepsTextsInTheirPlace) {
  web.On("/ews", Answer("CreateItem",
                        "<m:Items><t:CalendarItem><t:ItemId Id=\"7\" "
                        "ChangeKey=\"k\"/></t:CalendarItem></m:Items>"));
  const Welm::Time start = Welm::Time::FromTimeT(1709631000);
  ASSERT_TRUE(exchange.EWS_CreateItem({.subject = "A&B\v <c>\n",
                                       .start = start,
                                       .end = start,
                                       .attendees = {"bob@x.org"},
                                       .conferencePassword = "x</t:Value>"},
                                      "ann@x.org", id, "room@x.org", ""));
  EXPECT_THAT(Heard(), ElementsAre("OnCreateItem 0 7 k"));

  const std::string body = web.Requests()[0].body;
  tinyxml2::XMLDocument sent;
  ASSERT_EQ(sent.Parse(body.c_str()), tinyxml2::XML_SUCCESS);
  const XmlElement* const item =
      Find(sent.RootElement(), "soap:Body/m:CreateItem/m:Items/t:CalendarItem");
  EXPECT_EQ(TextOf(Find(item, "t:Subject")), "A&B <c>\n");
  EXPECT_EQ(TextOf(Find(item, "t:ExtendedProperty/t:Value")), "x</t:Value>");
  EXPECT_EQ(TextOf(Find(item, "t:Start")), "2024-03-05T09:30:00.000Z");
  EXPECT_EQ(FindAll(item, "t:RequiredAttendees/t:Attendee").size(), 2);
  EXPECT_THAT(body, HasSubstr("<t:PrimarySmtpAddress>room@x.org<"));

  web.On("/ews", Answer("CreateItem", ""));
  ASSERT_TRUE(exchange.EWS_DeclineItem("7", "k", id, "", "", "&lt;b&gt;No</t:Body>"));
  EXPECT_THAT(Heard(), ElementsAre("OnDeclineItem 0"));
  EXPECT_THAT(web.Requests()[1].body, HasSubstr("&lt;b&gt;No&lt;/t:Body&gt;</t:Body>"));
}

std::string Contacts(int count) {
  std::string contacts;
  for (int i = 0; i < count; ++i) contacts += "<t:Contact><t:ItemId Id=\"i\"/></t:Contact>";
  return "<t:Items>" + contacts + "</t:Items>";
}

TEST_F(ExchangeClient, ListsContactsPageByPage) {
  web.InTurn("/ews", {Answer("FindItem", "<m:RootFolder IncludesLastItemInRange=\"true\">" +
                                             Contacts(1000) + "</m:RootFolder>"),
                      Answer("FindItem", "<m:RootFolder>" + Contacts(998) + "</m:RootFolder>"),
                      {.body = "<html>Sign in</html>"}});
  ASSERT_TRUE(exchange.EWS_GetRequestForRetrieveContactsIds(id, 0, "", false));
  EXPECT_THAT(Heard(2), ElementsAre("OnRetrieveContactsIds 0 1000 Contacts 1",
                                    "OnRetrieveContactsIds 0 998 Contacts 0"));
  EXPECT_THAT(Asked()[1], HasSubstr("Offset='1000'"));
  ASSERT_TRUE(exchange.EWS_GetRequestForRetrieveContactsIds(id, 0, "F", false));
  EXPECT_THAT(Heard(), ElementsAre("OnRetrieveContactsIds 100000200 0 F 0"));

  // A server that knows no pages is asked for all at once; a busy one, for the same again.
  web.InTurn("/ews", {Soap("", "8", 500), Answer("FindItem", "<m:RootFolder/>"), kBusy,
                      Answer("FindItem", "<m:RootFolder/>")});
  Asked();
  ASSERT_TRUE(exchange.EWS_GetRequestForRetrieveContactsIds(id, 0, "F", false));
  EXPECT_THAT(Heard(), ElementsAre("OnRetrieveContactsIds 0 0 F 0"));
  EXPECT_THAT(Asked()[1], HasSubstr("ContactsView"));
  ASSERT_TRUE(exchange.EWS_GetRequestForRetrieveContactsIds(id, 5, "F", false));
  EXPECT_THAT(Heard(), ElementsAre("OnRetrieveContactsIds 0 0 F 0"));
  EXPECT_THAT(Asked()[1], HasSubstr("Offset='5'"));
}

TEST_F(ExchangeClient, LeavesABusyServerAloneInTheEnd) {
  TestClock clock;
  const auto isAsking = [&] { return PassDelay(clock) >= 0; };
  web.On("/ews", kBusy);
  ASSERT_TRUE(exchange.EWS_GetRequestForRetrieveContactsIds(id, 0, "F", false));
  TickUntil([&] { return !isAsking(); });
  EXPECT_THAT(Heard(), ElementsAre("OnRetrieveContactsIds 5036 0 F 0"));
  EXPECT_EQ(heardOf, id);
  EXPECT_EQ(Asked().size(), 5);

  ASSERT_TRUE(exchange.EWS_GetRequestForRetrieveContactsIds(id, 0, "F", false));
  TickUntil([&] { return isAsking() && web.Requests().size() > 6; });
  core.hostClient->CancelRequest(id, 0);
  EXPECT_FALSE(isAsking());
}

TEST_F(ExchangeClient, MixesNoAccounts) {
  web.On("/ews", Answer("FindItem", "<m:RootFolder IncludesLastItemInRange=\"false\">" +
                                        Contacts(1) + "</m:RootFolder>"));
  ASSERT_TRUE(exchange.EWS_GetRequestForRetrieveContactsIds(id, 0, "F", false));
  exchange.Init({.userName = "bob@x.org", .password = "p", .ewsUrl = web.Url("/ews")}, false);
  EXPECT_THAT(Heard(), ElementsAre("OnRetrieveContactsIds 5003 0 F 0"));
}

/// Its last replies may come when there is another account already.
TEST_F(ExchangeClient, HearsNothingOfItsServerFromThatOfAnotherAccount) {
  const ExchangeAccount ann{.userName = "ann@x.org", .password = "p", .ewsUrl = web.Url("/ews")};
  const ExchangeAccount bob{.userName = "bob@y.org", .password = "p", .ewsUrl = web.Url("/his")};
  web.InTurn("/ews", {Answer("FindItem", "<m:RootFolder><t:Items/></m:RootFolder>"),
                      {.status = 401, .headers = {"WWW-Authenticate: Basic realm=\"x\""}}});
  for (const char* const heard : {"OnFindItem 0 0", "OnFindItem 5031 0"}) {
    exchange.Init(ann, false);
    exchange.SetAuthenticationMethod(kExchangeBasic);
    ASSERT_TRUE(exchange.EWS_FindItem("ann@x.org", id, ""));
    exchange.Init(bob, false);
    exchange.SetAuthenticationMethod(kExchangeNtlm);
    EXPECT_THAT(Heard(), ElementsAre(heard));
  }

  // This refusal leads to a question, whose answer comes too late.
  exchange.Init(ann, false);
  ASSERT_TRUE(exchange.EWS_GetItem("1", "k", id, "", "", ""));
  EXPECT_THAT(Heard(), ElementsAre(HasSubstr("OnGetItem")));
  exchange.Init(bob, false);
  TestClock clock;
  TickUntil([&] { return PassDelay(clock) < 0; });
  EXPECT_THAT(notes, testing::IsEmpty());
  EXPECT_EQ(web.Requests("/ews").size(), 4u);
}

TEST_F(ExchangeClient, ReadsAndWritesContacts) {
  web.On("/ews", Answer("GetItem",
                        "<m:Items><t:Contact><t:ItemId Id=\"1\"/><t:PhoneNumbers>"
                        "<t:Entry Key=\"BusinessPhone2\"> 1 2</t:Entry>"
                        "<t:Entry Key=\"OtherTelephone\">3</t:Entry>"
                        "</t:PhoneNumbers></t:Contact></m:Items>"));
  ASSERT_TRUE(exchange.EWS_RetrieveAllContacts(id, {{"1", "k"}}, "F"));
  EXPECT_THAT(Heard(2), ElementsAre("OnRetrieveAllContacts 0 1", "5:3 14:12"));

  web.On("/ews", Answer("CreateItem",
                        "<m:Items><t:Contact><t:ItemId Id=\"2\"/></t:Contact>"
                        "</m:Items>"));
  ThirdPartyContact ann{.m_firstName = "Ann <A>", .m_folderId = "F"};
  EXPECT_FALSE(exchange.EWS_CreateContact(id, ann));
  ann.m_phones = {{kMobilePhone, "5"}, {kHomePhone, "6"}};
  ASSERT_TRUE(exchange.EWS_CreateContact(id, ann));
  EXPECT_THAT(Heard(), ElementsAre("OnContactChanged 0 Ann <A>"));
  EXPECT_THAT(web.Requests()[1].body, HasSubstr("<t:GivenName>Ann &lt;A&gt;</t:GivenName>"
                                                "<t:PhoneNumbers><t:Entry Key='MobilePhone'>5<"));
  web.On("/ews", {.status = 500});
  ASSERT_TRUE(exchange.EWS_CreateContact(id, ann));
  EXPECT_THAT(Heard(), ElementsAre("OnContactChanged 100000500 "));

  web.On("/ews", Answer("FindFolder",
                        "<m:RootFolder><t:Folders><t:ContactsFolder><t:FolderId Id=\"f\"/>"
                        "<t:DisplayName>Friends</t:DisplayName><t:FolderClass>IPF.Contact"
                        "</t:FolderClass><t:ParentFolderId Id=\"p\" ChangeKey=\"k\"/>"
                        "</t:ContactsFolder></t:Folders></m:RootFolder>"));
  ASSERT_TRUE(exchange.EWS_ListContactFolders(id));
  EXPECT_THAT(Heard(), ElementsAre("OnListContactFolders 0 2"));
}

TEST_F(ExchangeClient, DeletesOneMeetingOfASeries) {
  web.On("/ews", Answer("DeleteItem", ""));
  ASSERT_TRUE(exchange.EWS_DeleteRecurringItem("7", "k", id, "", "", false));
  TickUntil([&] { return !web.Requests().empty(); });
  EXPECT_THAT(web.Requests()[0].body, HasSubstr("<ItemIds><t:ItemId Id='7' ChangeKey='k'/>"));
}

}  // namespace
