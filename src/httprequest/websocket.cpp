#include "httprequest/websocket.h"

namespace NV_webservice::httprequest {

void WebSocketTransport::SendData(std::string message) {
  if (message.empty() || m_closed) return;
  m_queue.Post(std::move(message));
  if (m_wake) m_wake();
}

void WebSocketTransport::CleanupConnection() {
  m_closed = true;
  if (m_wake) m_wake();
}

void WebSocketTransport::Detach() {
  m_closed = true;
}

void WebSocketTransport::SendWebSocketUpgrade(CURL*) {}

void WebSocketTransport::CheckWebSocketData(CURL*, bool) {}

int WebSocketTransport::GetActiveSocket(CURL* handle) const {
  curl_socket_t socket = CURL_SOCKET_BAD;
  if (m_closed || curl_easy_getinfo(handle, CURLINFO_ACTIVESOCKET, &socket) != CURLE_OK) return -1;
  return socket;
}

void WebSocketTransport::DeliverEvents() {}

}  // namespace NV_webservice::httprequest
