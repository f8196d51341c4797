#include "qNet/channel/frames.h"

#include <algorithm>
#include <utility>

#include "crypto/core/hashes.h"

namespace NV_webservice {
namespace {

constexpr uint8_t kFinal = 0x80, kReserved = 0x70, kMasked = 0x80;
constexpr size_t kShortLength = 125;  // the longest that the second byte can say
constexpr uint8_t kTwoBytes = 126, kEightBytes = 127;
constexpr size_t kKeyLength = 4;

/// The most significant byte first.
std::string BigEndian(uint64_t number, size_t count) {
  std::string bytes(count, 0);
  for (size_t i = count; i-- > 0; number >>= 8) bytes[i] = char(number);
  return bytes;
}

uint64_t ReadBigEndian(std::string_view bytes) {
  uint64_t number = 0;
  for (const char byte : bytes) number = number << 8 | uint8_t(byte);
  return number;
}

void Mask(char* bytes, size_t length, std::string_view key) {
  for (size_t i = 0; i < length; ++i) bytes[i] ^= key[i % kKeyLength];
}

}  // namespace

std::string WriteFrame(int32_t opcode, std::string_view payload) {
  std::string frame(1, char(kFinal | (opcode & 0x0F)));
  if (payload.size() <= kShortLength) {
    frame += char(kMasked | payload.size());
  } else if (payload.size() <= UINT16_MAX) {
    frame += char(kMasked | kTwoBytes);
    frame += BigEndian(payload.size(), 2);
  } else {
    frame += char(kMasked | kEightBytes);
    frame += BigEndian(payload.size(), 8);
  }
  std::string key;
  crypto::RandomBytes(kKeyLength, key);
  key.resize(kKeyLength);
  frame += key;
  const size_t begin = frame.size();
  frame += payload;
  Mask(frame.data() + begin, payload.size(), key);
  return frame;
}

std::string CloseCode(int32_t code) {
  return BigEndian(uint32_t(code), 2);
}

struct FrameReader::Head {
  size_t size = 2;  // up to the payload
  uint64_t length = 0;
  std::string_view key = {};
  const char* refusal = nullptr;
};

void FrameReader::Add(std::string bytes) {
  const size_t skipped = std::min<uint64_t>(m_toSkip, bytes.size());
  m_toSkip -= skipped;
  if (m_next == m_bytes.size()) {
    m_bytes = std::move(bytes);
    m_next = skipped;
  } else {
    m_bytes.erase(0, std::exchange(m_next, 0));
    m_bytes += bytes;
  }
}

/// None until it is whole.
std::optional<FrameReader::Head> FrameReader::ReadHead() const {
  const std::string_view bytes = std::string_view(m_bytes).substr(m_next);
  if (bytes.size() < 2) return {};
  const uint8_t first = bytes[0], second = bytes[1];
  Head head{.length = uint8_t(second & ~kMasked)};
  const size_t lengthBytes = head.length == kTwoBytes ? 2 : head.length == kEightBytes ? 8 : 0;
  const size_t keyBytes = second & kMasked ? kKeyLength : 0;
  head.size += lengthBytes + keyBytes;
  if (bytes.size() < head.size) return {};
  if (lengthBytes) head.length = ReadBigEndian(bytes.substr(2, lengthBytes));
  head.key = bytes.substr(2 + lengthBytes, keyBytes);

  if (first & kReserved) {
    head.refusal = "WebSocket Frame ERROR: RSV1, RSV2, RSV3 MUST 0";
  } else if (!(first & kFinal)) {
    head.refusal = "ERROR: not final fragment message, fragment not support now!";
  } else if (lengthBytes == 2 && head.length <= kShortLength) {
    head.refusal = "invalid payload_len2";
  } else if (lengthBytes == 8 && head.length <= UINT16_MAX) {
    head.refusal = "Protocol Error. invalid payload_len4";
  } else if (head.length >= kTooBig) {
    head.refusal = "Message Too Big invalid payload_len5";
  }
  return head;
}

std::optional<FrameReader::Frame> FrameReader::Next() {
  const std::optional<Head> head = ReadHead();
  if (!head) return {};
  const size_t there = m_bytes.size() - m_next - head->size;
  Frame frame{.opcode = m_bytes[m_next] & 0x0F, .refusal = head->refusal, .length = head->length};
  if (head->refusal) {
    const size_t skipped = std::min<uint64_t>(head->length, there);
    m_toSkip = head->length - skipped;
    m_next += head->size + skipped;
    return frame;
  }
  if (head->length > there) return {};
  char* const payload = m_bytes.data() + m_next + head->size;
  if (!head->key.empty()) Mask(payload, head->length, head->key);
  m_next += head->size + head->length;
  frame.payload = {payload, size_t(head->length)};
  return frame;
}

}  // namespace NV_webservice
