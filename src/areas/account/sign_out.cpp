#include "areas/account/sign_out.h"

#include "areas/account/captcha.h"
#include "requests/draft.h"

using Sink = INVWebServiceSink;

namespace {

constexpr int32_t kSignOut = 2;  // as a type, and as the kind of its address
constexpr int32_t kOfAccount = 0, kUsualKind = 102;

RequestPtr CreateLogoutRequest(CNVWebServiceContext& context, const Welm::CStringT& code,
                               const LogoutDeviceInfo_s& device) {
  Draft draft = Post(context, context.GetWebServerURL(kSignOut), "logout", kSignOut);
  draft.VersionQuery();
  if (!code.empty()) draft.Query("code", AsGiven(code));
  return draft.Param("deviceid", device.deviceId).Param("resource", device.resource).Finish();
}

/// What the server says about it doesn't matter, only that it has heard of it.
void TellSignedOut(HubCore& hub, Account::CHttpRequest& request, bool failed) {
  CWelmPerfTelemetry::PerfTelemetryLogout();
  const CWelmPerfTelemetryStacks scope("webservice", "NVWS::RDFLogout");
  hub.OnHttpRequestFinished(request, failed);
  const bool isHeard = !failed && request.GetHttpStatus() > 0;
  hub.sinks.Notify(&Sink::OnLogout, request.GetRequestID(), isHeard ? 0 : ResultCode::kNoReply);
}

}  // namespace

SignOut::SignOut(Account& account) : m_account(account) {
  account.hub.completions.Add(kSignOut,
                              [&hub = account.hub](Account::CHttpRequest& request, bool failed) {
                                TellSignedOut(hub, request, failed);
                              });
}

/// The request itself still needs the session's keys.
bool SignOut::Logout(const Welm::CStringT& code, Welm::CStringT& requestId,
                     const LogoutDeviceInfo_s* device) {
  HubCore& hub = m_account.hub;
  CWelmPerfTelemetry::PerfTelemetryLogout();
  RequestPtr request =
      CreateLogoutRequest(hub.context, code, device ? *device : LogoutDeviceInfo_s());
  m_account.signOut = ForgetUser(m_account);
  hub.context.SetUserRecord({});  // the host has filled it for him
  return Submit(hub, requestId, std::move(request));
}

int64_t ForgetUser(Account& account) {
  constexpr int32_t kUserHasLeft = 2;
  HubCore& hub = account.hub;
  if (hub.client) {
    hub.client->FlushPendingRequests(qNet::kForNextTick, true, MarkAsCancelled);
    hub.client->FlushPendingRequests(qNet::kForCertificate, true, MarkAsCancelled);
    hub.client->VisitRunningRequests([](Account::CHttpRequest& request) {
      const bool mayStillWait = request.WasQueued() || request.IsDelayed();
      if (mayStillWait) request.MarkAborted(kUserHasLeft);  // unless it has left by now
      return false;
    });
  }
  EndCaptcha(account);
  account.EndSignIn();
  account.notification = {};
  hub.user = {};
  hub.context.SetStandaloneCollectionOption({});  // of his last meeting
  account.signedInId.clear();
  const int64_t first = hub.user.firstRequest;
  for (HubService* service : hub.services) service->SignedOut();
  if (hub.client) hub.client->ResetRequestState();

  hub.context.UpdateServerKeyInfo();
  hub.sinks.Notify(&Sink::OnServerDomainInfo, kOfAccount, ServerDomainInfo());
  hub.sinks.Notify(&Sink::OnProxyDomainInfo, kOfAccount, ProxyDomainInfo_s());
  return first;
}
