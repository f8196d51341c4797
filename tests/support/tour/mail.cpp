#include "tests/support/tour/script.h"

namespace {

const TourScript kMail([](WebService& web) {
  web.On("/v1.0/me/mailFolders",
         {.body = R"({"value":[{"displayName":"Inbox","unreadItemCount":2},{"id":"2"}]})"});
});

}  // namespace
