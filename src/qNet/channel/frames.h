// The frames of a WebSocket, as the client sends and receives them (RFC 6455).
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

namespace NV_webservice {

enum WebSocketOpcode : int32_t {
  kTextFrame = 1,
  kBinaryFrame = 2,
  kCloseFrame = 8,
  kPingFrame = 9,
  kPongFrame = 10,
};

/// One whole message, masked.
std::string WriteFrame(int32_t opcode, std::string_view payload);

/// A close code as it travels.
std::string CloseCode(int32_t code);

constexpr uint64_t kTooBig = uint64_t(1) << 31;

/// Finds frames in bytes that arrive in any pieces.
class FrameReader {
 public:
  struct Frame {
    int32_t opcode = 0;
    std::string_view payload = {};  // until the next call
    const char* refusal = nullptr;  // why the frame is left out; then it has no payload
    uint64_t length = 0;            // of the payload; nothing is found behind one that is too big
  };

  void Add(std::string bytes);
  /// None until more bytes arrive.
  std::optional<Frame> Next();

 private:
  struct Head;
  std::optional<Head> ReadHead() const;

  std::string m_bytes;
  size_t m_next = 0;      // in these bytes
  uint64_t m_toSkip = 0;  // of a refused frame, and not here yet
};

}  // namespace NV_webservice
