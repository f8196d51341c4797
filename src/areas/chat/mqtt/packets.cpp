#include "areas/chat/mqtt/packets.h"

#include <utility>

#include "chat/mqtt_api.h"
#include "platform/guid.h"

namespace mqtt {
namespace {

constexpr uint8_t kUserProperty = 0x26;
constexpr uint8_t kContinues = 0x80;
constexpr size_t kLongestNumber = 4;
constexpr size_t kLongestPacket = (1 << 28) - 1, kTooLong = SIZE_MAX;
constexpr uint8_t kDeliveryBits = 0x06;

/// Seven bits in each byte, the lowest first.
std::string WriteVarInt(size_t number) {
  std::string bytes;
  do {
    const bool isLast = number < kContinues;
    bytes += char((number & 0x7F) | (isLast ? 0 : kContinues));
    number >>= 7;
  } while (number);
  return bytes;
}

class Writer {
 public:
  Writer& Byte(uint8_t byte) {
    m_bytes += char(byte);
    return *this;
  }
  Writer& Number(uint16_t number) { return Byte(number >> 8).Byte(uint8_t(number)); }
  Writer& String(std::string_view text) {
    m_isRefused |= text.size() > UINT16_MAX;
    return Number(uint16_t(text.size())).Bytes(text);
  }
  Writer& Bytes(std::string_view bytes) {
    m_bytes += bytes;
    return *this;
  }
  Writer& Property(std::string_view name, std::string_view value) {
    return Byte(kUserProperty).String(name).String(value);
  }
  Writer& Properties(const Writer& properties) {
    m_isRefused |= properties.m_isRefused;
    return Bytes(WriteVarInt(properties.m_bytes.size())).Bytes(properties.m_bytes);
  }

  std::string Finish(uint8_t first) const {
    if (m_isRefused || m_bytes.size() > kLongestPacket) return {};
    return char(first) + WriteVarInt(m_bytes.size()) + m_bytes;
  }

 private:
  std::string m_bytes;
  bool m_isRefused = false;
};

/// The server finds a packet in its log by this.
Writer MessageId() {
  return Writer().Property("messageId", Welm::WelmGUID().GetStr(0));
}

/// Reads past the end give zeros.
class Reader {
 public:
  explicit Reader(std::string_view bytes) : m_left(bytes) {}

  uint8_t Byte() {
    const std::string_view byte = Bytes(1);
    return byte.empty() ? 0 : byte[0];
  }
  uint16_t Number() {
    const uint8_t high = Byte();
    return high << 8 | Byte();
  }
  std::string_view Bytes(size_t count) {
    m_isShort |= count > m_left.size();
    const std::string_view bytes = m_isShort ? std::string_view() : m_left.substr(0, count);
    m_left.remove_prefix(bytes.size());
    return bytes;
  }
  std::string_view String() { return Bytes(Number()); }
  size_t VarInt() {
    size_t number = 0;
    for (size_t i = 0; i < kLongestNumber; ++i) {
      const uint8_t byte = Byte();
      number |= size_t(byte & 0x7F) << 7 * i;
      if (!(byte & kContinues)) return number;
    }
    return kTooLong;
  }
  void SkipProperties() { Bytes(VarInt()); }
  std::string_view Rest() { return Bytes(m_left.size()); }

  size_t Left() const { return m_left.size(); }
  bool IsShort() const { return m_isShort; }

