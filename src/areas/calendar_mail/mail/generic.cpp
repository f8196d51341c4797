// Requests that the host has worded itself.
#include "areas/calendar_mail/mail/service.h"
#include "areas/calendar_mail/own_requests.h"
#include "areas/calendar_mail/reply_parts.h"
#include "httprequest/url_parts.h"
#include "requests/typed_row.h"

namespace {

using namespace NV_webservice::httprequest;
using Params = MailGenericParams;

void AddProvidersPart(Draft& draft, const Params& p) {
  if (p.m_providerKind == Params::kGoogleStyle) draft.Query("prettyPrint", "false");
  if (p.m_providerKind == Params::kOwnService) draft.Query("reqId", AsGiven(p.m_trackingId));
}

RequestPtr CreateGenericRequest(CNVWebServiceContext& context, MailGenericRequest& r) {
  if (!r.customRequestFunc || !r.responseFunc || !r.m_params) return nullptr;
  if (!r.customRequestFunc(*r.m_params)) return nullptr;
  const Params& p = *r.m_params;
  const bool isDownload = r.m_composeKind == r.kDownload;

  Draft draft(context, HttpMethod(p.method), p.url, "", kTypedRequest);
  draft.RefuseIf(p.method < kGet || p.method > kGetWithBody)
      .RefuseIf(!isDownload && r.m_composeKind != r.kPlain)
      .Policy({.holdSend = (r.m_flags & r.kRequestPolicyHold) != 0,
               .proxyAuthPolicy = 1,
               .acceptCreated = 1})
      .Bearer(p.m_accessToken.Reveal())
      .Body(p.body, kNoContentType)
      .ReplyHeaders()
      .NoCommonHeaders();
  for (const auto& [name, value] : p.headers) draft.Header(name, value);
  if (p.m_providerKind == Params::kGraph) draft.Header("Prefer", "IdType=\"ImmutableId\"");
  if (p.m_setRequestFlag) draft.ReplyOfAnySize();
  if (p.m_stream) draft.Gzip();
  isDownload ? void(draft.ToFile(p.downloadInfo.downloadSavePath, 0, {}))
             : AddProvidersPart(draft, p);

  RequestPtr request = draft.Finish();
  if (!request) return nullptr;
  // In the clear, they stay at home as the token does.
  if (IsHttps(request->GetURL()) &&
      !(request->AddCookie("cid", p.m_cidCookie) && request->AddCookie("ver", p.m_verCookie))) {
    return nullptr;
  }
  request->SetUserAgent("(KHTML, like Gecko)");
  request->SetRequestTag(p.m_requestTag);
  WatchTransfer(*request, p.m_stream);
  return request;
}

/// The record may hold the outcome of an earlier request.
void ReadGenericReply(MailGenericRequest& r, Reply& reply) {
  r.m_success = false;
  r.m_responseHeaders.clear();
  r.m_retryAfter = RetryAfter(reply);
  if (reply.HasFailed()) {
    r.m_errorKind = r.kGivenUp;
    return;
  }
  r.m_replyStatus = reply.Status();
  r.m_curlCode = reply.Request().GetCurlCode();
  r.m_responseBody = TrimmedBody(reply);
  r.m_success = HasArrived(reply) && r.m_params->m_successStatuses.contains(r.m_replyStatus);
  if (r.m_success) {
    r.m_responseHeaders = reply.Request().GetResponseHeaderLines();
  } else if (const int32_t error = TransferErrorOf(reply)) {
    r.m_errorKind = error;
  } else if (r.m_replyStatus / 100 == 4) {
    r.m_errorKind = r.m_replyStatus == 401 ? r.kUnauthorized : r.kClientError;
  }
}

constexpr TypedRow kRows[] = {
    Row<CreateGenericRequest>(MailWorker_Generic, FromReply<ReadGenericReply>),
};

}  // namespace

constinit const std::span<const TypedRow> g_genericRequests = kRows;
