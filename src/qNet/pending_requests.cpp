#include "qNet/pending_requests.h"

#include <algorithm>
#include <utility>

using qNet::WaitKind;

void QuroPendingRequestMgr::AddPendingRequest(RequestPtr request, WaitKind kind,
                                              const Welm::CStringT& accountKey) {
  if (!request) return;
  if (kind == qNet::kForSession) {
    if (IsOfAnotherAccount(accountKey)) CancelPendingRequests();
    if (!accountKey.empty()) m_accountKey = accountKey;
  }
  m_kinds[kind].push_back(std::move(request));
}

std::vector<QuroPendingRequestMgr::RequestPtr> QuroPendingRequestMgr::TakeRequests(
    WaitKind kind, const Welm::CStringT& accountKey) {
  if (kind == qNet::kForSession && IsOfAnotherAccount(accountKey)) CancelPendingRequests();
  return HasRequests(kind) ? std::exchange(m_kinds[kind], {}) : std::vector<RequestPtr>();
}

QuroPendingRequestMgr::RequestPtr QuroPendingRequestMgr::TakeFirst(WaitKind kind) {
  if (!HasRequests(kind)) return nullptr;
  std::vector<RequestPtr>& waiting = m_kinds[kind];
  RequestPtr first = std::move(waiting.front());
  waiting.erase(waiting.begin());
  return first;
}

QuroPendingRequestMgr::RequestPtr QuroPendingRequestMgr::TakeById(const Welm::CStringT& requestId) {
  for (auto& [kind, waiting] : m_kinds) {
    const auto found = std::ranges::find(waiting, requestId, &CHttpRequest::GetRequestID);
    if (found == waiting.end()) continue;
    RequestPtr request = std::move(*found);
    waiting.erase(found);
    return request;
  }
  return nullptr;
}

bool QuroPendingRequestMgr::HasRequests(WaitKind kind) const {
  const auto waiting = m_kinds.find(kind);
  return waiting != m_kinds.end() && !waiting->second.empty();
}

void QuroPendingRequestMgr::CancelPendingRequests() {
  // Whoever hears of it may park further requests, which are not among those given up.
  for (const RequestPtr& request : std::exchange(m_kinds[qNet::kForSession], {})) {
    if (m_sink) m_sink->RequestHandledSwitch(*request, true);
  }
}

void QuroPendingRequestMgr::ClearAll() {
  ForgetAccount();
  CancelPendingRequests();
  m_kinds.clear();
}
