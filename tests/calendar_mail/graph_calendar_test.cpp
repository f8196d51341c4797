// Calendars at Microsoft Graph.
#include "areas/calendar_mail/event_properties.h"
#include "tests/calendar_mail/written_requests.h"

namespace {

const std::string kServer = "https://graph.example/v1.0/";
constexpr char kUtc[] = " <Prefer: outlook.body-content-type=\"html\",outlook.timezone=\"UTC\">";
constexpr char kTyped[] = " <Content-Type: application/json>";
const std::string& kProperties = BuildGraphEventQuery();

TEST_F(WrittenRequests, GraphNamesCalendarsInFourWays) {
  const auto event = [](CalendarGraphEventRequest& r) { r.m_eventId = "e/1"; };
  EXPECT_EQ(Sent<CalendarGraphEventRequest>(9004, event),
            "GET " + kServer + "me/events/e%2F1?" + kProperties + kTyped + kUtc);
  EXPECT_EQ(kProperties.find("&$expand=attachments($select=id,name,contentType),"
                             "singleValueExtendedProperties($filter=id%20eq%20%27String%20%7B"),
            std::string("$select=*").size());
  EXPECT_EQ(Sent<CalendarGraphEventRequest>(9006,
                                            [](auto& r) {
                                              r.m_eventId = "e";
                                              r.m_userId = "u@x";
                                              r.m_calendarId = "Primary";
                                            }),
            "DELETE " + kServer + "users/u%40x/calendars/Primary/events/e");
  EXPECT_EQ(Sent<CalendarGraphDeleteAttachmentRequest>(9019,
                                                       [](auto& r) {
                                                         r.m_eventId = "e";
                                                         r.m_attachmentId = "a";
                                                         r.m_calendarId = "Primary";
                                                       }),
            "DELETE " + kServer + "me/calendar/events/e/attachments/a");
  EXPECT_EQ(Sent<CalendarGraphListEventsRequest>(9003,
                                                 [](auto& r) {
                                                   r.m_startDateTime = "a";
                                                   r.m_endDateTime = "b";
                                                 }),
            "GET " + kServer + "me/calendar/calendarView?startDateTime=a&endDateTime=b&$top=1000&" +
                kProperties + kTyped + kUtc);
  EXPECT_EQ(Sent<CalendarGraphEventInstancesRequest>(9020,
                                                     [](auto& r) {
                                                       r.m_eventId = "e";
                                                       r.m_startDateTime = "a";
                                                       r.m_endDateTime = "b";
                                                     }),
            "");
}

TEST_F(WrittenRequests, GraphTellsWhoIsBusy) {
  EXPECT_EQ(Sent<CalendarGraphFreeBusyRequest>(9016,
                                               [](auto& r) {
                                                 r.m_startDateTime = "a";
                                                 r.m_endDateTime = "b";
                                                 r.m_timeZone = "z";
                                                 r.m_schedules = {"b@x", "a@x"};
                                               }),
            "POST " + kServer +
                R"(me/calendar/getSchedule {"endTime":{"dateTime":"b","timeZone":"z"},)"
                R"("schedules":["b@x","a@x"],"startTime":{"dateTime":"a","timeZone":"z"}})" +
                kTyped + " <Prefer: outlook.timezone=\"z\">");
}

TEST_F(WrittenRequests, ATokenStaysWithItsServer) {
  struct Case {
    const char* link;
    const char* token;
  };
  for (const Case& c :
       {Case{"https://graph.example/v1.0/next?$skip=1", "t"}, Case{"http://graph.example/next", ""},
        Case{"https://other.example/", ""}}) {
    CalendarGraphListCalendarsRequest record(9010);
    Prepare(record);
    record.m_useAccessToken = true;
    record.m_accessToken = "t";
    record.m_nextLink = c.link;
    const RequestPtr sent = core.typedRequests.Build(record);
    ASSERT_TRUE(sent);
    EXPECT_EQ(sent->GetURL(), c.link);
    EXPECT_EQ(sent->GetRequestInfo().bearer, c.token) << c.link;
  }
}

TEST_F(WrittenRequests, GraphGetsItsOwnWordsForAnEvent) {
  const std::string id = "String {00020329-0000-0000-c000-000000000046} Name ";
  EXPECT_EQ(
      Sent<CalendarGraphInsertEventRequest>(9008,
                                            [](auto& r) {
                                              r.m_startDateTime = "2024-05-01T10:00:00-05:00";
                                              r.m_endDateTime = "2024-05-01T11:00:00";
                                              r.m_location = "a;;b;";
                                              r.m_attendees.resize(2);
                                              r.m_attendees[0].m_email = "a@x";
                                              r.m_attendees[0].m_isOptional = true;
                                              r.m_isOutOfOffice = r.m_isBusy = true;
                                              r.m_sensitivity = 4;
                                              r.m_attachments.resize(1);
                                            }),
      "POST " + kServer + "me/events?" + kProperties +
          R"( {"attendees":[{"emailAddress":{"address":"a@x","name":"a@x"},"type":"optional"}],)"
          R"("end":{"dateTime":"2024-05-01T11:00:00","timeZone":""},"isAllDay":false,)"
          R"("isDraft":true,"locations":[{"displayName":"a"},{"displayName":"b"}],"showAs":"oof",)"
          R"("singleValueExtendedProperties":[{"id":")" +
          id + R"(qmMeetingNum","value":""},{"id":")" + id +
          R"(qmMeetingInfoEx","value":"{\"shared\":null}"}],)"
          R"("start":{"dateTime":"2024-05-01T10:00:00","timeZone":""}})"
          " <Prefer: outlook.body-content-type=\"html\">" +
          kTyped);

  struct Case {
    CalendarRequest::ChangeMap changes;
    std::string document;
  };
  const Case cases[] = {
      {{}, R"({"isDraft":false})"},
      {{{"isAllDayEvent", "TRUE"}, {"timeZone", "z"}, {"tmStart", "2024-05-01"}},
       R"({"isAllDay":true,"isDraft":false,"start":{"dateTime":"2024-05-01","timeZone":"z"}})"},
      {{{"isAllDayEvent", "yes"}}, ""},
      {{{"tmStart", "t"}}, R"({"isDraft":false})"},
      {{{"visibility", "Public"}, {"isOutOfOffice", "true"}, {"transparency", "free"}},
       R"({"isDraft":false,"sensitivity":"Public","showAs":"oof"})"},
      {{{"visibility", "public"}, {"location", ""}, {"recurrence", ""}, {"summary", ""}},
       R"({"isDraft":false,"locations":[],"recurrence":null,"sensitivity":"normal","subject":""})"},
      {{{"extendedProperties", R"({"shared":{"qmMeetingNum":"5"}})"}},
       R"({"isDraft":false,"singleValueExtendedProperties":[{"id":")" + id +
           R"(qmMeetingNum","value":"5"},{"id":")" + id +
           R"(qmMeetingInfoEx","value":"{\"shared\":{\"qmMeetingNum\":\"5\"}}"}]})"},
  };
  for (const Case& c : cases) {
    CalendarPatchEventRequest record(9009);
    Prepare(record);
    record.m_changes = c.changes;
    record.m_changes["eventId"] = "e";
    const RequestPtr sent = core.typedRequests.Build(record);
    EXPECT_EQ(sent ? *sent->GetRequestInfo().postData : "", c.document);
  }
}

TEST_F(WrittenRequests, InvitationsAreAnswered) {
  struct Case {
    int32_t code;
    const char* comment;
    const char* start;
    std::string written;
  };
  const Case cases[] = {
      {9021, "", "", "accept null"},
      {9021, "c", "s", R"(accept {"comment":"c"})"},
      {9022, "c", "s",
       R"(decline {"comment":"c","proposedNewTime":{"end":{"dateTime":"e","timeZone":""},)"
       R"("start":{"dateTime":"s","timeZone":""}},"sendResponse":"true"})"},
      {9023, "", "", "tentativelyAccept null"},
      {9024, "c", "s", R"(cancel {"comment":"c","sendResponse":"true"})"},
  };
  for (const Case& c : cases) {
    CalendarGraphEventResponseRequest record(c.code);
    Prepare(record);
    record.m_eventId = "e";
    record.m_comment = c.comment;
    record.m_proposedStart = c.start;
    record.m_proposedEnd = "e";
    const RequestPtr sent = core.typedRequests.Build(record);
    ASSERT_TRUE(sent);
    EXPECT_EQ(Written(core.context, *sent),
              "POST " + kServer + "me/events/e/" + c.written + kTyped);
  }
}

}  // namespace
