#include "core/session.h"

#include "core/hub_core.h"
#include "httprequest/http_request.h"
#include "platform/host.h"
#include "platform/log.h"
#include "qNet/url_request_client.h"
#include "session_token_set.h"

namespace {

constexpr int64_t kRefreshBeforeEnd = 180;
constexpr int64_t kTickSpacing = 15;  // between two attempts to get a new id
constexpr int64_t kReplySpacing = 5;

constexpr int32_t kForcedSignOut = 1134;

/// Also when the clock was set back since.
bool IsDue(Welm::Time last, Welm::Time now, int64_t spacing) {
  return last == Welm::Time() || now < last || (now - last).InSeconds() >= spacing;
}

/// Whether too much time has passed since a server has refused the id.
bool IsOverdue(CQuroSessionMemo& session, Welm::Time now) {
  if (session.m_stateTime == Welm::Time()) return false;
  if (now < session.m_stateTime) session.m_stateTime = now;  // the clock was set back
  return (now - session.m_stateTime).InSeconds() > (Welm::IsPTProcess() ? 300 : 30);
}

}  // namespace

QuroSessionMgr::QuroSessionMgr(HubCore& core) : m_core(core), m_memos(core.user.keys) {
  core.context.m_memos = &m_memos;
}

void QuroSessionMgr::SetMemo(SessionMemoIndex memo, const Welm::CSensitiveStringT& value,
                             int64_t lifetime) {
  m_memos[memo].Set(value, Welm::Time::Now() + Welm::TimeDelta::FromSeconds(lifetime));
}

bool QuroSessionMgr::OnRequestDone(const CHttpRequest& request) {
  constexpr int32_t kSessionExpired = 206;
  if (!m_core.client || !m_core.context.Trusts(request)) return false;
  if (!m_core.client->ShouldResendForResultCode(request, kSessionExpired)) return false;
  auto again = request.Clone();
  if (HasNewerId(request)) {
    m_core.context.RenewCommonHeaders(*again);
    return m_core.client->SubmitRequest(std::move(again));
  }
  m_core.client->AddPendingRequest(std::move(again), qNet::kForSession);
  UpdateWebSessionState(request.GetSessionValue());
  return true;
}

bool QuroSessionMgr::HasNewerId(const CHttpRequest& request) const {
  const CQuroSessionMemo& session = m_memos[kWebSessionMemo];
  return !session.m_value.IsEmpty() && request.m_preparedAt < session.m_setTime;
}

bool QuroSessionMgr::ResendForResultCode(const CHttpRequest& request, int32_t resultCode) {
  return m_core.client && m_core.client->ShouldResendForResultCode(request, resultCode) &&
         OnRequestDone(request);
}

bool QuroSessionMgr::UpdateWebSessionState(const Welm::CSensitiveStringT& carried) {
  CQuroSessionMemo& session = m_memos[kWebSessionMemo];
  const bool isNew = session.m_state == CQuroSessionMemo::kNew;
  if (!isNew || carried == session.m_value) {
    // The id has been in use, so its announced end says no more than the servers do.
    if (isNew) session.m_expiry = {};
    // The first who waits decides how long all of them do: others may keep coming for ever.
    const bool othersWait = !isNew && session.m_stateTime != Welm::Time();
    if (!othersWait) session.m_stateTime = Welm::Time::Now();
    session.m_state = CQuroSessionMemo::kInUse;
  }
  return RefreshWebSessionIDIfDue();
}

bool QuroSessionMgr::UpdateWebSessionState(const CHttpRequest& refused) {
  CQuroSessionMemo& session = m_memos[kWebSessionMemo];
  const bool isNew = session.m_state == CQuroSessionMemo::kNew;
  if (!isNew || !HasNewerId(refused)) return UpdateWebSessionState(refused.GetSessionValue());
  // Usually the next tick sends it. After a sign-in that is refused before, only this ends it.
  session.m_stateTime = Welm::Time::Now();
  return true;
}

bool QuroSessionMgr::ParkRequestAndUpdateSession(BaseRequest& typed, const CHttpRequest& request) {
  if (!m_core.client || !m_core.context.Trusts(request)) return false;
  const bool waits = m_core.client->AddWaitingTypedRequest(typed);
  UpdateWebSessionState(request);
  return waits;
}

