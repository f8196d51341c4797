#include "tests/support/tour/script.h"

namespace {

/// A new event is answered with itself.
const TourScript kCalendar([](WebService& web) {
  web.On("/qcalendar/v1/calendars/primary/events", [](const ReceivedRequest& request) {
    const bool isNew = request.method == "POST";
    return ScriptedReply{
        .body = isNew ? request.body
                      : R"({"items":[{"summary":"Standup"},{"summary":"Review"},{"id":"3"}]})"};
  });
});

}  // namespace