 private:
  std::string_view m_left;
  bool m_isShort = false;
};

/// Whether a packet can begin so. Most kinds have no flags, which tells them from other texts.
bool IsPacket(uint8_t first) {
  if (first >> 4 == kPublish) return (first & kDeliveryBits) != kDeliveryBits;
  return first && !(first & 0x0F);
}

enum Finding { kFound, kOfNoInterest, kBroken };

Finding ReadPublish(Reader& reader, uint8_t flags, Packet& packet) {
  packet.topic = reader.String();
  if (flags & kDeliveryBits) packet.packetId = reader.Number();
  reader.SkipProperties();
  if (reader.IsShort()) return kBroken;
  packet.kind = reader.Byte();
  packet.sourceId = reader.String();
  packet.data = reader.Rest();
  return reader.IsShort() || packet.kind > kCompressed ? kOfNoInterest : kFound;
}

void ReadSubAck(Reader& reader, Packet& packet) {
  constexpr uint8_t kBestDelivery = 2;  // greater codes are refusals
  packet.packetId = reader.Number();
  reader.SkipProperties();
  packet.result = 0;
  for (const uint8_t code : reader.Rest()) {
    if (packet.result == 0 && code > kBestDelivery) packet.result = code;
  }
}

Finding ReadPacket(uint8_t first, Reader reader, Packet& packet) {
  const bool isEmpty = !reader.Left();
  packet.type = first >> 4;
  packet.result = kMqttNotSent;
  switch (packet.type) {
    case kConnAck:
      reader.Byte();
      if (!isEmpty) packet.result = reader.Byte();
      return kFound;
    case kPublish:
      return ReadPublish(reader, first & 0x0F, packet);
    case kPubAck:
      packet.packetId = reader.Number();
      packet.result = isEmpty ? kMqttMalformedReply : 0;
      return kFound;
    case kSubAck:
      packet.result = kMqttMalformedReply;
      if (!isEmpty) ReadSubAck(reader, packet);
      return kFound;
    case kUnsubAck:
      return kFound;
    case kPingResp:
      packet.result = 0;
      return kFound;
    case kDisconnect:
      packet.result = reader.Byte();
      return kFound;
  }
  return kOfNoInterest;
}

}  // namespace

std::string WriteConnect(const ConnectData& data) {
  constexpr uint8_t kConnect = 0x10, kVersion = 5, kCleanStart = 2;
  Writer properties = MessageId();
  properties.Property("token", data.token.View());
  if (!data.clientType.empty()) properties.Property("clientType", data.clientType);
  if (!data.userAgent.empty()) properties.Property("user_agent", data.userAgent);
  return Writer()
      .String("MQTT")
      .Byte(kVersion)
      .Byte(kCleanStart)
      .Number(data.keepAlive)
      .Properties(properties)
      .String(data.clientId)
      .Finish(kConnect);
}

std::string WritePublish(const Text& topic, const Text& sourceId, int32_t kind,
                         std::string_view data) {
  Writer packet;
  packet.String(topic).Properties(MessageId()).Byte(uint8_t(kind));
  if (kind == kWithSource || kind == kCompressed) packet.String(sourceId);
  return packet.Bytes(data).Finish(kPublish << 4);
}

std::string WriteSubscribe(uint16_t packetId, const std::vector<Text>& topics) {
  constexpr uint8_t kSubscribe = 0x82, kNoOptions = 0;
  Writer packet;
  packet.Number(packetId).Properties(MessageId());
  for (const Text& topic : topics) packet.String(topic).Byte(kNoOptions);
  return packet.Finish(kSubscribe);
}

std::string WriteUnsubscribe(uint16_t packetId, const std::vector<Text>& topics) {
  constexpr uint8_t kUnsubscribe = 0xA2;
  Writer packet;
  packet.Number(packetId).Properties({});
  for (const Text& topic : topics) packet.String(topic);
  return packet.Finish(kUnsubscribe);
}

std::string WritePing() {
  return Writer().Finish(0xC0);
}

std::string WriteDisconnect() {
  return Writer().Finish(kDisconnect << 4);
}

void PacketReader::Add(std::string_view bytes) {
  m_bytes.erase(0, std::exchange(m_next, 0));
  m_bytes += bytes;
}

std::optional<Packet> PacketReader::Next() {
  while (!m_isBroken && m_next < m_bytes.size()) {
    const std::string_view bytes = std::string_view(m_bytes).substr(m_next);
    Reader reader(bytes);
    const uint8_t first = reader.Byte();
    const size_t length = reader.VarInt();
    m_isBroken = !IsPacket(first) || length == kTooLong;
    if (m_isBroken || reader.IsShort() || reader.Left() < length) return {};
    const std::string_view body = reader.Bytes(length);
    m_next += bytes.size() - reader.Left();
    Packet packet;
    const Finding finding = ReadPacket(first, Reader(body), packet);
    if (finding == kFound) return packet;
    m_isBroken = finding == kBroken;
  }
  return {};
}

}  // namespace mqtt
