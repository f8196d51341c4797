// What the host process tells the module about itself. The host calls StartHost once, before it
// loads the module. What goes wrong later stands in the log, "webservice.log" in the log folder.
#pragma once

#include <map>
#include <string>
#include <vector>

#include "platform/text.h"

namespace Welm {

/// The main client process. Types 2 and 8 run without a network monitor.
constexpr int kMainProcess = 0;

struct HostData {
  std::string dataFolder;
  std::string resourceFolder;
  std::string logFolder;  // empty: no log file
  std::string temporaryFolder = "/tmp";
  std::vector<std::string> allowedFolders;  // further folders in which files may be deleted
  std::string deploymentFile;               // JSON; see deployment.md

  int processType = kMainProcess;
  bool securityMode = false;  // trust only the certificates of the bundle file

  std::string clientVersion;
  std::string displayVersion;
  std::string webViewVersion;
  std::string language;  // of its user, such as "de-DE": servers answer and write mails in it

  /// Switches of the process's command line, such as "locale".
  std::map<std::string, std::string> switches;
  /// Application settings: {section, key} to value.
  std::map<std::pair<std::string, std::string>, std::string> settings;

  std::string machineIdFile = "/etc/machine-id";
};

/// False when the deployment file can't be read: then no server is known, and no request leaves.
bool StartHost(HostData data);
const HostData& Host();

/// Interfaces that the host offers by class id; null when it has none of that name.
void* GetQuroCommonInterface(const char* classId);
void SetQuroCommonInterface(const std::string& classId, void* object);

int GetProcessType();
bool IsPTProcess();
bool BAASecurity_IsEnabled();

}  // namespace Welm
