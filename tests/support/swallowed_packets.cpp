#include "tests/support/swallowed_packets.h"

#include <linux/filter.h>
#include <netinet/in.h>
#include <sys/socket.h>
#include <unistd.h>

#include <filesystem>
#include <string>
#include <vector>

namespace {

int PortOf(int socket) {
  sockaddr_storage address{};
  socklen_t length = sizeof address;
  if (getsockname(socket, reinterpret_cast<sockaddr*>(&address), &length) != 0) return 0;
  if (address.ss_family == AF_INET) {
    return ntohs(reinterpret_cast<const sockaddr_in&>(address).sin_port);
  }
  if (address.ss_family != AF_INET6) return 0;
  return ntohs(reinterpret_cast<const sockaddr_in6&>(address).sin6_port);
}

std::vector<int> SocketsOn(int port) {
  std::vector<int> sockets;
  for (const auto& entry : std::filesystem::directory_iterator("/proc/self/fd")) {
    const int descriptor = std::stoi(entry.path().filename());
    if (PortOf(descriptor) == port) sockets.push_back(descriptor);
  }
  return sockets;
}

bool IsListening(int socket) {
  int listens = 0;
  socklen_t length = sizeof listens;
  getsockopt(socket, SOL_SOCKET, SO_ACCEPTCONN, &listens, &length);
  return listens != 0;
}

bool Swallow(int socket) {
  sock_filter takeNothing{.code = BPF_RET | BPF_K, .k = 0};
  const sock_fprog program{.len = 1, .filter = &takeNothing};
  return setsockopt(socket, SOL_SOCKET, SO_ATTACH_FILTER, &program, sizeof program) == 0;
}

}  // namespace

bool SwallowedPackets::AreAllowed() {
  const int socket = ::socket(AF_INET, SOCK_STREAM, 0);
  const bool areAllowed = Swallow(socket);
  close(socket);
  return areAllowed;
}

SwallowedPackets::SwallowedPackets(int port, Which which) : m_port(port) {
  for (const int socket : SocketsOn(port)) {
    if (which == kOfOpenConnections && IsListening(socket)) continue;
    Swallow(socket);
  }
}

SwallowedPackets::~SwallowedPackets() {
  const int ignored = 0;
  for (const int socket : SocketsOn(m_port)) {
    setsockopt(socket, SOL_SOCKET, SO_DETACH_FILTER, &ignored, sizeof ignored);
  }
}
