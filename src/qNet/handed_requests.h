// The requests that the client owns while the engine has them, and who waits for their results.
#pragma once

#include <deque>
#include <functional>
#include <map>
#include <utility>

#include "qNet/connection_race.h"
#include "qNet/emitters/base_emitter.h"

namespace qNet {

using NV_webservice::qBaseEmitter;
using NV_webservice::httprequest::CHttpRequest;
using RequestPtr = std::unique_ptr<CHttpRequest>;

/// One of the two; none, when it is a typed request or the hub reads the reply by its type.
struct Waiter {
  std::unique_ptr<qBaseEmitter> emitter = {};
  std::function<void(CHttpRequest&, bool failed)> callback = {};  // of a plain race

  explicit operator bool() const { return emitter || callback; }
};

struct Handed {
  RequestPtr request = {};
  enum State {
    Running,
    Waiting,  // for a proxy, before the engine gets it
    Cancelled,
    GivenUp,  // its result is delivered, and yet the engine still has it
  } state = Running;
  Waiter waiter = {};
  RacePtr race = {};
};

class HandedRequests {
 public:
  void Add(Handed handed) { m_handed.push_back(std::move(handed)); }
  /// The engine has handed it back. Without a request when it isn't in the list.
  Handed Take(const CHttpRequest* request);

  /// Ids are not unique: the first whose result has not been delivered. A part of a race answers to
  /// the race's id as well.
  Handed* FindAwaited(const Welm::CStringT& id);
  /// The transfer of a typed request.
  Handed* FindRunning(uint64_t ticket);
  Handed* Find(const CHttpRequest* request);
  /// The visitor may add requests, but take none. True ends the walk.
  template <class Visit>
  void ForEach(Handed::State state, Visit visit) {
    for (size_t i = 0; i < m_handed.size(); ++i) {
      if (m_handed[i].state == state && visit(m_handed[i])) return;
    }
  }

  /// Keeps the waiter of a request that is to be sent again. Its next reply comes under the same
  /// id.
  void KeepWaiter(const Welm::CStringT& id, Waiter waiter);
  Waiter TakeKeptWaiter(const Welm::CStringT& id);
  /// In the order of hand-over, then those that are kept.
  template <class Visit>
  void ForEachWaiter(Visit visit) {
    for (Handed& handed : m_handed) {
      if (handed.waiter) visit(handed.request->GetRequestID(), handed.waiter);
    }
    for (auto& [id, waiter] : m_kept) visit(id, waiter);
  }

  std::deque<Handed> TakeAll() { return std::exchange(m_handed, {}); }
  /// Nobody is told.
  void DropKeptWaiters() { std::exchange(m_kept, {}); }

 private:
  std::deque<Handed>::iterator Place(const CHttpRequest* request);

  /// In the order of hand-over. The first mostly end first, and then nothing has to move up.
  std::deque<Handed> m_handed;
  std::map<Welm::CStringT, Waiter> m_kept;
};

}  // namespace qNet
