// Typed requests: records of their callers, which the client sends and completes.
#include "httprequest/account_id.h"
#include "qNet/client.h"
#include "qNet/websocket_request.h"

namespace qNet {

using NV_webservice::httprequest::GetCurrentAccountId;

int32_t UrlRequestClient::SendTypedRequest(BaseRequest* typed, int32_t option) {
  if (!typed || !m_runner) return 0;
  const auto* const webSocket = dynamic_cast<const ConnectWebSocketRequest*>(typed);
  Handed handed{.request = webSocket ? CreateWebSocketRequest(*webSocket)
                                     : m_sink->GetRequestFor(*typed, option),
                .waiter = {.typed = typed}};
  if (!handed.request) return 0;

  CHttpRequest& request = *handed.request;
  if (typed->m_flags & BaseRequest::kRequestMarked) request.m_abortOnGiveUp = 1;
  if (!HandOver(handed, option)) return 0;
  typed->m_requestId = request.GetRequestID();
  m_sink->OnTypedRequestStart(*typed, request);
  return 1;
}

void UrlRequestClient::CompleteTyped(CHttpRequest& request, bool failed, BaseRequest& typed) {
  constexpr int32_t kTransferFailed = 5003;
  constexpr int32_t kFirstWithOwnResult = 150, kLastWithOwnResult = 199;
  const int32_t type = typed.m_typedRequestId;
  if (auto* const webSocket = dynamic_cast<ConnectWebSocketRequest*>(&typed)) {
    webSocket->m_curlCode = request.GetCurlCode();
  }
  if (m_sink->OnTypedRequestDone(request, failed, typed)) return;

  if (failed) {
    typed.m_result = kTransferFailed;
  } else if (request.HasResponseHandler()) {
    typed.m_result = request.HandleResponse(&typed);
  } else if (request.GetHttpStatus() == 200) {
    typed.m_result = 0;
  } else if (type < kFirstWithOwnResult || type > kLastWithOwnResult) {
    typed.m_result = int32_t(request.GetErrorCode());
  }
  typed.OnRequestDone();
}

Waiter* UrlRequestClient::FindTypedWaiter(const Welm::CStringT& requestId) {
  Waiter* found = nullptr;
  m_handed.ForEachWaiter([&](const Welm::CStringT& id, Waiter& waiter) {
    if (!found && waiter.typed && id == requestId) found = &waiter;
  });
  return found;
}

BaseRequest* UrlRequestClient::FindTypedRequest(const Welm::CStringT& requestId) {
  const Waiter* const waiter = FindTypedWaiter(requestId);
  return waiter ? waiter->typed : nullptr;
}

std::vector<Welm::CStringT> UrlRequestClient::ListTypedRequestIds(
    const std::function<bool(const BaseRequest&)>& filter) {
  std::vector<Welm::CStringT> ids;
  m_handed.ForEachWaiter([&](const Welm::CStringT& id, Waiter& waiter) {
    if (waiter.typed && filter(*waiter.typed)) ids.push_back(id);
  });
  std::ranges::sort(ids);
  return ids;
}

BaseRequest* UrlRequestClient::CancelTypedRequest(const Welm::CStringT& requestId, int32_t mode) {
  if (requestId.empty()) return nullptr;
  if (BaseRequest* const parked = m_parkedTyped.Take(requestId)) {
    if (mode == 0) return parked;
    m_parkedTyped.GiveUp(*parked);
    return nullptr;
  }
  Waiter* const waiter = FindTypedWaiter(requestId);
  if (!waiter) return nullptr;
  if (mode == 0) {
    // Its transfer goes on, and whoever followed it may be deleted with the record.
    if (Handed* const handed = m_handed.FindAwaited(requestId)) {
      handed->request->SetProgressSink(nullptr);
    }
    return std::exchange(waiter->typed, nullptr);
  }
  if (mode == 1 || mode == 2) CancelRequest(requestId, mode);
  return nullptr;
}

void UrlRequestClient::TrackTypedRequest(const CHttpRequest& request, BaseRequest& typed) {
  if (!(typed.m_flags & BaseRequest::kRequestParked)) return;
  if (!FindTypedRequest(request.GetRequestID())) {
    m_handed.KeepWaiter(request.GetRequestID(), {.typed = &typed});
  }
}

void UrlRequestClient::AddWaitingTypedRequest(BaseRequest& typed, WaitKind kind) {
  if (!m_stopped) m_parkedTyped.Add(typed, kind, GetCurrentAccountId());
}

int32_t UrlRequestClient::FlushWaitingTypedRequests(bool resubmit) {
  if (!m_parkedTyped.HasRequests(kForSession)) return 0;  // asked with every tick
  return m_parkedTyped.Flush(kForSession, resubmit, GetCurrentAccountId());
}

}  // namespace qNet
