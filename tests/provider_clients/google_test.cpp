#include <gmock/gmock.h>
#include <response.pb.h>

#include <cstdlib>

#include "areas/calendar_mail/providers/google/client.h"
#include "tests/provider_clients/provider_road.h"
#include "tests/support/session_key_pair.h"

namespace {

using testing::ElementsAre;
using testing::HasSubstr;

class GoogleClient : public ProviderRoad,
                     public IQuroGoogleWebAPISink,
                     public IQuroThirdPartyContactsSink {
 protected:
  using Text = Welm::CStringT;
  using Secret = Welm::CSensitiveStringT;

  GoogleClient() {
    google.SetSink(this);
    google.SetContactsSink(this);
  }

  void OnGetAccessToken(const Text&, int32_t code, const Secret& access, const Secret& refresh,
                        int32_t expiresIn, const Text& type, Welm::Time) override {
    Note("OnGetAccessToken", code, access.View(), refresh.View(), expiresIn, type);
  }
  void OnRefreshAccessTokenEx(const Text&, int32_t code, const Secret& access,
                              const Secret& refresh, const Text& url, int32_t expiresIn,
                              Welm::Time) override {
    Note("OnRefreshAccessTokenEx", code, access.View(), refresh.View(), url, expiresIn);
  }
  void OnGetUserProfile(const Text&, int32_t code, const GoogleUserProfile& profile) override {
    Note("OnGetUserProfile", code, profile.m_name, profile.m_verifiedEmail);
  }
  void OnListCalendar(const Text& of, int32_t code, const std::vector<GoogleCalendarEvent>& events,
                      const Text& next, bool onlyChanges) override {
    EXPECT_EQ(of, id);
    Note("OnListCalendar", code, events.size(), next, onlyChanges);
    if (!events.empty()) event = events[0];
  }
  void OnGetMyCalendarList(const Text&, int32_t code,
                           const std::vector<GoogleCalendarListEntry>& calendars,
                           const Text& next) override {
    Note("OnGetMyCalendarList", code, calendars.size(), next);
  }
  void OnGetFreeBusyStatus(const Text&, int32_t code,
                           const std::vector<GoogleBusyPeriod>& periods) override {
    Note("OnGetFreeBusyStatus", code, periods.size());
  }
  void OnEventsInsert(const Text&, int32_t code, const GoogleCalendarEvent& e) override {
    Note("OnEventsInsert", code, e.m_id);
  }
  void OnEventsPatch(const Text&, int32_t code, const GoogleCalendarEvent& e) override {
    Note("OnEventsPatch", code, e.m_id);
  }
  void OnEventsDelete(const Text&, int32_t code) override { Note("OnEventsDelete", code); }
  void OnEventsGet(const Text&, int32_t code, const GoogleCalendarEvent& e,
                   const Text& context) override {
    Note("OnEventsGet", code, e.m_id, context);
  }
  void OnEventsBatch(const Text&, int32_t code,
                     const std::vector<GoogleBatchResult>& results) override {
    Note("OnEventsBatch", code);
    for (const GoogleBatchResult& result : results)
      Note(result.m_contentId.c_str(), result.m_status);
  }

  void OnRetrieveAllContacts(const Text&, int32_t code, const ThirdPartyContactList& list,
                             const Text&) override {
    Note("OnRetrieveAllContacts", code, list.m_contacts.size());
    for (const ThirdPartyContact& contact : list.m_contacts) notes.push_back(PhonesOf(contact));
  }
  void OnContactChanged(const Text& of, int32_t code, const ThirdPartyContactList& list) override {
    Note("OnContactChanged", of == id, code, list.m_contacts.size());
  }
  void OnNextPageToken(const Text&, const Text& next) override { Note("OnNextPageToken", next); }

  CQuroGoogleWebAPI google{core};
  GoogleCalendarEvent event;
};

TEST_F(GoogleClient, ReadsTokensAndProfilesAsTheyAre) {
  web.On("/oauth2/v4/token", {.body = R"({"access_token":"a,b","expires_in":"3600"})"});
  ASSERT_TRUE(google.GetAccessToken("c/1", "client", "", "http://127.0.0.1:9/", "code", id));
  EXPECT_THAT(Heard(), ElementsAre("OnGetAccessToken 0 a,b  3600 "));
  EXPECT_EQ(web.Requests()[0].body,
            "code=c%2F1&client_id=client&client_secret=&redirect_uri=http%3A%2F%2F127.0.0.1%3A9%2F"
            "&grant_type=code");

  web.On("/oauth2/v1/userinfo", {.body = R"({"name":"Doe, John","verified_email":"true"})"});
  ASSERT_TRUE(google.GetUserProfile("t", id));
  EXPECT_THAT(Heard(), ElementsAre("OnGetUserProfile 0 Doe, John 1"));
  web.On("/oauth2/v1/userinfo", {.status = 500, .body = "down"});
  ASSERT_TRUE(google.GetUserProfile("t", id));
  EXPECT_THAT(Heard(), ElementsAre("OnGetUserProfile 100000500  1"));
}

TEST_F(GoogleClient, GetsNewTokensFromTheProductsServer) {
  const SessionKeyPair keys;
  Welm::SetDeploymentForTesting(keys.AddTo("{}"));
  web.On("/refresh", [&](const ReceivedRequest& request) {
    com::norvane::webapp::proto::Response reply;
    reply.set_result(0);
    auto& tokens = *reply.mutable_refreshgoogletoken();
    tokens.set_accesstoken(keys.SealFor(request, "new " + keys.Unseal(request, "rtk")));
    tokens.set_refreshtoken(keys.SealFor(request, "next"));
    tokens.set_refreshtokenurl("u");
    tokens.set_expiresin(3600);
    return ScriptedReply{.body = reply.SerializeAsString()};
  });
  ASSERT_TRUE(google.RefreshAccessTokenEx("old", web.Url("/refresh"), id));
  EXPECT_THAT(Heard(), ElementsAre("OnRefreshAccessTokenEx 0 new old next u 3600"));
  EXPECT_THAT(web.Requests()[0].body, testing::Not(HasSubstr("old")));

  // The keys of the session are only for the product's own servers.
  EXPECT_FALSE(google.RefreshAccessTokenEx("r", "https://elsewhere.example/refresh", id));
}

TEST_F(GoogleClient, ListsEvents) {
  setenv("TZ", "Europe/Helsinki", 1);
  const TestClock clock(Welm::Time::FromTimeT(1709591400));  // 2024-03-05 00:30 there
  web.On("", {.body = R"({"accessRole":"owner","nextSyncToken":"s","items":[
      {"id":"1","start":{"date":"2024-03-05"},"end":{"date":"2024-03-06"},
       "extendedProperties":{"shared":{"qmMeetingNum":"5","QURO_ConferencePassword":"old"}},
       "conferenceData":{"entryPoints":[{"entryPointType":"video","uri":"https://x.org/j/9?pwd=p"}]},
       "attachments":[{"title":"Agenda","fileUrl":"https://x.org/a"},{"title":"Draft"}]},
      {"id":"2","attendees":[{"self":true,"responseStatus":"declined"}]}, {}]})"});
  ASSERT_TRUE(google.ListCalendar("t", "a@x.org", id));
  EXPECT_THAT(Heard(), ElementsAre("OnListCalendar 0 1 s 0"));
  EXPECT_EQ(web.Requests()[0].target,
            "/calendar/v3/calendars/a%40x.org/events?singleEvents=true"
            "&timeMax=2024-03-05T22%3A00%3A00.000Z&timeMin=2024-03-04T22%3A00%3A00.000Z"
            "&timeZone=Europe%2FHelsinki&eventTypes=default&eventTypes=focusTime"
            "&eventTypes=outOfOffice");
  EXPECT_TRUE(event.m_isAllDay);
  EXPECT_EQ(event.m_meetingNumber, 5);
  EXPECT_EQ(event.m_conferencePassword, "p");
  EXPECT_EQ(event.m_accessRole, "owner");
  ASSERT_EQ(event.m_attachments.size(), 1u);
  EXPECT_EQ(event.m_attachments[0].m_attachmentName, "Agenda");
  EXPECT_EQ(event.m_recurrenceType, kGoogleSingle);

