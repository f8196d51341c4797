#include "requests/classic_call.h"

bool Submit(HubCore& core, Welm::CStringT& id, RequestPtr request) {
  if (!request || !core.client) return false;
  id = request->GetRequestID();
  return core.client->SubmitRequest(std::move(request)) != 0;
}

std::optional<Verdict> JudgeTransfer(const Conduct& conduct,
                                     const Completions::CHttpRequest& request, bool failed) {
  constexpr int32_t kTransferFailed = 5003, kGood = 200, kMoved = 302;
  const int32_t status = request.GetHttpStatus(), code = int32_t(request.GetErrorCode());
  // Of a failed transfer everybody has heard already.
  if (failed) return Verdict{conduct.tellsWhyItFailed ? code : kTransferFailed};
  if (status == kMoved && conduct.movedCode) return Verdict{conduct.movedCode};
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
