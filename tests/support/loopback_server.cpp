#include "tests/support/loopback_server.h"

#include <netinet/in.h>
#include <netinet/tcp.h>
#include <poll.h>
#include <signal.h>
#include <sys/socket.h>
#include <unistd.h>

#include <stdexcept>

namespace {

constexpr int kAnyPort = 0;

[[maybe_unused]] const bool g_forgotten = (ForgetProxiesOfMachine(), true);

/// The address of a port on 127.0.0.1 or ::1.
class Loopback {
 public:
  Loopback(int family, int port) : m_family(family) {
    if (family == AF_INET) {
      m_v4.sin_family = AF_INET;
      m_v4.sin_port = htons(uint16_t(port));
      m_v4.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
    } else {
      m_v6.sin6_family = AF_INET6;
      m_v6.sin6_port = htons(uint16_t(port));
      m_v6.sin6_addr = in6addr_loopback;
    }
  }
  const sockaddr* Get() const {
    return m_family == AF_INET ? reinterpret_cast<const sockaddr*>(&m_v4)
                               : reinterpret_cast<const sockaddr*>(&m_v6);
  }
  socklen_t Size() const { return m_family == AF_INET ? sizeof(m_v4) : sizeof(m_v6); }

 private:
  int m_family;
  sockaddr_in m_v4{};
  sockaddr_in6 m_v6{};
};

/// A socket that listens there, or -1.
int ListenOn(int family, int port) {
  const int listener = socket(family, SOCK_STREAM | SOCK_CLOEXEC, 0);
  const int yes = 1;
  if (family == AF_INET6) {
    setsockopt(listener, IPPROTO_IPV6, IPV6_V6ONLY, &yes, sizeof(yes));
  }
  const Loopback address(family, port);
  if (bind(listener, address.Get(), address.Size()) == 0 && listen(listener, SOMAXCONN) == 0) {
    return listener;
  }
  if (listener >= 0) close(listener);
  return -1;
}

int PortOf(int listener) {
  sockaddr_in address{};
  socklen_t size = sizeof(address);
  getsockname(listener, reinterpret_cast<sockaddr*>(&address), &size);
  return ntohs(address.sin_port);
}

/// Both sides send small pieces and wait for each other.
void SendAtOnce(int socket) {
  const int yes = 1;
  setsockopt(socket, IPPROTO_TCP, TCP_NODELAY, &yes, sizeof(yes));
}

}  // namespace

void ForgetProxiesOfMachine() {
  for (const char* name : {"http_proxy", "https_proxy", "HTTPS_PROXY", "all_proxy", "ALL_PROXY",
                           "no_proxy", "NO_PROXY"}) {
    unsetenv(name);
  }
}

Stream::Stream(int socket, int number) : m_socket(socket), m_number(number) {
  SendAtOnce(socket);
}

Stream::~Stream() {
  SSL_free(m_tls);
  close(m_socket);
}

bool Stream::Accept(SSL_CTX* context) {
  constexpr char kHandshake = 0x16;
  char first = 0;
  if (recv(m_socket, &first, 1, MSG_PEEK) != 1) return false;
  if (first != kHandshake) return true;
  m_tls = SSL_new(context);
  SSL_set_fd(m_tls, m_socket);
  return SSL_accept(m_tls) == 1;
}

size_t Stream::Read(char* bytes, size_t size) {
  const auto got = m_tls ? SSL_read(m_tls, bytes, int(size)) : recv(m_socket, bytes, size, 0);
  return got > 0 ? size_t(got) : 0;
}

bool Stream::Write(std::string_view bytes) {
  while (!bytes.empty()) {
    const int part = int(std::min<size_t>(bytes.size(), 1 << 20));
    const auto sent = m_tls ? SSL_write(m_tls, bytes.data(), part)
                            : send(m_socket, bytes.data(), size_t(part), MSG_NOSIGNAL);
    if (sent <= 0) return false;
    bytes.remove_prefix(size_t(sent));
  }
  return true;
}

bool Stream::Pause(int milliseconds) {
  pollfd gone{m_socket, POLLRDHUP, 0};
  return poll(&gone, 1, milliseconds) == 0;
}

void Stream::Close() {
  if (m_tls) SSL_shutdown(m_tls);
  shutdown(m_socket, SHUT_RDWR);
}

void Stream::Reset() {
  const sockaddr nobody{.sa_family = AF_UNSPEC, .sa_data = {}};
  connect(m_socket, &nobody, sizeof(nobody));
}

