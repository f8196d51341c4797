#include "areas/client/plain_replies.h"

#include <response.pb.h>

int32_t CodeOfTransfer(const Completions::CHttpRequest& request, bool failed) {
  constexpr int32_t kTransferFailed = 5003;
  if (failed) return kTransferFailed;
  return request.GetHttpStatus() == 200 ? 0 : int32_t(request.GetErrorCode());
}

int32_t CodeOfAnswer(const Completions::CHttpRequest& request, bool failed) {
  constexpr int32_t kMoved = 112;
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
