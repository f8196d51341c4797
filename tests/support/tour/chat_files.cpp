#include <file.pb.h>
#include <search.pb.h>

#include "tests/support/tour/script.h"

namespace {

const TourScript kFiles([](WebService& web) {
  using namespace com::norvane::webapp::proto;
  FileSearchResponse found;
  found.set_result(0);
  auto& file = *found.add_results();
  file.set_fileid("f1");
  file.set_name("plan.pdf");
  file.set_ownerjid("ann@example");
  web.On("/nws/asyncim/1.0/api/v2/search/file", {.body = found.SerializeAsString()});

  ShareFileResponseProto shared;
  shared.set_result(0);
  shared.set_fileid("f1");
  web.On("/nws/asyncim/1.0/proto/file/share", {.body = shared.SerializeAsString()});
});

}  // namespace
