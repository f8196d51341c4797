#include "qNet/typed_wait_queue.h"

#include <algorithm>

void TypedRequestWaitQueue::Add(BaseRequest& typed, int32_t kind,
                                const Welm::CStringT& accountKey) {
  constexpr int32_t kMostAttempts = 2;
  const Welm::CStringT& id = typed.m_requestId;
  const bool waits = std::ranges::any_of(m_kinds, [&](const auto& waiting) {
    return std::ranges::find(waiting.second, id, &BaseRequest::m_requestId) != waiting.second.end();
  });
  if (id.empty() || !typed.m_typedRequestId || waits) return;

  Attempts& attempts = m_attempts.try_emplace(id, kind, 0).first->second;
  if (attempts.kind != kind || ++attempts.count > kMostAttempts) {
    m_attempts.erase(id);
    return;
  }
  if (UpdateAccountKey(accountKey)) CancelAll();
  typed.m_flags |= BaseRequest::kRequestParked;
  m_kinds[kind].push_back(&typed);
}

BaseRequest* TypedRequestWaitQueue::Take(const Welm::CStringT& requestId) {
  for (auto& [kind, waiting] : m_kinds) {
    const auto found = std::ranges::find(waiting, requestId, &BaseRequest::m_requestId);
    if (found == waiting.end()) continue;
    BaseRequest* const typed = *found;
    waiting.erase(found);
    m_attempts.erase(requestId);
    typed->m_flags &= ~BaseRequest::kRequestParked;
    return typed;
  }
  return nullptr;
}

/// Each leaves the queue before anything happens to it, and `end` may remove others. What is parked
/// meanwhile waits for the next time.
template <class End>
void TypedRequestWaitQueue::TakeEach(int32_t kind, End end) {
  std::vector<BaseRequest*>& waiting = m_kinds[kind];
  for (size_t left = waiting.size(); left && !waiting.empty(); --left) {
    BaseRequest* typed = waiting.front();
    waiting.erase(waiting.begin());
    end(*typed);
  }
}

void TypedRequestWaitQueue::GiveUp(BaseRequest& typed) {
  constexpr int32_t kTransferFailed = 5003;
  m_attempts.erase(typed.m_requestId);
  typed.m_flags &= ~BaseRequest::kRequestParked;
  if (typed.m_result == 0) typed.m_result = kTransferFailed;
  typed.OnRequestDone();  // its owner may delete it here
}

void TypedRequestWaitQueue::CancelKind(int32_t kind) {
  TakeEach(kind, [this](BaseRequest& typed) { GiveUp(typed); });
}

void TypedRequestWaitQueue::CancelAll() {
  std::vector<int32_t> kinds;
  for (const auto& [kind, waiting] : m_kinds) kinds.push_back(kind);
  for (int32_t kind : kinds) CancelKind(kind);
  m_attempts.clear();
}

bool TypedRequestWaitQueue::HasRequests(int32_t kind) const {
  const auto waiting = m_kinds.find(kind);
  return waiting != m_kinds.end() && !waiting->second.empty();
}

bool TypedRequestWaitQueue::Flush(int32_t kind, bool resubmit, const Welm::CStringT& accountKey) {
  if (!HasRequests(kind)) return false;
  if (UpdateAccountKey(accountKey)) {
    CancelAll();
    return false;
  }
  TakeEach(kind, [&](BaseRequest& typed) {
    if (resubmit && m_resubmitter && m_resubmitter->SendTypedRequest(&typed, 1)) {
      typed.m_flags &= ~BaseRequest::kRequestParked;
    } else {
      GiveUp(typed);
    }
  });
  return true;
}

bool TypedRequestWaitQueue::UpdateAccountKey(const Welm::CStringT& key) {
  const bool changed = !m_accountKey.empty() && !key.empty() && m_accountKey != key;
  if (!key.empty()) m_accountKey = key;  // between two accounts nobody is signed in
  return changed;
}
