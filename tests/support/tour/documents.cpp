#include "tests/support/tour/script.h"

namespace {

const TourScript kWhiteboard([](WebService& web) {
  web.On("/api/v2/documents/board/conference", ScriptedReply{});
});

}  // namespace
