// Schedules whatever it gets.
#include <request.pb.h>
#include <response.pb.h>

#include "tests/support/tour/script.h"

namespace {

const TourScript kMeetings([](WebService& web) {
  web.On("/conf/c", [](const ReceivedRequest& received) {
    com::norvane::webapp::proto::Request request;
    com::norvane::webapp::proto::Response reply;
    request.ParseFromString(received.body);
    reply.set_result(0);
    *reply.mutable_meeting() = request.meeting();
    return ScriptedReply{.body = reply.SerializeAsString()};
  });
});

}  // namespace
