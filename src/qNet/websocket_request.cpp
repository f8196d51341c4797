#include "qNet/websocket_request.h"

#include "httprequest/request_types.h"
#include "httprequest/url_parser.h"
#include "httprequest/url_parts.h"

using namespace NV_webservice::httprequest;

namespace {

/// Empty for a URL of another kind.
Welm::CStringT HttpAddress(const ConnectWebSocketRequest& request) {
  Welm::CStringT scheme, host, path, query;
  if (!SplitURL(request.m_url, scheme, host, path, query)) return {};
  const bool isSecure = scheme.CompareNoCase("wss") == 0;
  if (!isSecure && scheme.CompareNoCase("ws") != 0) return {};

  UrlParser parser;
  parser.SetURLWithFlags(request.m_url, CURLU_NON_SUPPORT_SCHEME);
  const Welm::CStringT port = parser.GetPort();

  Welm::CStringT url = (isSecure ? "https://" : "http://") + host;
  if (!port.empty()) url += ":" + port;
  url += "/" + path;
  if (request.m_includeQuery && !query.empty()) url += "?" + query;
  return url;
}

}  // namespace

std::unique_ptr<CHttpRequest> CreateWebSocketRequest(const ConnectWebSocketRequest& request) {
  const Welm::CStringT url = HttpAddress(request);
  if (url.empty()) return nullptr;
  constexpr int32_t kOn = 1;
  auto http =
      std::make_unique<CHttpRequest>(kTypedRequest, url, kGet, "", 0, kOn, request.m_includeQuery);
  http->SetTypedRequestId(request.m_typedRequestId);
  http->SetFreshConnect();
  for (const Welm::CStringT& line : request.m_headerLines) {
    if (!http->AddHeader(line)) return nullptr;
  }
  http->SetWebSocketListener(request.m_listener);
  http->SetUserData(request.weak_from_this().lock());
  return http;
}
