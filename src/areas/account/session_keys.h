#pragma once

#include "account/session_keys.h"
#include "areas/account/account.h"

class SessionKeys : public virtual ISessionKeys {
 public:
  explicit SessionKeys(Account& account);

  void SetWebSessionID(const Secret& key, const UserRecord_s* user, Welm::Time expiry) override;
  void SetNwsQak(const Secret& key, Welm::Time expiry) override { Set(kNwsMemo, key, expiry); }
  void SetOtherKey(const Secret& key, Welm::Time expiry) override { Set(kOtherMemo, key, expiry); }
  void SetSessionMemo7(const Secret& eak, uint64_t seconds) override {
    Keep(kEakMemo, eak, seconds);
  }
  void SetSessionMemo9(const Secret& qsak, uint64_t seconds) override {
    Keep(kQsakMemo, qsak, seconds);
  }

  const Secret& GetEak(int32_t& expiringSoon) override { return Get(kEakMemo, expiringSoon); }
  const Secret& GetQsak(int32_t& expiringSoon, Welm::Time& expiry) override;
  const Secret& GetNlk(int32_t& expiringSoon) override { return Get(kNlkMemo, expiringSoon); }
  const Secret& GetCak(int32_t& expiringSoon) override { return Get(kCakMemo, expiringSoon); }

  bool RefreshWebSessionIDIfDue() override { return Session().RefreshWebSessionIDIfDue(); }
  void UpdateWebSessionState() override;
  void UpdateWebSessionStateAlt() override { SessionKeys::UpdateWebSessionState(); }

  const Text& GetQuromailSetupPath() override { return m_account.hub.user.quromailSetupPath; }

 private:
  QuroSessionMgr& Session() { return m_account.hub.session; }
  const Secret& Get(SessionMemoIndex memo, int32_t& expiringSoon);
  void Set(SessionMemoIndex memo, const Secret& key, Welm::Time expiry);
  void Keep(SessionMemoIndex memo, const Secret& key, uint64_t seconds) {
    if (!key.IsEmpty()) Session().SetMemo(memo, key, int64_t(seconds));
  }

  bool EmitRequestToRefreshSessionID();
  void RequestDoneFor_RefreshQAK(Account::CHttpRequest& request, bool failed);

  Account& m_account;
};
