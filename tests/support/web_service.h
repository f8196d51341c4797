// The web service that tests talk to: real HTTPS on loopback, with replies from a script.
#pragma once

#include <map>
#include <mutex>

#include "tests/support/http_message.h"

class WebService {
 public:
  using Answer = std::function<ScriptedReply(const ReceivedRequest&)>;

  explicit WebService(const ServerIdentity& identity = {});

  int Port() const { return m_server.Port(); }
  /// "https://127.0.0.1:<port>" and the path, which begins with "/".
  std::string Url(std::string_view path = "") const;

  /// What a path answers. An empty path stands for all that have no script; without one they get
  /// status 404. `answer` runs on the connection's thread.
  void On(const std::string& path, Answer answer);
  void On(const std::string& path, ScriptedReply reply);
  /// One reply after the other; the last one stays.
  void InTurn(const std::string& path, std::vector<ScriptedReply> replies);

  /// All requests, or those of one path, in the order in which they came.
  std::vector<ReceivedRequest> Requests(const std::string& path = "") const;
  void KeepRequests(bool keep) { m_keep = keep; }

 private:
  void Serve(Stream& stream);
  Answer Find(const std::string& path) const;

  mutable std::mutex m_mutex;  // guards script and requests
  std::map<std::string, Answer> m_script;
  std::vector<ReceivedRequest> m_requests;
  std::atomic<bool> m_keep = true;
  LoopbackServer m_server;
};
