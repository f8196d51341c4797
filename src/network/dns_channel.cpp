#include "network/dns_channel.h"

#include <arpa/inet.h>

#include <algorithm>

#include "platform/deployment.h"

namespace {

/// Lives until the module is unloaded, since the library isn't set up by several threads at once.
struct Library {
  const int code = ares_library_init(ARES_LIB_INIT_ALL);
  ~Library() {
    if (code == ARES_SUCCESS) ares_library_cleanup();
  }
};

Welm::CStringT ServersOfDeployment() {
  Welm::CStringT servers;
  for (const Welm::CStringT& server : Welm::DeploymentList("network", "dns_servers")) {
    if (!servers.empty()) servers += ',';
    servers += server;
  }
  return servers;
}

struct Question {
  bool isAnswered = false;
  std::vector<Welm::CStringT> addresses;
};

Welm::CStringT ToText(const sockaddr* address) {
  char text[INET6_ADDRSTRLEN] = "";
  if (address->sa_family == AF_INET) {
    inet_ntop(AF_INET, &reinterpret_cast<const sockaddr_in*>(address)->sin_addr, text, sizeof text);
  } else {
    inet_ntop(AF_INET6, &reinterpret_cast<const sockaddr_in6*>(address)->sin6_addr, text,
              sizeof text);
  }
  return text;
}

void OnAddresses(void* context, int /*status*/, int /*timeouts*/, ares_addrinfo* found) {
  auto& question = *static_cast<Question*>(context);
  question.isAnswered = true;
  if (!found) return;
  for (const ares_addrinfo_node* node = found->nodes; node; node = node->ai_next) {
    question.addresses.push_back(ToText(node->ai_addr));
  }
  ares_freeaddrinfo(found);
}

/// For which sockets the library waits, and for what.
void NoteSocket(void* list, ares_socket_t socket, int isReader, int isWriter) {
  auto& sockets = *static_cast<std::vector<pollfd>*>(list);
  std::erase_if(sockets, [&](const pollfd& other) { return other.fd == socket; });
  const int wanted = (isReader ? POLLIN : 0) | (isWriter ? POLLOUT : 0);
  if (wanted) sockets.push_back({socket, short(wanted), 0});
}

}  // namespace

DnsChannel::DnsChannel(Patience patience) {
  static const Library library;
  if (!Check("ares_library_init", library.code)) return;

  ares_options options{};
  options.timeout = patience.firstWaitMs;
  options.tries = patience.rounds;
  options.sock_state_cb = NoteSocket;
  options.sock_state_cb_data = &m_sockets;
  constexpr int kSet = ARES_OPT_TIMEOUTMS | ARES_OPT_TRIES | ARES_OPT_SOCK_STATE_CB;
  ares_channel channel = nullptr;
  if (!Check("ares_init", ares_init_options(&channel, &options, kSet))) return;
  m_channel = channel;

  const Welm::CStringT servers = ServersOfDeployment();
  if (servers.empty()) return;
  if (!Check("ares_set_servers_ports_csv",
             ares_set_servers_ports_csv(m_channel, servers.c_str()))) {
    ares_destroy(m_channel);
    m_channel = nullptr;
  }
}

DnsChannel::~DnsChannel() {
  if (m_channel) ares_destroy(m_channel);
}

bool DnsChannel::Check(const char* step, int code) {
  if (code == ARES_SUCCESS) return true;
  m_error.Format("%s error: [%d] %s", step, code, ares_strerror(code));
  return false;
}

void DnsChannel::Process(int longestMs) {
  std::vector<pollfd> polled = m_sockets;  // which changes meanwhile
  timeval longest{longestMs / 1000, longestMs % 1000 * 1000}, next;
  const timeval* const wait = ares_timeout(m_channel, &longest, &next);
  const int waitMs = int(wait->tv_sec * 1000 + (wait->tv_usec + 999) / 1000);
  if (poll(polled.data(), polled.size(), std::min(waitMs, longestMs)) > 0) {
    for (const auto& [socket, wanted, happened] : polled) {
      if (!happened) continue;
      ares_process_fd(m_channel, happened & ~POLLOUT ? socket : ARES_SOCKET_BAD,
                      happened & POLLOUT ? socket : ARES_SOCKET_BAD);
    }
  }
  ares_process_fd(m_channel, ARES_SOCKET_BAD, ARES_SOCKET_BAD);  // time-outs
}

std::chrono::milliseconds Deadline::Left() const {
  using std::chrono::milliseconds;
  if (stop.stop_requested()) return milliseconds(0);
  return std::max(std::chrono::ceil<milliseconds>(time - std::chrono::steady_clock::now()),
                  milliseconds(0));
}

std::vector<Welm::CStringT> LookUpAddresses(const Welm::CStringT& host, int family,
                                            const Deadline& deadline) {
  constexpr DnsChannel::Patience kPatience{400, 3};
  constexpr auto kLookAround = std::chrono::milliseconds(100);  // for a stop
  in_addr address;
  const bool isAddress = inet_pton(AF_INET, host.c_str(), &address) == 1;
  if (isAddress && family != AF_INET6) return {host};  // the library would ask a server as well
  Question question;  // outlives the channel, which may still answer it
  DnsChannel channel(kPatience);
  if (!channel.Get()) return {};
  ares_addrinfo_hints hints{};
  hints.ai_family = family;
  ares_getaddrinfo(channel.Get(), host.c_str(), nullptr, &hints, OnAddresses, &question);
  while (!question.isAnswered && deadline.Left().count()) {
    channel.Process(int(std::min(deadline.Left(), kLookAround).count()));
  }
  return question.addresses;
}
