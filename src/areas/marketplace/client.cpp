#include "areas/marketplace/client.h"

#include "areas/marketplace/rows.h"
#include "core/call_back.h"
#include "httprequest/url_parts.h"

using namespace NV_webservice::httprequest;

namespace {

constexpr int32_t kGivenUp = -1, kNoSession = 401;

}  // namespace

// Requests of the host.

int32_t CMarketplace::SendRequest(BaseRequest* request) {
  if (!request || m_isForgetting) return 0;
  if (HasValidToken()) return SendRequestDirect(request);
  return RequestToken() && Hold(*request, kForToken);
}

int32_t CMarketplace::SendRequestWithNewId(BaseRequest* request) {
  if (!request || Open().Find(*request)) return 0;
  request->m_requestId = Welm::WelmGUID().GetStr();
  request->m_flags |= BaseRequest::kRequestParked;
  return SendRequest(request);
}

int32_t CMarketplace::SendRequestDirect(BaseRequest* request) {
  return m_core.client->SendTypedRequest(request, 1);
}

void CMarketplace::CancelAppTokenRequests(int32_t contextKind) {
  const auto isMeant = [=, this](const qNet::OpenRequest& open) {
    if (!open.IsHeldBy(this)) return false;               // its owner may have deleted it
    if (open.IsHeldFor({this, kForToken})) return false;  // it was never sent
    const auto* const request = dynamic_cast<const MarketplaceQappAppToken*>(&open.typed);
    return request && request->m_contextKind == contextKind;
  };
  Open().End(isMeant, qNet::WithResult(kGivenUp));
}

void CMarketplace::SetBaseUrl(const Text& url, int32_t kind) {
  if (url.empty()) return;
  if (kind == 0) m_baseUrl = url;
  if (kind == 1) m_altBaseUrl = url;
}

void CMarketplace::SetBaseUrlFromSignIn(const Text& url) {
  const size_t end = url.find("/?");
  if (end != url.npos) m_baseUrl = url.substr(0, end);
}

void CMarketplace::UpdateWebSessionState() {
  m_core.session.UpdateWebSessionState(Secret(SessionId()));
}

void CMarketplace::Reset() {
  ForgetUser();
  m_baseUrl.clear();
  m_altBaseUrl.clear();
  m_retryNotBefore.clear();
}

/// Owners that try again at once are refused, since they would do it in the old user's name.
void CMarketplace::ForgetUser() {
  ++m_user;
  m_token.Clear();
  m_tokenBaseUrl.clear();
  if (m_tokenRequest) {
    m_core.client->CancelTypedRequest(m_tokenRequest->m_requestId, 0);
    // One whose reply is being read can't be taken back. It ends as soon as that is done.
    if (!Open().Find(*m_tokenRequest)) m_tokenRequest.reset();
  }
  m_isForgetting = true;
  Open().End([this](const qNet::OpenRequest& open) { return open.IsHeldBy(this); },
             qNet::WithResult(kGivenUp));
  m_isForgetting = false;
}

// Requests that wait.

void CMarketplace::SendEach(Reason reason) {
  Open().SendHeld(
      [=, this](const qNet::OpenRequest& open) {
        return open.IsHeldFor({this, reason}) && !LacksToken(open.typed);
      },
      qNet::WithResult(kGivenUp));
}

void CMarketplace::EndEach(Reason reason, int32_t result) {
  Open().End(qNet::IsHeldFor({this, reason}), qNet::WithResult(result));
}

void CMarketplace::ResendQueuedRequests() {
  SendEach(kForNextTick);
  // A renewal that was refused is tried again, until the session is given up.
  const bool needsSession = Open().Find(qNet::IsHeldFor({this, kForSession}));
  if (needsSession && !m_core.session.RefreshWebSessionIDIfDue()) SessionRefreshFailed();
}

void CMarketplace::SessionRefreshFailed() {
  EndEach(kForSession, kNoSession);
}

// The token.

/// There will be one. Apps have tokens of their own.
bool CMarketplace::LacksToken(const BaseRequest& typed) const {
  return m_tokenRequest && &typed != m_tokenRequest.get() &&
         !dynamic_cast<const QappMarketplaceBaseRequest*>(&typed);
}

