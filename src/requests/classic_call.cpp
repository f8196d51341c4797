#include "requests/classic_call.h"

#include <response.pb.h>

bool Submit(HubCore& core, Welm::CStringT& id, RequestPtr request) {
  if (!request || !core.client) return false;
  id = request->GetRequestID();
  return core.client->SubmitRequest(std::move(request)) != 0;
}

std::optional<Verdict> JudgeTransfer(const Conduct& conduct,
                                     const Completions::CHttpRequest& request, bool failed) {
  constexpr int32_t kGood = 200, kRedirect = 302;
  const int32_t status = request.GetHttpStatus(), code = int32_t(request.GetErrorCode());
  // Of a failed transfer everybody has heard already.
  if (failed) return Verdict{conduct.tellsWhyItFailed ? code : ResultCode::kNoReply};
  if (status == kRedirect && conduct.movedCode) return Verdict{conduct.movedCode};
  if (status == kGood || conduct.readsAnyStatus) return {};
  const bool tellsCode = conduct.transferCode != TransferCode::NotTold;
  return Verdict{code, conduct.badStatus, INVWebServiceSink::kRefused, tellsCode ? code : status};
}

Verdict JudgeUnreadable(const Conduct& conduct, const Completions::CHttpRequest& request) {
  const int32_t status = request.GetHttpStatus(), code = int32_t(request.GetErrorCode());
  const bool tellsCode = conduct.transferCode == TransferCode::Always;
  return {conduct.unreadableCode ? conduct.unreadableCode : code, conduct.unreadable,
          INVWebServiceSink::kUnreadable, tellsCode ? code : status};
}

Verdict JudgeMessage(const Conduct& conduct, int32_t result, bool isWhole) {
  if (!isWhole) return {result, Notice::Before, INVWebServiceSink::kUnreadable, result};
  return {result, result ? conduct.refused : Notice::None, INVWebServiceSink::kRefused, result};
}

int32_t CodeOfTransfer(const Completions::CHttpRequest& request, bool failed) {
  if (failed) return ResultCode::kNoReply;
  return request.GetHttpStatus() == 200 ? 0 : int32_t(request.GetErrorCode());
}

int32_t CodeOfAnswer(const Completions::CHttpRequest& request, bool failed) {
  const bool isMoved = !failed && request.GetHttpStatus() == 302;
  return isMoved ? kMoved : CodeOfTransfer(request, failed);
}

std::optional<int32_t> ReadMessage(HubCore& hub, Reply& reply) {
  const auto& request = reply.Request();
  const auto* const message = reply.HasFailed() ? nullptr : reply.GoodMessage();
  int32_t code = CodeOfAnswer(request, reply.HasFailed());
  if (message) {
    code = message->result();
    if (hub.session.ResendForResultCode(request, code)) return std::nullopt;
  } else if (code == 0) {
    code = int32_t(request.GetErrorCode());
  }
  const bool isMoved = request.GetHttpStatus() == 302;
  if (code && !reply.HasFailed() && !isMoved) TellRefusal(hub, request);
  return code;
}

void TellRefusal(HubCore& hub, const Completions::CHttpRequest& request) {
  hub.sinks.Notify(&INVWebServiceSink::OnRequestIssue, request.GetURL(),
                   INVWebServiceSink::kRefused, uint32_t(request.GetHttpStatus()));
}
