#include "network/network_interfaces.h"

#include <ifaddrs.h>
#include <linux/rtnetlink.h>
#include <net/if.h>
#include <netinet/in.h>
#include <sys/socket.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <cstring>
#include <utility>

namespace {

/// Whether the address leads out of the machine, and farther than its own cable.
bool LeadsOut(std::string_view address) {
  if (address.size() == sizeof(in_addr)) {
    return address[0] != 127 && !address.starts_with("\xA9\xFE");
  }
  in6_addr bytes;
  if (address.size() != sizeof bytes) return false;
  memcpy(&bytes, address.data(), sizeof bytes);
  return !IN6_IS_ADDR_LOOPBACK(&bytes) && !IN6_IS_ADDR_LINKLOCAL(&bytes);
}

std::string_view BytesOf(const sockaddr* address) {
  const int family = address ? address->sa_family : AF_UNSPEC;
  if (family == AF_INET) {
    const in_addr& ip = reinterpret_cast<const sockaddr_in*>(address)->sin_addr;
    return {reinterpret_cast<const char*>(&ip), sizeof ip};
  }
  if (family == AF_INET6) {
    const in6_addr& ip = reinterpret_cast<const sockaddr_in6*>(address)->sin6_addr;
    return {reinterpret_cast<const char*>(&ip), sizeof ip};
  }
  return {};
}

bool IsRunning(unsigned flags) {
  return flags & IFF_UP && flags & IFF_RUNNING;
}

std::string_view Attribute(const rtattr* first, int length, int type) {
  for (const rtattr* each = first; RTA_OK(each, length); each = RTA_NEXT(each, length)) {
    if (each->rta_type == type) return {static_cast<char*>(RTA_DATA(each)), RTA_PAYLOAD(each)};
  }
  return {};
}

}  // namespace

bool NetworkInterfaces::Open() {
  if (m_socket >= 0) return true;
  m_socket = socket(AF_NETLINK, SOCK_RAW | SOCK_NONBLOCK | SOCK_CLOEXEC, NETLINK_ROUTE);
  sockaddr_nl groups{};
  groups.nl_family = AF_NETLINK;
  groups.nl_groups = RTMGRP_LINK | RTMGRP_IPV4_IFADDR | RTMGRP_IPV6_IFADDR;
  if (m_socket < 0 || bind(m_socket, reinterpret_cast<sockaddr*>(&groups), sizeof groups) != 0) {
    Close();
    return false;
  }
  ReadAll();
  std::vector<Change> known;
  FindChanges(known);
  return true;
}

void NetworkInterfaces::Close() {
  if (m_socket >= 0) close(std::exchange(m_socket, -1));
}

void NetworkInterfaces::ReadAll() {
  m_interfaces.clear();
  ifaddrs* first = nullptr;
  if (getifaddrs(&first) != 0) return;
  for (const ifaddrs* each = first; each; each = each->ifa_next) {
    Interface& interface = m_interfaces[int(if_nametoindex(each->ifa_name))];
    interface.name = each->ifa_name;
    interface.isRunning = IsRunning(each->ifa_flags);
    interface.addresses.emplace(BytesOf(each->ifa_addr));
  }
  freeifaddrs(first);
}

void NetworkInterfaces::Apply(const nlmsghdr& message) {
  void* const body = NLMSG_DATA(&message);
  const auto* const link = static_cast<ifinfomsg*>(body);
  const auto* const entry = static_cast<ifaddrmsg*>(body);
  switch (message.nlmsg_type) {
    case RTM_DELLINK:
      // With another family it has only left a bridge.
      if (link->ifi_family == AF_UNSPEC) m_interfaces.erase(link->ifi_index);
      break;
    case RTM_NEWLINK: {
      Interface& interface = m_interfaces[link->ifi_index];
      interface.isRunning = IsRunning(link->ifi_flags);
      const auto name = Attribute(IFLA_RTA(link), int(IFLA_PAYLOAD(&message)), IFLA_IFNAME);
      if (!name.empty()) interface.name = name.substr(0, name.find('\0'));
      break;
    }
    case RTM_NEWADDR:
    case RTM_DELADDR: {
      const int length = int(IFA_PAYLOAD(&message));
      // On a line between two machines the other one is the "address".
      std::string_view address = Attribute(IFA_RTA(entry), length, IFA_LOCAL);
      if (address.empty()) address = Attribute(IFA_RTA(entry), length, IFA_ADDRESS);
      auto& addresses = m_interfaces[int(entry->ifa_index)].addresses;
      if (message.nlmsg_type == RTM_NEWADDR) {
        addresses.emplace(address);
      } else {
        addresses.erase(std::string(address));
      }
    }
  }
}

void NetworkInterfaces::FindChanges(std::vector<Change>& changes) {
  Usable usable;
  for (const auto& [number, interface] : m_interfaces) {
    if (!interface.isRunning) continue;
    for (const std::string& address : interface.addresses) {
      if (LeadsOut(address)) usable[interface.name].insert(address);
    }
  }
  std::vector<Usable::value_type> differences;
  std::ranges::set_symmetric_difference(m_usable, usable, std::back_inserter(differences));
  std::set<std::string> names;
  for (const auto& [name, addresses] : differences) names.insert(name);
  for (const std::string& name : names) changes.push_back({name, !usable.empty()});
  m_usable = std::move(usable);
}

std::vector<NetworkInterfaces::Change> NetworkInterfaces::TakeChanges() {
  std::vector<Change> changes;
  alignas(nlmsghdr) char buffer[16384];
  bool isIncomplete = false;
  while (m_socket >= 0) {
    const ssize_t received = recv(m_socket, buffer, sizeof buffer, 0);
    if (received < 0 && errno == ENOBUFS) {  // there was more than the kernel keeps for us
      isIncomplete = true;
      continue;
    }
    if (received <= 0) break;
    int left = int(received);
    for (auto* message = reinterpret_cast<nlmsghdr*>(buffer); NLMSG_OK(message, unsigned(left));
         message = NLMSG_NEXT(message, left)) {
      Apply(*message);
      FindChanges(changes);
    }
  }
  if (isIncomplete) {  // and what was kept is older than the present state
    ReadAll();
    FindChanges(changes);
  }
  return changes;
}
