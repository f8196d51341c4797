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

void QuroPendingRequestMgr::TakeEach(WaitKind kind, const Welm::CStringT& accountKey,
                                     const std::function<void(RequestPtr)>& take) {
  if (kind == qNet::kForSession && IsOfAnotherAccount(accountKey)) CancelPendingRequests();
  if (!HasRequests(kind)) return;
  // Whoever hears of it may park further requests, which are not among these.
  std::vector<RequestPtr> leaving = std::exchange(m_kinds[kind], {});
  m_leaving.push_back(&leaving);
  for (RequestPtr& request : leaving) {
    if (request) take(std::move(request));
  }
  m_leaving.pop_back();
}

QuroPendingRequestMgr::RequestPtr QuroPendingRequestMgr::TakeFirst(WaitKind kind) {
  if (!HasRequests(kind)) return nullptr;
  std::vector<RequestPtr>& waiting = m_kinds[kind];
  RequestPtr first = std::move(waiting.front());
  waiting.erase(waiting.begin());
  return first;
}

QuroPendingRequestMgr::RequestPtr QuroPendingRequestMgr::TakeById(const Welm::CStringT& requestId) {
  const auto isWanted = [&](const RequestPtr& each) {
    return each && each->GetRequestID() == requestId;
  };
  for (auto& [kind, waiting] : m_kinds) {
    const auto found = std::ranges::find_if(waiting, isWanted);
    if (found == waiting.end()) continue;
    RequestPtr request = std::move(*found);
    waiting.erase(found);
    return request;
  }
  for (std::vector<RequestPtr>* const leaving : m_leaving) {
    const auto found = std::ranges::find_if(*leaving, isWanted);
    if (found != leaving->end()) return std::move(*found);
  }
  return nullptr;
}

bool QuroPendingRequestMgr::HasRequests(WaitKind kind) const {
  const auto waiting = m_kinds.find(kind);
  return waiting != m_kinds.end() && !waiting->second.empty();
}

void QuroPendingRequestMgr::CancelPendingRequests() {
  TakeEach(qNet::kForSession, {}, [this](const RequestPtr& request) {
    if (m_sink) m_sink->RequestHandledSwitch(*request, true);
  });
}

void QuroPendingRequestMgr::ClearAll() {
  ForgetAccount();
  CancelPendingRequests();
  m_kinds.clear();
}
