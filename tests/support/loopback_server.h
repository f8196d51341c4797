// A server on 127.0.0.1 and ::1 under one free port, with a thread for each connection. A client
// chooses by its first byte whether it speaks TLS or in the clear.
#pragma once

#include <atomic>
#include <functional>
#include <list>
#include <string_view>
#include <thread>

#include "tests/support/certificates.h"

/// One accepted connection. It ends when the serving function returns.
class Stream {
 public:
  Stream(int socket, int number);
  ~Stream();
  Stream(const Stream&) = delete;
  Stream& operator=(const Stream&) = delete;

  /// Takes a client that begins with a TLS handshake through it; false when that fails.
  bool Accept(SSL_CTX* context);

  /// Up to `size` bytes, as soon as there are any; 0 when no more will come.
  size_t Read(char* bytes, size_t size);
  bool Write(std::string_view bytes);

  /// Waits; false as soon as the client has gone or the server stops. -1 waits for just that.
  bool Pause(int milliseconds);

  /// Ends the connection before the serving function returns.
  void Close();
  /// The same without a farewell, as when the machine breaks down.
  void Reset();

  /// Passes bytes both ways until one side ends.
  void Relay(Stream& other);

  int Number() const { return m_number; }  // connections are counted from 1
  bool IsTls() const { return m_tls != nullptr; }

 private:
  friend class LoopbackServer;
  int m_socket;
  int m_number;
  SSL* m_tls = nullptr;
};

class LoopbackServer {
 public:
  using Serve = std::function<void(Stream&)>;

  LoopbackServer(const ServerIdentity& identity, Serve serve);
  ~LoopbackServer();

  int Port() const { return m_port; }

 private:
  struct Connection {
    Connection(int socket, int number) : stream(socket, number) {}

    Stream stream;
    std::atomic<bool> done = false;
    std::thread thread;
  };

  void Listen();
  void AcceptAll();
  void Run(Connection& connection);

  OpensslPtr<SSL_CTX> m_context;
  Serve m_serve;
  int m_port = 0;
  int m_listeners[2] = {-1, -1};
  std::atomic<bool> m_stopping = false;
  std::list<Connection> m_connections;  // the acceptor's, until it has ended
  std::thread m_acceptor;
};

/// Of the environment: they know no way to these servers. Also done before any test begins.
void ForgetProxiesOfMachine();

/// A port on which nobody listens. Nobody else is given it while this process lives, but a server
/// that is told to can listen there.
int FreePort();

/// A connection to a port of this machine; null when nobody listens there.
std::unique_ptr<Stream> ConnectToLoopback(int port);
