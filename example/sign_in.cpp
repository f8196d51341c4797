// A host from its first line to its last: signs a user in, greets him, and signs him out.
//   sign_in DEPLOYMENT_FILE EMAIL PASSWORD
#include <qWebService/bus_messages.h>
#include <qWebService/module_host.h>
#include <qWebService/platform/host.h>
#include <qWebService/web_service_api.h>
#include <qWebService/web_service_sink.h>

#include <cstdio>
#include <optional>

/// Overrides what it wants to know.
struct Sink : INVWebServiceSink {
  void OnLoginResult(const LoginResult_s& reply) override {
    if (reply.profile) printf("Hello, %s\n", reply.profile->GetName().c_str());
    signIn = reply.result;
  }
  void OnLogout(const Welm::CStringT&, int32_t code) override { signOut = code; }

  std::optional<int32_t> signIn, signOut;
};

int main(int count, char** arguments) {
  if (count != 4) return 2;
  const Welm::HostData data{.dataFolder = "data",
                            .logFolder = "log",
                            .deploymentFile = arguments[1],
                            .language = "en-US"};
  if (!Welm::StartHost(data)) {
    fprintf(stderr, "%s is no deployment file\n", arguments[1]);
    return 1;
  }
  ModuleHost module;
  if (!module) {
    fprintf(stderr, "%s\n", module.Error().c_str());
    return 1;
  }
  module.Send(kNotifyAfterInit);
  auto& api = *module.Query<INVWebServiceAPI>(kWebServiceAPI);
  Sink sink;
  api.AddSink(&sink);

  // An operation returns at once; the sinks are called from the ticks, on this thread.
  Welm::CStringT id;
  if (api.Login(arguments[2], arguments[3], "", "", 0, id)) {
    module.TickUntil([&] { return sink.signIn.has_value(); }, Welm::TimeDelta::FromSeconds(30));
  }
  const bool isSignedIn = sink.signIn == 0;
  if (isSignedIn) {
    api.Logout("", id);
    module.TickUntil([&] { return sink.signOut.has_value(); });
  } else {
    fprintf(stderr, "Not signed in: %d\n", sink.signIn.value_or(-1));
  }

  api.RemoveSink(&sink);
  module.Send(kNotifyBeforeTerm);
  return isSignedIn ? 0 : 1;
}
