#include "areas/calendar_mail/providers/graph/client.h"

#include "areas/calendar_mail/request_parts.h"
#include "platform/json.h"

using namespace NV_webservice::httprequest;

bool CQuroGraphWebService::SetAccessInfo(const Secret& token, const Text& host,
                                         const Text& userId) {
  m_token = token;
  m_server = WithHttps(host);
  m_userId = userId;
  return true;
}

void CQuroGraphWebService::SignedOut() {
  EndCalls();
  SetAccessInfo({}, {}, {});
  m_patience.clear();
}

Draft CQuroGraphWebService::Ask(HttpMethod method, const Text& server) {
  Draft draft(m_core.context, method, server, "v1.0", kTypedRequest);
  draft.NoCommonHeaders().Needs(m_server).Needs(m_token).Bearer(m_token.Reveal());
  if (method == kGet || method == kDelete) draft.Header("Content-Type", "application/json");
  return draft;
}

Draft& CQuroGraphWebService::FollowLink(Draft& draft, const Text& link) {
  return draft.Link(link).RefuseIf(!LeadsTo(link, m_server));
}

namespace {

int32_t CodeOfError(Reply& reply) {
  constexpr int32_t kNoSuchItem = 5035;
  Welm::CStringT code;
  if (const Json::Value* json = reply.Json()) {
    Welm::Take(Welm::Member(*json, "error"), {{"code", code}});
  }
  return code == "ErrorItemNotFound" ? kNoSuchItem : int32_t(reply.Request().GetErrorCode());
}

/// Those whose success has no text.
bool IsDone(int32_t typedId, const Reply& reply) {
  const int32_t status = reply.Status();
  return (typedId == 154 && status == 204) || (typedId == 156 && status == 202) ||
         (typedId == 158 && status == 200);
}

}  // namespace

void CQuroGraphWebService::ReadReply(BaseRequest& typed, Reply& reply) {
  constexpr int32_t kRefused = 5040;
  auto& call = static_cast<Call&>(typed);
  const int32_t status = reply.Status();
  reply.Request().GetResponseHeader("Retry-After", call.m_retryAfterText);
  if (status == 401) {
    call.m_result = kRefused;
    if (m_listener) m_listener->OnUnauthorized();
  } else if (IsDone(call.m_typedRequestId, reply)) {
    call.m_result = 0;
  } else if (status == 200 || status == 201) {
    call.m_result = TakeBody(call, reply);
  } else {
    call.m_result = CodeOfError(reply);
  }
}