bool CMarketplace::HasValidToken() const {
  return !m_tokenRequest && !m_token.IsEmpty() && !m_tokenBaseUrl.empty();
}

/// True as well when it has been asked for already.
bool CMarketplace::RequestToken() {
  if (m_tokenRequest) return true;
  m_tokenRequest = std::make_unique<CallBack<MarketplaceToken>>(
      [this](MarketplaceToken&) { OnTokenRequestDone(); });
  m_tokenRequest->m_ownMarketplace = m_mode != kDefault;
  m_tokenRequest->m_altEndpoint = m_mode == kSecondApps;
  if (SendRequestDirect(m_tokenRequest.get())) return true;
  m_tokenRequest.reset();
  return false;
}

void CMarketplace::OnTokenRequestDone() {
  const std::unique_ptr<MarketplaceToken> done = std::move(m_tokenRequest);
  const bool hasToken = !done->m_apiToken.IsEmpty() && !m_baseUrl.empty();
  const int32_t result = done->m_result == 0 && !hasToken ? kGivenUp : done->m_result;
  m_token = result == 0 ? done->m_apiToken : Secret();
  m_tokenBaseUrl = result == 0 ? m_baseUrl : Text();
  result == 0 ? SendEach(kForToken) : EndEach(kForToken, result);
}

// The way to the servers.

RequestPtr CMarketplace::BuildRequest(MarketplaceBaseRequest& r) {
  const MarketplaceRow* const row = FindMarketplaceRow(r.m_typedRequestId);
  RequestPtr request = row ? row->build(*this, r) : nullptr;
  if (!request) return nullptr;
  request->SetUserData(Departure{ServerOf(r), m_token, m_user});
  request->SetSessionValue(SessionId());
  return request;
}

CMarketplace::Text CMarketplace::ServerOf(const MarketplaceBaseRequest& r) {
  using App = QappMarketplaceBaseRequest;
  constexpr int32_t kRewritten[] = {App::kAtAccountHost, App::kDirectChat, App::kChannel};
  if (const auto* const app = dynamic_cast<const App*>(&r)) {
    const Text& own = app->m_contextKind == App::kAtOtherServer ? m_altBaseUrl : m_baseUrl;
    const Text& server = r.m_baseUrlOverride.empty() ? own : r.m_baseUrlOverride;
    const bool isRewritten =
        std::ranges::find(kRewritten, app->m_contextKind) != std::end(kRewritten);
    return isRewritten ? RewriteHost(server) : server;
  }
  if (dynamic_cast<const MarketplaceChatAppsRequestCrawlLink*>(&r)) return RewriteHost(m_baseUrl);
  if (!r.m_baseUrlOverride.empty()) return RewriteHost(r.m_baseUrlOverride);
  const bool asksForToken = dynamic_cast<const MarketplaceToken*>(&r);
  return RewriteHost(asksForToken ? m_baseUrl : m_tokenBaseUrl);
}

/// Some accounts reach the product only through hosts of their own.
CMarketplace::Text CMarketplace::RewriteHost(const Text& url) const {
  Text scheme, host, path, query;
  if (m_mode == kSecondApps || !m_core.useStoredServerURL) return url;
  if (!SplitURL(url, scheme, host, path, query)) return url;
  const auto& hosts = m_core.user.urls.options;
  const auto other = hosts.find(host);
  const Text start = scheme + "://" + host;
  if (other == hosts.end() || !url.starts_with(start)) return url;
  return scheme + "://" + other->second + url.substr(start.size());
}

bool CMarketplace::IsInRetryWindow(const Text& server) {
  const auto window = m_retryNotBefore.find(server);
  if (window == m_retryNotBefore.end()) return false;
  if (window->second > Welm::Time::Uptime()) return true;
  m_retryNotBefore.erase(window);
  return false;
}

Draft CMarketplace::ToMarketplace(const MarketplaceBaseRequest& r, HttpMethod method,
                                  std::string_view path) {
  const Text server = ServerOf(r);
  if (r.m_baseUrlOverride.empty()) Context().Announce(server);
  Draft draft(Context(), method, server, path, kTypedRequest);
  // Before anybody writes the id into a header.
  if (r.m_flags & BaseRequest::kRequestParked) draft.Id(r.m_requestId);
  draft.ReplyHeaders();
  return draft;
}
