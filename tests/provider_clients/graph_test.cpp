#include <gmock/gmock.h>

#include <fstream>
#include <future>

#include "areas/calendar_mail/event_json.h"
#include "areas/calendar_mail/providers/graph/client.h"
#include "tests/provider_clients/provider_road.h"

namespace {

using testing::AllOf;
using testing::ElementsAre;
using testing::HasSubstr;

class GraphClient : public ProviderRoad,
                    public IQuroGraphCalendarSink,
                    public IQuroGraphContactsSink,
                    public IQuroGraphUnauthorizedListener {
 protected:
  using Text = Welm::CStringT;

  GraphClient() {
    graph.SetSink(this);
    graph.SetContactsSink(this);
    graph.SetUnauthorizedListener(this);
    graph.SetAccessInfo("t", "127.0.0.1:" + std::to_string(web.Port()), "");
  }

  void OnListItems(const Text&, int32_t code, const Events& events) override {
    Note("OnListItems", code, events.size());
  }
  void OnListEventInstances(const Text&, int32_t code, const Events& events) override {
    Note("OnListEventInstances", code, events.size());
  }
  void OnGetItem(const Text&, int32_t code, const CalendarEventItem& event,
                 const Text& context) override {
    Note("OnGetItem", code, event.m_subject, context);
  }
  void OnDeleteItem(const Text&, int32_t code, const Text& event) override {
    Note("OnDeleteItem", code, event);
  }
  void OnCreateItem(const Text&, int32_t code, const CalendarEventItem& event) override {
    Note("OnCreateItem", code, event.m_start, event.m_body);
  }
  void OnUpdateItem(const Text&, int32_t code, const CalendarEventItem& event) override {
    Note("OnUpdateItem", code, event.m_itemId);
  }
  void OnQHUpdateItems(const Text&, int32_t code, const Events& events) override {
    Note("OnQHUpdateItems", code, events.size());
  }
  void OnGetAttachment(const Text&, int32_t code, const Text& path) override {
    Note("OnGetAttachment", code, path);
  }
  void OnContactFolders(const Text&, int32_t code,
                        const std::vector<ThirdPartyContactFolder>& folders) override {
    Note("OnContactFolders", code, folders.size());
  }
  void OnAllContactsPage(const Text&, int32_t code, const ThirdPartyContactList& list,
                         const Text& folder) override {
    Note("OnAllContactsPage", code, list.m_contacts.size(), folder);
  }
  void OnContactsChanged(const Text&, int32_t code, const ThirdPartyContactList& list) override {
    Note("OnContactsChanged", code, list.m_contacts.size());
  }
  void OnContactsRemoved(const Text&, int32_t code, const ThirdPartyContactList& list) override {
    Note("OnContactsRemoved", code, list.m_removed[0].m_folderId);
  }
  void OnNextLink(const Text& folder, const Text& link) override {
    Note("OnNextLink", folder, link);
    if (leaves) graph.SetContactsSink(nullptr);
  }
  void OnDeltaLink(const Text& folder, const Text& link) override {
    Note("OnDeltaLink", folder, link);
  }
  void OnRefreshDone(const Text&, int32_t code, const ThirdPartyContactList&,
                     const Text& folder) override {
    Note("OnRefreshDone", code, folder);
  }
  void OnUnauthorized() override { Note("OnUnauthorized"); }

  CQuroGraphWebService graph{core};
  bool leaves = false;
};

TEST_F(GraphClient, FollowsPagesAtItsServer) {
  const auto page = [](const std::string& next) {
    return ScriptedReply{.body = R"({"value":[{"id":"1"}],"@odata.nextLink":")" + next + "\"}"};
  };
  web.On("/v1.0/me/calendar/calendarView", page(web.Url("/2")));
  web.On("/2", page(web.Url("/3")));
  web.On("/3", page(""));
  ASSERT_TRUE(graph.Graph_ListItems({}, {}, "", "", true));
  EXPECT_THAT(Heard(), ElementsAre("OnListItems 0 3"));
  EXPECT_THAT(Asked()[0], HasSubstr("%2Cattachments%28%24select%3Did%2Cname%2Csize%29"));
  EXPECT_EQ(web.Requests()[2].Header("Authorization"), "Bearer t");

