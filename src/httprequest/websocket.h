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
  explicit WebSocketTransport(const HttpRequestInfo& info) : m_info(info) {}

  /// Any thread. `wake` gets the worker out of its wait.
  void SetWake(std::function<void()> wake) { m_wake = std::move(wake); }
  void SendData(std::string message) override;
  void CleanupConnection() override;
  void Detach() override;

  // The worker.

  /// The connection is open: the upgrade request is the first thing that is sent on it.
  void SendWebSocketUpgrade(CURL* handle);
  /// One pass of sending and receiving.
  void CheckWebSocketData(CURL* handle, bool readable);
  /// -1 when there is none, or none any more.
  int GetActiveSocket(CURL* handle) const;
  /// The socket was full; the worker waits until it can be written to.
  bool IsSendBlocked() const { return m_sendBlocked; }

  // The host thread.

  /// Tells the channel what has happened since the last call.
  void DeliverEvents();

 private:
  const HttpRequestInfo& m_info;
  std::function<void()> m_wake;
  PostedQueue<std::string> m_queue;
  bool m_sendBlocked = false;
  std::atomic<bool> m_closed = false;
};

}  // namespace NV_webservice::httprequest
