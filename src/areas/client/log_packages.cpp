// Logs as packages: packed, and encrypted so that only the maker reads them. A log goes only when
// its package is whole.
#include <fcntl.h>

#include <algorithm>
#include <filesystem>

#include "areas/client/gzip_file.h"
#include "areas/client/log_uploads.h"
#include "platform/host.h"
#include "platform/log.h"
#include "platform/settings.h"
#include "qNet/url_request_client.h"

using Text = Welm::CStringT;

namespace {

constexpr char kMemoryLogPrefix[] = "quro_memlog_";
constexpr char kSealed[] = ".zenc";

bool MayUploadMemoryLogs() {
  constexpr int kPolicy = 22;
  return Welm::IsPolicyOn(kPolicy);
}

void Remove(const Text& path) {
  if (Welm::welm_safe_path(path)) Welm::Files().Remove(path);
}

/// "_20261223-120000_07_": when the package was made, and which one it was.
Text StampOf(uint32_t& counter) {
  Welm::Time::Exploded now;
  Welm::Time::Now().Explode(true, now);
  Text stamp;
  stamp.Format("_%04d%02d%02d-%02d%02d%02d_%02u_", now.year, now.month, now.day_of_month, now.hour,
               now.minute, now.second, counter++);
  return stamp;
}

/// In the folder of logs; empty when there is none. `name` may hold texts from outside, which can't
/// lead elsewhere.
Text InLogFolder(Text name) {
  const Text folder = Welm::GetReportFullPath(1);
  const auto isUnfit = [](char c) { return c == '/' || c == '\\' || uint8_t(c) < ' '; };
  std::ranges::replace_if(name, isUnfit, '_');
  return folder.empty() ? folder : folder + "/" + name;
}

/// The first letters of a user's name. A file's name has room for 255 bytes, also while the package
/// is encrypted.
Text StartOf(const Text& name) {
  constexpr size_t kMostBytes = 120;
  size_t end = std::min(name.size(), kMostBytes);
  while (end > 0 && (uint8_t(name[end]) & 0xC0) == 0x80) --end;  // within a letter
  return name.substr(0, end);
}

bool PackFile(const Text& path, const Text& package) {
  GzipFile file(package);
  Welm::File source(path, O_RDONLY | O_CREAT);
  char piece[64 * 1024];
  ssize_t length = source ? 0 : -1;
  while (source && (length = source.Read(piece, sizeof piece)) > 0) {
    if (!file.Write({piece, size_t(length)})) return false;
  }
  return length == 0 && file.Finish();
}

bool PackText(std::string_view text, const Text& path) {
  GzipFile package(path);
  return package.Write(text) && package.Finish();
}

bool PackMemoryLog(const Text& path) {
  uint64_t end = 0;
  const bool isPacked = PackText(Welm::DumpLog(&end), path);
  if (isPacked) Welm::ResetLog(end);
  return isPacked;
}

int64_t SizeOf(const Text& path) {
  return Welm::File(path, O_RDONLY).Size();
}

/// As which log the server takes the file; empty for one that isn't sent.
Text TypeOfLog(const Text& name) {
  if (name.Find("JMF") >= 0 || name.Find("Login") >= 0) return "memlog";
  return name.Find("RCF") >= 0 ? "pbxclientlog" : "";
}

std::vector<Text> FindMemoryLogs() {
  std::vector<Text> paths;
  std::error_code error;
  const std::filesystem::path folder = std::string(Welm::GetReportFullPath(0));
  if (folder.empty()) return paths;
  for (const auto& entry : std::filesystem::directory_iterator(folder, error)) {
    const std::string name = entry.path().filename();
    const bool isLog = name.starts_with(kMemoryLogPrefix) && !name.ends_with(".tmp");
    if (isLog && !entry.is_directory(error)) paths.emplace_back(entry.path().string());
  }
  std::ranges::sort(paths);
  return paths;
}

}  // namespace

bool ClientLogs::Seal(Text& path) {
  const Text sealed = path + kSealed;
  if (!m_hub.crypto.EncryptLogFile(path, sealed)) return false;
  Welm::Files().Remove(path);
  path = sealed;
  return true;
}

// What goes to the maker