  struct Case {
    ScriptedReply reply;
    const char* heard;
  };
  for (const Case& c :
       {Case{{.status = 401, .body = "{}"}, "OnListCalendar 5018 0  1"},
        Case{{.status = 403, .body = R"({"error":{"message":"Daily Limit Exceeded"}})"},
             "OnListCalendar 5019 0  1"},
        Case{{.body = "{}"}, "OnListCalendar 100000200 0  1"}}) {
    web.On("", c.reply);
    ASSERT_TRUE(google.ListCalendarChanges("t", "a@x.org", "s=+", id));
    EXPECT_THAT(Heard(), ElementsAre(c.heard));
  }
  EXPECT_THAT(web.Requests().back().target, HasSubstr("?timeZone=UTC&syncToken=s=%2B&"));
  unsetenv("TZ");
}

TEST_F(GoogleClient, TakesNoPasswordOfOneEntryToAnother) {
  web.On("", {.body = R"({"items":[{"id":"1","conferenceData":{"entryPoints":[
      {"entryPointType":"phone","uri":"tel:1","pin":"11"},{"entryPointType":"phone","uri":"tel:2"},
      {"entryPointType":"video","uri":"https://x.org/1","password":"p"},
      {"entryPointType":"video","uri":"https://x.org/2"}]}}]})"});
  ASSERT_TRUE(google.ListCalendar("t", "a@x.org", id));
  EXPECT_THAT(Heard(), ElementsAre(HasSubstr("OnListCalendar 0 1")));
  EXPECT_EQ(event.m_phoneUri + event.m_phonePin, "tel:2");
  EXPECT_EQ(event.m_videoUri + event.m_conferencePassword, "https://x.org/2");
}

