// uses: calendar_mail qWebService
// What it costs to read a page of events, beside parsing its JSON alone.
#include <cstdio>
#include <string>

#include "areas/calendar_mail/event_json.h"
#include "bench/pairs.h"
#include "platform/json.h"

namespace {

/// As Microsoft Graph sends it.
std::string PageOf(int events) {
  const std::string set = "String {00020329-0000-0000-c000-000000000046} Name ";
  std::string page = R"({"@odata.context":"https://graph.example/v1.0/$metadata#events","value":[)";
  for (int i = 0; i < events; ++i) {
    const std::string number = std::to_string(i);
    if (i) page += ',';
    page += R"({"@odata.etag":"W/\"eRWR6\"","id":"AAMkAGIAAAoZDOFAAA=)" + number +
            R"(","createdDateTime":"2024-03-01T08:00:00.1234567Z",)"
            R"("lastModifiedDateTime":"2024-03-02T08:00:00.1234567Z","changeKey":"eRWR6",)"
            R"("categories":[],"originalStartTimeZone":"UTC","originalEndTimeZone":"UTC",)"
            R"("iCalUId":"040000008200E00074C5B7101A82E008","reminderMinutesBeforeStart":15,)"
            R"("isReminderOn":true,"hasAttachments":false,"subject":"Weekly plan )" +
            number +
            R"(","bodyPreview":"What has been done, and what comes next","importance":"normal",)"
            R"("sensitivity":"normal","isAllDay":false,"isCancelled":false,"isOrganizer":true,)"
            R"("responseRequested":true,"seriesMasterId":null,"showAs":"busy",)"
            R"("type":"singleInstance","webLink":"https://outlook.example/owa/?itemid=AAMk",)"
            R"("onlineMeetingUrl":null,"isOnlineMeeting":false,"allowNewTimeProposals":true,)"
            R"("recurrence":null,"responseStatus":{"response":"organizer","time":"0001-01-01"},)"
            R"("body":{"contentType":"text","content":"What has been done, and what comes next"},)"
            R"("start":{"dateTime":"2024-03-05T09:30:00.0000000","timeZone":"UTC"},)"
            R"("end":{"dateTime":"2024-03-05T10:00:00.0000000","timeZone":"UTC"},)"
            R"("location":{"displayName":"Room 5","locationType":"default"},"attendees":[)"
            R"({"type":"required","status":{"response":"accepted","time":"2024-03-02"},)"
            R"("emailAddress":{"name":"Ann","address":"ann@example.org"}},)"
            R"({"type":"required","status":{"response":"none","time":"0001-01-01"},)"
            R"("emailAddress":{"name":"Bob","address":"bob@example.org"}}],)"
            R"("organizer":{"emailAddress":{"name":"Cid","address":"cid@example.org"}},)"
            R"("singleValueExtendedProperties":[{"id":")" +
            set + R"(qmMeetingNum","value":"98765432101"},{"id":")" + set +
            R"(QURO_CheckInStatus","value":"1"}]})";
  }
  return page + "]}";
}

}  // namespace

int main() {
  constexpr int kRounds = 101, kEvents = 1000;
  const std::string page = PageOf(kEvents);
  size_t read = 0;
  const auto parse = [&] {
    Json::Value json;
    Welm::ParseJson(page, json);
    read += json["value"].size();
  };
  const auto readEvents = [&] {
    Welm::CStringT next;
    std::vector<CalendarEventItem> events;
    ParseEventListData(page, next, events);
    read += events.size();
  };
  const double ratio = MedianRatio(kRounds, readEvents, parse);
  if (read != 2u * kRounds * kEvents) return 1;
  printf("reading %d events takes %.2f of the time of parsing their JSON (limit 1.7)\n", kEvents,
         ratio);
}
