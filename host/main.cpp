// A small host process: loads the module, uses it, and prints what each step took.
#include <dlfcn.h>

#include <chrono>
#include <cstdio>
#include <filesystem>
#include <memory>
#include <optional>
#include <sstream>

#include "bus_messages.h"
#include "core/hub_core.h"
#include "host/client_stores.h"
#include "host/module_host.h"
#include "host/module_request.h"
#include "platform/host.h"
#include "requests/draft.h"
#include "telemetry/chat.h"
#include "web_service_api.h"

namespace {

template <class Step>
void Timed(const char* name, Step step) {
  using namespace std::chrono;
  const auto begin = steady_clock::now();
  step();
  const auto took = duration_cast<microseconds>(steady_clock::now() - begin);
  printf("%-28s %8.2f ms\n", name, took.count() / 1000.0);
}

Welm::HostData ExampleHost() {
  const std::filesystem::path home = std::filesystem::temp_directory_path() / "webservice-host";
  std::filesystem::create_directories(home);
  Welm::HostData data;
  data.dataFolder = home / "data";
  data.logFolder = home / "log";
  data.deploymentFile = DEPLOYMENT_FILE;
  data.clientVersion = "1.0.0";
  return data;
}

/// Telemetry objects are created by the names under which the module exports them.
std::string TelemetryEvent(ModuleHost& module) {
  const auto create = module.Find<decltype(QuroSnowplow_Create_chat_ChatInteract)>(
      "QuroSnowplow_Create_chat_ChatInteract");
  if (!create) return "not exported";
  const std::unique_ptr<QuroSnowplow::ISnowplowObject> object(create());

  static_cast<QuroSnowplow::IQS_chat_ChatInteract*>(object.get())
      ->set_product_type(e_chat_ChatInteract_product_type_chat)
      ->set_event_source(e_chat_ChatInteract_event_source_hover_on_avatar)
      ->set_feature_name(e_chat_ChatInteract_feature_name_shared_space)
      ->set_event_type(e_chat_ChatInteract_event_type_clicked)
      ->set_event_name(e_chat_ChatInteract_event_name_message_invitees);

  std::string text;
  static_cast<QuroSnowplow::ISnowplowJsonSerial*>(object->queryInterface(-2))->writeJson(text);
  return text;
}

/// The lines up to the first empty one.
void PrintHeaders(const char* title, const std::string& received) {
  printf("%s\n", title);
  std::istringstream lines(received);
  for (std::string line; std::getline(lines, line) && !line.empty();) {
    printf("  %s\n", line.c_str());
  }
}

/// Sends a request exactly as it is given here, and one that tells the service who asks. The
/// service answers with what it has received.
void ShowRequests(INVWebServiceAPI& api, const std::string& service) {
  const Welm::CStringT header = "X-Example: 1";
  Welm::CStringT reply;
  api.SendRawRequestSync(service + "/echo", &header, 1, "", reply);
  PrintHeaders("a raw request, as the service received it", reply);

  HubCore core;  // what the areas of the module write their requests with
  core.session.SetMemo(kWebSessionMemo, "example-session");
  const RequestPtr request = Post(core.context, service, "echo").Param("name", "value").Finish();
  if (!request || !request->PerformSync()) return;
  PrintHeaders("a request of the module's own", request->GetResponseData());
}

}  // namespace

/// Requests are shown when the address of a service is given, such as "https://127.0.0.1:8443".
int main(int count, char** arguments) {
  Welm::StartHost(ExampleHost());
  const ClientStores stores;

  Timed("bare dlopen", [] {
    if (void* library = dlopen(MODULE_FILE, RTLD_NOW | RTLD_LOCAL)) dlclose(library);
  });

  std::optional<ModuleHost> module;
  Timed("load", [&] { module.emplace(); });
  if (!*module) {
    fprintf(stderr, "%s\n", module->Error().c_str());
    return 1;
  }
  Timed("start", [&] { module->Send(kNotifyAfterInit); });

  auto* const api = module->Query<INVWebServiceAPI>(kWebServiceAPI);
  printf("module   %s\n", module->Client().GetModuleName());
  printf("platform %s\n", api->GetPlatformName().c_str());
  printf("event    %s\n", TelemetryEvent(*module).c_str());

  if (count > 1) {
    ShowRequests(*api, arguments[1]);
    const std::string reply = AskThroughModule(*module, arguments[1] + std::string("/echo"));
    PrintHeaders("the reply to a request that the host has worded", reply);
  }

  Timed("tick", [&] { module->Tick(); });
  Timed("stop", [&] {
    module->Send(kNotifyBeforeTerm);
    module.reset();
  });
  return 0;
}