TEST_F(GoogleClient, ChangesEvents) {
  const Welm::Time start = Welm::Time::FromTimeT(1709631000);
  web.On("", {.body = R"({"id":"e"})"});
  ASSERT_TRUE(google.Events_Insert("t", "c",
                                   {.subject = "\"Plan\"\n",
                                    .start = start,
                                    .end = start,
                                    .attendees = {"b@x.org"},
                                    .eventUserId = "u"},
                                   id));
  EXPECT_THAT(Heard(), ElementsAre("OnEventsInsert 0 e"));
  const std::string inserted = Asked()[0];
  EXPECT_THAT(inserted, HasSubstr("POST /calendar/v3/calendars/c/events?sendUpdates=all "));
  EXPECT_THAT(inserted, HasSubstr(R"("attendees":[{"email":"b@x.org"}])"));
  EXPECT_THAT(inserted, HasSubstr(R"({"shared":{"EVENT-USER-ID":"u","QURO_EventOptions":"512"}})"));
  EXPECT_THAT(inserted, HasSubstr(R"("summary":"\"Plan\"\n")"));

  // A day that has begun counts whole; properties of a series belong to it.
  ASSERT_TRUE(google.Events_Patch("t", "c", "e", "series",
                                  {.start = start,
                                   .end = start,
                                   .isAllDay = true,
                                   .propertyName = "QURO_AbsentTimesForRecurringMeeting",
                                   .propertyValue = "1"},
                                  id));
  EXPECT_THAT(Heard(), ElementsAre("OnEventsPatch 0 e"));
  EXPECT_THAT(Asked()[0],
              testing::AllOf(HasSubstr("PATCH /calendar/v3/calendars/c/events/series "),
                             HasSubstr(R"("start":{"date":"2024-03-05","dateTime":null})"),
                             HasSubstr(R"("end":{"date":"2024-03-06","dateTime":null})")));

  web.InTurn("", {{.status = 204}, {.status = 200, .body = "{}"}});
  for (const char* const heard : {"OnEventsDelete 0", "OnEventsDelete 100000200"}) {
    ASSERT_TRUE(google.Events_Delete("t", "c", "a/e", id, false));
    EXPECT_THAT(Heard(), ElementsAre(heard));
  }
  EXPECT_EQ(Asked()[0], "DELETE /calendar/v3/calendars/c/events/a%2Fe");
  web.On("", {.body = R"({"id":"e","status":"cancelled"})"});
  ASSERT_TRUE(google.Events_Get("t", "c", "e", "mine", id));
  EXPECT_THAT(Heard(), ElementsAre("OnEventsGet 5035 e mine"));
}

TEST_F(GoogleClient, TellsWhatBecameOfEachPartOfABatch) {
  web.On("/batch/calendar/v3",
         {.headers = {"Content-Type: multipart/mixed; boundary=b"},
          .body = "--b\r\nContent-ID: response-7-1\r\n\r\nHTTP/1.1 200 OK\r\n\r\n{\"id\":\"e\"}\r\n"
                  "--b\r\nContent-ID: response-8\r\n\r\nHTTP/1.1 404 Not Found\r\n\r\n{}\r\n"
                  "--b\r\nContent-ID: <response-9>\r\n\r\n\r\n--b--"});
  ASSERT_TRUE(google.Events_Batch("t", "c", {{.m_id = "e", .m_summary = "Plan"}}, id));
  EXPECT_THAT(Heard(4), ElementsAre("OnEventsBatch 0", "7 0", "8 404", " -1"));
  EXPECT_THAT(Asked()[0], HasSubstr("PATCH /calendar/v3/calendars/c/events/e\r\n"));
  web.On("/batch/calendar/v3", {.body = "{}"});
  ASSERT_TRUE(google.Events_Batch("t", "c", {}, id));
  EXPECT_THAT(Heard(), ElementsAre("OnEventsBatch 100000200"));
}

constexpr char kAnn[] = R"({"resourceName":"people/1","etag":"e","names":[{"givenName":"Ann"}],
  "memberships":[{"contactGroupMembership":{"contactGroupResourceName":"contactGroups/myContacts"}}],
  "phoneNumbers":[{"type":"mobile","value":"5"},{"type":"boat","value":"6"},{"type":"home"},
                  {"type":"boat","value":"7"}]})";

