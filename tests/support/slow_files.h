// Files that tell when another thread is reading one, and may let it wait.
#pragma once

#include <atomic>
#include <thread>

#include "tests/support/recording_files.h"

struct SlowFiles : RecordingFiles {
  using RecordingFiles::RecordingFiles;

  ssize_t Read(int fd, char* bytes, size_t length) override {
    if (std::this_thread::get_id() != m_owner) {
      isRead = true;
      mayGoOn.wait(false);
    }
    return RecordingFiles::Read(fd, bytes, length);
  }
  void GoOn() {
    mayGoOn = true;
    mayGoOn.notify_all();
  }

  std::atomic<bool> isRead = false, mayGoOn = true;

 private:
  const std::thread::id m_owner = std::this_thread::get_id();
};
