// Events, as Google's calendars and the product's own want them.
#include "tests/calendar_mail/written_requests.h"

namespace {

constexpr char kOwnVersion[] = " <Client-Version: mac-6.0.2.33403>";
const std::string kGoogle = "https://google.example/calendar/v3/calendars/";
const std::string kOwn = "https://own.example/qcalendar/v1/calendars/";

void Timed(CalendarInsertEventRequest& r) {
  r.m_calendarId = "c";
  r.m_startDateTime = "a";
  r.m_endDateTime = "b";
}

TEST_F(WrittenRequests, ANewEventSaysWhatIsKnown) {
  EXPECT_EQ(Sent<CalendarInsertEventRequest>(9404, Timed),
            "POST " + kGoogle +
                R"(c/events?sendUpdates=all {"end":{"dateTime":"b","timeZone":""},)"
                R"("extendedProperties":{"shared":null},"guestsCanInviteOthers":false,)"
                R"("guestsCanModify":false,"guestsCanSeeOtherGuests":false,)"
                R"("reminders":{"useDefault":true},"start":{"dateTime":"a","timeZone":""},)"
                R"("transparency":"transparent","visibility":"default"})");
  EXPECT_EQ(Sent<CalendarInsertEventRequest>(9605,
                                             [](auto& r) {
                                               Timed(r);
                                               r.m_isAllDay = r.m_isBusy = r.m_checkInStatus = true;
                                               r.m_sendUpdates = r.m_visibility = 7;
                                               r.m_displayTimeZone = "Europe/Kyiv";
                                               r.m_attendees.resize(2);
                                               r.m_attendees[1].m_email = "a@x";
                                               r.m_rooms.resize(1);
                                               r.m_rooms[0].m_email = "r@x";
                                               r.m_rooms[0].m_isResource = true;
                                               r.m_reminders = {{1, 50000}, {2, -5}};
                                               r.m_recurrence = "[\"RRULE\"]";
                                               r.m_attachments.resize(1);
                                             }),
            "POST " + kOwn +
                R"(c/events?sendUpdates=&supportsAttachments=true&timeZone=Europe%2FKyiv )"
                R"({"attachments":[],"attendees":[{"email":"a@x","optional":false,)"
                R"("resource":false},{"email":"r@x","optional":false,"resource":true}],)"
                R"("end":{"date":"b"},"extendedProperties":{"shared":{"QURO_CheckInStatus":"1"}},)"
                R"("guestsCanInviteOthers":false,"guestsCanModify":false,)"
                R"("guestsCanSeeOtherGuests":false,"recurrence":["RRULE"],)"
                R"("reminders":{"overrides":[{"method":"email","minutes":40320},{"minutes":0}],)"
                R"("useDefault":false},"start":{"date":"a"}})" +
                kOwnVersion);
  EXPECT_EQ(Sent<CalendarInsertEventRequest>(9404,
                                             [](auto& r) {
                                               Timed(r);
                                               r.m_isOutOfOffice = true;
                                               r.m_location = "nowhere";
                                             }),
            "POST " + kGoogle +
                R"(c/events?sendUpdates=all {"autoDeclineMessage":"","end":{"dateTime":"b",)"
                R"("timeZone":""},"eventType":"outOfOffice","outOfOfficeStatus":0,)"
                R"("start":{"dateTime":"a","timeZone":""},"visibility":"default"})");
  EXPECT_EQ(Sent<CalendarInsertEventRequest>(9404, [](auto& r) { r.m_calendarId = "c"; }), "");
}

TEST_F(WrittenRequests, AChangedEventSaysWhatHasChanged) {
  using Changes = CalendarRequest::ChangeMap;
  struct Case {
    Changes changes;
    std::string query, document;  // without a document, it is refused
  };
  const Case cases[] = {
      {{}, "", "{}"},
      {{{"displayTimeZone", "a/b"}, {"sendUpdates", "none"}},
       "?timeZone=a%2Fb&sendUpdates=none",
       "{}"},
      {{{"summary", ""}, {"recurrence", ""}, {"visibility", ""}, {"location", "l"}},
       "",
       R"({"location":"l","recurrence":null,"summary":null})"},
      {{{"isAllDayEvent", "TRUE"}, {"tmStart", "a"}, {"timeZone", ""}},
       "",
       R"({"start":{"date":"a","dateTime":null,"timeZone":null}})"},
      {{{"isAllDayEvent", "false"}, {"tmStart", "a"}, {"timeZone", ""}}, "", "{}"},
      {{{"isAllDayEvent", "false"}, {"tmEnd", "b"}, {"timeZone", "z"}},
       "",
       R"({"end":{"date":null,"dateTime":"b","timeZone":"z"}})"},
      {{{"isAllDayEvent", "yes"}}, "", ""},
      {{{"guestsCanModify", ""}}, "", ""},
      {{{"transparency", "Busy"}}, "", R"({"transparency":"opaque"})"},
      {{{"transparency", "away"}}, "", ""},
      {{{"attachments", ""}, {"attendees", ""}, {"rooms", "[{\"email\":\"r\"}]"}},
       "?supportsAttachments=true",
       R"({"attachments":[],"attendees":[{"email":"r"}]})"},
      {{{"attendees", "[{"}, {"reminders", "{}"}}, "", R"({"reminders":{}})"},
      {{{"isOutOfOffice", "true"},
        {"recurrence", "[1]"},
        {"autoDecline", "Both"},
        {"location", ""}},
       "",
       R"({"autoDecline":"Both"})"},
  };
  for (const Case& c : cases) {
    CalendarPatchEventRequest record(9407);
    record.m_changes = c.changes;
    record.m_changes["calendarId"] = "c";
    record.m_changes["eventId"] = "e";
    const RequestPtr sent = core.typedRequests.Build(record);
    const std::string written = sent ? Written(core.context, *sent) : "";
    EXPECT_EQ(written, c.document.empty()
                           ? ""
                           : "PATCH " + kGoogle + "c/events/e" + c.query + " " + c.document);
  }
}

TEST_F(WrittenRequests, EventsAreListedMovedAndAnswered) {
  EXPECT_EQ(Sent<CalendarListEventsRequest>(9603,
                                            [](auto& r) {
                                              r.m_syncToken = "s=";
                                              r.m_pageToken = "p+1";
                                            }),
            "GET " + kOwn + "/events?syncToken=s=&pageToken=p%2B1&maxResults=0" + kOwnVersion);
  EXPECT_EQ(Sent<CalendarListEventsRequest>(9402,
                                            [](auto& r) {
                                              r.m_calendarId = "c@x";
                                              r.m_startDateTime = "10:00";
                                              r.m_endDateTime = "11:00";
                                              r.m_maxResults = 5;
                                            }),
            "GET " + kGoogle +
                "c%40x/events?singleEvents=true&timeMax=11%3A00&timeMin=10%3A00&maxResults=5");
  EXPECT_EQ(Sent<CalendarListEventsRequest>(9402), "");
  EXPECT_EQ(Sent<CalendarEventInstancesRequest>(9429,
                                                [](auto& r) {
                                                  r.m_calendarId = "c";
                                                  r.m_eventId = "e";
                                                }),
            "GET " + kGoogle + "c/events/e/instances?timeMax=&timeMin=");
  EXPECT_EQ(Sent<CalendarMoveEventRequest>(9431,
                                           [](auto& r) {
                                             r.m_calendarId = "c";
                                             r.m_eventId = "e";
                                             r.m_destinationCalendarId = "d@x";
                                             r.m_sendUpdates = 2;
                                           }),
            "POST " + kGoogle + "c/events/e/move?destination=d%40x&sendUpdates=none");
  EXPECT_EQ(Sent<CalendarUpdateEventRequest>(9405,
                                             [](auto& r) {
                                               r.m_calendarId = "c";
                                               r.m_eventId = "e";
                                               r.m_startDateTime = "a";
                                               r.m_description = "\"\n";
                                             }),
            "PUT " + kGoogle +
                R"(c/events/e {"end":{"dateTime":"","timeZone":""},"start":{"dateTime":"a",)"
                R"("timeZone":""},"description":"\"\n"})");

