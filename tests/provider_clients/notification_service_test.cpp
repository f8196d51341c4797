#include <gmock/gmock.h>

#include "areas/calendar_mail/providers/notification_service.h"
#include "tests/provider_clients/provider_road.h"

namespace {

using testing::ElementsAre;
using testing::HasSubstr;

class NotificationService : public ProviderRoad,
                            public IQuroNWSEventsSink,
                            public IQuroThirdPartyContactsSink {
 protected:
  using Text = Welm::CStringT;

  NotificationService() {
    service.SetSink(this);
    service.SetContactsSink(this);
    core.session.SetMemo(kWebSessionMemo, "key");
  }

  void OnListEvents(const Text&, int32_t code,
                    const std::vector<CalendarEventItem>& events) override {
    Note("OnListEvents", code, events.size());
  }
  void OnGetEvent(const Text&, int32_t code, const CalendarEventItem& event,
                  const Text& tag) override {
    Note("OnGetEvent", code, event.m_subject, tag);
  }
  void OnDeleteEvent(const Text&, int32_t code, const Text& event) override {
    Note("OnDeleteEvent", code, event);
  }
  void OnListContactFolders(const Text&, int32_t code,
                            const std::vector<ThirdPartyContactFolder>& folders) override {
    Note("OnListContactFolders", code, folders.size());
  }
  void OnRetrieveAllContacts(const Text&, int32_t code, const ThirdPartyContactList& list,
                             const Text& folder) override {
    Note("OnRetrieveAllContacts", code, list.m_contacts.size(), folder);
    for (const ThirdPartyContact& contact : list.m_contacts) notes.push_back(PhonesOf(contact));
  }
  void OnContactChanged(const Text&, int32_t code, const ThirdPartyContactList& list) override {
    Note("OnContactChanged", code, list.m_contacts.size());
  }
  void OnNextPageToken(const Text& folder, const Text& next) override {
    Note("OnNextPageToken", folder, next);
  }

  CQuroNWSWebService service{core};
};

TEST_F(NotificationService, AsksForTheSignedInUser) {
  web.On("/nws/calendar/1.0/events/impersonation",
         {.body = R"({"data":[{"id":"1","subject":"Plan"}]})"});
  const Welm::Time start = Welm::Time::FromTimeT(1709631000);
  ASSERT_TRUE(service.NWS_ListEvents(start, start, ""));
  EXPECT_THAT(Heard(), ElementsAre("OnListEvents 0 1"));
  ASSERT_TRUE(service.NWS_GetEvent(id, "a&b", "tag", ""));
  EXPECT_THAT(Heard(), ElementsAre("OnGetEvent 0 Plan tag"));
  EXPECT_THAT(Asked(), ElementsAre("GET /nws/calendar/1.0/events/impersonation"
                                   "?startTime=2024-03-05T09:30:00Z&endTime=2024-03-05T09:30:00Z",
                                   "GET /nws/calendar/1.0/events/impersonation?eventId=a%26b"));
  EXPECT_EQ(web.Requests()[0].Header("qak"), "key");

  // It may refuse with a good status.
  web.On("/nws/calendar/1.0/events/impersonation", {.body = R"({"code":30096209})"});
  ASSERT_TRUE(service.NWS_GetEvent(id, "1", "", ""));
  EXPECT_THAT(Heard(), ElementsAre("OnGetEvent 5002  "));
  ASSERT_TRUE(service.NWS_DeleteEvent(id, "1", ""));
  EXPECT_THAT(Heard(), ElementsAre("OnDeleteEvent 5002 1"));
  web.On("/nws/calendar/1.0/events/impersonation", {.body = R"({"code":0})"});
  ASSERT_TRUE(service.NWS_DeleteEvent(id, "1", ""));
  EXPECT_THAT(Heard(), ElementsAre("OnDeleteEvent 0 1"));

  web.On("/nws/calendar/1.0/events/impersonation", {.status = 401});
  ASSERT_TRUE(service.NWS_GetEvent(id, "1", "", ""));
  EXPECT_THAT(Heard(), ElementsAre("OnGetEvent 5040  "));

  core.session.SetMemo(kWebSessionMemo, "key", -1);
  EXPECT_FALSE(service.NWS_GetEvent(id, "1", "", ""));
}

TEST_F(NotificationService, GivesABusyProviderTime) {
  const std::string path = "/nws/calendar/1.0/contacts/impersonated";
  TestClock clock;
  core.session.SetMemo(kWebSessionMemo, "key");
  const auto wait = [&] {
    EXPECT_TRUE(service.NWS_ListContacts(id, "f", 0, 10));
    return PassDelay(clock);
  };
  web.On(path, {.body = R"({"code":30096209})"});
  EXPECT_EQ(wait(), 0);
  EXPECT_THAT(Heard(), ElementsAre("OnRetrieveAllContacts 5030 0 f"));
  EXPECT_EQ(wait(), 5000);
  EXPECT_THAT(Heard(), ElementsAre("OnRetrieveAllContacts 5030 0 f"));
  EXPECT_EQ(wait(), 10000);
  EXPECT_THAT(Heard(2), ElementsAre("OnNextPageToken f ", "OnRetrieveAllContacts -1 0 f"));

  web.On(path, {.body = R"({"data":{"nextPageOffset":10,"contacts":[{"contactId":"1",
      "phoneNumbers":{"HomeFax":"4","Isdn":"5","HomePhone":""}}]}})"});
  EXPECT_EQ(wait(), 0);
  EXPECT_THAT(Heard(3), ElementsAre("OnNextPageToken f 10", "OnRetrieveAllContacts 0 1 f", "10:4"));
}

TEST_F(NotificationService, WritesContacts) {
  web.On("/nws/calendar/1.0/contact/impersonated", {.body = R"({"data":{"contactId":"1"}})"});
  ThirdPartyContact ann{.m_id = "1"};
  ann.m_phones = {{kMobilePhone, "5"}, {kHomePhone, "6"}};
  EXPECT_FALSE(service.NWS_CreateContact(id, ann));  // without a name
  ASSERT_TRUE(service.NWS_UpdateContact(id, ann));
  EXPECT_THAT(Heard(), ElementsAre("OnContactChanged 0 1"));
  EXPECT_THAT(Asked(), ElementsAre("PUT /nws/calendar/1.0/contact/impersonated "
                                   R"({"contactId":"1","folderId":"","phoneNumbers":)"
                                   R"({"MobilePhone":"5"}})"));
}

TEST_F(NotificationService, TellsNoFoldersFromNoAnswer) {
  struct Case {
    const char* body;
    const char* heard;
  };
  for (const Case& c :
       {Case{R"({"code":0,"data":[{"folderId":"f","name":"Friends"},{"folderId":"g"}]})",
             "OnListContactFolders 0 1"},
        Case{R"({"code":0,"data":null})", "OnListContactFolders 0 0"},
        Case{R"({"code":0})", "OnListContactFolders 0 0"},
        Case{R"({"code":0,"data":{}})", "OnListContactFolders 0 0"},
        Case{R"({"code":30096209,"data":null})", "OnListContactFolders -1 0"},
        Case{"<html>", "OnListContactFolders -1 0"}}) {
    web.On("/nws/calendar/1.0/folders/impersonated", {.body = c.body});
    ASSERT_TRUE(service.NWS_ListFolders(id));
    EXPECT_THAT(Heard(), ElementsAre(c.heard)) << c.body;
  }
}

}  // namespace