  // The meetings of a series come in pages, too, and all in the name of the same user.
  web.On("/v1.0/me/events/1/instances", page(web.Url("/2")));
  const Welm::Time day = Welm::Time::FromTimeT(1709631000);
  ASSERT_TRUE(graph.Graph_ListEventInstances("1", day, day, ""));
  graph.SetAccessInfo("another", web.Url(), "");
  EXPECT_THAT(Heard(), ElementsAre("OnListEventInstances 0 3"));
  EXPECT_EQ(web.Requests().back().Header("Authorization"), "Bearer t");

  // The token is for that server alone.
  web.On("/3", page("https://elsewhere.example/4"));
  ASSERT_TRUE(graph.Graph_ListItems({}, {}, "", "", false));
  EXPECT_THAT(Heard(), ElementsAre("OnListItems 5002 3"));
  EXPECT_FALSE(graph.Graph_ListItems({}, {}, "", "https://elsewhere.example/4", false));
}

TEST_F(GraphClient, ReadsAndWritesEvents) {
  web.On("/v1.0/me/events/a%2Fb", {.body = R"({"id":"1","subject":"Plan"})"});
  ASSERT_TRUE(graph.Graph_GetItem("a/b", id, "mine", ""));
  EXPECT_THAT(Heard(), ElementsAre("OnGetItem 0 Plan mine"));
  web.On("/v1.0/me/events/a%2Fb",
         {.status = 404, .body = R"({"error":{"code":"ErrorItemNotFound"}})"});
  ASSERT_TRUE(graph.Graph_GetItem("a/b", id, "", ""));
  EXPECT_THAT(Heard(), ElementsAre("OnGetItem 5035  "));
  web.On("/v1.0/me/events/a%2Fb", {.status = 401});
  ASSERT_TRUE(graph.Graph_GetItem("a/b", id, "", ""));
  EXPECT_THAT(Heard(2), ElementsAre("OnUnauthorized", "OnGetItem 5040  "));

  web.On("/v1.0/me/events", {.status = 201, .body = R"({"id":"1","start":{"dateTime":"x"}})"});
  const Welm::Time start = Welm::Time::FromTimeT(1709631000);
  Asked();
  ASSERT_TRUE(graph.Graph_CreateItem(
      id, "", {.subject = "Plan", .start = start, .end = start, .checkIn = 2}, "UTC"));
  EXPECT_THAT(Heard(), ElementsAre("OnCreateItem 0 2024-03-05T09:30:00Z "));
  EXPECT_THAT(Asked()[0],
              AllOf(HasSubstr(R"("start":{"dateTime":"2024-03-05T09:30:00Z","timeZone":"UTC"})"),
                    HasSubstr(R"(Name QURO_CheckInStatus","value":"0"})")));

  web.On("/v1.0/me/calendars/c/events/1", {.body = R"({"id":"1"})"});
  GraphEventPatch patch;
  patch.isAllDay = true;
  ASSERT_TRUE(graph.Graph_UpdateItem(id, "c", "1", patch));
  EXPECT_THAT(Heard(), ElementsAre("OnUpdateItem 0 1"));
  EXPECT_THAT(Asked()[0], HasSubstr(R"( {"isAllDay":true})"));
  patch.end = start;
  EXPECT_FALSE(graph.Graph_UpdateItem(id, "c", "1", patch));  // in which time zone?

  web.On("/v1.0/me/events/1", {.status = 204});
  ASSERT_TRUE(graph.Graph_DeleteItem(id, "1", ""));
  EXPECT_THAT(Heard(), ElementsAre("OnDeleteItem 0 1"));
}

TEST_F(GraphClient, WritesManyEventsInTheirOrder) {
  web.On("/v1.0/$batch",
         {.body = R"({"responses":[{"status":412},{"status":200,"body":{"id":"3"}}]})"});
  ASSERT_TRUE(graph.Graph_QHUpdateItems(
      id, "c", {{.m_itemId = "1", .m_checkInStatusText = "1"}, {}, {.m_itemId = "3"}}));
  EXPECT_THAT(Heard(), ElementsAre("OnQHUpdateItems 0 1"));
  EXPECT_THAT(Asked()[0], AllOf(HasSubstr(R"({"dependsOn":["1"],"headers")"),
                                HasSubstr(R"("url":"me/calendars/c/events/3?$select=*&$expand=)")));
  EXPECT_FALSE(graph.Graph_QHUpdateItems(id, "c", {{.m_itemId = "1"}, {.m_itemId = "a/../b"}}));
}

TEST_F(GraphClient, SavesAttachments) {
  const Text path = m_folder / "plan.pdf";
  web.On("/v1.0/me/events/e/attachments/a/$value", {.body = "PDF"});
  ASSERT_TRUE(graph.Graph_GetAttachment(id, "", "e", "a", path));
  EXPECT_THAT(Heard(), ElementsAre("OnGetAttachment 0 " + path));
  std::string saved;
  std::ifstream(path) >> saved;
  EXPECT_EQ(saved, "PDF");

  const Text nowhere = m_folder / "missing/plan.pdf";
  ASSERT_TRUE(graph.Graph_GetAttachment(id, "", "e", "a", nowhere));
  EXPECT_THAT(Heard(), ElementsAre(testing::Not(HasSubstr("OnGetAttachment 0 "))));
}

/// Others are given up after 30 seconds.
TEST_F(GraphClient, TakesItsTimeForALargeAttachment) {
  TestClock clock(Welm::Time::Now());
  const std::string sent(20'000'000, 'x');
  std::promise<void> begin, end;
  web.On("/v1.0/me/events/e/attachments/a/$value", [&](const ReceivedRequest&) {
    begin.set_value();
    end.get_future().wait();
    return ScriptedReply{.body = sent};
  });
  const Text path = m_folder / "film.mp4";
  ASSERT_TRUE(graph.Graph_GetAttachment(id, "", "e", "a", path));
  begin.get_future().wait();
  for (int second = 0; second < 40; ++second) {
    clock.Advance(Welm::TimeDelta::FromSeconds(1));
    Tick();
  }
  EXPECT_THAT(notes, testing::IsEmpty());
  end.set_value();
  EXPECT_THAT(Heard(), ElementsAre("OnGetAttachment 0 " + path));
  std::ifstream file(path, std::ios::binary);
  EXPECT_TRUE(std::string(std::istreambuf_iterator<char>(file), {}) == sent);
}

TEST_F(GraphClient, KeepsContactsInStep) {
  TestClock clock;
  web.InTurn("/v1.0/me/contactFolders/f/contacts/delta",
             {{.body = R"({"value":[{"id":"1","@removed":{"reason":"deleted"}}],
                           "@odata.deltaLink":"d"})"},
              {.status = 429, .headers = {"Retry-After: 60"}},
              {.body = "<html>"}});
  ASSERT_TRUE(graph.Graph_RefreshContacts("f", ""));
  EXPECT_THAT(Heard(4), ElementsAre("OnNextLink f ", "OnDeltaLink f d", "OnContactsRemoved 0 f",
                                    "OnRefreshDone 0 f"));
  ASSERT_TRUE(graph.Graph_RefreshContacts("f", ""));
  EXPECT_THAT(Heard(), ElementsAre("OnRefreshDone 5036 f"));
  ASSERT_TRUE(graph.Graph_RefreshContacts("f", ""));
  EXPECT_EQ(PassDelay(clock), 60'000);
  EXPECT_THAT(Heard(), ElementsAre("OnRefreshDone 100 f"));
}

TEST_F(GraphClient, WritesContacts) {
  web.On("/v1.0/me/contacts", {.status = 201, .body = R"({"id":"1"})"});
  ThirdPartyContact ann{.m_firstName = "Ann", .m_email = "a@x.org"};
  EXPECT_FALSE(graph.Graph_CreateContact(id, ann));
  ann.m_phones = {{kMobilePhone, ""}};
  EXPECT_FALSE(graph.Graph_CreateContact(id, ann));
  ann.m_phones = {{kHomePhone, "7"}, {kMobilePhone, "5"}};
  ASSERT_TRUE(graph.Graph_CreateContact(id, ann));
  EXPECT_THAT(Heard(), ElementsAre("OnContactsChanged 0 1"));
  EXPECT_THAT(Asked(), ElementsAre("POST /v1.0/me/contacts "
                                   R"({"emailAddresses":[{"address":"a@x.org","name":"a@x.org"}],)"
                                   R"("givenName":"Ann","mobilePhone":"5"})"));

  // Numbers of another kind stay out.
  web.On("/v1.0/me/contactFolders/f/contacts/1", {.body = R"({"id":"1"})"});
  ann.m_id = "1";
  ann.m_folderId = "f";
  ann.m_phones = {{kMobilePhone, ""}};
  EXPECT_FALSE(graph.Graph_UpdateContact(id, ann)) << "it would take the number away";
  ann.m_phones = {{kBusinessPhone, "3"}, {kBusinessPhone, "4"}, {kHomePhone, "7"}};
  ASSERT_TRUE(graph.Graph_UpdateContact(id, ann));
  EXPECT_THAT(Heard(), ElementsAre("OnContactsChanged 0 1"));
  EXPECT_THAT(Asked(), ElementsAre(HasSubstr(R"( {"businessPhones":["3","4"]})")));

  web.On("/v1.0/users/u/contacts/1", {.body = R"({"id":"1"})"});
  ASSERT_TRUE(graph.Graph_GetContact("users/u/contacts/1", "update"));
  EXPECT_THAT(Heard(), ElementsAre("OnContactsChanged 0 1"));
  EXPECT_FALSE(graph.Graph_GetContact("users/../contacts", "update"));
}

TEST(EventJson, TakesWhatCalendarsWrite) {
  std::vector<CalendarEventItem> events;
  Welm::CStringT next = "known";
  ASSERT_EQ(ParseEventListData(R"({"value":[null,{"isCancelled":true},{
      "id":"1","type":"occurrence","showAs":"oof","isOrganizer":false,
      "body":{"contentType":"html","content":"a<b"},
      "start":{"dateTime":"2024-03-05T09:30:00.0000000"},"end":{"dateTime":"2024-03-05T10:00:00"},
      "lastModifiedDateTime":"2024-03-01T08:00:00Z","organizer":"nobody",
      "attendees":[{"status":{"response":"accepted"},"emailAddress":{"address":"b@x.org"}},
                   {"status":{"response":"tentativelyAccepted"},"emailAddress":null},{}],
      "singleValueExtendedProperties":[
        {"id":"String {00020329-0000-0000-c000-000000000046} Name qmMeetingNum","value":"111"},
        {"id":"String {00020329-0000-0000-c000-000000000046} Name UCInband",
         "value":"{\\\"meetingKey\\\":\\\"333\\\"}"},
        {"id":"x"},
        {"id":"String {00020329-0000-0000-c000-000000000046} Name QURO_ConferenceNumber",
         "value":"9"}]}]})",
                               next, events),
            0);
  ASSERT_EQ(events.size(), 1);
  const CalendarEventItem& event = events[0];
  EXPECT_EQ(next, "known");
  EXPECT_EQ(event.m_itemType, kOccurrence);
  EXPECT_TRUE(event.m_isOutOfOffice && event.m_isOrganizerKnown && !event.m_isOrganizer);
  EXPECT_EQ(event.m_body, "<t:Body>a&lt;b</t:Body>");
  EXPECT_EQ(event.m_start, "2024-03-05T09:30:00Z");
  EXPECT_EQ(event.m_end, "2024-03-05T10:00:00Z");
  EXPECT_EQ(event.m_lastModified, "2024-03-01T08:00:00Z");
  ASSERT_EQ(event.m_attendees.size(), 3);
  EXPECT_EQ(event.m_attendees[0].m_responseStatus, "accepted");
  EXPECT_EQ(event.m_attendees[1].m_responseStatus, "needsAction");
  EXPECT_EQ(event.m_foundMeetingNumber, 333);
  EXPECT_TRUE(event.m_meetingNumberConflict);
  EXPECT_EQ(event.m_conferenceNumber, "");

  EXPECT_EQ(ParseEventListData(R"({"data":[]})", next, events), 0);
  EXPECT_EQ(ParseEventListData(R"({"value":[{"isCancelled":true}]})", next, events), 5002);
  EXPECT_EQ(ParseEventListData("{}", next, events), 5002);
}

TEST_F(GraphClient, LetsItsHostLeaveAtAnyTime) {
  web.On("/v1.0/me/contactFolders/f/contacts/delta", {.body = R"({"value":[{"id":"1"}]})"});
  leaves = true;
  ASSERT_TRUE(graph.Graph_RefreshContacts("f", ""));
  EXPECT_THAT(Heard(), ElementsAre("OnNextLink f "));
}

}  // namespace
