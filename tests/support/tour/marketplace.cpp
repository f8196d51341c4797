#include "tests/support/tour/script.h"

namespace {

const TourScript kApps([](WebService& web) {
  web.On("/api/v1/mk/token", {.body = R"({"apiToken":"example-token"})"});
  web.On("/quroapp/v1/launch", {.body = R"({"url":"https://apps.example/poll-maker"})"});
});

}  // namespace
