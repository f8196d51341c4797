// The two ends of a WebSocket connection: the channel above, which speaks the frames, and the
// transport below, which moves their bytes.
#pragma once

#include <cstdint>
#include <string>

namespace NV_webservice::httprequest {

/// May be called from any thread, as long as the request lives.
class IWebSocketDataSender {
 public:
  virtual ~IWebSocketDataSender() = default;
  /// Queues the bytes as they are; an empty message is ignored.
  virtual void SendData(std::string message) = 0;
  /// Ends the connection when everything queued has left.
  virtual void CleanupConnection() = 0;
  /// No call reaches the channel any more.
  virtual void Detach() = 0;
};

/// The channel. It is called on the host thread, from the runner's heartbeat.
class IWebSocketConnectionCallback {
 public:
  virtual ~IWebSocketConnectionCallback() = default;
  virtual void OnConnected(IWebSocketDataSender* sender) = 0;
  virtual void OnDataReceived(std::string bytes) = 0;
  /// One message left completely.
  virtual void OnDataSent(std::string message, int32_t result) = 0;
  /// The status of a refused handshake, or libcurl's code of a broken connection.
  virtual void OnError(int32_t code) = 0;
  /// There is nothing to read; told again and again. Only for requests that send their URL's query.
  virtual void OnIdle() {}
};

}  // namespace NV_webservice::httprequest
