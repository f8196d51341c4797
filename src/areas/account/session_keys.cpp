#include "areas/account/session_keys.h"

#include <response.pb.h>

#include "areas/account/sign_in_data.h"
#include "requests/access_keys.h"
#include "requests/draft.h"

using com::norvane::webapp::proto::Response;
using Secret = Welm::CSensitiveStringT;
using Sink = INVWebServiceSink;

namespace {

constexpr int32_t kRefresh = 516;

RequestPtr CreateRefreshQakRequest(CNVWebServiceContext& context, const Secret& webToken,
                                   const Secret& key, const Welm::CStringT& server) {
  RequestPtr request =
      Post(context, server.empty() ? context.GetWebServerURL() : server, "user/getqak", kRefresh)
          .Needs(webToken)
          .Needs(key)
          .Version()
          .Param("tk", webToken)
          .Finish();
  if (request) request->AddCookie("qak", key.Reveal());
  return request;
}

}  // namespace

SessionKeys::SessionKeys(Account& account) : m_account(account) {
  account.hub.EmitRequestToRefreshSessionID = [this] { return EmitRequestToRefreshSessionID(); };
  account.hub.completions.Add(*this, {{kRefresh, &SessionKeys::RequestDoneFor_RefreshQAK}});
}

// The host's side.

void SessionKeys::Set(SessionMemoIndex memo, const Secret& key, Welm::Time expiry) {
  if (expiry == Welm::Time()) return Session().SetMemo(memo, key);
  Session().GetMemo(memo).Set(key, expiry);
}

const Secret& SessionKeys::Get(SessionMemoIndex memo, int32_t& expiringSoon) {
  expiringSoon = Session().GetMemo(memo).IsExpiringSoon(Welm::Time::Now());
  return Session().GetMemo(memo).m_value;
}

const Secret& SessionKeys::GetQsak(int32_t& expiringSoon, Welm::Time& expiry) {
  expiry = Session().GetMemo(kQsakMemo).m_expiry;
  return Get(kQsakMemo, expiringSoon);
}

void SessionKeys::SetWebSessionID(const Secret& key, const UserRecord_s* user, Welm::Time expiry) {
  if (user) {
    User& present = m_account.hub.user;
    present.webToken = user->webToken;
    if (present.id.empty()) present.id = user->text3;
  }
  Set(kWebSessionMemo, key, expiry);
  m_account.hub.sinks.Notify(&Sink::OnWebSessionIDChanged, key);
}

void SessionKeys::UpdateWebSessionState() {
  Session().UpdateWebSessionState(Secret(Session().GetMemo(kWebSessionMemo).m_value));
}

// The renewal.

/// Asked with every tick while it isn't possible, so the tokens come first.
bool SessionKeys::EmitRequestToRefreshSessionID() {
  HubCore& hub = m_account.hub;
  const CQuroSessionMemo& session = Session().GetMemo(kWebSessionMemo);
  const Secret key = session.m_value.IsEmpty() ? session.m_lastValue : session.m_value;
  const Secret webToken = m_account.hub.user.webToken;
  if (key.IsEmpty() || webToken.IsEmpty()) return false;

  Account::PlainRace ways = kAllWays;
  if (hub.useStoredServerURL) ways.proxyUrl = WithHttps(hub.user.urls.webDomain);
  const auto make = [&](const Welm::CStringT& server) {
    return CreateRefreshQakRequest(hub.context, webToken, key, server);
  };
  const auto done = [this](Account::CHttpRequest& request, bool failed) {
    RequestDoneFor_RefreshQAK(request, failed);
  };
  Text requestId;
  if (!m_account.Race(requestId, ways, make, done)) return false;
  hub.sinks.Notify(&Sink::OnWebSessionRefreshSent, Secret(session.m_value));
  return true;
}

void SessionKeys::RequestDoneFor_RefreshQAK(Account::CHttpRequest& request, bool failed) {
  const CWelmPerfTelemetryStacks scope("webservice", "NVWS::RDF_RefreshQAK");
  HubCore& hub = m_account.hub;
  if (hub.user.HasSignedInSince(request)) return;  // and has newer keys
  Session().GetMemo(kWebSessionMemo).m_refreshRunning = 0;
  hub.OnHttpRequestFinished(request, failed);

  Reply reply(request, failed);
  const Response* const message = reply.GoodMessage();
  if (failed || !message) {
    const int32_t code = CodeOfTransfer(request, failed);
    return hub.sinks.Notify(&Sink::OnWebSessionTokens, code ? code : ResultCode::kUnreadable,
                            SessionTokenSet_s(), Secret());
  }
  const AccessKeys keys = TakeAccessKeys(hub, request, *message);
  // Any sink may sign out.
  if (hub.user.Owns(request)) TellConnection(hub, request, *message);
  if (!hub.user.Owns(request)) return;
  hub.sinks.Notify(&Sink::OnWebSessionTokens, message->result(), keys, keys.fileReadQak);
  if (keys.webToken.IsEmpty() || !hub.user.Owns(request)) return;
  // Unless the host, or a move to another cluster, has brought a newer one meanwhile.
  const auto& params = request.GetRequestInfo().params;
  const auto sent = params.find("tk");
  const bool isPresent = sent != params.end() && hub.user.webToken == Secret(sent->second);
  if (isPresent) hub.user.webToken = keys.webToken;
  hub.sinks.Notify(&Sink::OnWebTokenChanged, keys.webToken);
}
