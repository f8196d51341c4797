#include "platform/host_port.h"

Welm::CStringT FormatHostPort(const Welm::CStringT& host, uint16_t port) {
  const bool isIPv6 = host.find(':') != host.npos;
  return (isIPv6 ? "[" + host + "]" : host) + ":" + std::to_string(port);
}
