// The logins for proxies, by host and port. Any thread may use them.
#pragma once

#include <mutex>
#include <optional>
#include <vector>

#include "proxy/proxy_server.h"

namespace QuroProxy {

class ProxyCredentials {
 public:
  struct Login {
    Welm::CStringT user, password;  // as they were typed
  };

  /// Adds what was saved in an earlier run.
  void Load();
  /// Keeps them all on this device, encrypted.
  void Save() const;

  std::optional<Login> Find(const Welm::CStringT& host, int32_t port) const;
  void Store(const Welm::CStringT& host, int32_t port, const Login& login);
  /// Forgets a login that the proxy has refused. False: there is a newer one, which may be tried.
  bool Forget(const Welm::CStringT& host, int32_t port, const Login& refused);

 private:
  struct Entry {
    Welm::CStringT host;
    int32_t port;
    Login login;
  };
  /// The count of entries when there is none.
  size_t IndexOf(const Welm::CStringT& host, int32_t port) const;

  mutable std::mutex m_mutex;
  std::vector<Entry> m_entries;  // in the order in which they came
};

}  // namespace QuroProxy
