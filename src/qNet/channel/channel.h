// One WebSocket connection: speaks its frames, asks whether the other side is still there, and
// gives it up when it isn't. Everything happens on the host thread.
#pragma once

#include <optional>

#include "chat/websocket_api.h"
#include "httprequest/websocket_interfaces.h"
#include "platform/time.h"
#include "qNet/channel/frames.h"

class IBaseRequestRunner;
namespace qNet {
class IUrlRequestRunner;
}

namespace NV_webservice {

class CWebSocketChannel {
 public:
  using Text = Welm::CStringT;

  enum State { kReady, kConnecting, kOpen, kClosing, kBroken, kRefused, kFinished };

  /// Both are the request client: it opens connections, and ends them.
  struct Client {
    IBaseRequestRunner* opens;
    qNet::IUrlRequestRunner* ends;
  };

  CWebSocketChannel(const Client& client, IWebSocketSink& sink, const Text& url,
                    bool isQuiet = false);
  /// The connection ends, and nobody hears of it.
  ~CWebSocketChannel() { Leave(); }
  CWebSocketChannel(const CWebSocketChannel&) = delete;

  bool TryConnect(const std::vector<Text>& headerLines = {});
  bool SendIfOpen(int32_t opcode, std::string_view data);
  void Close(int32_t code);
  /// The connection goes on, and nobody hears of it.
  void DropSink() { m_sink = nullptr; }
  /// From here on the channel is silent; it may still be in one of its own calls.
  void Leave();
  void OnHeartBeat();

  const Text& Id() const { return m_id; }
  State GetState() const { return m_state; }
  /// The channel may be deleted: it has ended, and its sink is in none of its calls.
  bool IsOver() const { return m_state == kFinished && m_calls == 0; }
  void SetKeepAlive(int64_t seconds);

 private:
  class Connection;

  // What the connection tells.
  void OnConnected();
  void OnDataReceived(std::string bytes);
  void OnDataSent(std::string_view frame, int32_t result);
  void OnError(int32_t code);
  void OnConnectWebSocketRequestDone(int32_t curlCode);

  void OnFrame(const FrameReader::Frame& frame);
  void OnCloseFrame(std::string_view payload);
  bool SendWebSocketFrame(int32_t opcode, std::string_view payload);
  void EndConnection();
  void GiveUp(int32_t code);
  void SetCloseCode(int32_t code);
  /// tell([&](IWebSocketSink& sink) …), unless there is none any more.
  template <class Call>
  void Tell(Call call) {
    if (!m_sink) return;
    ++m_calls;
    call(*m_sink);
    --m_calls;
  }

  const Client m_client;
  IWebSocketSink* m_sink;
  const Text m_url;
  const bool m_isQuiet;
  Text m_id;
  State m_state = kReady;
  Connection* m_connection = nullptr;  // lives as long as its request
  FrameReader m_frames;
  int64_t m_keepAlive;  // seconds
  Welm::TimeDelta m_lastPing, m_lastReceive, m_connectStart;
  std::optional<Welm::TimeDelta> m_closeStart;  // nothing: not under way
  int32_t m_closeCode = -1;
  bool m_isClosedLocally = false;
  int m_calls = 0;  // under way; the host may tick meanwhile
};

}  // namespace NV_webservice
