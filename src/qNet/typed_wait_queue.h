// Typed requests that wait until they may be sent once more. They belong to their callers.
#pragma once

#include <map>
#include <vector>

#include "base_request.h"

class TypedRequestWaitQueue {
 public:
  void SetResubmitter(IBaseRequestRunner* resubmitter) { m_resubmitter = resubmitter; }

  /// A request without an id or a type can't wait, nor one that waits already. After two attempts
  /// in a row the third is ignored, and so is a change of the kind.
  void Add(BaseRequest& typed, int32_t kind, const Welm::CStringT& accountKey);
  /// Null when it doesn't wait. It isn't told.
  BaseRequest* Take(const Welm::CStringT& requestId);
  bool HasRequests(int32_t kind) const;
  /// False when none of that kind waits for this account.
  bool Flush(int32_t kind, bool resubmit, const Welm::CStringT& accountKey);

  /// They are told that they are done, and never as a success.
  void CancelKind(int32_t kind);
  void CancelAll();
  void GiveUp(BaseRequest& typed);
  void ForgetAccount() { m_accountKey.clear(); }

 private:
  /// Returns whether it has changed from one account to another.
  bool UpdateAccountKey(const Welm::CStringT& key);
  template <class End>
  void TakeEach(int32_t kind, End end);

  std::map<int32_t, std::vector<BaseRequest*>> m_kinds;  // in the order of arrival
  struct Attempts {
    int32_t kind;
    int32_t count;
  };
  std::map<Welm::CStringT, Attempts> m_attempts;
  Welm::CStringT m_accountKey;
  IBaseRequestRunner* m_resubmitter = nullptr;
};
