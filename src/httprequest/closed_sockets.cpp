#include "httprequest/closed_sockets.h"

#include <linux/sockios.h>
#include <netinet/in.h>
#include <poll.h>
#include <sys/ioctl.h>
#include <unistd.h>

#include <algorithm>
#include <array>
#include <bitset>

namespace NV_webservice::httprequest {
namespace {

/// TLS says goodbye when it closes a connection, and no peer confirms that. A request is longer.
constexpr int kGoodbye = 100;

thread_local std::bitset<65536> unheard;  // by local port
// Without a destructor, since some are closed when the process ends. 0: none.
thread_local std::array<curl_socket_t, 512> openSockets;

uint16_t LocalPort(curl_socket_t socket) {
  sockaddr_in6 address{};  // IPv4 has the port at the same place
  socklen_t size = sizeof(address);
  getsockname(socket, reinterpret_cast<sockaddr*>(&address), &size);
  return ntohs(address.sin6_port);
}

}  // namespace

void NoteSocket(curl_socket_t socket) {
  const auto place = std::ranges::find(openSockets, 0);
  if (place != openSockets.end()) *place = socket;
}

bool HasPeerLeft(int localPort) {
  const auto socket = std::ranges::find_if(
      openSockets, [&](curl_socket_t each) { return each && LocalPort(each) == localPort; });
  if (socket == openSockets.end()) return false;
  pollfd look{.fd = *socket, .events = POLLRDHUP, .revents = 0};
  return poll(&look, 1, 0) > 0;
}

int CloseSocket(void*, curl_socket_t socket) {
  std::ranges::replace(openSockets, socket, 0);
  int unconfirmed = 0;
  const bool isKnown = ioctl(socket, SIOCOUTQ, &unconfirmed) == 0;
  unheard[LocalPort(socket)] = isKnown && unconfirmed > kGoodbye;
  return close(socket);
}

bool EndedUnheard(int localPort) {
  return unheard[uint16_t(localPort)];
}

}  // namespace NV_webservice::httprequest