  const auto answer = [](CalendarEventResponseRequest& r) {
    r.m_calendarId = "c";
    r.m_eventId = "e";
    r.m_email = "a@x";
    r.m_responseStatus = "tentative";
    r.m_proposedStart = r.m_proposedEnd = r.m_proposedTimeZone = "t";
  };
  EXPECT_EQ(Sent<CalendarEventResponseRequest>(9436, answer),
            "PATCH " + kGoogle +
                R"(c/events/e {"attendees":[{"comment":"","email":"a@x",)"
                R"("responseStatus":"tentative"}],"attendeesOmitted":true})");
  EXPECT_EQ(Sent<CalendarEventResponseRequest>(9619, answer),
            "PATCH " + kOwn +
                R"(c/events/e {"attendees":[{"additionalGuests":0,"comment":"","email":"a@x",)"
                R"("responseStatus":"tentative","timeProposal":{"end":{"dateTime":"t",)"
                R"("timeZone":"t"},"start":{"dateTime":"t","timeZone":"t"}}}],)"
                R"("attendeesOmitted":true})" +
                kOwnVersion);
}

TEST_F(WrittenRequests, AttachmentsTakeTheirTime) {
  EXPECT_EQ(Sent<CalendarDriveUploadRequest>(9432,
                                             [](auto& r) {
                                               r.m_attachmentName = "a\"b";
                                               r.m_contentBytes = "QQ==";
                                             }),
            "POST https://google.example/upload/drive/v3/files?uploadType=multipart&"
            "fields=id,name,mimeType,webViewLink,iconLink,capabilities --foo_bar_baz\r\n"
            "Content-Type: application/json; charset=UTF-8\r\n\r\n{\r\n\"name\":\"a\\\"b\"\r\n}\r\n"
            "--foo_bar_baz\r\nContent-Transfer-Encoding: base64\r\n\r\nQQ==\r\n--foo_bar_baz-- "
            "<Content-Type: multipart/related; boundary=foo_bar_baz>");
  EXPECT_TRUE(request->GetConnectionPolicy().holdSend);
  EXPECT_TRUE(request->m_abortOnGiveUp);

  CalendarAttachmentUploadRequest upload(9637);
  Prepare(upload);
  upload.m_calendarId = "c";
  upload.m_content = std::string("a\0bcd", 5);
  request = core.typedRequests.Build(upload);
  ASSERT_TRUE(request);
  EXPECT_EQ(upload.m_eventId.size(), 32u);
  EXPECT_EQ(upload.m_eventId.find_first_not_of("0123456789abcdef"), upload.m_eventId.npos);
  EXPECT_EQ(request->GetURL(), "https://own.example/upload/qcalendar/v1/calendars/c/events/" +
                                   upload.m_eventId + "/attachments?uploadType=simple");
  EXPECT_EQ(*request->GetRequestInfo().postData, upload.m_content);

  const auto download = [](CalendarAttachmentDownloadRequest& r) {
    r.m_calendarId = r.m_eventId = r.m_attachmentId = "x";
    r.m_downloadPath = "file";
  };
  EXPECT_EQ(Sent<CalendarAttachmentDownloadRequest>(9638, download),
            "GET " + kOwn + "x/events/x/attachments/x" + kOwnVersion);
  EXPECT_TRUE(request->GetResponseOptions().replaceTarget);
  EXPECT_TRUE(request->GetResponseOptions().gzip);
  EXPECT_EQ(request->GetRequestInfo().localPath, "file");
  EXPECT_EQ(Sent<CalendarAttachmentDownloadRequest>(9638,
                                                    [](auto& r) {
                                                      r.m_calendarId = r.m_eventId = "x";
                                                      r.m_attachmentId = "x";
                                                    }),
            "");
}

}  // namespace
