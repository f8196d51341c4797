// uses: account
// Every reply is asked whether it wants a captcha, before anybody parses it.
#include <response.pb.h>

#include <cstdio>

#include "areas/account/captcha.h"
#include "bench/pairs.h"

using com::norvane::webapp::proto::Response;

namespace {

/// As after a sign-in.
Response ProfileReply() {
  Response reply;
  reply.set_result(0);
  auto& profile = *reply.mutable_profile();
  profile.set_name("Ann Lee");
  profile.set_email("ann.lee@example.com");
  for (int i = 0; i < 60; ++i) {
    auto& option = *profile.add_keyvaloptions67();
    option.set_key("option" + std::to_string(i));
    option.set_val("value of that option");
  }
  return reply;
}

}  // namespace

int main() {
  constexpr int kRounds = 15, kRepeats = 20000;
  const std::string bytes = ProfileReply().SerializeAsString();
  int64_t codes = 0;
  const double ratio = MedianRatio(
      kRounds,
      [&] {
        for (int i = 0; i < kRepeats; ++i) codes += PeekResultCode(bytes);
      },
      [&] {
        for (int i = 0; i < kRepeats; ++i) Response().ParseFromString(bytes);
      });
  printf("the captcha check takes %.4f of the time of parsing a profile reply (limit 0.1)%s\n",
         ratio, codes ? " and is wrong" : "");
}
