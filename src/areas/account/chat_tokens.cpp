#include "areas/account/account_calls.h"

#include <response.pb.h>

#include "areas/account/account.h"
#include "telemetry/quro_perfmetrics.h"

using Secret = Welm::CSensitiveStringT;
using Sink = INVWebServiceSink;
using Text = Welm::CStringT;

namespace {

constexpr int32_t kRevocation = 79, kChatToken = 80, kPushToken = 415, kUnregistration = 416;

constexpr Welm::PerfEvent kChatTokenMeasure{
    .login = e_quro_perfmetrics_Perfmetrics_login_event_refresh_token};

void TellPushToken(const ClassicReply& r) {
  r.hub.sinks.Notify(&Sink::OnRefreshQpnsToken, r.id, r.code, Secret(r.message.xmpptoken()));
}

/// With the token comes where things are served now.
void TellChatToken(const ClassicReply& r) {
  CWelmPerfTelemetry::AddPerfTelemetryEndWithID(kChatTokenMeasure, {}, r.id);
  if (r.isReadable) {
    ServerDomainInfo domains;
    r.hub.ApplyServerDomainFromResponse(&r.request, r.message, 0, domains);
    const auto& profile = r.message.profile();
    if (r.message.has_profile()) {
      r.hub.sinks.Notify(&Sink::OnXmppTokenProfileValues, profile.option(), profile.option2());
    }
    r.hub.sinks.Notify(&Sink::OnQpnsNotifyUrl, Text(r.message.qpnsnotifyurl()), r.code);
  }
  r.hub.sinks.Notify(&Sink::OnMMRefreshXmppToken, r.id, r.code, Secret(r.message.xmpptoken()));
}

constexpr ClassicRow kCalls[] = {
    {kRevocation, "NVWS::RDF_MM_RevokeXmppToken", kUsual, TellCode<&Sink::OnMMRevokeXmppToken>},
    {.type = kChatToken,
     .label = "refresh_token_handler",
     .conduct = kUsual,
     .tell = TellChatToken,
     .event = {.login = e_quro_perfmetrics_Perfmetrics_login_event_refresh_token_handler}},
    {kPushToken, "NVWS::RDF_RefreshQpnsToken", kUsual, TellPushToken},
};

Draft AskWithToken(HubCore& hub, const char* path, int32_t type, const Secret& token) {
  Draft draft = AskAccountServer(hub, path, type);
  draft.Needs(token).Param("token", token);
  return draft;
}

}  // namespace

void AccountCalls::ServeChatTokens() {
  HubCore& hub = m_hub;
  AddCalls(hub, kCalls);
  hub.completions.Add(kUnregistration, [&hub](Account::CHttpRequest& request, bool failed) {
    const CWelmPerfTelemetryStacks scope("webservice", "NVWS::RDF_UnregisterQpnsMobile");
    hub.OnHttpRequestFinished(request, failed);
    TellStatus(hub, &Sink::OnUnregisterQpnsMobile, request, failed);
  });
}

bool AccountCalls::RefreshQpnsToken(const Secret& token, Text& requestId) {
  return Submit(m_hub, requestId,
                AskWithToken(m_hub, "xmpp/token", kPushToken, token).Param("withurl", "true"));
}

bool AccountCalls::MM_RefreshXmppToken(const Secret& token, Text& requestId) {
  const bool isSent =
      Submit(m_hub, requestId,
             AskWithToken(m_hub, "xmpp/token", kChatToken, token).Param("withurl", "true"));
  if (isSent) CWelmPerfTelemetry::AddPerfTelemetryStartWithID(kChatTokenMeasure, {}, requestId);
  return isSent;
}

bool AccountCalls::MM_RevokeXmppToken(const Secret& token, Text& requestId) {
  return Submit(m_hub, requestId, AskWithToken(m_hub, "xmpp/revokeToken", kRevocation, token));
}

bool AccountCalls::UnregisterQpnsMobile(const Text& server, const Text& resource, const Text& user,
                                        Text& requestId) {
  return Submit(m_hub, requestId,
                Post(m_hub.context, server, "unregister", kUnregistration)
                    .Needs(resource)
                    .Needs(user)
                    .Query("res", AsGiven(resource))
                    .Header("user", user)
                    .Version());
}
