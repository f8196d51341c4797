// WebSocket connections for the host. Each is a channel, known by the id that Open has given it.
#pragma once

#include <cstdint>
#include <string_view>

#include "platform/text.h"

/// What happens on a channel. All calls come on the host thread.
class IWebSocketSink {
 public:
  using Text = Welm::CStringT;

  virtual ~IWebSocketSink() = default;
  /// Once, unless the host closes the channel before. Not 0: there is no connection, and nothing
  /// else follows.
  virtual void OnConnect(const Text& channelId, int32_t result) = 0;
  /// Type 1: text; 2: bytes.
  virtual void OnData(const Text& channelId, std::string_view data, int32_t type) = 0;
  /// 0: a text or bytes have left.
  virtual void OnSendResult(const Text& /*channelId*/, int32_t /*result*/) {}
  /// Once, the last call. 0: the host has closed the channel; -1: nobody has said why it ended.
  virtual void OnClose(const Text& channelId, int32_t code) = 0;
  virtual void OnReceiveIdle() {}
  virtual void OnCloseReason(const Text& /*channelId*/, std::string_view /*reason*/) {}
};

class IWebSocketService {
 public:
  using Text = Welm::CStringT;

  virtual ~IWebSocketService() = default;
  /// A quiet channel sends no pings of its own, and lives as long as it sends. It tells the server
  /// the query of its URL. False: nothing was begun.
  virtual bool Open(const Text& url, Text& channelId, bool isQuiet) = 0;
  /// `code` is WebSocket's own, such as 1000 for a usual end.
  virtual void Close(const Text& channelId, int32_t code) = 0;
  /// False when the channel isn't open, or the text is empty.
  virtual bool SendText(const Text& channelId, std::string_view text) = 0;
  /// `opcode` is WebSocket's own. 1: text; 2: bytes; 9: ping.
  virtual bool Send(int32_t opcode, const Text& channelId, std::string_view data) = 0;
  /// After so many seconds of silence the channel asks whether somebody is there; at least 30.
  virtual void SetKeepAliveInterval(const Text& channelId, int64_t seconds) = 0;
};
