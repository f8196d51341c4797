// Files that write down what happens to them, and show what a power cut would have left.
#pragma once

#include <functional>
#include <map>
#include <memory>
#include <mutex>
#include <vector>

#include "platform/files.h"

/// Stands in for the system's files while it lives. It watches one folder and all below it. What is
/// there at first counts as safely stored, and so do folders at any time.
class RecordingFiles : public Welm::IFiles {
 public:
  explicit RecordingFiles(const std::string& folder);
  ~RecordingFiles() override;

  /// One line for each operation that changes something, such as "rename a.tmp b".
  std::vector<std::string> Operations() const;

  /// Rebuilds the folder as a power cut after each operation would leave it, in a folder of its
  /// own, and has it checked. Bytes that were not synced are lost. Names and truncations that were
  /// not synced may be lost or not, so each moment is checked both ways.
  void AtEveryPowerCut(const std::function<void(const std::string& folder)>& check) const;

  int Open(const std::string& path, int flags, mode_t mode) override;
  ssize_t Read(int fd, char* bytes, size_t length) override;
  ssize_t Write(int fd, const char* bytes, size_t length) override;
  int64_t Seek(int fd, int64_t offset, int whence) override;
  bool Truncate(int fd, int64_t length) override;
  bool Sync(int fd) override;
  bool Close(int fd) override;
  bool Lock(int fd, bool wait) override;
  bool Rename(const std::string& from, const std::string& to) override;
  bool Remove(const std::string& path) override;
  bool MakeFolder(const std::string& path, mode_t mode) override;
  bool SyncFolder(const std::string& path) override;

 private:
  using Bytes = std::shared_ptr<const std::string>;
  struct StoredFile {
    Bytes bytes;      // those that were synced
    Bytes truncated;  // what is left of them when a later truncation lasts, too; or null
  };
  using Names = std::map<std::string, std::shared_ptr<StoredFile>>;
  struct Moment {
    std::string operation;
    std::map<std::string, Bytes> sure,
        likely;  // the files by name, without and with unsynced names
  };

  /// The path within the watched folder; empty when it lies elsewhere.
  std::string Inside(const std::string& path) const;
  Names PresentNames();
  void NoteTruncation(const std::string& path, int64_t length);
  void Note(const std::string& operation);

  const std::string m_folder;
  mutable std::mutex m_mutex;  // guards all below
  std::map<ino_t, std::shared_ptr<StoredFile>> m_files;
  std::map<int, std::string> m_open;  // descriptors and the names that they were opened by
  Names m_synced_names;
  std::vector<Moment> m_moments;
};
