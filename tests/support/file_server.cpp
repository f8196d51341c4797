#include "tests/support/file_server.h"

#include <sys/prctl.h>
#include <sys/wait.h>
#include <unistd.h>

#include <chrono>
#include <csignal>
#include <filesystem>
#include <fstream>
#include <stdexcept>
#include <thread>

#include "tests/support/certificates.h"
#include "tests/support/loopback_server.h"

namespace {

std::string Settings(const std::string& own, const std::string& files, int tls_port,
                     int clear_port) {
  return "daemon off; master_process off; pid " + own + "/pid; error_log stderr crit;\n" +
         "events {}\n"
         "http {\n"
         "  access_log off; sendfile on; gzip_static on; default_type application/octet-stream;\n"
         "  types { image/png png; }\n"
         "  client_body_temp_path " +
         own + "/1; proxy_temp_path " + own +
         "/2;\n"
         "  fastcgi_temp_path " +
         own + "/3; uwsgi_temp_path " + own +
         "/4;\n"
         "  scgi_temp_path " +
         own +
         "/5;\n"
         "  server {\n"
         "    listen 127.0.0.1:" +
         std::to_string(tls_port) +
         " ssl http2;\n"
         "    listen 127.0.0.1:" +
         std::to_string(clear_port) +
         ";\n"
         "    ssl_certificate " +
         own +
         "/identity.pem;\n"
         "    ssl_certificate_key " +
         own +
         "/identity.pem;\n"
         "    root " +
         files +
         ";\n"
         "    client_max_body_size 0;\n"
         "    location /keep/ {\n"
         "      client_body_in_file_only on;\n"
         "      proxy_pass http://127.0.0.1:" +
         std::to_string(clear_port) +
         "/kept;\n"
         "    }\n"
         "    location /kept { add_header Quro-File-ID kept; return 200; }\n"
         "  }\n"
         "}\n";
}

}  // namespace

FileServer::FileServer() : m_tls_port(FreePort()), m_clear_port(FreePort()) {
  CertificateAuthority::Trusted().WriteIdentity({}, m_own / "identity.pem");
  const std::string settings = m_own / "settings";
  std::ofstream(settings) << Settings(m_own.Path(), m_files.Path(), m_tls_port, m_clear_port);

  std::string program = "nginx", option = "-c", file = settings;
  char* arguments[] = {program.data(), option.data(), file.data(), nullptr};
  m_process = fork();
  if (m_process == 0) {
    prctl(PR_SET_PDEATHSIG, SIGKILL);  // whoever reads a dead program's output would wait for nginx
    execvp(arguments[0], arguments);
    _exit(1);
  }
  for (int i = 0; i < 6000 && !ConnectToLoopback(m_clear_port); ++i) {
    if (waitpid(m_process, nullptr, WNOHANG) != 0) throw std::runtime_error("no nginx");
    std::this_thread::sleep_for(std::chrono::milliseconds(10));
  }
}

FileServer::~FileServer() {
  kill(m_process, SIGKILL);  // just before it waits for events, nginx misses other signals
  waitpid(m_process, nullptr, 0);
}

std::string FileServer::Kept() const {
  namespace fs = std::filesystem;
  fs::directory_entry last;
  for (const auto& file : fs::directory_iterator(m_own / "1")) {
    if (last.path() < file.path()) last = file;  // they are numbered
  }
  std::ifstream body(last.path(), std::ios::binary);
  return {std::istreambuf_iterator<char>(body), {}};
}

std::string FileServer::Url(const std::string& name, bool tls) const {
  return (tls ? "https://127.0.0.1:" + std::to_string(m_tls_port)
              : "http://127.0.0.1:" + std::to_string(m_clear_port)) +
         "/" + name;
}
