#include "areas/account/lookup.h"

#include <response.pb.h>

#include "areas/account/sign_in_requests.h"
#include "requests/private_texts.h"

using Sink = INVWebServiceSink;
using Text = Welm::CStringT;

namespace {

constexpr int32_t kVanityURL = 156, kRoute = 421;
constexpr int32_t kNoProxyInTime = 5005;

/// Which server knows the account? The address itself stays here.
RequestPtr CreateRouteWebDMRequest(CNVWebServiceContext& context, const Text& email,
                                   const Text& server) {
  return Post(context, server.empty() ? context.GetWebServerURL() : server, "routewebdm", kRoute)
      .Needs(email)
      .Version()
      .Param("hemail", HashOfEmail(email))
      .Param("type", 101)
      .Finish();
}

RequestPtr CreateQssoUrlRequest(CNVWebServiceContext& context, const Text& email,
                                const Text& server) {
  return Post(context, ServerForSSO(context, server), "qssourl", kVanityURL)
      .Version()
      .Param("email", email)
      .Finish();
}

constexpr ClassicRow kVanityCall{
    kVanityURL, "QuerySSOVanityURL", {.unreadable = Notice::After}, [](const ClassicReply& r) {
      r.hub.sinks.Notify(&Sink::OnQuerySSOVanityURL, r.id, r.code, Text(r.message.ssovanityurl()));
    }};

/// The user learns of it only when the account's server wasn't found.
constexpr ClassicRow kRouteCall{kRoute, "RouteWebDM", {}, [](const ClassicReply& r) {
                                  r.hub.sinks.Notify(&Sink::OnQuerySSOVanityURL, r.id, r.code,
                                                     Text());
                                }};

}  // namespace

AccountLookup::AccountLookup(Account& account) : m_account(account) {
  for (const int32_t type : {kVanityURL, kRoute}) {
    account.hub.dropped.Add(type, [&hub = account.hub](Account::CHttpRequest& request, bool) {
      hub.sinks.Notify(&Sink::OnQuerySSOVanityURL, request.GetRequestID(), kNoProxyInTime, Text());
    });
  }
}

int AccountLookup::QuerySSOVanityURL(const Text& email, Text& requestId) {
  const auto make = [&](const Text& server) {
    return CreateRouteWebDMRequest(m_account.hub.context, email, server);
  };
  const auto done = [this, email](Account::CHttpRequest& request, bool failed) {
    OnRouted(request, failed, email);
  };
  return m_account.Race(requestId, kAllWays, make, done);
}

/// A server that knows nothing of such questions knows the account itself.
void AccountLookup::OnRouted(Account::CHttpRequest& request, bool failed, const Text& email) {
  constexpr int32_t kNotFound = 404;
  Reply reply(request, failed);
  const auto* const message = reply.GoodMessage();
  if (failed || (!message && reply.Status() != kNotFound)) {
    return Judge(m_account.hub, kRouteCall, request, failed);
  }
  m_account.hub.OnHttpRequestFinished(request, failed);
  if (!m_account.hub.user.HasSignedInSince(request)) {
    ServerDomainInfo domains;
    if (message) m_account.hub.ApplyServerDomainFromResponse(&request, *message, 0, domains);
    if (AskForVanityURL(email)) return;
  }
  m_account.hub.sinks.Notify(&Sink::OnQuerySSOVanityURL, qNet::ReportedId(request),
                             ResultCode::kNoReply, Text());
}

bool AccountLookup::AskForVanityURL(const Text& email) {
  const auto make = [&](const Text& server) {
    return CreateQssoUrlRequest(m_account.hub.context, email, server);
  };
  const auto done = [&hub = m_account.hub](Account::CHttpRequest& request, bool failed) {
    Judge(hub, kVanityCall, request, failed);
  };
  Text requestId;
  return m_account.Race(requestId, kAllWays, make, done);
}
