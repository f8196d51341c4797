#include "tests/support/websocket_peer.h"

#include <openssl/evp.h>

namespace {

constexpr char kMask[] = {0x12, 0x34, 0x56, 0x78};

std::string Masked(std::string payload, const char* mask) {
  for (size_t i = 0; i < payload.size(); ++i) payload[i] ^= mask[i % 4];
  return payload;
}

/// What proves to the client that the server has understood its key.
std::string AcceptText(const std::string& key) {
  const std::string text = key + "258EAFA5-E914-47DA-95CA-C5AB0DC85B11";
  unsigned char digest[EVP_MAX_MD_SIZE], encoded[64];
  unsigned length = 0;
  EVP_Digest(text.data(), text.size(), digest, &length, EVP_sha1(), nullptr);
  const int count = EVP_EncodeBlock(encoded, digest, int(length));
  return {reinterpret_cast<char*>(encoded), size_t(count)};
}

}  // namespace

std::string WebSocketFrame::Encode() const {
  const int long_form = payload.size() < 126 ? 0 : payload.size() < 65'536 ? 2 : 8;
  std::string bytes(1, char(0x80 | opcode));
  bytes += char((masked ? 0x80 : 0) | (long_form == 0   ? payload.size()
                                       : long_form == 2 ? 126
                                                        : 127));
  for (int i = long_form - 1; i >= 0; --i) bytes += char(payload.size() >> (8 * i));
  if (!masked) return bytes + payload;
  return bytes.append(kMask, 4) + Masked(payload, kMask);
}

bool WebSocketPeer::Fill(size_t length) {
  char bytes[16'384];
  while (m_buffer.size() < length) {
    const size_t count = m_stream.Read(bytes, sizeof bytes);
    if (count == 0) return false;
    m_buffer.append(bytes, count);
  }
  return true;
}

bool WebSocketPeer::Read(WebSocketFrame& frame) {
  if (!Fill(2) || (m_buffer[0] & 0xF0) != 0x80) return false;
  const int short_length = m_buffer[1] & 0x7F;
  const size_t long_form = short_length == 126 ? 2 : short_length == 127 ? 8 : 0;
  frame.opcode = m_buffer[0] & 0x0F;
  frame.masked = (m_buffer[1] & 0x80) != 0;

  const size_t header = 2 + long_form + (frame.masked ? 4 : 0);
  if (!Fill(header)) return false;
  size_t length = long_form ? 0 : size_t(short_length);
  for (size_t i = 0; i < long_form; ++i) length = length << 8 | uint8_t(m_buffer[2 + i]);
  if (!Fill(header + length)) return false;

  frame.payload = m_buffer.substr(header, length);
  if (frame.masked) frame.payload = Masked(frame.payload, m_buffer.data() + header - 4);
  m_buffer.erase(0, header + length);
  return true;
}

ScriptedReply AcceptWebSocket(const ReceivedRequest& request,
                              std::function<void(WebSocketPeer&)> serve) {
  const std::string key = request.Header("Sec-WebSocket-Key");
  if (request.method != "GET" || request.Header("Upgrade") != "websocket" || key.size() != 24 ||
      request.Header("Sec-WebSocket-Version") != "13") {
    return {.status = 400};
  }
  return {.status = 101,
          .headers = {"Upgrade: websocket", "Connection: Upgrade",
                      "Sec-WebSocket-Accept: " + AcceptText(key)},
          .then = [serve = std::move(serve)](Stream& stream) {
            WebSocketPeer peer(stream);
            serve(peer);
          }};
}
