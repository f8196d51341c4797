#include <response.pb.h>

#include "tests/support/tour/script.h"

namespace {

const TourScript kInvitees([](WebService& web) {
  com::norvane::webapp::proto::Response reply;
  reply.set_result(0);
  for (const char* name : {"Ann", "Bob"}) {
    reply.mutable_invitees()->add_invitees()->set_displayname(name);
  }
  web.On("/conf/invitees", {.body = reply.SerializeAsString()});
});

}  // namespace
