// The connection over which the server pushes messages.
#pragma once

#include <cstdint>
#include <string_view>
#include <vector>

#include "platform/text.h"

enum MQTTResult : int32_t {
  kMqttNotSent = 128,
  kMqttMalformedReply = 129,
  kMqttNoConnection = 136,
};

/// Codes are those of the protocol, besides the ones above.
class IMQTTServiceSink {
 public:
  using Text = Welm::CStringT;

  virtual ~IMQTTServiceSink() = default;
  virtual void OnConnAck(int32_t code) = 0;
  /// The reason that the server has given; 0 when there was none.
  virtual void OnDisconnected(int32_t code) = 0;
  virtual void OnPubAck(int32_t /*code*/, int32_t /*packetId*/) {}
  virtual void OnSubAck(int32_t code, int32_t packetId) = 0;
  /// The code is always 128, and the id 0.
  virtual void OnUnsubAck(int32_t /*code*/, int32_t /*packetId*/) {}
  virtual void OnMessage(const Text& sourceId, bool hasSourceId, std::string_view data,
                         const Text& topic) = 0;
};

class IMQTTService {
 public:
  using Text = Welm::CStringT;

  virtual ~IMQTTService() = default;
  /// One connection at a time, over a WebSocket ("wss://…"; with "ws://…" the token stays at home).
  /// False: nothing was begun. Within OnDisconnected and OnConnAck the last connection is still
  /// there, and after a refusal until the server ends it, so connect again with a later tick.
  virtual bool Connect(const Text& url, const Text& clientId,
                       const Welm::CSensitiveStringT& token) = 0;
  /// Takes leave; the server ends the connection.
  virtual bool Disconnect() = 0;
  /// Kind 0: the data alone; 1: with the source id, and compressed when it is long. 0: sent.
  virtual int32_t Publish(const Text& topic, const Text& sourceId, int32_t kind,
                          std::string_view data) = 0;
  /// The id under which the answer comes, or kMqttNotSent.
  virtual int32_t Subscribe(const std::vector<Text>& topics) = 0;
  virtual int32_t Unsubscribe(const std::vector<Text>& topics) = 0;
};
