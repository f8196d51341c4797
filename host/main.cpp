// A small host process: loads the module, shows what its areas do, and prints what each step took.
#include <dlfcn.h>

#include <chrono>
#include <cstdio>
#include <exception>
#include <filesystem>
#include <optional>

#include "bus_messages.h"
#include "host/client_stores.h"
#include "host/module_host.h"
#include "host/tour.h"
#include "platform/host.h"

namespace {

template <class Step>
void Timed(const char* name, Step step) {
  using namespace std::chrono;
  const auto begin = steady_clock::now();
  step();
  const auto took = duration_cast<microseconds>(steady_clock::now() - begin);
  printf("%-28s %8.2f ms\n", name, took.count() / 1000.0);
}

void OpenAndClose(const char* library) {
  if (void* const opened = dlopen(library, RTLD_NOW | RTLD_LOCAL)) dlclose(opened);
}

Welm::HostData ExampleHost(const char* deployment) {
  const std::filesystem::path home = HOST_FOLDER;
  std::filesystem::create_directories(home);
  Welm::HostData data;
  data.dataFolder = home / "data";
  data.logFolder = home / "log";
  data.deploymentFile = deployment;
  data.clientVersion = "1.0.0";
  data.language = "en-US";
  return data;
}

/// False when the section fails, which is told.
bool Show(const char* area, void (*section)(Tour&), Tour& tour) {
  printf("\n-- %s\n", area);
  try {
    section(tour);
    return true;
  } catch (const std::exception& error) {
    fflush(stdout);
    fprintf(stderr, "%s: FAILED: %s\n", area, error.what());
    return false;
  }
}

bool ShowAll(Tour tour) {
  bool isGood = true;
  isGood &= Show("account", ShowAccount, tour);
  isGood &= Show("calendar", ShowCalendar, tour);
  isGood &= Show("chat", ShowChat, tour);
  isGood &= Show("chat files", ShowChatFiles, tour);
  isGood &= Show("documents", ShowDocuments, tour);
  isGood &= Show("mail", ShowMail, tour);
  isGood &= Show("marketplace", ShowMarketplace, tour);
  isGood &= Show("meeting calls", ShowCalls, tour);
  isGood &= Show("meetings", ShowMeetings, tour);
  isGood &= Show("model", ShowModel, tour);
  isGood &= Show("other providers", ShowProviders, tour);
  isGood &= Show("phone", ShowPhone, tour);
  isGood &= Show("requests", ShowRequests, tour);
  isGood &= Show("telemetry", ShowTelemetry, tour);
  isGood &= Show("transfers", ShowTransfers, tour);
  return isGood;
}

}  // namespace

/// Areas talk to the service whose address is given, such as "https://127.0.0.1:8443". Behind it
/// may stand the deployment file of that service.
int main(int count, char** arguments) {
  Welm::StartHost(ExampleHost(count > 2 ? arguments[2] : DEPLOYMENT_FILE));
  const ClientStores stores;

  OpenAndClose(MODULE_FILE);  // some libraries that it links stay loaded from then on
  Timed("bare dlopen", [] { OpenAndClose(MODULE_FILE); });
  std::optional<ModuleHost> module;
  Timed("load", [&] { module.emplace(); });
  if (!*module) {
    fprintf(stderr, "%s\n", module->Error().c_str());
    return 1;
  }
  Timed("start", [&] { module->Send(kNotifyAfterInit); });

  auto& api = *module->Query<INVWebServiceAPI>(kWebServiceAPI);
  printf("module   %s\n", module->Client().GetModuleName());
  printf("platform %s\n", api.GetPlatformName().c_str());
  const std::string service = count > 1 ? arguments[1] : "";
  if (!service.empty()) api.SetWebDomain(service);
  const bool isGood = ShowAll({*module, api, service});

  printf("\n");
  Timed("tick", [&] { module->Tick(); });
  Timed("stop", [&] {
    module->Send(kNotifyBeforeTerm);
    module.reset();
  });
  return isGood ? 0 : 1;
}
