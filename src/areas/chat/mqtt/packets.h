// The packets of MQTT 5, as far as the client speaks it: nothing is delivered twice or kept by the
// server, and of the properties only those of the user are sent.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "platform/text.h"

namespace mqtt {

using Text = Welm::CStringT;

enum PacketType : int32_t {
  kConnAck = 2,
  kPublish = 3,
  kPubAck = 4,
  kSubAck = 9,
  kUnsubAck = 11,
  kPingResp = 13,
  kDisconnect = 14,
};

/// How the data of a message is wrapped.
enum PayloadKind : int32_t { kPlain = 0, kWithSource = 1, kCompressed = 2 };

class PacketIds {
 public:
  /// Never 0.
  uint16_t Next() { return m_last = m_last == UINT16_MAX ? 1 : m_last + 1; }

 private:
  uint16_t m_last = 0;
};

struct ConnectData {
  Text clientId;
  Welm::CSensitiveStringT token;
  Text clientType;
  Text userAgent;
  uint8_t keepAlive;  // seconds
};

// Packets that leave. Empty: one of the texts is longer than the protocol can say.

std::string WriteConnect(const ConnectData& data);
std::string WritePublish(const Text& topic, const Text& sourceId, int32_t kind,
                         std::string_view data);
std::string WriteSubscribe(uint16_t packetId, const std::vector<Text>& topics);
std::string WriteUnsubscribe(uint16_t packetId, const std::vector<Text>& topics);
std::string WritePing();
std::string WriteDisconnect();

struct Packet {
  int32_t type = 0;
  int32_t result = 0;
  int32_t packetId = 0;

  // Of a message.
  Text topic = {};
  Text sourceId = {};
  int32_t kind = kPlain;
  std::string_view data = {};  // until the next call of the reader
};

/// Finds packets in bytes that arrive in any pieces.
class PacketReader {
 public:
  void Add(std::string_view bytes);
  /// None until more bytes arrive. Packets of no interest are left out.
  std::optional<Packet> Next();
  /// What has come is no packet, so nobody knows where the next one begins.
  bool IsBroken() const { return m_isBroken; }

 private:
  std::string m_bytes;
  size_t m_next = 0;
  bool m_isBroken = false;
};

}  // namespace mqtt
