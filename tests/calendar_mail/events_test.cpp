// What the requests to calendars and the clients of other providers share.
#include "areas/calendar_mail/event_batch.h"
#include "areas/calendar_mail/exchange_text.h"
#include "tests/calendar_mail/written_requests.h"

namespace {

using Text = Welm::CStringT;

TEST(EventProperties, TheLastMeetingNumberCounts) {
  struct Case {
    const char* name;
    const char* value;
    int64_t number;
    bool conflict;
  };
  const Case cases[] = {
      {"qmMeetingNum", "5", 5, false},
      {"mapi_quroMeetingKey", "5", 5, false},
      {"qmMeetingNum", "0", 5, false},
      {"qmMeetingNum", "-7", 5, false},
      {"qmMeetingNum", "seven", 5, false},
      {"UCInband", R"({\"meetingKey\":\"7\"})", 7, true},
      {"UCInband", R"({"meetingKey":8})", 7, true},
      {"cecp-67ca6c74-33fb-43a4-a3e4-981078f0eff3", R"({"a":"{\"meetingKey\":\"6\",\"b\":1}"})", 6,
       true},
      {"cecp-67ca6c74-33fb-43a4-a3e4-981078f0eff3", R"({"a":"{\"meetingKey\":9,\"b\":1}"})", 9,
       true},
      {"cecp-67ca6c74-33fb-43a4-a3e4-981078f0eff3", R"({"meetingKey":10})", 9, true},
      {"cecp-67ca6c74-33fb-43a4-a3e4-981078f0eff3", R"({"other":10,})", 9, true},
  };
  CalendarEventItem event;
  for (const Case& c : cases) {
    ReadEventProperty(c.name, c.value, event);
    EXPECT_EQ(event.m_foundMeetingNumber, c.number) << c.name << " " << c.value;
    EXPECT_EQ(event.m_meetingNumberConflict, c.conflict) << c.name << " " << c.value;
  }
  ReadEventProperty("QURO_ConferenceNumber", "c", event);
  EXPECT_EQ(event.m_conferenceNumber, "c");
}

TEST(EventProperties, GraphNamesThemWithTheirSet) {
  EXPECT_EQ(NameOfGraphProperty(GraphPropertyId("EVENT-USER-ID")), "EVENT-USER-ID");
  EXPECT_EQ(NameOfGraphProperty("String {9CDAEBF3-308E-44fa-8EED-F03CF3B60B98} Name qmMeetingNum"),
            "qmMeetingNum");
  EXPECT_EQ(NameOfGraphProperty("String {9CDAEBF3-308E-44fa-8EED-F03CF3B60B98} Name UCInband"), "");
  EXPECT_EQ(NameOfGraphProperty("qmMeetingNum"), "");
}

TEST(ExchangeText, TellsVersionAndUser) {
  const auto header = [](int32_t major, int32_t minor, const char* user, bool knows2013 = false) {
    return BuildEwsSoapHeader({major, minor}, user, knows2013).Text();
  };
  EXPECT_EQ(header(8, 1, "o'x@y"),
            "<soap:Header><t:RequestServerVersion Version='Exchange2007_SP1' />"
            "<t:ExchangeImpersonation><t:ConnectingSID><t:PrimarySmtpAddress>o&apos;x@y"
            "</t:PrimarySmtpAddress></t:ConnectingSID></t:ExchangeImpersonation></soap:Header>");
  EXPECT_EQ(header(8, 0, ""), "<soap:Header></soap:Header>");
  EXPECT_EQ(header(9, 0, ""), "<soap:Header></soap:Header>");
  EXPECT_NE(header(14, 0, "", true).Find("'Exchange2010'"), -1);
  EXPECT_NE(header(15, 0, "").Find("'Exchange2010'"), -1);
  EXPECT_NE(header(15, 0, "", true).Find("'Exchange2013'"), -1);
}

TEST_F(WrittenRequests, ABatchChangesEachEventInAPartOfItsOwn) {
  Draft draft = Post(core.context, "web.example", "batch");
  std::vector<CalendarBatchEventItem> events(3);
  events[0].m_eventId = "e/1";
  events[0].m_summary = "a \"b\"\t\\";
  events[0].m_location = "l";
  events[1].m_eventId = "not this";
  events[1].m_recurringEventId = "series";
  events[1].m_checkInValue = "1";
  events[1].m_absentTimes = "t\"";
  WriteEventBatch(draft, "/calendar/v3/calendars/", "c@x", events);
  const RequestPtr sent = draft.Finish();
  const std::string head =
      "\r\nContent-Transfer-Encoding:binary\r\n\r\nPATCH /calendar/v3/calendars/c%40x/events/";
  const std::string json = "\r\nContent-Type: application/json\r\n\r\n{";
  EXPECT_EQ(*sent->GetRequestInfo().postData,
            "\r\n--END_OF_PART\r\nContent-Type: application/http\r\nContent-ID: 1" + head +
                "e%2F1" + json +
                "\r\n\"summary\":\"a \\\"b\\\"\\t\\\\\",\r\n\"location\":\"l\"\r\n}\r\n"
                "\r\n--END_OF_PART\r\nContent-Type: application/http\r\nContent-ID: 2" +
                head + "series" + json +
                "\r\n\"extendedProperties\": {\"private\": {\r\n\"QURO_CheckInStatus\":\"1\",\r\n"
                "\"QURO_AbsentTimesForRecurringMeeting\":\"t\\\"\"}}\r\n}\r\n"
                "\r\n--END_OF_PART\r\nContent-Type: application/http\r\nContent-ID: 3" +
                head + json + "\r\n}\r\n\r\n--END_OF_PART--\r\n");

  events[2].m_eventId = "a/../b";
  Draft refused = Post(core.context, "web.example", "batch");
  WriteEventBatch(refused, "/calendar/v3/calendars/", "c@x", events);
  EXPECT_FALSE(refused.Finish());
}

}  // namespace
