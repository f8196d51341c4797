// A meeting that starts at once, and a huddle that exists.
#include <response.pb.h>

#include "tests/support/tour/script.h"

namespace {

ScriptedReply StartMeeting(const ReceivedRequest&) {
  com::norvane::webapp::proto::Response reply;
  reply.set_result(0);
  reply.mutable_meeting()->set_topic("Stand-up");
  reply.mutable_meeting()->set_meetingnumber(9876543210);
  return {.body = reply.SerializeAsString()};
}

const TourScript kCalls([](WebService& web) {
  web.On("/conf/i", StartMeeting);
  web.On("/conf/detail/spots", {.body = R"({"errorCode":0,"status":true})"});
});

}  // namespace
