// The transport of one WebSocket connection: libcurl opens it, and from then on the module moves
// its bytes itself.
#pragma once

#include <curl/curl.h>

#include <atomic>
#include <functional>
#include <string>
#include <vector>

#include "httprequest/posted_queue.h"
#include "httprequest/request_info.h"
#include "httprequest/websocket_interfaces.h"

namespace NV_webservice::httprequest {

class WebSocketTransport final : public IWebSocketDataSender {
 public:
  explicit WebSocketTransport(const HttpRequestInfo& info);

  /// Before the request leaves the host thread. `wake` gets the worker out of its wait.
  void SetWake(std::function<void()> wake) { m_wake = std::move(wake); }

  // Any thread.

  void SendData(std::string message) override;
  void CleanupConnection() override;
  void Detach() override { m_detached = true; }

  // The worker.

  /// The connection is open: the upgrade request is the first thing that is sent on it.
  void SendWebSocketUpgrade(CURL* handle);
  /// One pass of receiving and sending.
  void CheckWebSocketData(CURL* handle, bool readable);
  /// -1 when there is none, or none any more.
  int GetActiveSocket(CURL* handle) const;
  /// The socket was full; the worker waits until it can be written to.
  bool IsSendBlocked() const { return m_sendBlocked; }
  /// The worker has let go of the connection.
  void End() { m_closed = true; }

  // The host thread.

  /// Tells the channel what has happened since the last call.
  void DeliverEvents();

 private:
  struct Event {
    enum Kind { kConnected, kReceived, kSent, kError } kind;
    std::string bytes = {};
    int32_t code = 0;
  };

  void Receive(CURL* handle);
  void OnBytes(CURL* handle, std::string bytes);
  void ReadHandshake(CURL* handle, std::string_view bytes);
  void Send(CURL* handle);
  bool TakeMessages();
  void Close(CURL* handle, int32_t error);

  const HttpRequestInfo& m_info;
  const std::string m_upgrade;
  std::function<void()> m_wake = [] {};
  PostedQueue<std::string> m_queue;
  PostedQueue<Event> m_events;

  std::atomic<bool> m_closed = false;
  std::atomic<bool> m_detached = false;
  std::atomic<bool> m_endWished = false;
  std::atomic<bool> m_idle = false;  // the worker found nothing to read

  // Only the worker touches what follows.
  bool m_connected = false;
  bool m_moreToRead = false;
  bool m_sendBlocked = false;
  std::string m_handshake;              // the server's answer, until it is whole
  std::vector<std::string> m_messages;  // which are being sent
  std::string m_bytes;                  // of these messages, or of the upgrade request
  size_t m_sent = 0;                    // bytes that the socket has taken
};

}  // namespace NV_webservice::httprequest
