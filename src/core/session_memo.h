// The keys and tokens that a signed-in client holds, each with its end.
#pragma once

#include <array>
#include <chrono>

#include "platform/text.h"
#include "platform/time.h"

struct CQuroSessionMemo {
  enum State : int32_t {
    kNone = 0,
    kNew = 1,    // given by a server, and not yet seen in use
    kInUse = 2,  // the first memo only: a request has carried it
  };

  Welm::CSensitiveStringT m_value;
  Welm::Time m_expiry;  // no time: it doesn't expire
  int32_t m_state = kNone;
  Welm::Time m_stateTime;  // since when a new id for the first memo is waited for
  int32_t m_refreshRunning = 0;
  Welm::CSensitiveStringT m_lastValue;  // stays when the value is emptied elsewhere
  Welm::Time m_lastRefreshAttempt;      // stays, since the new key may end soon, too
  std::chrono::steady_clock::time_point m_setTime;

  void Set(const Welm::CSensitiveStringT& value, Welm::Time expiry) {
    m_state = value.IsEmpty() ? kNone : kNew;
    m_refreshRunning = 0;
    m_value = m_lastValue = value;
    m_expiry = expiry;
    m_setTime = std::chrono::steady_clock::now();
  }

  bool HasExpiry() const { return m_expiry != Welm::Time(); }
  /// Whole seconds; negative when it has expired.
  int64_t SecondsLeft(Welm::Time now) const { return (m_expiry - now).InSeconds(); }
  bool IsExpiringSoon(Welm::Time now) const { return HasExpiry() && SecondsLeft(now) < 181; }
};

enum SessionMemoIndex {
  kWebSessionMemo,     // the web session id, which requests carry as "qak"
  kForcedSignOutMemo,  // has only an end: when the user is signed out
  kFileReadMemo,
  kFileMemo,
  kNwsMemo,  // the second access key
  kDsMemo,
  kOtherMemo,
  kEakMemo,
  kCakMemo,
  kQsakMemo,
  kNlkMemo,
  kMemoCount
};

using SessionMemos = std::array<CQuroSessionMemo, kMemoCount>;
