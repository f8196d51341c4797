#include "qWebService/module_requests.h"

#include <qurobase-web-service.pb.h>

#include "crypto/encodings.h"
#include "httprequest/url_parts.h"
#include "platform/log.h"
#include "qNet/url_request_client.h"
#include "qWebService/context_requests.h"
#include "qWebService/module_reply.h"

using NV_webservice::httprequest::SplitURL;

namespace {

constexpr int32_t kModuleRequest = 535;
constexpr int32_t kCancelled = 1;

UrlRequestParams_s ReadParams(const qurobase_web_service::HTTPRequest& request) {
  UrlRequestParams_s params;
  params.post = request.method() != "GET";
  params.url = request.url();
  params.body = request.body();
  params.requestId = request.id();
  params.proxy = request.proxy();
  const auto& headers = request.request_headers();
  const auto& tunnelHeaders = request.additional_proxy_tunnel_headers();
  params.headers.insert(headers.begin(), headers.end());
  params.tunnelHeaders.insert(tunnelHeaders.begin(), tunnelHeaders.end());
  return params;
}

}  // namespace

ModuleRequests::ModuleRequests(HubCore& core)
    : m_dnsLookups([this](const DnsTxtLookupResult& result) {
        m_core.sinks.Notify(&INVWebServiceSink::OnModuleReply,
                            EncodeUrlRequestResult({.kind = UrlRequestResult_s::kDnsTxt,
                                                    .requestId = result.requestId,
                                                    .error = result.error,
                                                    .records = result.records}));
      }),
      m_core(core) {
  core.completions.Add(kModuleRequest, [this](CHttpRequest& request, bool failed) {
    RequestDoneForQBUrlRequest(request, failed);
  });
}

/// Of several wishes in one message, only the first one here is granted.
bool ModuleRequests::HandleQBRequest(const Text& envelope) {
  std::string bytes;
  qurobase_web_service::Request request;
  if (!crypto::FromBase64(envelope, bytes) || !request.ParseFromString(bytes)) return false;
  if (request.has_dns_txt_lookup_request()) {
    const auto& lookup = request.dns_txt_lookup_request();
    m_dnsLookups.LookUp(lookup.id(), lookup.domain());
    return true;
  }
  if (request.has_cancel_request()) {
    m_core.hostClient->CancelRequest(request.cancel_request().id(), kCancelled);
    return true;
  }
  return request.has_http_request() && DoQBUrlRequest(ReadParams(request.http_request()));
}

/// One that names a proxy runs against a copy that goes without it.
bool ModuleRequests::DoQBUrlRequest(const UrlRequestParams_s& params) {
  Text scheme, host, path, query;
  SplitURL(params.url, scheme, host, path, query);
  RequestPtr request = scheme == "https" || scheme == "http" ? CreateQBUrlRequest(params) : nullptr;
  if (!request) return false;
  if (params.proxy.empty()) return m_core.client->SubmitRequest(std::move(request));

  request->SetProxy(params.proxy);
  UrlRequestParams_s direct = params;
  direct.requestId.clear();
  direct.tunnelHeaders.clear();
  return m_core.client->EmitConnectionPKRequest(
      std::move(request), [&](const Text&) { return CreateQBUrlRequest(direct); },
      [this](CHttpRequest& done, bool failed) { RequestDoneForQBUrlRequest(done, failed); },
      {{.extraParts = {{0, params.url}}}});
}

void ModuleRequests::RequestDoneForQBUrlRequest(const CHttpRequest& request, bool failed) {
  UrlRequestResult_s result;
  result.requestId = qNet::ReportedId(request);
  if (request.GetHttpStatus()) result.status = request.GetHttpStatus();
  CHttpRequest::HeaderMap headers;
  request.GetResponseHeaders(headers);
  result.headers.insert(headers.begin(), headers.end());
  if (request.GetCurlCode()) result.error = request.GetCurlErrorText();
  m_core.OnHttpRequestFinished(request, failed);
  if (failed) {
    Welm::Log(Welm::LogLevel::Info,
              "CNVWebService::RequestDoneForQBUrlRequest NV_ERROR_WS_OVER_TIME");
    result.error = "5003";
  } else {
    result.body.assign(request.GetResponseData(), request.GetResponseDataSize());
  }
  m_core.sinks.Notify(&INVWebServiceSink::OnModuleReply, EncodeUrlRequestResult(result));
}
