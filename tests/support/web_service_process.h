// The web service in a process of its own, so that a benchmark measures only its client.
#pragma once

#include <sys/types.h>

#include "tests/support/web_service.h"

class WebServiceProcess {
 public:
  /// Writes the script there. Make the object while this process has one thread only.
  explicit WebServiceProcess(const std::function<void(WebService&)>& write_script);
  ~WebServiceProcess();
  WebServiceProcess(const WebServiceProcess&) = delete;
  WebServiceProcess& operator=(const WebServiceProcess&) = delete;

  std::string Url(const std::string& path = "") const { return m_address + path; }

 private:
  pid_t m_process;
  std::string m_address;
};
