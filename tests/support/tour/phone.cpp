// The calls of one morning, for those who have the present key.
#include <pbx.pb.h>
#include <response.pb.h>

#include "tests/support/tour/script.h"

namespace {

constexpr char kKey[] = "example-phone-key";

ScriptedReply RenewKeys(const ReceivedRequest&) {
  com::norvane::webapp::proto::Response reply;
  reply.set_result(0);
  for (const auto& [name, value] : {std::pair("qak", "renewed-session"), std::pair("pak", kKey)}) {
    auto& option = *reply.mutable_profile()->add_keyvaloptions67();
    option.set_key(name);
    option.set_val(value);
  }
  return {.body = reply.SerializeAsString()};
}

ScriptedReply SyncCalls(const ReceivedRequest& request) {
  constexpr int32_t kKeyExpired = 206;
  com::norvane::pbx::proto::ResponseEx reply;
  const bool isPresent = request.Header("Authorization").ends_with(kKey);
  reply.set_result(isPresent ? 0 : kKeyExpired);
  for (const char* result : {"Missed", "Call connected", "Missed"}) {
    if (isPresent) {
      reply.mutable_pbxresolvedsyncresponse()->add_callloglist1()->set_result(result);
    }
  }
  return {.body = reply.SerializeAsString()};
}

const TourScript kPhone([](WebService& web) {
  web.On("/user/getqak", RenewKeys);
  web.On("/api/v2/pbx/client/pb/callLog/resolved", SyncCalls);
});

}  // namespace
