#include "httprequest/closed_sockets.h"

#include <linux/sockios.h>
#include <netinet/in.h>
#include <sys/ioctl.h>
#include <unistd.h>

#include <set>

namespace NV_webservice::httprequest {
namespace {

/// TLS says goodbye when it closes a connection, and no peer confirms that. A request is longer.
constexpr int kGoodbye = 100;

thread_local std::set<int> unheard;  // local ports

int LocalPort(curl_socket_t socket) {
  sockaddr_in6 address{};  // IPv4 has the port at the same place
  socklen_t size = sizeof(address);
  getsockname(socket, reinterpret_cast<sockaddr*>(&address), &size);
  return ntohs(address.sin6_port);
}

}  // namespace

int CloseSocket(void*, curl_socket_t socket) {
  int unconfirmed = 0;
  const bool isKnown = ioctl(socket, SIOCOUTQ, &unconfirmed) == 0;
  const int port = LocalPort(socket);
  if (isKnown && unconfirmed > kGoodbye) {
    unheard.insert(port);
  } else {
    unheard.erase(port);
  }
  return close(socket);
}

bool EndedUnheard(int localPort) {
  return unheard.contains(localPort);
}

}  // namespace NV_webservice::httprequest
