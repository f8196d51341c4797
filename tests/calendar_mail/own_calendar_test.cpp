// Calendars and their lists, and what only the product's own calendar has.
#include "tests/calendar_mail/written_requests.h"

namespace {

/// What leaves for the own calendar, without what all of these requests have.
class OwnCalendar : public WrittenRequests {
 protected:
  template <class Record>
  std::string Own(int32_t code, void (*fill)(Record&)) {
    constexpr std::string_view kServer = "https://own.example/", kVersion = " <Client-Version";
    std::string written = Sent<Record>(code, fill);
    if (const size_t at = written.find(kServer); at != written.npos) {
      written.erase(at, kServer.size());
    }
    return written.substr(0, written.find(kVersion));
  }
};

TEST_F(OwnCalendar, ListsKnowColorsAndReminders) {
  const auto entry = [](CalendarInsertCalendarListRequest& r) {
    r.m_calendarId = "c";
    r.m_backgroundColor = "#fff";
    r.m_defaultReminders = {{0, -5}, {1, 50000}};
    r.m_defaultAllDayReminders = {{0, -2000}};
    r.m_notifications = {{"email", 4}, {"Email", 0}, {"email", 5}};
  };
  EXPECT_EQ(Own(9611, +entry),
            "POST qcalendar/v1/users/me/calendarList?colorRgbFormat=true "
            R"({"backgroundColor":"#fff","defaultAllDayReminders":[{"method":"popup",)"
            R"("minutes":-1440}],"defaultReminders":[{"method":"popup","minutes":0},)"
            R"({"method":"email","minutes":40320}],"hidden":false,"id":"c",)"
            R"("notificationSettings":{"notifications":[{"method":"email","type":"agenda"}]},)"
            R"("selected":false})");

  const auto changes = [](CalendarPatchCalendarListRequest& r) {
    r.m_changes = {{"calendarId", "c"},
                   {"colorId", ""},
                   {"backgroundColor", ""},
                   {"summary", ""},
                   {"hidden", "TRUE"},
                   {"selected", "maybe"},
                   {"defaultAllDayReminders", "[]"},
                   {"notificationSettings", "[1]"}};
  };
  EXPECT_EQ(Own(9612, +changes),
            "PATCH qcalendar/v1/users/me/calendarList/c?colorRgbFormat=true "
            R"({"backgroundColor":"","defaultAllDayReminders":[],"hidden":true,)"
            R"("notificationSettings":{"notifications":[1]},"summaryOverride":""})");
  EXPECT_EQ(Sent(9411, +changes),
            "PATCH https://google.example/calendar/v3/users/me/calendarList/c?colorRgbFormat=true "
            R"({"backgroundColor":"","hidden":true,)"
            R"("notificationSettings":{"notifications":[1]},"summaryOverride":""})");
  EXPECT_EQ(
      Sent<CalendarPatchCalendarRequest>(9422,
                                         [](auto& r) {
                                           r.m_changes = {{"calendarId", "c"}, {"summary", "s"}};
                                         }),
      "");
  EXPECT_EQ(
      Sent<CalendarPatchCalendarRequest>(9422,
                                         [](auto& r) {
                                           r.m_changes = {{"calendarID", "c"}, {"summary", ""}};
                                         }),
      R"(PATCH https://google.example/calendar/v3/calendars/c {"summary":""})");
}

TEST_F(OwnCalendar, RulesNameRolesAndScopes) {
  EXPECT_EQ(Own<CalendarInsertAclRequest>(9632,
                                          [](auto& r) {
                                            r.m_calendarId = "c";
                                            r.m_role = 7;
                                            r.m_scopeType = 1;
                                            r.m_scopeValue = "a@x";
                                          }),
            R"(POST qcalendar/v1/calendars/c/acl {"role":"owner","scope":{"type":"user",)"
            R"("value":"a@x"}})");
  EXPECT_EQ(Own<CalendarPatchAclRequest>(9631,
                                         [](auto& r) {
                                           r.m_calendarId = "c";
                                           r.m_ruleId = "user:a@x";
                                           r.m_scopeType = 9;
                                         }),
            R"(PATCH qcalendar/v1/calendars/c/acl/user%3Aa%40x {"role":"none"})");
  EXPECT_EQ(Own<CalendarInsertAclRequest>(9632,
                                          [](auto& r) {
                                            r.m_calendarId = "c";
                                            r.m_role = 2;
                                          }),
            "");
}

TEST_F(OwnCalendar, GoogleKnowsTheUserOfBoth) {
  EXPECT_EQ(Sent<CalendarRequest>(9414), "POST https://google.example/oauth2/v1/userinfo");
  EXPECT_EQ(Sent<CalendarRequest>(9615, [](auto& r) { r.m_baseUrl.clear(); }),
            "POST https://google.example/oauth2/v1/userinfo <Client-Version: mac-6.0.2.33403>");
  EXPECT_EQ(Sent<CalendarFreeBusyRequest>(9415,
                                          [](auto& r) {
                                            r.m_startDateTime = "a";
                                            r.m_endDateTime = "b";
                                            r.m_calendarIds = {"c", ""};
                                          }),
            R"(POST https://google.example/calendar/v3/freeBusy {"items":[{"id":"c"},{"id":""}],)"
            R"("timeMax":"b","timeMin":"a","timeZone":""} <Accept: application/json> )"
            "<Content-Type: application/json>");
}

TEST_F(OwnCalendar, AppointmentsKeepTheirLimits) {
  EXPECT_EQ(Own<CalendarAppointmentListRequest>(9641, [](auto& r) { r.m_calendarId = "c"; }),
            "GET qcalendar/v1/calendars/c/appointments?timeMax=&timeMin=&singleEvents=false&"
            "maxResults=0");
  EXPECT_EQ(
      Own<CalendarAppointment>(9643,
                               [](auto& r) {
                                 r.m_calendarId = "c";
                                 r.m_buffer = 241;
                                 r.m_duration = 1440;
                                 r.m_bookingLimit = 96;
                                 r.m_startTimeIncrement = 4;
                                 r.m_segments = {{"a", ""}};
                                 r.m_segmentsRecurrence = {{"mo", {{"a", ""}}}, {"tu", {}}};
                               }),
      R"(POST qcalendar/v1/calendars/c/appointments {"active":false,"bookingLimit":96,)"
      R"("duration":1440,"end":{"dateTime":"","timeZone":""},"segments":[],)"
      R"("segmentsRecurrence":{"mo":[{"end":"","start":"a"}],"tu":null},"showCapacity":false,)"
      R"("start":{"dateTime":"","timeZone":""},"verify":false})");
  EXPECT_EQ(Own<CalendarAppointment>(9643,
                                     [](auto& r) {
                                       r.m_calendarId = "c";
                                       r.m_start = r.m_end = "t";
                                     }),
            "");
  EXPECT_EQ(Own<CalendarParamMapRequest>(9645,
                                         [](auto& r) {
                                           r.m_params = {
                                               {"calendarId", "c"},      {"appointmentId", "a"},
                                               {"displayTimeZone", "z"}, {"tmStart", "s"},
                                               {"timeZone", ""},         {"capacity", "abc"},
                                               {"duration", "1440"},     {"recurrence", ""},
                                               {"segments", ""},         {"unknown", "x"}};
                                         }),
            R"(PATCH qcalendar/v1/calendars/c/appointments/a?timeZone=z {"duration":1440,)"
            R"("recurrence":null,"segments":[],"start":{"dateTime":"s","timeZone":""}})");
}

TEST_F(OwnCalendar, WorkflowsLeaveOutWhatNobodyWouldGet) {
  EXPECT_EQ(Own<CalendarWorkflowRequest>(9652,
                                         [](auto& r) {
                                           r.m_calendarId = "c";
                                           r.m_workflowId = "1234";
                                           r.m_name = std::string(201, 'n');
                                           r.m_trigger = "t";
                                           r.m_minutes = -1438561;
                                           r.m_emailActions.resize(2);
                                           r.m_emailActions[0].m_receiver = "r";
                                           r.m_emailActions[0].m_variant = "v";
                                           r.m_emailActions[0].m_body = std::string(8193, 'b');
                                           r.m_emailActions[0].m_subject = "s";
                                           r.m_textActions.resize(1);
                                         }),
            R"(POST qcalendar/v1/calendars/c/workflows {"autoApply":false,)"
            R"("email":[{"includeRescheduleAndCancelLinks":false,"receiver":"r","subject":"s",)"
            R"("variant":"v"}],"text":[],"trigger":"t","type":""})");
  EXPECT_EQ(Own<CalendarParamMapRequest>(9654,
                                         [](auto& r) {
                                           r.m_params = {{"calendarId", ""}, {"id", "w"}};
                                         }),
            "");
}

TEST_F(OwnCalendar, SubscriptionsAndNeighbours) {
  const auto watch = [](CalendarWatchRequest& r) {
    r.m_address = "a\"";
    r.m_watchKind = 5;
    r.m_calendarId = "c";
  };
  const std::string body = R"( {"address":"a\"","params":{"ttl":""}})";
  EXPECT_EQ(Own(9617, +watch), "POST qcalendar/v1/calendars/c/acl/watch" + body);
  EXPECT_EQ(Own(9661, +watch), "POST qscheduler/v1/watch" + body);
  EXPECT_EQ(Own<CalendarWatchRequest>(9617, [](auto& r) { r.m_address = "a"; }), "");
  EXPECT_EQ(Own<CalendarStopWatchRequest>(9618,
                                          [](auto& r) {
                                            r.m_channelId = "c";
                                            r.m_resourceId = "r";
                                          }),
            R"(POST qcalendar/v1/calendars/channels/stop {"id":"c","resourceId":"r"})");
  EXPECT_EQ(Own<CalendarConnectionsRequest>(9659, [](auto& r) { r.m_connections.resize(1); }),
            R"(PATCH qcalendar/v1/users/me/settings/connections {"id":"connections",)"
            R"("value":[{"pullEnabled":false,"pushEnabled":false}]})");
  EXPECT_EQ(Own<CalendarSettingsUpdateRequest>(9628,
                                               [](auto& r) {
                                                 r.m_settings = {{"b", "2"}, {"a", "1"}};
                                               }),
            R"(PATCH qcalendar/v1/users/me/settings {"items":[{"id":"a","value":"1"},)"
            R"({"id":"b","value":"2"}]})");
  EXPECT_EQ(Own<CalendarGroupMembersRequest>(9725,
                                             [](auto& r) {
                                               r.m_groupId = "g/1";
                                               r.m_pageToken = "p=";
                                             }),
            "GET qgroup/v1/groups/g%2F1/members?pageToken=p=");
  EXPECT_EQ(Own<CalendarRequest>(9742, [](auto& r) { r.m_baseUrl.clear(); }), "");
}

}  // namespace
