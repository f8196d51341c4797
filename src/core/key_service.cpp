#include "core/key_service.h"

#include <algorithm>

#include "core/call_back.h"
#include "core/hub_core.h"
#include "qNet/url_request_client.h"

namespace {

constexpr Welm::TimeDelta kSpacing = Welm::TimeDelta::FromSeconds(30);

}  // namespace

void QuroSessionMgr::AddKmsHeaders(CHttpRequest& request, const Welm::CSensitiveStringT& token) {
  const Welm::CSensitiveStringT* const ownKeys[] = {
      &m_memos[kWebSessionMemo].m_value,
      &m_core.context.GetUserRecord().accessToken,
      &m_memos[kNwsMemo].m_value,
  };
  const auto own = std::ranges::find_if(ownKeys, [](const auto* key) { return !key->IsEmpty(); });
  if (!token.IsEmpty()) {
    request.AddHeader("kms-token: Bearer " + token.Reveal());
  } else if (own != std::end(ownKeys)) {
    request.AddHeader("Authorization: Bearer " + (*own)->Reveal());
  }
  request.AddHeader("Content-Type: application/json");
}

void QuroSessionMgr::SendE2EKmsRefreshTokenRequest() {
  const Welm::Time now = Welm::Time::Now();
  const Welm::Time last = m_lastKeyServiceRefresh;
  const bool isTooEarly = last != Welm::Time() && last <= now && now - last < kSpacing;
  if (!m_core.client || m_isKeyServiceRefreshRunning || isTooEarly) return;

  m_keyServiceRefresh = std::make_unique<CallBack<E2EKmsRefreshTokenRequest>>(
      [this](const E2EKmsRefreshTokenRequest& request) { OnE2EKmsRefreshTokenDone(request); });
  m_keyServiceRefresh->m_refreshToken = m_core.user.keyService.refreshToken;
  m_keyServiceRefresh->m_keyServiceUrl = m_core.user.keyService.url;
  m_isKeyServiceRefreshRunning = m_core.client->SendTypedRequest(m_keyServiceRefresh.get(), 1) != 0;
  if (m_isKeyServiceRefreshRunning) m_lastKeyServiceRefresh = now;
}

void QuroSessionMgr::OnE2EKmsRefreshTokenDone(const E2EKmsRefreshTokenRequest& request) {
  m_isKeyServiceRefreshRunning = false;
  const bool isOfPresentUser = request.m_refreshToken == m_core.user.keyService.refreshToken;
  if (request.m_result != 0 || !isOfPresentUser) return;
  m_core.user.keyService.token = request.m_newToken;
  m_core.user.keyService.refreshToken = request.m_newRefreshToken;
  const auto told = m_core.user.keyService;  // copied, since a sink may sign the user out
  m_core.sinks.Notify(&INVWebServiceSink::OnKeyServiceTokens, told.token, told.refreshToken);
}
