#include "platform/host.h"

#include <mutex>

#include "platform/deployment.h"
#include "platform/files.h"
#include "platform/log.h"
#include "platform/settings.h"
#include "platform/stores.h"

namespace Welm {
namespace {

HostData& Data() {
  static HostData data;
  return data;
}

std::map<std::string, void*, std::less<>>& Interfaces() {
  static std::map<std::string, void*, std::less<>> interfaces;
  return interfaces;
}

}  // namespace

void StartHost(HostData data) {
  Data() = std::move(data);
  if (!Host().dataFolder.empty()) Files().MakeFolder(Host().dataFolder, 0700);
  if (!Host().logFolder.empty()) Files().MakeFolder(Host().logFolder, 0700);
  if (!Host().dataFolder.empty()) RemoveAbandonedReplacements(Host().dataFolder);
  LoadDeployment(Host().deploymentFile);
  ForgetWrittenSettings();
  OpenLogFile(Host().logFolder.empty() ? "" : Host().logFolder + "/webservice.log");
  OpenPropertyStore(Host().dataFolder.empty() ? "" : Host().dataFolder + "/properties.json");
}

const HostData& Host() {
  return Data();
}

void* GetQuroCommonInterface(const char* classId) {
  const auto found = Interfaces().find(std::string_view(classId ? classId : ""));
  return found == Interfaces().end() ? nullptr : found->second;
}

void SetQuroCommonInterface(const std::string& classId, void* object) {
  Interfaces()[classId] = object;
}

int GetProcessType() {
  return Host().processType;
}
bool IsPTProcess() {
  return Host().processType == kMainProcess;
}
bool BAASecurity_IsEnabled() {
  return Host().securityMode;
}

}  // namespace Welm
