// The typed requests that were accepted and haven't ended: sent, or held until they may be sent.
//
// Leaving this list is the end, and only here does an owner hear of it. He may delete the record
// then, so nobody else keeps a pointer to one. A transfer knows its request by a ticket that is
// good for one step: a reply that comes too late finds nobody.
#pragma once

#include <algorithm>
#include <functional>
#include <list>
#include <vector>

#include "base_request.h"
#include "platform/time.h"
#include "result_codes.h"

namespace qNet {

using Ticket = uint64_t;  // 0: none

/// Why a request is held. Each service has reasons of its own.
struct HeldFor {
  const void* service;
  int32_t reason = 0;
  bool operator==(const HeldFor&) const = default;
};

struct OpenRequest {
  enum State {
    InHand,  // its transfer is being prepared, or its reply read
    Sent,
    Held,
  };

  bool IsHeldFor(const HeldFor& reason) const { return state == Held && reasons.back() == reason; }
  bool IsHeldBy(const void* service) const {
    return state == Held && reasons.back().service == service;
  }
  int64_t TimesHeldFor(const HeldFor& reason) const { return std::ranges::count(reasons, reason); }

  BaseRequest& typed;
  Ticket ticket;
  State state = InHand;
  std::vector<HeldFor> reasons = {};  // all since it was accepted
  Welm::Time heldSince = {};
  Welm::CStringT account = {};  // for which it is held
  /// Services look only into records of their own: hosts have deleted others that nobody will
  /// answer.
  const int32_t kind = typed.m_typedRequestId;
};

/// Performs the transfers.
class ITypedTransfers {
 public:
  virtual ~ITypedTransfers() = default;
  /// The transfer carries the ticket, and so does whatever is sent in its place. False: nothing was
  /// sent.
  virtual bool StartTransfer(BaseRequest& typed, Ticket ticket, int32_t option) = 0;
  virtual void EndTransfer(const BaseRequest& typed, Ticket ticket, int32_t reason) = 0;
};

class OpenRequests {
 public:
  using Filter = std::function<bool(const OpenRequest&)>;
  using Writer = std::function<void(BaseRequest&)>;  // writes into the record how it has ended

  explicit OpenRequests(ITypedTransfers& transfers) : m_transfers(transfers) {}

  /// 0: refused, for instance because it is in the list already.
  Ticket Accept(BaseRequest& typed);
  bool Send(BaseRequest& typed, int32_t option);
  /// Keeps a new one, or one whose reply is being read: that will be sent once more, under its id.
  bool Hold(BaseRequest& typed, const HeldFor& reason);
  /// Those that can't be sent end.
  void SendHeld(const Filter& isMeant, const Writer& write);

  /// Its transfer is over. That is the end, unless the request is held while `write` reads.
  void Complete(Ticket ticket, const Writer& write);
  /// Ends them wherever they are. What their owners submit meanwhile goes on.
  void End(const Filter& isMeant, const Writer& write);
  /// Back to its owner, who isn't told.
  BaseRequest& TakeBack(const OpenRequest& open);

  /// The first in the order in which they were accepted. Null when there is none.
  const OpenRequest* Find(const Filter& isMeant) const;
  const OpenRequest* Find(const BaseRequest& typed) const;
  /// `isMeant` may cancel what it is shown.
  std::vector<Welm::CStringT> ListSent(const std::function<bool(const BaseRequest&)>& isMeant);

  /// What is held ends. What was sent is forgotten, since nobody performs it any more.
  void Stop();
  void Start() { m_isStopped = false; }

 private:
  using List = std::list<OpenRequest>;

  List::iterator Place(Ticket ticket);
  std::vector<Ticket> Select(const Filter& isMeant) const;
  /// Gives it a new ticket.
  Ticket Step(OpenRequest& open, OpenRequest::State state);
  bool Transfer(OpenRequest& open, int32_t option);
  void Leave(Ticket ticket);

  ITypedTransfers& m_transfers;
  List m_open;
  Ticket m_last = 0;
  bool m_isStopped = false;
};

inline OpenRequests::Filter IsHeldFor(const HeldFor& reason) {
  return [reason](const OpenRequest& open) { return open.IsHeldFor(reason); };
}

/// Ends of which no server has told.
inline OpenRequests::Writer WithResult(int32_t code) {
  return [code](BaseRequest& typed) { typed.m_result = code; };
}
inline void WithoutSuccess(BaseRequest& typed) {
  if (typed.m_result == 0) typed.m_result = ResultCode::kNoReply;
}

}  // namespace qNet
