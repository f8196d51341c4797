#include "tests/support/dns_server.h"

#include <arpa/inet.h>
#include <arpa/nameser.h>
#include <poll.h>
#include <sys/socket.h>
#include <unistd.h>

#include <cstring>

namespace {

constexpr size_t kHeader = 12;

std::string Short(int number) {
  return {char(number >> 8), char(number)};
}

std::string Record(int type, const std::string& data) {
  const std::string name = Short(0xC000 | kHeader);  // that of the question
  return name + Short(type) + Short(ns_c_in) + Short(0) + Short(60) + Short(int(data.size())) +
         data;
}

}  // namespace

DnsServer::DnsServer() : m_socket(socket(AF_INET, SOCK_DGRAM | SOCK_CLOEXEC, 0)) {
  sockaddr_in address{};
  address.sin_family = AF_INET;
  address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
  socklen_t length = sizeof address;
  if (bind(m_socket, reinterpret_cast<sockaddr*>(&address), length) != 0) return;
  getsockname(m_socket, reinterpret_cast<sockaddr*>(&address), &length);
  m_port = ntohs(address.sin_port);
  m_thread = std::thread([this] { Serve(); });
}

DnsServer::~DnsServer() {
  m_stopping = true;
  if (m_thread.joinable()) m_thread.join();
  if (m_socket >= 0) close(m_socket);
}

std::string DnsServer::Deployment() const {
  return R"({"network": {"dns_servers": [")" + Address() + R"("]}})";
}

void DnsServer::SetTexts(const std::string& domain, std::vector<std::string> texts) {
  const std::lock_guard lock(m_mutex);
  m_texts[domain] = std::move(texts);
}

void DnsServer::SetAddress(const std::string& domain, const std::string& address) {
  in_addr bytes{};
  inet_pton(AF_INET, address.c_str(), &bytes);
  const std::lock_guard lock(m_mutex);
  m_addresses[domain].assign(reinterpret_cast<const char*>(&bytes), sizeof bytes);
}

std::vector<std::string> DnsServer::Queries() const {
  const std::lock_guard lock(m_mutex);
  return m_queries;
}

void DnsServer::Serve() {
  while (!m_stopping) {
    pollfd waiting{m_socket, POLLIN, 0};
    if (poll(&waiting, 1, 20) <= 0) continue;
    char query[512];
    sockaddr_in client{};
    socklen_t length = sizeof client;
    auto* const address = reinterpret_cast<sockaddr*>(&client);
    const ssize_t size = recvfrom(m_socket, query, sizeof query, 0, address, &length);
    if (size <= ssize_t(kHeader)) continue;
    const std::string answer = Answer({query, size_t(size)});
    if (m_dropped > 0) {
      --m_dropped;
    } else {
      sendto(m_socket, answer.data(), answer.size(), 0, address, length);
    }
  }
}

std::string DnsServer::Answer(const std::string& query) {
  std::string name;
  size_t at = kHeader;
  while (at < query.size() && query[at]) {
    const auto label = size_t(uint8_t(query[at]));
    name += (name.empty() ? "" : ".") + query.substr(at + 1, label);
    at += label + 1;
  }
  const size_t end = at + 5;  // type and class follow the name's last zero
  if (end > query.size()) return {};
  const int type = uint8_t(query[at + 2]);

  const std::lock_guard lock(m_mutex);
  m_queries.push_back(name);
  std::string records;
  int count = 0;
  if (type == ns_t_txt && m_texts.count(name)) {
    std::string texts;
    for (const std::string& text : m_texts[name]) texts += char(text.size()) + text;
    records = Record(ns_t_txt, texts);
    count = 1;
  } else if (type == ns_t_a && m_addresses.count(name)) {
    records = Record(ns_t_a, m_addresses[name]);
    count = 1;
  }
  const bool isKnown = m_texts.count(name) || m_addresses.count(name);
  const int flags = 0x8180 | (isKnown ? ns_r_noerror : ns_r_nxdomain);
  return query.substr(0, 2) + Short(flags) + Short(1) + Short(count) + Short(0) + Short(0) +
         query.substr(kHeader, end - kHeader) + records;
}
