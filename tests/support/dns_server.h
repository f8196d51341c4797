// A DNS server on loopback. Deployments name it: {"network": {"dns_servers": ["127.0.0.1:port"]}}
#pragma once

#include <atomic>
#include <map>
#include <mutex>
#include <string>
#include <thread>
#include <vector>

class DnsServer {
 public:
  DnsServer();
  ~DnsServer();
  DnsServer(const DnsServer&) = delete;

  /// False when this machine doesn't allow one: its tests have to be skipped.
  explicit operator bool() const { return m_port != 0; }
  std::string Address() const { return "127.0.0.1:" + std::to_string(m_port); }
  /// The whole text of a deployment file that names this server.
  std::string Deployment() const;

  /// Whatever isn't known doesn't exist.
  void SetTexts(const std::string& domain, std::vector<std::string> texts);
  void SetAddress(const std::string& domain, const std::string& address);
  /// So many queries get no answer from now on.
  void Drop(int count) { m_dropped = count; }

  /// The names that were asked for, lost queries included.
  std::vector<std::string> Queries() const;

 private:
  void Serve();
  std::string Answer(const std::string& query);

  int m_socket, m_port = 0;
  std::atomic<bool> m_stopping = false;
  std::atomic<int> m_dropped = 0;
  mutable std::mutex m_mutex;  // guards the three below
  std::map<std::string, std::vector<std::string>> m_texts;
  std::map<std::string, std::string> m_addresses;  // four bytes each
  std::vector<std::string> m_queries;
  std::thread m_thread;
};
