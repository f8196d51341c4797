// Calendars and contacts that users keep with others.
#include "tests/support/tour/script.h"

namespace {

const TourScript kProviders([](WebService& web) {
  web.On("/ews", {.body = "<s:Envelope><s:Body><m:FindItemResponse><m:ResponseMessages>"
                          "<m:FindItemResponseMessage><m:ResponseCode>NoError</m:ResponseCode>"
                          "<m:RootFolder><t:Items><t:CalendarItem/><t:CalendarItem/></t:Items>"
                          "</m:RootFolder></m:FindItemResponseMessage></m:ResponseMessages>"
                          "</m:FindItemResponse></s:Body></s:Envelope>"});
  web.On("/calendar/v3/calendars/ann%40example.org/events",
         {.body = R"({"items": [{"id": "1"}, {"id": "2"}, {"id": "3"}]})"});
  web.On("/v1.0/me/calendar/calendarView", {.body = R"({"value": [{"id": "1"}]})"});
  web.On("/v1.0/me/contacts",
         {.body = R"({"value": [{"id": "1"}, {"id": "2"}, {"id": "3"}, {"id": "4"}]})"});
});

}  // namespace
