// The keys of the signed-in user's session, as the host keeps and reads them.
#pragma once

#include "platform/time.h"
#include "session_token_set.h"
#include "user_record.h"

/// Keys without an expiry last two hours. `expiringSoon`: in three minutes at the latest.
class ISessionKeys {
 public:
  using Text = Welm::CStringT;
  using Secret = Welm::CSensitiveStringT;
  virtual ~ISessionKeys() = default;

  /// Of a session that has begun before. Its renewal needs the user's web token. Without his id
  /// (`text3`), a new password may end it, and the next user may get some of its keys.
  virtual void SetWebSessionID(const Secret& key, const UserRecord_s* user = nullptr,
                               Welm::Time expiry = {}) = 0;
  virtual void SetNwsQak(const Secret& key, Welm::Time expiry = {}) = 0;
  virtual void SetOtherKey(const Secret& key, Welm::Time expiry = {}) = 0;

  /// `expiringSoon` becomes 1 when the key is soon to expire, else 0.
  virtual const Secret& GetEak(int32_t& expiringSoon) = 0;
  virtual const Secret& GetQsak(int32_t& expiringSoon, Welm::Time& expiry) = 0;
  virtual const Secret& GetNlk(int32_t& expiringSoon) = 0;
  virtual const Secret& GetCak(int32_t& expiringSoon) = 0;

  /// False when no new session id can be asked for.
  virtual bool RefreshWebSessionIDIfDue() = 0;
  /// A server has refused the present one.
  virtual void UpdateWebSessionState() = 0;
  virtual void UpdateWebSessionStateAlt() = 0;  // the same

  virtual const Text& GetQuromailSetupPath() = 0;

  // At the end, so that hosts needn't be compiled anew.

  /// The keys that GetEak and GetQsak return, and how long they last. Empty ones change nothing.
  virtual void SetSessionMemo7(const Secret& eak, uint64_t seconds) = 0;
  virtual void SetSessionMemo9(const Secret& qsak, uint64_t seconds) = 0;
};

class ISessionKeysSink {
 public:
  using Secret = Welm::CSensitiveStringT;
  virtual ~ISessionKeysSink() = default;

  virtual void OnAccessKeyResult(int32_t /*code*/) {}
  virtual void OnAccessKeyChanged(int32_t /*code*/, const Secret& /*qsak*/, int32_t /*seconds*/) {}
  virtual void OnWebTokenChanged(const Secret& /*token*/) {}
};
