// A proxy as companies run it: a real one, which lets nobody through without a login. It knows the
// way to "web.example", which is this machine.
#pragma once

#include <sys/types.h>

#include "tests/support/temp_folder.h"

class CompanyProxy {
 public:
  /// Knows the user "ann", whose password is "right".
  explicit CompanyProxy(bool asksForLogin = true);
  ~CompanyProxy();
  CompanyProxy(const CompanyProxy&) = delete;

  int Port() const { return m_port; }
  /// Takes connections, but says nothing until it wakes up.
  void FallAsleep();
  void WakeUp();

 private:
  TempFolder m_own;
  int m_port;
  pid_t m_process;
};
