#include "tests/support/web_service_process.h"

#include <signal.h>
#include <sys/prctl.h>
#include <sys/wait.h>
#include <unistd.h>

#include <stdexcept>

WebServiceProcess::WebServiceProcess(const std::function<void(WebService&)>& write_script) {
  CertificateAuthority::Trusted();  // of both processes
  int channel[2];
  if (pipe(channel) != 0) throw std::runtime_error("no pipe to a web service");
  m_process = fork();
  if (m_process == 0) {
    prctl(PR_SET_PDEATHSIG, SIGKILL);
    WebService service;
    service.KeepRequests(false);
    write_script(service);
    const std::string address = service.Url();
    if (write(channel[1], address.data(), address.size()) < 0) _exit(1);
    close(channel[1]);
    for (;;) pause();
  }
  close(channel[1]);
  char address[64];
  const ssize_t length = read(channel[0], address, sizeof address);
  close(channel[0]);
  if (length <= 0) throw std::runtime_error("the web service has not started");
  m_address.assign(address, size_t(length));
}

WebServiceProcess::~WebServiceProcess() {
  kill(m_process, SIGKILL);
  waitpid(m_process, nullptr, 0);
}
