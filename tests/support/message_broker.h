// A real broker of messages: MQTT on WebSockets in the clear, and over TLS behind a web server.
#pragma once

#include <sys/types.h>

#include "tests/support/temp_folder.h"

class MessageBroker {
 public:
  MessageBroker();
  ~MessageBroker();
  MessageBroker(const MessageBroker&) = delete;

  std::string Url() const { return "ws://127.0.0.1:" + std::to_string(m_port) + "/mqtt"; }

  /// It dies at once, and comes back on the same port.
  void Kill();
  void Start();
  /// It keeps its connections, and says nothing more.
  void Freeze();

 private:
  TempFolder m_own;
  int m_port;
  pid_t m_process = 0;
};

class SecureBroker {
 public:
  /// A strange one shows a certificate that nobody trusts.
  explicit SecureBroker(bool isStrange = false);
  ~SecureBroker();
  SecureBroker(const SecureBroker&) = delete;

  std::string Url() const { return "wss://127.0.0.1:" + std::to_string(m_port) + "/mqtt"; }

 private:
  MessageBroker m_broker;
  TempFolder m_own;
  int m_port;
  pid_t m_process = 0;
};