/// A few at a time. Those beyond them are too many to keep.
void ClientLogs::UploadPendingMemLogs(std::vector<Text>& requestIds, int32_t mode) {
  constexpr int kMost = 5, kDeletesWhatMayNotGo = 2;
  const bool isAllowed = mode == 0 || MayUploadMemoryLogs();
  int sent = 0;
  for (const Text& path : FindMemoryLogs()) {
    if (IsOnItsWay(path)) continue;
    if (sent == kMost || Welm::BAASecurity_IsEnabled()) {
      Remove(path);
      continue;
    }
    const Text type = TypeOfLog(Welm::CFileName(path).GetFileNamePart());
    if (type.empty()) continue;
    if (type == "memlog" && !isAllowed) {
      if (mode == kDeletesWhatMayNotGo) Remove(path);
      continue;
    }
    Text id;
    if (!SendClientLogs(type, {path}, id, {})) continue;
    ++sent;
    requestIds.push_back(id);
  }
}

/// The host's window goes on meanwhile.
bool ClientLogs::PackAndSend(const Text& logType, const Text& package, std::function<bool()> pack,
                             Text& requestId) {
  struct Job {
    std::any carried;  // the files stay taken until they are written, also when it is cancelled
    Text path;
  };
  RequestPtr upload = MakeUpload(logType, {package, package + kSealed}, {});
  if (!upload || !m_hub.client || package.empty()) return false;
  const auto job = std::make_shared<Job>(upload->m_userData);
  requestId = upload->GetRequestID();
  m_hub.client->AddPendingRequest(std::move(upload), qNet::kForItsFile);
  const auto work = [this, job, package, pack = std::move(pack)] {
    if (!pack()) return;
    job->path = package;
    Seal(job->path);
  };
  const auto send = [this, job, id = requestId] {
    RequestPtr request = m_hub.client->TakePendingRequest(id);
    if (!request) return;
    if (job->path.empty()) return void(m_hub.completions.Call(*request, true));
    request->AddUploadFile(job->path);
    m_hub.client->AddPendingRequest(std::move(request), qNet::kForItsTurn);
  };
  auto& loop = Welm::QuroWorkerFactory::GetDefaultMessageLoop();
  if (!m_hub.worker || !m_hub.worker->Post(work, send, &loop)) work(), send();
  return true;
}

bool ClientLogs::DumpMemLogAndUpload(const MemLogUploadParams_s& params, Text& requestId) {
  static uint32_t s_counter = 0;
  constexpr int32_t kSignIn = 1;
  Text id = params.idText;
  if (id.empty() && params.idNumber) id = std::to_string(params.idNumber);
  const Text& name = params.preferredName.empty() ? params.name : params.preferredName;
  const Text package =
      InLogFolder(kMemoryLogPrefix + StartOf(name) + "_" + id + StampOf(s_counter) +
                  (params.kind == kSignIn ? "Login" : "JMF") + "_macos_.log.zip");
  const auto pack = [package] { return PackMemoryLog(package); };
  if (MayUploadMemoryLogs()) return PackAndSend("memlog", package, pack, requestId);
  Text path = package;
  if (pack()) Seal(path);
  return false;
}

bool ClientLogs::PackagePbxClientLog(const Text& path, Text& requestId, const Text& tag) {
  static uint32_t s_counter = 0;
  const int64_t size = SizeOf(path);
  if (size <= 0) return false;
  const Text package =
      InLogFolder(Welm::CFileName(path).GetFileNamePart() + (tag.empty() ? "" : "_" + tag) +
                  StampOf(s_counter) + "RCF_macos_.log.zip");
  const auto pack = [=] {
    if (SizeOf(path) <= 0) return false;  // an earlier call has packed it
    const bool isPacked = PackFile(path, package);
    if (isPacked && SizeOf(path) == size) Remove(path);  // else the phone has gone on with it
    return isPacked;
  };
  return PackAndSend("pbxclientlog", package, pack, requestId);
}

// What the host sends itself

bool ClientLogs::PackageAllLogs(const Text& path, int32_t encrypt) {
  Text package = path + ".zip";
  if (path.empty() || !PackMemoryLog(package)) return false;
  return !encrypt || Seal(package);
}

bool ClientLogs::PackageModuleLogs(const std::vector<uint32_t>& modules, const Text& path,
                                   int32_t withMemoryLog) {
  std::string log;
  for (const uint32_t module : modules) log += Welm::DumpLog(int(module));
  if (path.empty() || log.empty()) return false;
  if (withMemoryLog) log += Welm::DumpLog();
  Text package = path + ".zip";
  return PackText(log, package) && Seal(package);
}

bool ClientLogs::ZipLogFile(const Text& path, int32_t encrypt, int32_t keepSource) {
  if (path.empty()) return false;
  Text package = path + ".zip";
  if (!PackFile(path, package)) return false;
  if (!keepSource) Remove(path);
  return !encrypt || Seal(package);
}
