#include "platform/files.h"

#include <fcntl.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <unistd.h>

#include <atomic>
#include <cerrno>
#include <chrono>
#include <climits>
#include <cstdlib>
#include <filesystem>
#include <regex>

#include "platform/host.h"

namespace Welm {
namespace {

template <class Call>
auto AgainWhenInterrupted(Call call) {
  decltype(call()) result;
  do {
    result = call();
  } while (result == -1 && errno == EINTR);
  return result;
}

class RealFiles final : public IFiles {
 public:
  int Open(const std::string& path, int flags, mode_t mode) override {
    return AgainWhenInterrupted([&] { return open(path.c_str(), flags | O_CLOEXEC, mode); });
  }
  ssize_t Read(int fd, char* bytes, size_t length) override {
    return AgainWhenInterrupted([&] { return read(fd, bytes, length); });
  }
  ssize_t Write(int fd, const char* bytes, size_t length) override {
    return AgainWhenInterrupted([&] { return write(fd, bytes, length); });
  }
  int64_t Seek(int fd, int64_t offset, int whence) override { return lseek(fd, offset, whence); }
  bool Truncate(int fd, int64_t length) override {
    return AgainWhenInterrupted([&] { return ftruncate(fd, length); }) == 0;
  }
  bool Sync(int fd) override { return fdatasync(fd) == 0; }
  bool Close(int fd) override { return close(fd) == 0; }
  bool Lock(int fd, bool wait) override {
    return AgainWhenInterrupted([&] { return flock(fd, LOCK_EX | (wait ? 0 : LOCK_NB)); }) == 0;
  }

