// The server's end of a WebSocket: it checks the handshake and speaks real frames.
#pragma once

#include "tests/support/http_message.h"

struct WebSocketFrame {
  int opcode = 0;  // 1 text, 2 binary, 8 close, 9 ping, 10 pong
  std::string payload = {};
  bool masked = false;

  /// As it travels. A masked frame is a client's.
  std::string Encode() const;
};

class WebSocketPeer {
 public:
  explicit WebSocketPeer(Stream& stream) : m_stream(stream) {}

  /// False when the client has gone or speaks no frames.
  bool Read(WebSocketFrame& frame);
  bool Write(const WebSocketFrame& frame) { return Write(frame.Encode()); }
  bool Write(const std::string& bytes) { return m_stream.Write(bytes); }

 private:
  bool Fill(size_t length);

  Stream& m_stream;
  std::string m_buffer;
};

/// The reply to an upgrade request: 101 and then `serve`, or 400 when the request is none.
ScriptedReply AcceptWebSocket(const ReceivedRequest& request,
                              std::function<void(WebSocketPeer&)> serve);
