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
    bool operator==(const Login&) const = default;
  };

  /// Adds what was saved in an earlier run.
  void Load();
  /// Keeps them all on this device, encrypted, beside those that other processes have saved.
  void Save();

  std::optional<Login> Find(const Welm::CStringT& host, int32_t port) const;
  void Store(const Welm::CStringT& host, int32_t port, const Login& login);
  /// Forgets a login that the proxy has refused. False: there is a newer one, which may be tried.
  bool Forget(const Welm::CStringT& host, int32_t port, const Login& refused);

 private:
  struct Entry {
    Welm::CStringT host;
    int32_t port;
    Login login;
    bool isSaved = false;
    bool operator==(const Entry& other) const {
      return host == other.host && port == other.port && login == other.login;
    }
  };
  /// Takes what is stored now. Only what is newer here counts more.
  void Merge(const Welm::CStringT& stored);
  void Put(const Entry& entry);
  /// The count of entries when there is none.
  size_t IndexOf(const Welm::CStringT& host, int32_t port) const;

  mutable std::mutex m_mutex;
  std::vector<Entry> m_entries;  // in the order in which they came
  std::vector<Entry> m_refused;  // and yet others may save them
};

}  // namespace QuroProxy
