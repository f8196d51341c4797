#include "tests/support/company_proxy.h"

#include <spawn.h>
#include <sys/wait.h>
#include <unistd.h>

#include <chrono>
#include <csignal>
#include <fstream>
#include <stdexcept>
#include <thread>

#include "tests/support/loopback_server.h"

CompanyProxy::CompanyProxy(bool asksForLogin) : m_port(FreePort()) {
  // Started by root, the proxy goes on as somebody else, who has to read this.
  std::filesystem::permissions(m_own.Path(), std::filesystem::perms(0755));
  std::ofstream(m_own / "logins") << "ann:$1$x$r8uFV7MgnblRPqVnTyHea.\n";
  std::ofstream(m_own / "hosts") << "127.0.0.1 web.example\n";
  const std::string settings = m_own / "settings";
  std::ofstream(settings) << "http_port 127.0.0.1:" << std::to_string(m_port)
                          << "\npid_filename none\ncache deny all\ncache_log /dev/null\n"
                             "access_log none\nnetdb_filename none\npinger_enable off\n"
                             "visible_hostname localhost\n"
                             "shutdown_lifetime 0 seconds\ncoredump_dir "
                          << m_own.Path().string()
                          << "\nauth_param basic program /usr/lib/squid/basic_ncsa_auth "
                          << m_own / "logins"
                          << "\nauth_param basic children 1 startup=1\n"
                             "acl known proxy_auth REQUIRED\n"
                             "http_access allow "
                          << (asksForLogin ? "known" : "all")
                          << "\nhttp_access deny all\nhosts_file " << m_own / "hosts"
                          << "\n";

  // Its shared memory is known to the whole machine by the service's name.
  std::string program = "squid", options = "-Nf", file = settings;
  std::string naming = "-n", name = "test" + std::to_string(m_port);
  char* arguments[] = {program.data(), naming.data(), name.data(),
                       options.data(), file.data(),   nullptr};
  if (posix_spawnp(&m_process, "squid", nullptr, nullptr, arguments, environ) != 0) {
    throw std::runtime_error("no squid");
  }
  for (int i = 0; i < 6000 && !ConnectToLoopback(m_port); ++i) {
    std::this_thread::sleep_for(std::chrono::milliseconds(10));
  }
}

CompanyProxy::~CompanyProxy() {
  kill(m_process, SIGTERM);
  waitpid(m_process, nullptr, 0);
}

void CompanyProxy::FallAsleep() {
  kill(m_process, SIGSTOP);
}

void CompanyProxy::WakeUp() {
  kill(m_process, SIGCONT);
}
