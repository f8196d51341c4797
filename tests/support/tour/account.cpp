// One account, whose user has this password.
#include <response.pb.h>

#include "tests/support/tour/script.h"

namespace {

using com::norvane::webapp::proto::Response;

constexpr char kAddressHash[] = "b7e0d8372a47f54bbefeb251ab9ac1e9e6b2d1983263de10196101be3961ed23";
constexpr char kPassword[] = "correct horse";

void AddOption(Response& reply, const char* key, const char* value) {
  auto& option = *reply.mutable_profile()->add_keyvaloptions67();
  option.set_key(key);
  option.set_val(value);
}

ScriptedReply SignIn(const ReceivedRequest& request) {
  constexpr int kWrongPassword = 1002;
  Response reply;
  const bool isGood = request.Field("hemail") == kAddressHash &&
                      TourScript::Keys().Unseal(request, "password") == kPassword;
  reply.set_result(isGood ? 0 : kWrongPassword);
  if (isGood) {
    reply.mutable_profile()->set_name("Ann Lee");
    AddOption(reply, "qak", "example-session");
    AddOption(reply, "qakt", "7200");
  }
  return {.body = reply.SerializeAsString()};
}

const TourScript kAccount([](WebService& web) {
  web.On("/login", SignIn);
  web.On("/logout", ScriptedReply{});
});

}  // namespace
