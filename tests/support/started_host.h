// A host process with a folder of its own, a deployment and a machine.
#pragma once

#include <gtest/gtest.h>

#include <fstream>

#include "platform/deployment.h"
#include "platform/host.h"
#include "platform/settings.h"
#include "tests/support/temp_folder.h"

class StartedHost : public testing::Test {
 protected:
  StartedHost() { Start(); }
  ~StartedHost() override {
    for (const int policy : m_policies) Welm::ClearPolicy(policy);
    Welm::StartHost({});
  }

  /// Again, as after a restart of the client.
  void Start(std::map<std::pair<std::string, std::string>, std::string> settings = {},
             int processType = Welm::kMainProcess) {
    Welm::HostData data;
    data.dataFolder = m_folder / "data";
    data.machineIdFile = m_folder / "machine-id";
    data.clientVersion = "6.1 (2)";
    data.language = "en-US";
    data.settings = std::move(settings);
    data.processType = processType;
    Welm::StartHost(data);
    Welm::SetDeploymentForTesting(R"({
        "hosts": {"web": "quro.example", "web_names": ["quro.example", "www.quro.example"],
                  "government_web": "gov.example", "secondary_web": "second.example",
                  "log_service": "log.example", "log_files": "files.example",
                  "polling": "poll.example", "api": "api.example",
                  "google_apis": "google.example",
                  "profile_card": "card.example"},
        "domains": {"government": ["gov.example"], "development": ["127.0.0.1"]},
        "identity": {"client_secret_label": "qm-secret"}})");
  }

  void SetPolicy(int policy, const char* value) {
    Welm::SetPolicy(policy, value);
    m_policies.push_back(policy);
  }
  void SetMachineId(const std::string& id) { std::ofstream(m_folder / "machine-id") << id; }

  TempFolder m_folder;

 private:
  std::vector<int> m_policies;
};
