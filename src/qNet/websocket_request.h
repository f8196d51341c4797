// The typed request that opens a WebSocket connection.
#pragma once

#include <memory>
#include <vector>

#include "base_request.h"
#include "httprequest/http_request.h"

/// One that has a shared owner lives at least as long as the connection.
class ConnectWebSocketRequest : public BaseRequest,
                                public std::enable_shared_from_this<ConnectWebSocketRequest> {
 public:
  static constexpr int32_t kTypedId = 13;
  ConnectWebSocketRequest() : BaseRequest(kTypedId) {}

  Welm::CStringT m_url;  // "ws://…" or "wss://…"
  int32_t m_includeQuery = 0;
  std::vector<Welm::CStringT> m_headerLines;
  NV_webservice::httprequest::IWebSocketConnectionCallback* m_listener = nullptr;

  int32_t m_curlCode = 0;  // of the connection's end
};

/// Null for any other URL, and for a header line that would be two.
std::unique_ptr<NV_webservice::httprequest::CHttpRequest> CreateWebSocketRequest(
    const ConnectWebSocketRequest& request);