  bool Rename(const std::string& from, const std::string& to) override {
    return rename(from.c_str(), to.c_str()) == 0;
  }
  bool Remove(const std::string& path) override { return unlink(path.c_str()) == 0; }
  bool MakeFolder(const std::string& path, mode_t mode) override {
    return mkdir(path.c_str(), mode) == 0;
  }
  bool SyncFolder(const std::string& path) override {
    const int fd = open(path.c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC);
    if (fd < 0) return false;
    const bool synced = fsync(fd) == 0;
    close(fd);
    return synced;
  }
};

std::atomic<IFiles*> g_testFiles = nullptr;

/// The folder with all links resolved, empty when it doesn't exist.
std::string RealFolder(const std::string& folder) {
  char real[PATH_MAX];
  return realpath(folder.c_str(), real) ? real : "";
}

bool LiesIn(const std::string& folder, const std::string& allowed) {
  const std::string root = allowed.empty() ? "" : RealFolder(allowed);
  if (root.empty() || root == "/") return false;
  return folder == root || folder.starts_with(root + "/");
}

}  // namespace

IFiles& SystemFiles() {
  static RealFiles files;
  return files;
}

IFiles& Files() {
  IFiles* const test = g_testFiles;
  return test ? *test : SystemFiles();
}

void SetFilesForTesting(IFiles* files) {
  g_testFiles = files;
}

ssize_t File::Read(char* bytes, size_t length) {
  size_t done = 0;
  while (done < length) {
    const ssize_t n = Files().Read(m_fd, bytes + done, length - done);
    if (n < 0) return -1;
    if (n == 0) break;
    done += n;
  }
  return ssize_t(done);
}

bool File::ReadAll(std::string& bytes) {
  constexpr size_t kStep = 64 * 1024;
  std::string all;
  for (size_t length = 0;; length = all.size()) {
    all.resize(length + kStep);
    const ssize_t n = Read(all.data() + length, kStep);
    if (n < 0) return false;
    all.resize(length + n);
    if (size_t(n) < kStep) break;
  }
  bytes = std::move(all);
  return true;
}

bool File::Write(std::string_view bytes) {
  while (!bytes.empty()) {
    const ssize_t n = Files().Write(m_fd, bytes.data(), bytes.size());
    if (n <= 0) return false;
    bytes.remove_prefix(n);
  }
  return true;
}

int64_t File::Size() {
  const int64_t at = Seek(0, SEEK_CUR);
  const int64_t size = Seek(0, SEEK_END);
  Seek(at, SEEK_SET);
  return size;
}

bool File::Close() {
  const int fd = std::exchange(m_fd, -1);
  return fd < 0 || Files().Close(fd);
}

bool ReadFile(const std::string& path, std::string& bytes, int64_t most) {
  File file(path, O_RDONLY | O_NONBLOCK);  // a pipe would make us wait for its writer
  struct stat status;
  if (!file || fstat(file.Descriptor(), &status) != 0) return false;
  if (S_ISREG(status.st_mode) && status.st_size <= most) return file.ReadAll(bytes);
  errno = EFBIG;
  return false;
}

FileReplacement::FileReplacement(std::string path, mode_t mode, const std::string& ending)
    : m_path(std::move(path)) {
  // Processes and threads may replace the same file at once, each under a name of its own.
  static std::atomic<unsigned> count = 0;
  const std::string own = "." + std::to_string(getpid()) + "." + std::to_string(++count) + ".tmp";
  const std::string temporary = m_path + (ending.empty() ? own : ending);

  m_file = File(temporary, O_WRONLY | O_CREAT | O_TRUNC, mode);
  if (m_file) m_temporary = temporary;
}

FileReplacement::~FileReplacement() {
  if (m_temporary.empty()) return;
  const int reason = errno;
  m_file.Close();
  Files().Remove(m_temporary);
  errno = reason;
}

bool FileReplacement::Finish() {
  if (!m_file) return false;
  const bool synced = m_file.Sync();
  if (!m_file.Close() || !synced || !Files().Rename(m_temporary, m_path)) return false;
  m_temporary.clear();
  return Files().SyncFolder(FolderOf(m_path));
}

bool ReplaceFile(const std::string& path, std::string_view bytes, mode_t mode,
                 const std::string& ending) {
  FileReplacement file(path, mode, ending);
  return file && file.Write(bytes) && file.Finish();
}

void RemoveAbandonedReplacements(const std::string& folder, std::string_view ending) {
  namespace fs = std::filesystem;
  static const std::regex kTemporary(R"((.+)\.\d+\.\d+\.tmp)");
  const auto oldest = fs::file_time_type::clock::now() - std::chrono::hours(24);
  std::error_code error;
  for (fs::directory_iterator at(folder, error), end; !error && at != end; at.increment(error)) {
    std::error_code gone;  // another process may tidy up, too
    const bool isOld = at->last_write_time(gone) < oldest && !gone;
    const std::string name = at->path().filename();
    std::smatch parts;
    if (isOld && std::regex_match(name, parts, kTemporary) && parts.str(1).ends_with(ending)) {
      Files().Remove(at->path());
    }
  }
}

bool MakeFolders(const std::string& path) {
  if (Files().MakeFolder(path, 0700) || errno == EEXIST) return true;
  if (errno != ENOENT || !MakeFolders(FolderOf(path))) return false;
  return Files().MakeFolder(path, 0700) || errno == EEXIST;
}

std::string FolderOf(const std::string& path) {
  const size_t slash = path.rfind('/');
  if (slash == path.npos) return ".";
  return slash == 0 ? "/" : path.substr(0, slash);
}

bool welm_safe_path(const std::string& path) {
  if (!path.starts_with('/') || path.ends_with('/')) return false;
  if ((path + "/").find("/../") != path.npos || path.find('\0') != path.npos) return false;
  struct stat status;
  if (lstat(path.c_str(), &status) == 0 && S_ISDIR(status.st_mode)) return false;

  const std::string folder = RealFolder(FolderOf(path));
  if (folder.empty()) return false;
  const HostData& host = Host();
  const char* const home = getenv("HOME");
  if (home && LiesIn(folder, home)) return true;
  for (const std::string& allowed : {host.dataFolder, host.logFolder, host.temporaryFolder}) {
    if (LiesIn(folder, allowed)) return true;
  }
  for (const std::string& allowed : host.allowedFolders) {
    if (LiesIn(folder, allowed)) return true;
  }
  return false;
}

CStringT CFileName::GetExtension(bool keepDot) const {
  const CStringT name = GetFileNamePart();
  const size_t dot = name.rfind('.');
  if (dot == npos) return {};
  return name.substr(keepDot ? dot : dot + 1);
}

CStringT CFileName::GetFileNamePart() const {
  const size_t slash = find_last_of("/\\");
  return slash == npos ? substr(0) : substr(slash + 1);
}

CStringT CFileName::GetQuroResourcePath() {
  return Host().resourceFolder;
}

CStringT CFileName::GetSpecialDirectory(int kind, int make) {
  if (kind != kDataFolder) return {};
  const std::string& folder = Host().dataFolder;
  if (make && !folder.empty()) MakeFolders(folder);
  return folder;
}

CStringT GetReportFullPath(int) {
  return Host().logFolder;
}

}  // namespace Welm
