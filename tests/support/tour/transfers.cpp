#include "tests/support/ranged_file.h"
#include "tests/support/tour/script.h"

namespace {

const TourScript kLargeFile([](WebService& web) {
  web.On("/tour/large", [](const ReceivedRequest& request) {
    static const std::string file = Pattern(5'000'000);
    return FileReply(request, file);
  });
});

}  // namespace
