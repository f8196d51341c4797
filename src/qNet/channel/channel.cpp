#include "qNet/channel/channel.h"

#include <utility>

#include "httprequest/transfer_log.h"
#include "platform/log.h"
#include "qNet/url_request_client.h"
#include "qNet/websocket_request.h"

namespace NV_webservice {
namespace {

constexpr int64_t kShortestKeepAlive = 30, kGrace = 15;
constexpr int64_t kConnectSeconds = 19, kCloseSeconds = 10;
constexpr int32_t kGoingAway = 1001, kMessageTooBig = 1009, kNoCode = -1;
constexpr int32_t kByChannel = 1;

bool HavePassed(int64_t seconds, Welm::TimeDelta since, Welm::TimeDelta now) {
  return (now - since).InSeconds() >= seconds;
}

}  // namespace

/// The request that opens the connection. It belongs to the request client, which may still call it
/// when the channel has gone.
class CWebSocketChannel::Connection final : public ConnectWebSocketRequest,
                                            public httprequest::IWebSocketConnectionCallback {
 public:
  explicit Connection(CWebSocketChannel& channel) : m_channel(&channel) { m_listener = this; }
  ~Connection() override {
    if (m_channel) m_channel->m_connection = nullptr;
  }

  void Leave() {
    m_channel = nullptr;
    if (m_sender) m_sender->Detach();
  }
  bool Send(std::string frame) {
    if (m_sender) m_sender->SendData(std::move(frame));
    return m_sender != nullptr;
  }
  void End() {
    if (m_sender) m_sender->CleanupConnection();
  }

 private:
  void OnConnected(httprequest::IWebSocketDataSender* sender) override {
    m_sender = sender;
    if (m_channel) m_channel->OnConnected();
  }
  void OnDataReceived(std::string bytes) override {
    if (m_channel) m_channel->OnDataReceived(std::move(bytes));
  }
  void OnDataSent(std::string frame, int32_t result) override {
    if (m_channel) m_channel->OnDataSent(frame, result);
  }
  void OnError(int32_t code) override {
    if (m_channel) m_channel->OnError(code);
  }
  void OnIdle() override {
    if (m_channel) m_channel->Tell([](IWebSocketSink& sink) { sink.OnReceiveIdle(); });
  }
  void OnRequestDone() override {
    if (m_channel) m_channel->OnConnectWebSocketRequestDone(m_curlCode);
  }

  CWebSocketChannel* m_channel;
  httprequest::IWebSocketDataSender* m_sender = nullptr;
};

CWebSocketChannel::CWebSocketChannel(const Client& client, IWebSocketSink& sink, const Text& url,
                                     bool isQuiet)
    : m_client(client),
      m_sink(&sink),
      m_url(url),
      m_isQuiet(isQuiet),
      m_keepAlive(kShortestKeepAlive) {}

bool CWebSocketChannel::TryConnect(const std::vector<Text>& headerLines) {
  if (m_state != kReady) return false;
  const auto connection = std::make_shared<Connection>(*this);
  connection->m_url = m_url;
  connection->m_includeQuery = m_isQuiet;
  connection->m_headerLines = headerLines;
  const bool isAccepted = m_client.opens->SendTypedRequest(connection.get(), 1) != 0;
  Welm::Log(Welm::LogLevel::Info,
            "[CWebSocketChannel::TryConnect] Emit request, URL: ", httprequest::MaskURL(m_url),
            " ID:", connection->m_requestId, " Success:", isAccepted);
  if (!isAccepted) return false;
  m_connection = connection.get();
  m_id = connection->m_requestId;
  m_state = kConnecting;
  m_connectStart = Welm::Time::Uptime();
  return true;
}

void CWebSocketChannel::Leave() {
  m_sink = nullptr;
  m_state = kFinished;
  if (!m_connection) return;
  std::exchange(m_connection, nullptr)->Leave();
  EndConnection();
}

/// Its end comes as OnConnectWebSocketRequestDone.
void CWebSocketChannel::EndConnection() {
  m_client.ends->CancelRequest(m_id, kByChannel);
}

void CWebSocketChannel::SetCloseCode(int32_t code) {
  if (m_closeCode == kNoCode) m_closeCode = code;
}

void CWebSocketChannel::SetKeepAlive(int64_t seconds) {
  m_keepAlive = std::max(seconds, kShortestKeepAlive);
}

// What leaves.

bool CWebSocketChannel::SendWebSocketFrame(int32_t opcode, std::string_view payload) {
  if (opcode >= kCloseFrame) {
    Welm::Log(Welm::LogLevel::Info, "[CWebSocketChannel::SendWebSocketFrame] ID: ", m_id,
              " State:", int(m_state), " opcode:", opcode, " length:", payload.size());
  }
  return m_connection && m_connection->Send(WriteFrame(opcode, payload));
}

bool CWebSocketChannel::SendIfOpen(int32_t opcode, std::string_view data) {
  return m_state == kOpen && SendWebSocketFrame(opcode, data);
}

void CWebSocketChannel::Close(int32_t code) {
  m_isClosedLocally = true;
  if (m_state != kConnecting && m_state != kOpen) return;
  SendWebSocketFrame(kCloseFrame, CloseCode(code));
  m_state = kClosing;
  m_closeStart = Welm::Time::Uptime();
  if (m_connection) m_connection->End();
}

// What arrives.

void CWebSocketChannel::OnConnected() {
  if (m_state == kClosing) return m_connection->End();  // the host has thought better of it
  m_state = kOpen;
  m_lastReceive = Welm::Time::Uptime();
  Tell([this](IWebSocketSink& sink) { sink.OnConnect(m_id, 0); });
}

void CWebSocketChannel::OnDataReceived(std::string bytes) {
  m_lastReceive = Welm::Time::Uptime();
  m_frames.Add(std::move(bytes));
  while (const auto frame = m_frames.Next()) OnFrame(*frame);
}

void CWebSocketChannel::OnFrame(const FrameReader::Frame& frame) {
  if (frame.refusal) {
    Welm::Log(Welm::LogLevel::Info, "[CWebSocketChannel::OnDataReceived] ID:", m_id, " ",
              frame.refusal, ": ", frame.length);
    if (frame.length >= kTooBig) GiveUp(kMessageTooBig);
    return;
  }
  switch (frame.opcode) {
    case kTextFrame:
    case kBinaryFrame:
      if (frame.payload.empty()) return;
      return Tell([&](IWebSocketSink& sink) {
        const std::string data(frame.payload);  // more may arrive meanwhile
        sink.OnData(m_id, data, frame.opcode);
      });
    case kCloseFrame:
      return OnCloseFrame(frame.payload);
    case kPingFrame:
      SendWebSocketFrame(kPongFrame, frame.payload);
      return;
    case kPongFrame:
      Welm::Log(Welm::LogLevel::Info,
                "[CWebSocketChannel::OnHeartBeat] receive pong frame, ID: ", m_id);
  }
}

void CWebSocketChannel::OnCloseFrame(std::string_view payload) {
  if (payload.size() >= 2) m_closeCode = uint8_t(payload[0]) << 8 | uint8_t(payload[1]);
  m_state = kClosing;
  m_closeStart = Welm::Time::Uptime();
  Welm::Log(Welm::LogLevel::Info, "[CWebSocketChannel::OnDataReceived] Got Close frame, ID: ", m_id,
            ", status code:", m_closeCode);
  if (payload.size() <= 2) return;
  Tell([&](IWebSocketSink& sink) { sink.OnCloseReason(m_id, payload.substr(2)); });
}

void CWebSocketChannel::OnDataSent(std::string_view frame, int32_t result) {
  if (result == 0 && m_isQuiet) m_lastReceive = Welm::Time::Uptime();
  const int32_t opcode = frame.front() & 0x0F;
  if (opcode != kTextFrame && opcode != kBinaryFrame) return;
  Tell([&](IWebSocketSink& sink) { sink.OnSendResult(m_id, result); });
}

void CWebSocketChannel::OnError(int32_t code) {
  m_state = m_state == kConnecting ? kRefused : kBroken;
  if (code) SetCloseCode(code);
  EndConnection();
}

void CWebSocketChannel::OnConnectWebSocketRequestDone(int32_t curlCode) {
  Welm::Log(Welm::LogLevel::Info,
            "[CWebSocketChannel::OnConnectWebSocketRequestDone] ChannelID:", m_id,
            " Error:", curlCode);
  if (curlCode) SetCloseCode(curlCode);
  const bool wasOpen = m_state != kConnecting && m_state != kRefused;
  m_state = kFinished;
  if (m_connection) std::exchange(m_connection, nullptr)->Leave();
  Tell([&](IWebSocketSink& sink) {
    if (wasOpen) {
      sink.OnClose(m_id, m_isClosedLocally ? 0 : m_closeCode);
    } else {
      sink.OnConnect(m_id, m_closeCode ? m_closeCode : kNoCode);
    }
  });
}

void CWebSocketChannel::GiveUp(int32_t code) {
  SetCloseCode(code);
  m_state = kClosing;
  EndConnection();
}

// What doesn't arrive in time.

void CWebSocketChannel::OnHeartBeat() {
  const Welm::TimeDelta now = Welm::Time::Uptime();
  if (m_state == kConnecting && HavePassed(kConnectSeconds + 1, m_connectStart, now)) {
    SetCloseCode(kGoingAway);
    m_connectStart = now;
    EndConnection();
  }
  if (m_state == kOpen) {
    if ((now - m_lastReceive).InSeconds() > m_keepAlive + kGrace) {
      GiveUp(kGoingAway);
    } else if (!m_isQuiet && (now - m_lastReceive).InSeconds() >= m_keepAlive &&
               (now - m_lastPing).InSeconds() >= m_keepAlive) {
      m_lastPing = now;
      SendWebSocketFrame(kPingFrame, {});
    }
  }
  if (m_closeStart && HavePassed(kCloseSeconds, *m_closeStart, now)) {
    SetCloseCode(kGoingAway);
    m_closeStart.reset();
    EndConnection();
  }
}

}  // namespace NV_webservice
