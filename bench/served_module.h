// The module in a new host whose user is signed in, with a web service in a process of its own.
#pragma once

#include <response.pb.h>

#include <optional>
#include <stdexcept>

#include "bus_messages.h"
#include "host/module_host.h"
#include "platform/deployment.h"
#include "platform/host.h"
#include "platform/log.h"
#include "tests/support/temp_folder.h"
#include "tests/support/web_service_process.h"
#include "web_service_api.h"
#include "web_service_sink.h"

using com::norvane::webapp::proto::Response;

inline void Require(bool condition, const char* what) {
  if (!condition) throw std::runtime_error(what);
}

/// What a web server says when it lets somebody in, or renews his session.
inline Response Welcome(const std::string& session) {
  Response reply;
  reply.set_result(0);
  reply.set_qurotoken("web-token");
  reply.set_cid2pubkey("a public key");
  reply.mutable_serverdomain()->set_logdomain("log.example");
  reply.mutable_profile()->set_id("ann");
  auto& key = *reply.mutable_profile()->add_keyvaloptions67();
  key.set_key("qak");
  key.set_val(session);
  return reply;
}

class ServedModule {
 public:
  ServedModule(const std::string& server, INVWebServiceSink& sink) {
    Welm::SetLogLevel(Welm::LogLevel::Warning);
    Welm::HostData data;
    data.dataFolder = m_folder / "data";
    data.clientVersion = "1.0.0";
    Welm::StartHost(data);
    Welm::SetDeploymentForTesting(R"({"domains": {"development": ["127.0.0.1"]}})");
    module.emplace();
    Require(bool(*module), "the module can't be loaded");
    module->Send(kNotifyAfterInit);
    api = module->Query<INVWebServiceAPI>(kWebServiceAPI);
    api->AddSink(&sink);
    api->SetWebDomain(server);
  }
  ~ServedModule() { module->Send(kNotifyBeforeTerm); }

 private:
  TempFolder m_folder;

 public:
  std::optional<ModuleHost> module;
  INVWebServiceAPI* api = nullptr;
};
