#include <cstdio>
#include <optional>

#include "host/tour.h"
#include "web_service_sink.h"

namespace {

struct AccountSink : INVWebServiceSink {
  void OnLoginResult(const LoginResult_s& result) override { signIn = result; }
  void OnLogout(const Welm::CStringT&, int32_t code) override { signOut = code; }
  void OnAccessKeyChanged(int32_t, const Welm::CSensitiveStringT&, int32_t seconds) override {
    sessionSeconds = seconds;
  }
  std::optional<LoginResult_s> signIn;
  std::optional<int32_t> signOut;
  int32_t sessionSeconds = 0;
};

LoginResult_s SignIn(Tour& tour, AccountSink& sink, const char* password) {
  Welm::CStringT id;
  sink.signIn.reset();
  const bool isAnswered = tour.api.Login("Ann.Lee@Example.com", password, "", "", 0, id) &&
                          tour.module.TickUntil([&] { return sink.signIn.has_value(); });
  Require(isAnswered, "no reply to a sign-in");
  return *sink.signIn;
}

void ShowSession(Tour& tour, AccountSink& sink) {
  const LoginResult_s refused = SignIn(tour, sink, "wrong");
  Require(refused.result != 0 && !refused.profile, "a wrong password was accepted");
  printf("a wrong password is refused with code %d\n", refused.result);

  const LoginResult_s accepted = SignIn(tour, sink, "correct horse");
  Require(accepted.result == 0 && accepted.profile, "the right password was refused");
  printf("%s is signed in; the session lasts %d minutes\n", accepted.profile->GetName().c_str(),
         sink.sessionSeconds / 60);

  Welm::CStringT id;
  const bool isSignedOut =
      tour.api.Logout("", id) && tour.module.TickUntil([&] { return sink.signOut.has_value(); });
  Require(isSignedOut && *sink.signOut == 0, "signing out has failed");
  printf("and signed out again\n");
}

}  // namespace

void ShowAccount(Tour& tour) {
  if (tour.service.empty()) return;
  AccountSink sink;
  tour.api.AddSink(&sink);
  const AtEnd leave{[&] { tour.api.RemoveSink(&sink); }};
  ShowSession(tour, sink);
}
