/*
 * Starts the program LOG_HOST as a child and owns it until Kill, which also waits for its end, so
 * that no zombie stays and the process is surely gone on return.
 */
#include "tests/monitor_log_processes/host_process.h"

#include <signal.h>
#include <spawn.h>
#include <sys/wait.h>
#include <unistd.h>

#include <stdexcept>
#include <utility>

HostProcess::HostProcess(const std::string& folder, const std::string& journal, int port) {
  std::string arguments[] = {LOG_HOST, folder, journal, std::to_string(port)};
  char* argv[] = {arguments[0].data(), arguments[1].data(), arguments[2].data(),
                  arguments[3].data(), nullptr};
  if (posix_spawn(&m_process, LOG_HOST, nullptr, nullptr, argv, environ)) {
    throw std::runtime_error("no host process");
  }
}

HostProcess::HostProcess(HostProcess&& other) noexcept
    : m_process(std::exchange(other.m_process, 0)) {}

// The swap hands the old process to the other object, whose destructor kills it.
HostProcess& HostProcess::operator=(HostProcess&& other) noexcept {
  std::swap(m_process, other.m_process);
  return *this;
}

void HostProcess::Kill() {
  if (!m_process) return;
  kill(m_process, SIGKILL);
  // Zeroing the number makes a second Kill do nothing.
  waitpid(std::exchange(m_process, 0), nullptr, 0);
}
