#include "areas/calendar_mail/mail/service.h"

#include <curl/curl.h>

#include "areas/calendar_mail/reply_parts.h"
#include "core/constants.h"
#include "httprequest/own_domains.h"
#include "httprequest/url_parts.h"

using namespace NV_webservice::httprequest;
using enum MailRow::Trait;
using Text = Welm::CStringT;

QuroMailWebService::QuroMailWebService(HubCore& core) : m_core(core) {
  for (const auto rows :
       {g_messageRows, g_sendingRows, g_mailBatchRows, g_mailSettingRows, g_mailServiceRows}) {
    Add(rows);
  }
  Add(g_graphMailRows, true);
  core.typedRequests.Add(12001, 12398, *this);
}

void QuroMailWebService::Add(std::span<const MailRow> rows, bool isGraph) {
  for (const MailRow& row : rows) m_kinds[row.code] = {&row, isGraph};
}

Text QuroMailWebService::ServerOf(const Kind& kind, const MailAPIBaseRequest& r) {
  constexpr int32_t kNotificationService = 148;
  const auto* const upload = dynamic_cast<const MailGraphUploadRequest*>(&r);
  if (upload) return upload->m_uploadUrl;  // all that a piece needs
  if (kind.isGraph) return r.m_graphBaseUrl;
  if (kind.row->traits & kSession) return m_core.context.GetWebServerURL(kNotificationService);
  if (r.m_mailProvider == r.kGoogle) return g_GoogleApisHost;
  return m_core.context.GetUserAPIServerURL(m_core.useStoredServerURL);
}

namespace {

void EnterMailbox(Draft& draft, const MailRow& row, const MailAPIBaseRequest& r) {
  const bool isAtGoogle = r.m_mailProvider == r.kGoogle;
  const char* const api = isAtGoogle ? "gmail/v1" : "quromail/v1";
  if (row.traits & kBatch) {
    draft.Path("batch").Path(api);
    return;
  }
  if (row.traits & kUpload) draft.Path("upload");
  draft.Path(api).Path("users");
  isAtGoogle ? draft.Path("me") : draft.Segment(AsGiven(r.m_userId));
}

void WriteBody(Draft& draft, const MailRow& row, const MailAPIBaseRequest& r) {
  const auto* const mail = dynamic_cast<const MailRequest*>(&r);
  if ((row.traits & kBody) && mail) {
    draft.RefuseIf((row.traits & kNeedsBody) && mail->m_body.empty());
    draft.Body(mail->m_body, kNoContentType);
  }
  draft.RefuseIf((row.traits & kBody) && !mail);
  if (row.traits & kJsonType) draft.Header("Content-Type", "application/json");
  if (row.traits & kUtf8JsonType) draft.Header("Content-Type", "application/json; charset=UTF-8");
}

void AddProvidersPart(Draft& draft, const MailAPIBaseRequest& r) {
  if (r.m_mailProvider == r.kGoogle) draft.Query("prettyPrint", "false");
  if (r.m_mailProvider == r.kOwnService) {
    draft.Query("reqId", AsGiven(r.m_trackingId)).HeaderIfSet("x-qm-trackingid", r.m_trackingId);
  }
}

}  // namespace

RequestPtr QuroMailWebService::BuildRequest(BaseRequest& typed) {
  const auto known = m_kinds.find(typed.m_typedRequestId);
  const auto* const r = dynamic_cast<const MailAPIBaseRequest*>(&typed);
  if (known == m_kinds.end() || !r) return nullptr;
  const auto& [row, isGraph] = known->second;

  const Text server = ServerOf(known->second, *r);
  Draft draft(m_core.context, row->method, server, "", kTypedRequest);
  draft.RefuseIf((row->traits & kToken) && r->m_accessToken.IsEmpty());
  draft.RefuseIf((row->traits & kOwnOnly) && r->m_mailProvider != r->kOwnService);
  draft.Policy(
      {.holdSend = (row->traits & kLarge) != 0, .proxyAuthPolicy = 1, .acceptCreated = isGraph});
  if (row->path[0] != '/') EnterMailbox(draft, *row, *r);
  row->write(draft, row->path, typed);
  WriteBody(draft, *row, *r);
  isGraph ? void(draft.Header("Prefer", "IdType=\"ImmutableId\"")) : AddProvidersPart(draft, *r);
  if (r->m_setRequestFlag) draft.ReplyOfAnySize();

  RequestPtr request = draft.NoCommonHeaders().ReplyHeaders().Gzip().Finish();
  if (!request || !AddLogin(*request, known->second, *r, server)) return nullptr;
  request->SetUserAgent("(KHTML, like Gecko)");
  FollowWishes(*request, *r);
  return request;
}

