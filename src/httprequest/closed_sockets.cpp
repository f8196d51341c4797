#include "httprequest/closed_sockets.h"

#include <linux/sockios.h>
#include <netinet/in.h>
#include <sys/ioctl.h>
#include <unistd.h>

#include <bitset>

namespace NV_webservice::httprequest {
namespace {

/// TLS says goodbye when it closes a connection, and no peer confirms that. A request is longer.
constexpr int kGoodbye = 100;

thread_local std::bitset<65536> unheard;  // by local port

uint16_t LocalPort(curl_socket_t socket) {
  sockaddr_in6 address{};  // IPv4 has the port at the same place
  socklen_t size = sizeof(address);
  getsockname(socket, reinterpret_cast<sockaddr*>(&address), &size);
  return ntohs(address.sin6_port);
}

}  // namespace

int CloseSocket(void*, curl_socket_t socket) {
  int unconfirmed = 0;
  const bool isKnown = ioctl(socket, SIOCOUTQ, &unconfirmed) == 0;
  unheard[LocalPort(socket)] = isKnown && unconfirmed > kGoodbye;
  return close(socket);
}

bool EndedUnheard(int localPort) {
  return unheard[uint16_t(localPort)];
}

}  // namespace NV_webservice::httprequest
