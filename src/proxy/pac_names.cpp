#include "proxy/pac_names.h"

#include <arpa/inet.h>
#include <sys/socket.h>
#include <unistd.h>

namespace QuroProxy {
namespace {

constexpr auto kKeptFor = Welm::TimeDelta::FromSeconds(60);
constexpr size_t kMostAnswers = 1000;
constexpr size_t kLongestName = 253;
constexpr auto kLeastTime = std::chrono::milliseconds(500);

Welm::CStringT ToText(const in_addr& address) {
  char text[INET_ADDRSTRLEN];
  return inet_ntop(AF_INET, &address, text, sizeof text) ? text : "";
}

}  // namespace

const char* PacNames::Resolve(const Welm::CStringT& host, const Deadline& deadline) {
  if (host.empty() || host.size() > kLongestName) return nullptr;
  const Welm::Time now = Welm::Time::Now();
  const auto known = m_answers.find(host);
  const bool isFresh =
      known != m_answers.end() && now >= known->second.time && now - known->second.time < kKeptFor;
  if (!isFresh) {
    // With less time, silence would say nothing about the host.
    if (deadline.Left() < kLeastTime) return nullptr;
    if (m_answers.size() >= kMostAnswers) m_answers.clear();
    const auto addresses = LookUpAddresses(host, AF_INET, deadline);
    m_answers[host] = {addresses.empty() ? Welm::CStringT() : addresses.front(), now};
  }
  const Welm::CStringT& address = m_answers[host].address;
  return address.empty() ? nullptr : address.c_str();
}

const char* PacNames::GetOwnAddress() {
  // No packet leaves: the system only says which way it would take.
  sockaddr_in somewhere{};
  somewhere.sin_family = AF_INET;
  somewhere.sin_port = htons(53);
  inet_pton(AF_INET, "192.0.2.1", &somewhere.sin_addr);
  sockaddr_in own{};
  own.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
  const int socket = ::socket(AF_INET, SOCK_DGRAM | SOCK_CLOEXEC, 0);
  if (connect(socket, reinterpret_cast<sockaddr*>(&somewhere), sizeof somewhere) == 0) {
    socklen_t length = sizeof own;
    getsockname(socket, reinterpret_cast<sockaddr*>(&own), &length);
  }
  if (socket >= 0) close(socket);
  m_ownAddress = ToText(own.sin_addr);
  return m_ownAddress.c_str();
}

}  // namespace QuroProxy
