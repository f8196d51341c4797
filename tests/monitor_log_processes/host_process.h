// Host processes that share a data folder, log without pause and upload to a server of the test,
// while their clocks run a thousand times as fast.
#pragma once

#include <sys/types.h>

#include <string>

class HostProcess {
 public:
  /// A protected line for each title that it stores goes into a journal as soon as it is stored.
  HostProcess(const std::string& folder, const std::string& journal, int port);
  ~HostProcess() { Kill(); }
  HostProcess(HostProcess&& other) noexcept;
  HostProcess& operator=(HostProcess&& other) noexcept;

  void Kill();

 private:
  pid_t m_process = 0;
};

/// Under which host processes protect what they store.
constexpr char kLogSecret[] = "secret";
