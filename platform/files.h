// Files: the few operations that the module needs, behind one interface that tests replace to
// record them, to make them fail or to cut the power between two of them.
#pragma once

#include <sys/types.h>

#include <string>
#include <string_view>
#include <utility>

#include "platform/text.h"

namespace Welm {

/// Each operation behaves like the system call of its name. Failures leave the reason in `errno`.
class IFiles {
 public:
  virtual ~IFiles() = default;

  /// A descriptor that is closed on exec, or -1.
  virtual int Open(const std::string& path, int flags, mode_t mode) = 0;
  virtual ssize_t Read(int fd, char* bytes, size_t length) = 0;
  virtual ssize_t Write(int fd, const char* bytes, size_t length) = 0;
  virtual int64_t Seek(int fd, int64_t offset, int whence) = 0;
  virtual bool Truncate(int fd, int64_t length) = 0;
  virtual bool Sync(int fd) = 0;
  virtual bool Close(int fd) = 0;
  /// An exclusive lock that ends with the descriptor; false when another holds it and `wait` is
  /// off.
  virtual bool Lock(int fd, bool wait) = 0;

  virtual bool Rename(const std::string& from, const std::string& to) = 0;
  virtual bool Remove(const std::string& path) = 0;
  virtual bool MakeFolder(const std::string& path, mode_t mode) = 0;
  /// Makes renames and removals in the folder last.
  virtual bool SyncFolder(const std::string& path) = 0;
};

/// The system's files, or those that a test has put in their place.
IFiles& Files();
IFiles& SystemFiles();
void SetFilesForTesting(IFiles* files);

/// An open file that closes itself.
class File {
 public:
  File() = default;
  File(const std::string& path, int flags, mode_t mode = 0600)
      : m_fd(Files().Open(path, flags, mode)) {}
  File(File&& other) noexcept : m_fd(std::exchange(other.m_fd, -1)) {}
  File& operator=(File&& other) noexcept {
    std::swap(m_fd, other.m_fd);
    return *this;
  }
  ~File() { Close(); }

  explicit operator bool() const { return m_fd >= 0; }
  int Descriptor() const { return m_fd; }

  /// Bytes read, fewer than `length` only at the end of the file; -1 on an error.
  ssize_t Read(char* bytes, size_t length);
  bool ReadAll(std::string& bytes);
  /// All bytes, or false.
  bool Write(std::string_view bytes);
  int64_t Size();
  int64_t Seek(int64_t offset, int whence) { return Files().Seek(m_fd, offset, whence); }
  bool Truncate(int64_t length) { return Files().Truncate(m_fd, length); }
  bool Sync() { return Files().Sync(m_fd); }
  bool Lock(bool wait = true) { return Files().Lock(m_fd, wait); }
  /// False when the system reports now that something was not written. True for a closed file.
  bool Close();

 private:
  int m_fd = -1;
};

constexpr int64_t kLargestFile = 1 << 30;
constexpr int64_t kLargestSettings = 16 << 20;
/// False, too, for a larger file, and for a pipe or a device.
bool ReadFile(const std::string& path, std::string& bytes, int64_t most = kLargestFile);

/// A file that is written anew. It holds the old bytes or all new ones, whatever happens in
/// between: they are written to a temporary name, synced and renamed, and the folder is synced.
class FileReplacement {
 public:
  /// `ending` is for a file with one writer only: the next one then uses the same temporary name,
  /// so that nothing is left of one that was killed.
  explicit FileReplacement(std::string path, mode_t mode = 0600, const std::string& ending = {});
  ~FileReplacement();  // without Finish the old file stays
  FileReplacement(const FileReplacement&) = delete;

  explicit operator bool() const { return bool(m_file); }
  bool Write(std::string_view bytes) { return m_file.Write(bytes); }
  /// Puts the new file in place; false when any byte could be missing.
  bool Finish();

 private:
  const std::string m_path;
  std::string m_temporary;  // empty when there is nothing to remove
  File m_file;
};

/// The same for bytes that are at hand.
bool ReplaceFile(const std::string& path, std::string_view bytes, mode_t mode = 0600,
                 const std::string& ending = {});

/// Removes what replacements have left in that folder whose process was killed: their temporary
/// files that nobody has written to for a day. Where others may keep files, too, `ending` says how
/// the names of replaced ones end.
void RemoveAbandonedReplacements(const std::string& folder, std::string_view ending = {});

/// Private, with all parents that are missing. True when the folder is there.
bool MakeFolders(const std::string& path);

/// The part of a path before its last "/"; "." when there is none.
std::string FolderOf(const std::string& path);

/// True when the path may be deleted or written: it is absolute, has no "..", names no folder, and
/// its real folder lies in the home, data, log or temporary folder or in one that the host allowed.
bool welm_safe_path(const std::string& path);

/// A path as text, and the folders that the host gives.
class CFileName : public CStringT {
 public:
  using CStringT::CStringT;

  /// The text from the last "." of the file name, with or without it; empty when there is none.
  CStringT GetExtension(bool keepDot) const;
  CStringT GetFileNamePart() const;

  static CStringT GetQuroResourcePath();
  static constexpr int kDataFolder = 5;
  /// Empty for a kind that the host doesn't have. The flag asks for the folder to be made.
  static CStringT GetSpecialDirectory(int kind, int make);
};

/// The folder of logs and reports.
CStringT GetReportFullPath(int kind);

}  // namespace Welm