bool QuroSessionMgr::ParkForResultCode(BaseRequest& typed, const CHttpRequest& request,
                                       int32_t resultCode) {
  return m_core.client && m_core.client->ShouldResendForResultCode(request, resultCode) &&
         ParkRequestAndUpdateSession(typed, request);
}

bool QuroSessionMgr::RefreshWebSessionIDIfDue() {
  return m_core.client && RefreshIfDue(Welm::Time::Now(), kReplySpacing);
}

/// False only when the request for a new id can't be sent.
bool QuroSessionMgr::RefreshIfDue(Welm::Time now, int64_t spacing) {
  CQuroSessionMemo& session = m_memos[kWebSessionMemo];
  if (session.m_refreshRunning) return true;
  m_isRefreshDelayed = !IsDue(session.m_lastRefreshAttempt, now, spacing);
  if (m_isRefreshDelayed) return true;
  const auto& emit = m_core.EmitRequestToRefreshSessionID;
  if (!emit || !emit()) return false;
  session.m_refreshRunning = 1;
  session.m_lastRefreshAttempt = now;
  return true;
}

void QuroSessionMgr::OnIdle(Welm::Time now) {
  if (m_core.client) CheckQuroWebSessionState(now);
  CheckQuroWebForceLogoutSessionState(now);
}

/// No renewal that is under way ends any more, and the host may start the module again.
void QuroSessionMgr::BeforeTerm() {
  m_memos[kWebSessionMemo].m_refreshRunning = 0;
  m_memos[kWebSessionMemo].m_stateTime = {};
  m_isKeyServiceRefreshRunning = false;
}

void QuroSessionMgr::CheckQuroWebSessionState(Welm::Time now) {
  CQuroSessionMemo& session = m_memos[kWebSessionMemo];
  if (session.m_state == CQuroSessionMemo::kNew) {
    session.m_stateTime = {};
    SendWhatWaits();
    const bool endsSoon = session.HasExpiry() && session.SecondsLeft(now) <= kRefreshBeforeEnd;
    if (endsSoon) RefreshIfDue(now, kTickSpacing);
    return;
  }
  // Also when the renewal has failed, or a sign-in: nothing else ends what waits for a new id.
  if (IsOverdue(session, now)) return GiveUpWhatWaits();
  if (session.m_state != CQuroSessionMemo::kInUse) return;
  if (m_core.hasProxyDetectionEnded) {
    RefreshIfDue(now, kTickSpacing);
  } else if (m_isRefreshDelayed) {
    RefreshIfDue(now, kReplySpacing);  // a reply has asked for it too soon after the last time
  }
}

void QuroSessionMgr::SendWhatWaits() {
  m_core.client->FlushPendingRequests(qNet::kForSession, false, [this](CHttpRequest& request) {
    m_core.context.RenewCommonHeaders(request);
    return true;
  });
  m_core.client->FlushWaitingTypedRequests(true);
  for (HubService* service : m_core.services) service->SessionRenewed();
}

/// At first the time, since whoever hears of it may tick, and what waits from then on has its own.
void QuroSessionMgr::GiveUpWhatWaits() {
  m_memos[kWebSessionMemo].m_refreshRunning = 0;
  m_memos[kWebSessionMemo].m_stateTime = {};
  m_core.client->FlushWaitingTypedRequests(false);
  m_core.client->CancelAccountPendingRequests();
  for (HubService* service : m_core.services) service->SessionRefreshFailed();
}

void QuroSessionMgr::CheckQuroWebForceLogoutSessionState(Welm::Time now) {
  CQuroSessionMemo& end = m_memos[kForcedSignOutMemo];
  if (!end.HasExpiry() || end.SecondsLeft(now) > 0) return;
  Welm::Log(Welm::LogLevel::Info, "[QuroSessionMgr::CheckQuroWebForceLogoutSessionState] ",
            " %logout% Automatically sign users out");
  end.Set({}, {});
  m_core.sinks.Notify(&INVWebServiceSink::OnWebSessionTokens, kForcedSignOut, SessionTokenSet_s(),
                      Welm::CSensitiveStringT());
}
