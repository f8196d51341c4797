#include "platform/host.h"

#include <openssl/crypto.h>

#include <cerrno>
#include <filesystem>
#include <mutex>

#include "platform/deployment.h"
#include "platform/files.h"
#include "platform/log.h"
#include "platform/settings.h"
#include "platform/stores.h"

namespace Welm {
namespace {

HostData& Data() {
  static HostData& data = *new HostData;  // lives as long as any thread
  return data;
}

std::map<std::string, void*, std::less<>>& Interfaces() {
  static std::map<std::string, void*, std::less<>> interfaces;
  return interfaces;
}

}  // namespace

bool StartHost(HostData data) {
  // Threads may still speak TLS while the process ends.
  OPENSSL_init_crypto(OPENSSL_INIT_NO_ATEXIT, nullptr);
  // The host may change its working folder later.
  for (std::string* const folder : {&data.dataFolder, &data.logFolder, &data.temporaryFolder}) {
    std::error_code ignored;
    if (!folder->empty()) *folder = std::filesystem::absolute(*folder, ignored);
  }
  Data() = std::move(data);
  const std::string &dataFolder = Host().dataFolder, &logFolder = Host().logFolder;

  if (!logFolder.empty()) MakeFolders(logFolder);
  OpenLogFile(logFolder.empty() ? "" : logFolder + "/webservice.log");
  if (!dataFolder.empty() && !MakeFolders(dataFolder)) {
    Log(LogLevel::Error,
        "[StartHost] nothing can be kept without a data folder, OS errno: ", errno);
  }
  if (!dataFolder.empty()) RemoveAbandonedReplacements(dataFolder);
  if (!logFolder.empty()) RemoveAbandonedReplacements(logFolder, ".zenc");  // others log there, too
  ForgetWrittenSettings();
  OpenPropertyStore(dataFolder.empty() ? "" : dataFolder + "/properties.json");
  return LoadDeployment(Host().deploymentFile);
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
