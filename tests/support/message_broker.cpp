#include "tests/support/message_broker.h"

#include <fcntl.h>
#include <spawn.h>
#include <sys/wait.h>
#include <unistd.h>

#include <chrono>
#include <csignal>
#include <fstream>
#include <stdexcept>
#include <thread>

#include "tests/support/certificates.h"
#include "tests/support/loopback_server.h"

namespace {

/// Returns when the program listens there.
pid_t Run(std::string program, std::string settings, int port) {
  pid_t process = 0;
  posix_spawn_file_actions_t quiet;  // it would complain about its user
  posix_spawn_file_actions_init(&quiet);
  posix_spawn_file_actions_addopen(&quiet, STDERR_FILENO, "/dev/null", O_WRONLY, 0);
  std::string option = "-c";
  char* arguments[] = {program.data(), option.data(), settings.data(), nullptr};
  const int error = posix_spawnp(&process, program.c_str(), &quiet, nullptr, arguments, environ);
  posix_spawn_file_actions_destroy(&quiet);
  if (error != 0) throw std::runtime_error("no " + program);
  for (int i = 0; i < 6000 && !ConnectToLoopback(port); ++i) {
    std::this_thread::sleep_for(std::chrono::milliseconds(10));
  }
  return process;
}

void End(pid_t process, int signal) {
  kill(process, signal);
  waitpid(process, nullptr, 0);
}

}  // namespace

/// The program doesn't start without an ordinary listener.
MessageBroker::MessageBroker() : m_port(FreePort()) {
  std::ofstream(m_own / "settings")
      << "user root\nallow_anonymous true\nlog_dest none\nlistener " << std::to_string(FreePort())
      << " 127.0.0.1\nlistener " << std::to_string(m_port) << "\nprotocol websockets\n";
  Start();
}

MessageBroker::~MessageBroker() {
  Kill();
}

void MessageBroker::Start() {
  m_process = Run("mosquitto", m_own / "settings", m_port);
}

void MessageBroker::Kill() {
  End(m_process, SIGKILL);
}

void MessageBroker::Freeze() {
  kill(m_process, SIGSTOP);
}

SecureBroker::SecureBroker(bool isStrange) : m_port(FreePort()) {
  const std::string identity = m_own / "identity.pem";
  if (isStrange) {
    CertificateAuthority(m_own.Path()).WriteIdentity({}, identity);
  } else {
    CertificateAuthority::Trusted().WriteIdentity({}, identity);
  }
  const std::string own = m_own.Path();
  const std::string address = m_broker.Url().substr(sizeof "ws://" - 1);
  std::ofstream(m_own / "settings")
      << "daemon off; master_process off; pid " << own << "/pid; error_log stderr crit;\n"
      << "events {}\nhttp {\n  access_log off; client_body_temp_path " << own
      << "/1; proxy_temp_path " << own << "/2;\n  fastcgi_temp_path " << own
      << "/3; uwsgi_temp_path " << own << "/4; scgi_temp_path " << own << "/5;\n"
      << "  server {\n    listen 127.0.0.1:" << std::to_string(m_port)
      << " ssl;\n    ssl_certificate " << identity << ";\n    ssl_certificate_key " << identity
      << ";\n    location /mqtt {\n"
      << "      proxy_pass http://" << address << ";\n      proxy_http_version 1.1;\n"
      << "      proxy_set_header Upgrade $http_upgrade;\n"
      << "      proxy_set_header Connection upgrade;\n    }\n  }\n}\n";
  m_process = Run("nginx", m_own / "settings", m_port);
}

SecureBroker::~SecureBroker() {
  End(m_process, SIGTERM);
}
