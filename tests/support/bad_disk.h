// Files on a disk that fails when a test wants it to.
#pragma once

#include <fcntl.h>

#include <atomic>
#include <cerrno>

#include "tests/support/recording_files.h"

struct BadDisk : RecordingFiles {
  using RecordingFiles::RecordingFiles;

  int Open(const std::string& path, int flags, mode_t mode) override {
    const bool isToRead = (flags & O_ACCMODE) == O_RDONLY;
    if (canOpen || !isToRead) return RecordingFiles::Open(path, flags, mode);
    errno = EMFILE;
    return -1;
  }
  ssize_t Read(int fd, char* bytes, size_t length) override {
    return canRead ? RecordingFiles::Read(fd, bytes, length) : -1;
  }
  ssize_t Write(int fd, const char* bytes, size_t length) override {
    return RecordingFiles::Write(fd, bytes, std::min(length, mostAtOnce));
  }
  bool Rename(const std::string& from, const std::string& to) override {
    return canRename && RecordingFiles::Rename(from, to);
  }

  bool Sync(int fd) override { return canSync && RecordingFiles::Sync(fd); }

  bool canOpen = true, canRead = true, canSync = true;
  std::atomic<bool> canRename = true;  // may change while others write
  size_t mostAtOnce = SIZE_MAX;
};
