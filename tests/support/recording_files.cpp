#include "tests/support/recording_files.h"

#include <fcntl.h>
#include <sys/stat.h>

#include <filesystem>
#include <fstream>
#include <iterator>

#include "tests/support/temp_folder.h"

namespace fs = std::filesystem;

namespace {

std::shared_ptr<const std::string> BytesOf(const std::string& path) {
  std::ifstream file(path, std::ios::binary);
  return std::make_shared<std::string>(std::istreambuf_iterator<char>(file),
                                       std::istreambuf_iterator<char>());
}

ino_t NumberOf(const std::string& path) {
  struct stat status {};
  return stat(path.c_str(), &status) == 0 ? status.st_ino : 0;
}

std::string PathOf(int fd) {
  return "/proc/self/fd/" + std::to_string(fd);
}

}  // namespace

RecordingFiles::RecordingFiles(const std::string& folder) : m_folder(folder) {
  for (const auto& entry : fs::recursive_directory_iterator(folder)) {
    if (!entry.is_regular_file()) continue;
    m_files[NumberOf(entry.path())] =
        std::make_shared<StoredFile>(StoredFile{BytesOf(entry.path())});
  }
  m_synced_names = PresentNames();
  Note("start");
  Welm::SetFilesForTesting(this);
}

RecordingFiles::~RecordingFiles() {
  Welm::SetFilesForTesting(nullptr);
}

std::vector<std::string> RecordingFiles::Operations() const {
  const std::lock_guard lock(m_mutex);
  std::vector<std::string> operations;
  for (size_t i = 1; i < m_moments.size(); ++i) operations.push_back(m_moments[i].operation);
  return operations;
}

void RecordingFiles::AtEveryPowerCut(
    const std::function<void(const std::string& folder)>& check) const {
  std::vector<Moment> moments;
  {
    const std::lock_guard lock(m_mutex);
    moments = m_moments;
  }
  for (const Moment& moment : moments) {
    for (const auto& files : {moment.sure, moment.likely}) {
      const TempFolder rebuilt;
      for (const auto& [name, bytes] : files) {
        fs::create_directories(fs::path(rebuilt / name).parent_path());
        std::ofstream(rebuilt / name, std::ios::binary) << *bytes;
      }
      check(rebuilt.Path());
    }
  }
}

std::string RecordingFiles::Inside(const std::string& path) const {
  const std::string relative = fs::path(path).lexically_relative(m_folder);
  return relative.starts_with("..") ? "" : relative;
}

RecordingFiles::Names RecordingFiles::PresentNames() {
  Names names;
  for (const auto& entry : fs::recursive_directory_iterator(m_folder)) {
    if (entry.is_regular_file()) names[Inside(entry.path())] = m_files[NumberOf(entry.path())];
  }
  return names;
}

void RecordingFiles::NoteTruncation(const std::string& path, int64_t length) {
  StoredFile& file = *m_files[NumberOf(path)];
  const Bytes& left = file.truncated ? file.truncated : file.bytes;
  file.truncated = std::make_shared<std::string>(left->substr(0, length));
}

void RecordingFiles::Note(const std::string& operation) {
  Moment moment{operation, {}, {}};
  for (const auto& [name, file] : m_synced_names) moment.sure[name] = file->bytes;
  for (const auto& [name, file] : PresentNames()) {
    moment.likely[name] = file->truncated ? file->truncated : file->bytes;
  }
  m_moments.push_back(std::move(moment));
}

int RecordingFiles::Open(const std::string& path, int flags, mode_t mode) {
  const std::lock_guard lock(m_mutex);
  const bool is_new = !fs::exists(path);
  const int fd = Welm::SystemFiles().Open(path, flags, mode);
  const std::string name = Inside(path);
  if (fd < 0 || name.empty()) return fd;
  m_open[fd] = name;
  if (is_new) {
    m_files[NumberOf(path)] =
        std::make_shared<StoredFile>(StoredFile{std::make_shared<std::string>()});
    Note("create " + name);
  } else if (flags & O_TRUNC) {
    NoteTruncation(path, 0);
    Note("empty " + name);
  }
  return fd;
}

ssize_t RecordingFiles::Read(int fd, char* bytes, size_t length) {
  return Welm::SystemFiles().Read(fd, bytes, length);
}

ssize_t RecordingFiles::Write(int fd, const char* bytes, size_t length) {
  const std::lock_guard lock(m_mutex);
  const ssize_t written = Welm::SystemFiles().Write(fd, bytes, length);
  if (m_open.count(fd)) Note("write " + m_open[fd]);
  return written;
}

int64_t RecordingFiles::Seek(int fd, int64_t offset, int whence) {
  return Welm::SystemFiles().Seek(fd, offset, whence);
}

bool RecordingFiles::Truncate(int fd, int64_t length) {
  const std::lock_guard lock(m_mutex);
  const bool done = Welm::SystemFiles().Truncate(fd, length);
  if (m_open.count(fd)) {
    NoteTruncation(PathOf(fd), length);
    Note("truncate " + m_open[fd]);
  }
  return done;
}

bool RecordingFiles::Sync(int fd) {
  const std::lock_guard lock(m_mutex);
  if (m_open.count(fd)) {
    *m_files[NumberOf(PathOf(fd))] = {BytesOf(PathOf(fd)), nullptr};
    Note("sync " + m_open[fd]);
  }
  return Welm::SystemFiles().Sync(fd);
}

bool RecordingFiles::Close(int fd) {
  const std::lock_guard lock(m_mutex);
  m_open.erase(fd);
  return Welm::SystemFiles().Close(fd);
}

bool RecordingFiles::Lock(int fd, bool wait) {
  return Welm::SystemFiles().Lock(fd, wait);  // may take long, so others go on meanwhile
}

bool RecordingFiles::Rename(const std::string& from, const std::string& to) {
  const std::lock_guard lock(m_mutex);
  const bool done = Welm::SystemFiles().Rename(from, to);
  if (done && !Inside(to).empty()) Note("rename " + Inside(from) + " " + Inside(to));
  return done;
}

bool RecordingFiles::Remove(const std::string& path) {
  const std::lock_guard lock(m_mutex);
  const bool done = Welm::SystemFiles().Remove(path);
  if (done && !Inside(path).empty()) Note("remove " + Inside(path));
  return done;
}

bool RecordingFiles::MakeFolder(const std::string& path, mode_t mode) {
  return Welm::SystemFiles().MakeFolder(path, mode);
}

bool RecordingFiles::SyncFolder(const std::string& path) {
  const std::lock_guard lock(m_mutex);
  const auto is_here = [&](const auto& file) {
    return fs::path(m_folder + "/" + file.first).parent_path() == fs::path(path);
  };
  std::erase_if(m_synced_names, is_here);
  for (const auto& file : PresentNames()) {
    if (is_here(file)) m_synced_names.insert(file);
  }
  Note("sync names in " + Inside(path));
  return Welm::SystemFiles().SyncFolder(path);
}
