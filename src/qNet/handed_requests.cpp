#include "qNet/handed_requests.h"

#include <algorithm>

namespace qNet {

std::deque<Handed>::iterator HandedRequests::Place(const CHttpRequest* request) {
  return std::ranges::find_if(
      m_handed, [&](const Handed& handed) { return handed.request.get() == request; });
}

Handed* HandedRequests::Find(const CHttpRequest* request) {
  const auto found = Place(request);
  return found == m_handed.end() ? nullptr : &*found;
}

Handed HandedRequests::Take(const CHttpRequest* request) {
  const auto found = Place(request);
  if (found == m_handed.end()) return {};
  Handed handed = std::move(*found);
  m_handed.erase(found);
  return handed;
}

Handed* HandedRequests::FindAwaited(const Welm::CStringT& id) {
  if (id.empty()) return nullptr;
  const auto found = std::ranges::find_if(m_handed, [&](const Handed& handed) {
    const bool isUnderWay = handed.state == Handed::Running || handed.state == Handed::Waiting;
    const bool isAwaited = isUnderWay && !(handed.race && handed.race->IsLostFor(*handed.request));
    const bool isPart = handed.race && handed.race->Id() == id;
    return isAwaited && (isPart || handed.request->GetRequestID() == id);
  });
  return found == m_handed.end() ? nullptr : &*found;
}

Handed* HandedRequests::FindRunning(uint64_t ticket) {
  const auto found = std::ranges::find_if(m_handed, [&](const Handed& handed) {
    return handed.state == Handed::Running && handed.request->m_ticket == ticket;
  });
  return found == m_handed.end() ? nullptr : &*found;
}

void HandedRequests::KeepWaiter(const Welm::CStringT& id, Waiter waiter) {
  if (waiter) m_kept[id] = std::move(waiter);
}

Waiter HandedRequests::TakeKeptWaiter(const Welm::CStringT& id) {
  auto kept = m_kept.extract(id);
  return kept ? std::move(kept.mapped()) : Waiter{};
}

}  // namespace qNet