bool QuroMailWebService::AddLogin(CHttpRequest& request, const Kind& kind,
                                  const MailAPIBaseRequest& r, const Text& server) {
  const int32_t traits = kind.row->traits;
  const Text& url = request.GetURL();
  const bool isLink = traits & kLink;  // somebody else may have worded it
  const bool isForeign = (kind.isGraph || isLink) && !LeadsTo(url, server) &&
                         !(isLink && m_core.context.MayKnowUser(url));
  if (isForeign || (traits & kOpen) || !IsHttps(url)) return true;
  const Welm::CSensitiveStringT& token =
      traits & kSession ? m_core.session.GetMemo(kWebSessionMemo).m_value : r.m_accessToken;
  if (!request.AddBearerAuthorization(token.Reveal())) return false;
  if (kind.isGraph) return true;
  return request.AddCookie("cid", r.m_cidCookie) && request.AddCookie("ver", r.m_verCookie);
}

void QuroMailWebService::ReadReply(BaseRequest& typed, Reply& reply) {
  auto& r = static_cast<MailAPIBaseRequest&>(typed);
  ReadMailReply(r, reply);
  const bool isFile = dynamic_cast<const MailGraphDownloadRequest*>(&typed);
  if (isFile) r.m_responseBody = reply.Body();  // each byte counts
}

void FollowWishes(CHttpRequest& request, const MailAPIBaseRequest& r) {
  ConnectionPolicy policy = request.GetConnectionPolicy();
  if (r.m_flags & r.kRequestPolicyHold) policy.holdSend = 1;
  request.SetConnectionPolicy(policy);
  request.SetFollowLocation(!r.m_noRedirects);
  WatchTransfer(request, r.m_stream);
}

void WatchTransfer(CHttpRequest& request, IQPAdvDownloadingProgress* stream) {
  if (!stream) return;
  ResponseOptions options = request.GetResponseOptions();
  options.progressWithoutSize = 1;
  request.EnableGzip(options);
  request.SetProgressSink(stream);
}

int32_t TransferErrorOf(const Reply& reply) {
  const int32_t code = reply.Request().GetCurlCode();
  return code == CURLE_OPERATION_TIMEDOUT         ? MailGenericRequest::kTimedOut
         : code == CURLE_RECV_ERROR               ? MailGenericRequest::kReceiveFailed
         : code == CURLE_PEER_FAILED_VERIFICATION ? MailGenericRequest::kTlsFailed
                                                  : 0;
}

void ReadMailReply(MailAPIBaseRequest& r, Reply& reply) {
  const CHttpRequest& request = reply.Request();
  r.m_replyRequestId = request.GetRequestID();
  r.m_replyStatus = reply.Status();
  r.m_curlCode = request.GetCurlCode();
  r.m_responseBody = TrimmedBody(reply);
  r.m_success = HasArrived(reply) && r.IsSuccessStatus(r.m_replyStatus);
  r.m_responseHeaders = r.m_success ? request.GetResponseHeaderLines() : std::vector<Text>();

  const bool isRefused = !r.m_success && r.m_replyStatus / 100 == 4;
  r.m_unauthorized = isRefused && r.m_replyStatus == 401;
  r.m_clientError = isRefused && !r.m_unauthorized;
  r.m_retryAfter = RetryAfter(reply);
  const int32_t error = TransferErrorOf(reply);
  r.m_timedOut = error == MailGenericRequest::kTimedOut;
  r.m_receiveFailed = error == MailGenericRequest::kReceiveFailed;
  r.m_tlsFailed = error == MailGenericRequest::kTlsFailed;
}
