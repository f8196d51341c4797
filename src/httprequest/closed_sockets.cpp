#include "httprequest/closed_sockets.h"

#include <linux/sockios.h>
#include <netinet/in.h>
#include <netinet/tcp.h>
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

/// 0 when this thread has none open there.
curl_socket_t SocketAt(int localPort) {
  const auto socket = std::ranges::find_if(
      openSockets, [&](curl_socket_t each) { return each && LocalPort(each) == localPort; });
  return socket == openSockets.end() ? 0 : *socket;
}

}  // namespace

void NoteSocket(curl_socket_t socket) {
  const auto place = std::ranges::find(openSockets, 0);
  if (place != openSockets.end()) *place = socket;
}

bool HasPeerLeft(int localPort) {
  pollfd look{.fd = SocketAt(localPort), .events = POLLRDHUP, .revents = 0};
  return look.fd && poll(&look, 1, 0) > 0;
}

bool IsPeerFull(int localPort) {
  const curl_socket_t socket = SocketAt(localPort);
  tcp_info info{};
  socklen_t size = sizeof info;
  int unsent = 0;
  if (!socket || getsockopt(socket, IPPROTO_TCP, TCP_INFO, &info, &size) != 0) return false;
  ioctl(socket, SIOCOUTQNSD, &unsent);
  const bool answers = info.tcpi_unacked == 0 && info.tcpi_probes < 2;  // one may get lost
  return answers && unsent > 0;
}

void SetLongestSilence(int localPort, std::chrono::milliseconds time) {
  const auto longest = unsigned(time.count());
  if (const curl_socket_t socket = SocketAt(localPort)) {
    setsockopt(socket, IPPROTO_TCP, TCP_USER_TIMEOUT, &longest, sizeof longest);
  }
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