void Stream::Relay(Stream& other) {
  Stream* const sides[2] = {this, &other};
  char buffer[16384];
  for (;;) {
    pollfd ready[2] = {{m_socket, POLLIN, 0}, {other.m_socket, POLLIN, 0}};
    // What TLS has already taken from the socket doesn't show there.
    for (int i : {0, 1}) {
      if (sides[i]->m_tls && SSL_pending(sides[i]->m_tls) > 0) ready[i].revents = POLLIN;
    }
    if (!ready[0].revents && !ready[1].revents && poll(ready, 2, -1) <= 0) return;
    for (int i : {0, 1}) {
      if (!ready[i].revents) continue;
      const size_t got = sides[i]->Read(buffer, sizeof(buffer));
      if (got == 0 || !sides[1 - i]->Write({buffer, got})) return;
    }
  }
}

LoopbackServer::LoopbackServer(const ServerIdentity& identity, Serve serve)
    : m_context(CertificateAuthority::Trusted().ServerContext(identity)),
      m_serve(std::move(serve)) {
  Listen();
  m_acceptor = std::thread(&LoopbackServer::AcceptAll, this);
}

LoopbackServer::~LoopbackServer() {
  m_stopping = true;
  for (int listener : m_listeners) shutdown(listener, SHUT_RDWR);
  m_acceptor.join();
  for (int listener : m_listeners) {
    if (listener >= 0) close(listener);
  }
  // A connection closes its socket only when the list lets go of it.
  for (auto& connection : m_connections) shutdown(connection.stream.m_socket, SHUT_RDWR);
  for (auto& connection : m_connections) connection.thread.join();
}

void LoopbackServer::Listen() {
  // The port that is free on one address may be taken on the other.
  for (int attempt = 0; attempt < 100; ++attempt) {
    m_listeners[0] = ListenOn(AF_INET, kAnyPort);
    if (m_listeners[0] < 0) break;
    m_port = PortOf(m_listeners[0]);
    m_listeners[1] = ListenOn(AF_INET6, m_port);
    if (m_listeners[1] >= 0 || errno != EADDRINUSE) return;  // some machines have no ::1
    close(m_listeners[0]);
  }
  throw std::runtime_error("no free port on loopback");
}

void LoopbackServer::AcceptAll() {
  int count = 0;
  while (!m_stopping) {
    pollfd ready[2] = {{m_listeners[0], POLLIN, 0}, {m_listeners[1], POLLIN, 0}};
    poll(ready, 2, -1);
    for (const pollfd& listener : ready) {
      if (!(listener.revents & POLLIN)) continue;
      const int socket = accept4(listener.fd, nullptr, nullptr, SOCK_CLOEXEC);
      if (socket < 0) continue;
      m_connections.remove_if([](Connection& c) {
        const bool done = c.done;
        if (done) c.thread.join();
        return done;
      });
      Connection& connection = m_connections.emplace_back(socket, ++count);
      connection.thread = std::thread(&LoopbackServer::Run, this, std::ref(connection));
    }
  }
}

void LoopbackServer::Run(Connection& connection) {
  // OpenSSL writes to sockets that clients have closed.
  sigset_t broken_pipe;
  sigemptyset(&broken_pipe);
  sigaddset(&broken_pipe, SIGPIPE);
  pthread_sigmask(SIG_BLOCK, &broken_pipe, nullptr);

  Stream& stream = connection.stream;
  if (stream.Accept(m_context.get())) m_serve(stream);
  stream.Close();
  connection.done = true;
}

std::unique_ptr<Stream> ConnectToLoopback(int port) {
  const Loopback address(AF_INET, port);
  const int connected = socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0);
  if (connect(connected, address.Get(), address.Size()) == 0) {
    return std::make_unique<Stream>(connected, 0);
  }
  close(connected);
  return nullptr;
}

int FreePort() {
  const int socket = ::socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0);  // keeps the port
  const int yes = 1;
  setsockopt(socket, SOL_SOCKET, SO_REUSEADDR, &yes, sizeof yes);
  sockaddr_in address{};
  address.sin_family = AF_INET;
  address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
  socklen_t length = sizeof address;
  bind(socket, reinterpret_cast<sockaddr*>(&address), length);
  getsockname(socket, reinterpret_cast<sockaddr*>(&address), &length);
  return ntohs(address.sin_port);
}
