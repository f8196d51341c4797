#include "qWebService/context_requests.h"

using namespace NV_webservice::httprequest;

RequestPtr CreateQBUrlRequest(const UrlRequestParams_s& params) {
  constexpr int32_t kType = 535;
  const int32_t method = params.post ? kPost : params.body.empty() ? kGet : kGetWithBody;
  auto request = std::make_unique<CHttpRequest>(kType, params.url, method, params.requestId);
  request->m_requestIdOverride = params.requestId;
  request->EnableResponseHeaders();
  request->SetPostData(params.body.data(), uint32_t(params.body.size()), 1, kNoContentType);
  for (const auto& [name, value] : params.headers) {
    if (!request->AddHeader(name + ": " + value, name, value)) return nullptr;
  }
  for (const auto& [name, value] : params.tunnelHeaders) {
    if (!request->AddProxyHeader(name + ": " + value)) return nullptr;
  }
  return request;
}
