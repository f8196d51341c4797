// An HTTP proxy for tests: tunnels (CONNECT) and plain requests, with logins and refusals. Whatever
// host a client names, the proxy goes to that port of this machine.
#pragma once

#include <mutex>

#include "tests/support/http_message.h"

struct ProxyScript {
  std::string login;  // "user:password"; empty lets everybody through
  /// What a client without the login is offered. Only Basic can succeed.
  std::vector<std::string> challenges = {"Basic realm=\"proxy\""};
  int refusal = 0;      // a status for every request that has the login, such as 403 or 502
  bool silent = false;  // takes connections and never answers
};

class ScriptedProxy {
 public:
  explicit ScriptedProxy(ProxyScript script = {}, const ServerIdentity& identity = {
                                                      .names = {"proxy.example", "127.0.0.1"}});

  int Port() const { return m_server.Port(); }
  /// "http://127.0.0.1:<port>"; with "https" the way to the proxy is under TLS, too.
  std::string Url(const std::string& scheme = "http") const;

  void Change(ProxyScript script);
  std::vector<ReceivedRequest> Requests() const;

 private:
  void Serve(Stream& client);
  void Tunnel(Stream& client, const ReceivedRequest& request);
  void Forward(Stream& client, const ReceivedRequest& request);

  mutable std::mutex m_mutex;  // guards script and requests
  ProxyScript m_script;
  std::vector<ReceivedRequest> m_requests;
  LoopbackServer m_server;
};