TEST_F(GoogleClient, KeepsAllNumbersOfAContact) {
  web.On("/v1/people/me/connections",
         {.body = R"({"connections":[)" + std::string(kAnn) + R"(,{}],"nextPageToken":"n"})"});
  ASSERT_TRUE(google.RetrieveAllContacts("t", "", id));
  EXPECT_THAT(Heard(3),
              ElementsAre("OnNextPageToken n", "OnRetrieveAllContacts 0 1", "13:5 boat:6 boat:7"));
  web.On("/v1/people/me/connections", {.body = "<html>"});
  ASSERT_TRUE(google.RetrieveAllContacts("t", "", id));
  EXPECT_THAT(Heard(2), ElementsAre("OnNextPageToken ", "OnRetrieveAllContacts 100000200 0"));
  web.On("/v1/people/me/connections", {.status = 401});
  ASSERT_TRUE(google.RetrieveAllContacts("t", "", id));
  EXPECT_THAT(Heard(), ElementsAre("OnListCalendar 5018 0  0"));
}

TEST_F(GoogleClient, RepeatsAnUpdateOfAChangedContact) {
  web.InTurn("/v1/people/1:updateContact",
             {{.status = 400, .body = R"({"error":{"code":400,"status":"FAILED_PRECONDITION"}})"},
              {.body = kAnn}});
  web.On("/v1/people/1", {.body = R"({"etag":"new","phoneNumbers":[{"value":"9"}]})"});
  ThirdPartyContact ann{.m_id = "people/1", .m_changeKey = "old"};
  ann.m_phones = {{kMobilePhone, "5"}};
  ASSERT_TRUE(google.UpdateContact("t", ann, id));
  EXPECT_THAT(Heard(), ElementsAre("OnContactChanged 1 0 1"));
  const auto asked = Asked();
  ASSERT_EQ(asked.size(), 3);
  EXPECT_EQ(asked[1], "GET /v1/people/1?personFields=phoneNumbers&alt=json");
  EXPECT_THAT(asked[2], HasSubstr(R"({"etag":"new","phoneNumbers":[{"value":"9"},)"
                                  R"({"type":"mobile","value":"5"}]})"));

  web.On("/v1/people/1:updateContact",
         {.status = 400, .body = R"({"error":{"code":400,"status":"FAILED_PRECONDITION"}})"});
  web.On("/v1/people/1", {.status = 401});
  ASSERT_TRUE(google.UpdateContact("t", ann, id));
  EXPECT_THAT(Heard(), ElementsAre("OnListCalendar 5018 0  0"));
  web.On("/v1/people/1", {.body = R"({"etag":"new"})"});

  // Whoever is refused twice gives up.
  ASSERT_TRUE(google.UpdateContact("t", ann, id));
  EXPECT_THAT(Heard(), ElementsAre("OnContactChanged 1 100000400 0"));
}

TEST_F(GoogleClient, TellsThePagesOfAListAsOne) {
  const ScriptedReply first{.body = R"({"items":[{"id":"1"}],"nextPageToken":"p+"})"};
  const std::string path = "/calendar/v3/calendars/c/events";
  web.InTurn(path, {first, {.body = R"({"items":[{"id":"2"}],"nextSyncToken":"s"})"}});
  ASSERT_TRUE(google.ListCalendarChanges("t", "c", "old", id));
  EXPECT_THAT(Heard(), ElementsAre("OnListCalendar 0 2 s 1"));
  EXPECT_THAT(web.Requests()[1].target, HasSubstr("syncToken=old&"));
  EXPECT_THAT(web.Requests()[1].target, HasSubstr("&pageToken=p%2B"));
  EXPECT_EQ(web.Requests()[1].Header("Authorization"), "Bearer t");

  web.InTurn(path, {first, {.status = 401, .body = "{}"}});
  ASSERT_TRUE(google.ListCalendarChanges("t", "c", "old", id));
  EXPECT_THAT(Heard(), ElementsAre("OnListCalendar 5018 0  1"));
}

}  // namespace
