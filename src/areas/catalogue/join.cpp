#include "catalogue/join.h"

#include "areas/catalogue/catalogue.h"
#include "platform/json.h"
#include "requests/draft.h"
#include "requests/typed_row.h"

namespace {

/// Without a window token nobody is in the lobby, and the usual service answers.
Welm::CStringT LobbyServer(CNVWebServiceContext& context, const Welm::CSensitiveStringT& token,
                           const Welm::CStringT& lobbyUrl, int32_t typedRequestId) {
  Welm::CStringT server;
  context.GetBaseURLFromURL(token.IsEmpty() ? "" : lobbyUrl, typedRequestId, server);
  return server;
}

RequestPtr CreateLobbyRefreshTokenRequest(CNVWebServiceContext& context,
                                          LobbyRefreshTokenRequest& r) {
  const Welm::CStringT server = r.m_baseUrl.empty() ? LobbyServer(context, r.m_lobbyWindowToken,
                                                                  r.m_lobbyUrl, r.m_typedRequestId)
                                                    : WithHttps(r.m_baseUrl);
  return Post(context, server, "clientapi/v1/lobby/refresh/token")
      .Json({})
      .Header("x-lobby-window-token", r.m_lobbyWindowToken.Reveal())
      .HeaderIfSet("x-guest-access-token", r.m_guestAccessToken.Reveal())
      .EndsWithOwner()
      .FromLink()
      .Finish();
}

int32_t ReadLobbyToken(LobbyRefreshTokenRequest& r, const Json::Value& reply) {
  std::string token;
  Json::Value extension;
  Welm::Take(reply, {{"lobbyWindowToken", token},
                     {"refreshTime", r.m_refreshTime},
                     {"error", r.m_error},
                     {"extension", extension}});
  Welm::Take(extension, {{"lobbyErrorUrl", r.m_lobbyErrorUrl},
                         {"routeToNewLobbyError", r.m_routesToNewLobbyError}});
  if (token.empty()) return kUnusableJson;
  r.m_newLobbyWindowToken = token;
  return 0;
}

constexpr TypedRow kRows[] = {
    Row<CreateLobbyRefreshTokenRequest>(69, FromJson<ReadLobbyToken, kAtAnyStatus>),
};

}  // namespace

const std::span<const TypedRow> g_joinRequests = kRows;
