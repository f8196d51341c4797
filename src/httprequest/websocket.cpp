#include "httprequest/websocket.h"

#include <sys/socket.h>

#include <algorithm>

#include "crypto/encodings.h"
#include "httprequest/header_lines.h"
#include "httprequest/transfer_log.h"
#include "httprequest/url_parser.h"
#include "httprequest/url_parts.h"
#include "platform/guid.h"
#include "platform/log.h"
#include "platform/stores.h"

namespace NV_webservice::httprequest {
namespace {

constexpr size_t kBlock = 16'384;
constexpr size_t kMostAtOnce = 1'048'576;  // then other transfers have their turn
constexpr size_t kLongestHandshake = 65'536;
constexpr int32_t kSwitchingProtocols = 101;

/// Servers recognise a client by its key, so it is the same for all connections.
Welm::CStringT Key() {
  Welm::CStringT client;
  if (auto* store = Welm::GetQuroAppPropDataApi()) client = store->Read("com.quro.client.GUID");
  if (client.empty()) client = Welm::WelmGUID().GetStr();
  return crypto::ToBase64(client.substr(0, 16));
}

/// Empty when the URL can't be read.
std::string UpgradeRequest(const HttpRequestInfo& info) {
  Welm::CStringT scheme, host, target, query;
  if (!SplitURL(info.url, scheme, host, target, query)) return {};
  if (info.webSocketQueryInHandshake && !query.empty()) target += "?" + query;
  UrlParser url;
  url.SetURL(info.url);
  const Welm::CStringT port = url.GetPort();
  if (!port.empty()) host += ":" + port;

  std::string text =
      "GET /" + target + " HTTP/1.1\r\nHost: " + host +
      "\r\nUpgrade: websocket\r\nConnection: Upgrade\r\nSec-WebSocket-Key: " + Key() +
      "\r\nSec-WebSocket-Version: 13\r\n";
  for (const HttpHeaderItem& header : info.headers) {
    if (!header.line.empty()) text += header.line + "\r\n";
  }
  return text + "\r\n";
}

}  // namespace

WebSocketTransport::WebSocketTransport(const HttpRequestInfo& info)
    : m_info(info), m_upgrade(UpgradeRequest(info)) {}

void WebSocketTransport::SendData(std::string message) {
  if (message.empty() || m_closed) return;
  m_queue.Post(std::move(message));
  m_wake();
}

void WebSocketTransport::CleanupConnection() {
  if (m_closed) return;
  m_endWished = true;
  m_wake();
}

int WebSocketTransport::GetActiveSocket(CURL* handle) const {
  curl_socket_t socket = CURL_SOCKET_BAD;
  if (m_closed || curl_easy_getinfo(handle, CURLINFO_ACTIVESOCKET, &socket) != CURLE_OK) return -1;
  return socket;
}

void WebSocketTransport::SendWebSocketUpgrade(CURL* handle) {
  m_bytes = m_upgrade;
  m_sent = 0;
  Send(handle);
}

void WebSocketTransport::CheckWebSocketData(CURL* handle, bool readable) {
  if (m_closed) return;
  m_idle = !readable && !m_moreToRead;
  if (!m_idle) Receive(handle);
  if (!m_closed) Send(handle);
}

/// Reads until the socket is empty: bytes that the TLS layer holds don't wake the worker.
void WebSocketTransport::Receive(CURL* handle) {
  std::string bytes;
  size_t length = 0;
  CURLcode result;
  do {
    const size_t before = bytes.size();
    bytes.resize(before + kBlock);
    result = curl_easy_recv(handle, bytes.data() + before, kBlock, &length);
    if (result != CURLE_OK) length = 0;
    bytes.resize(before + length);
  } while (length > 0 && bytes.size() < kMostAtOnce);

  m_moreToRead = length > 0;
  if (m_moreToRead) m_wake();
  if (!bytes.empty()) OnBytes(handle, std::move(bytes));

  const bool broken = !m_moreToRead && result != CURLE_AGAIN;
  if (!broken || m_closed) return;
  Welm::Log(Welm::LogLevel::Info,
            "[CNVCUrlRequest::WebSocket_CheckSendRecvData] websocket connection broken, CURL "
            "error:",
            int(result));
  Close(handle, result);
}

void WebSocketTransport::OnBytes(CURL* handle, std::string bytes) {
  if (m_connected) {
    m_events.Post({Event::kReceived, std::move(bytes)});
  } else {
    ReadHandshake(handle, bytes);
  }
}

void WebSocketTransport::ReadHandshake(CURL* handle, std::string_view bytes) {
  constexpr std::string_view kEnd = "\r\n\r\n";
  const size_t searched = m_handshake.size() - std::min(m_handshake.size(), kEnd.size() - 1);
  m_handshake += bytes;
  const size_t end = m_handshake.find(kEnd, searched);
  if (std::min(end, m_handshake.size()) > kLongestHandshake) {
    return Close(handle, CURLE_WEIRD_SERVER_REPLY);
  }
  if (end == m_handshake.npos) return;
  std::string rest = m_handshake.substr(end + kEnd.size());
  const std::string statusLine = m_handshake.substr(0, m_handshake.find("\r\n"));
  m_handshake.clear();

  Welm::Log(Welm::LogLevel::Info, "[WebSocket_ParseHeadResponse] ", Quoted(statusLine));
  if (!statusLine.starts_with("HTTP/1.1")) return;  // the channel stops waiting by itself
  const int32_t status = StatusOf(statusLine);
  if (status != kSwitchingProtocols) return Close(handle, status);

  m_connected = true;
  m_events.Post({Event::kConnected});
  if (!rest.empty()) m_events.Post({Event::kReceived, std::move(rest)});
}

/// Goes on where the socket stopped taking bytes. The buffer doesn't change until all of it has
/// left, which the TLS layer insists on.
void WebSocketTransport::Send(CURL* handle) {
  m_sendBlocked = false;
  while (m_sent < m_bytes.size() || TakeMessages()) {
    size_t length = 0;
    const CURLcode result =
        curl_easy_send(handle, m_bytes.data() + m_sent, m_bytes.size() - m_sent, &length);
    m_sendBlocked = result == CURLE_AGAIN;
    if (m_sendBlocked) return;
    if (result != CURLE_OK) {
      Welm::Log(Welm::LogLevel::Info,
                "[CNVCUrlRequest::WebSocket_CheckSendRecvData] other error:", m_bytes.size());
      return Close(handle, result);
    }

    m_sent += length;
    if (m_sent < m_bytes.size()) continue;
    for (std::string& message : m_messages) m_events.Post({Event::kSent, std::move(message)});
    m_messages.clear();
  }
  if (m_endWished) Close(handle, 0);
}

/// What has been queued goes out as one stretch of bytes.
bool WebSocketTransport::TakeMessages() {
  m_bytes.clear();
  m_sent = 0;
  if (!m_connected) return false;
  m_queue.TakeAll(m_messages);
  for (const std::string& message : m_messages) m_bytes += message;
  return !m_bytes.empty();
}

/// The peer notices at once. The request itself lasts until its owner closes it.
void WebSocketTransport::Close(CURL* handle, int32_t error) {
  const int socket = GetActiveSocket(handle);
  if (socket >= 0) shutdown(socket, SHUT_RDWR);
  m_closed = true;
  m_sendBlocked = m_moreToRead = false;
  m_events.Post({Event::kError, {}, error});
}

void WebSocketTransport::DeliverEvents() {
  IWebSocketConnectionCallback* const channel = m_info.webSocketListener;
  for (Event& event : m_events.TakeAll()) {
    if (!channel || m_detached) return;
    switch (event.kind) {
      case Event::kConnected:
        channel->OnConnected(this);
        break;
      case Event::kReceived:
        channel->OnDataReceived(std::move(event.bytes));
        break;
      case Event::kSent:
        channel->OnDataSent(std::move(event.bytes), 0);
        break;
      case Event::kError:
        channel->OnError(event.code);
        break;
    }
  }
  const bool isIdle = m_idle.exchange(false) && !m_closed && !m_detached;
  if (isIdle && channel && m_info.webSocketQueryInHandshake) channel->OnIdle();
}

}  // namespace NV_webservice::httprequest
