// The steps around joining a meeting: links, the lobby and its tokens.
#pragma once

#include "base_request.h"

struct LobbyRefreshTokenRequest : BaseRequest {
  LobbyRefreshTokenRequest() : BaseRequest(69) {}

  Welm::CSensitiveStringT m_lobbyWindowToken;
  Welm::CStringT m_lobbyUrl;
  Welm::CSensitiveStringT m_guestAccessToken;
  Welm::CStringT m_baseUrl;  // empty: the lobby's own

  Welm::CSensitiveStringT m_newLobbyWindowToken;
  int64_t m_refreshTime = 0;
  Welm::CStringT m_error;
  Welm::CStringT m_lobbyErrorUrl;
  bool m_routesToNewLobbyError = false;
};
