// Which web server the client talks to, and what becomes of it when servers announce others.
#include <response.pb.h>

#include "core/constants.h"
#include "core/endpoints.h"
#include "core/hub_core.h"
#include "httprequest/own_domains.h"
#include "httprequest/url_parts.h"
#include "platform/settings.h"
#include "platform/stores.h"
#include "qNet/url_request_client.h"
#include "records/server_domains_proto.h"
#include "web_service_host_app.h"

namespace {

enum Mode : int32_t { kLastRun = 0, kMeeting = 1, kSignIn = 2 };

constexpr int32_t kUsualLogin = 102;
constexpr int32_t kQuroLogin = 100;

Welm::CStringT SettingOfWebServer() {
  Welm::CStringT url;
  if (const auto* settings = Welm::GetAppContext()) settings->Read("conf.webserver", url);
  return url;
}

bool DoesUserStay() {
  auto* const store = Welm::GetQuroAppPropDataApi();
  if (!store) return true;
  const Welm::CStringT stays = store->Read("com.quro.account.rememberQuro");
  return !stays.empty() && stays != "0";
}

/// A government server is only remembered with the user's consent.
bool IsToBeRemembered(const Welm::CStringT& url, int32_t mode, int32_t loginKind) {
  const bool isGovernment = url == g_GovernmentWebHost.Url() || url == g_GovernmentDevWebHost.Url();
  if (!isGovernment) return mode != kLastRun;
  return mode == kSignIn && (loginKind != kQuroLogin || DoesUserStay());
}

void Remember(const Welm::CStringT& url, const Welm::CStringT& previous,
              const ServerDomainInfo& info) {
  if (auto* const settings = Welm::GetAppContext()) {
    settings->Write("conf.webserver", url);
    settings->Write("conf.webserver.vendor.default", previous);
  }
  if (auto* const store = Welm::GetQuroAppPropDataApi()) {
    store->WriteSoon("q.config.endpoints", WriteEndpoints(info));
  }
}

/// Empty for a domain that leads nowhere: who has no other server could never sign in again.
Welm::CStringT ServerAt(const Welm::CStringT& domain) {
  constexpr size_t kSchemeLength = 8;
  const Welm::CStringT url = WithHttps(domain);
  const bool hasOtherScheme = url.find("://", kSchemeLength) != url.npos;
  return hasOtherScheme || NV_webservice::httprequest::CertifiedHost(url).empty() ? "" : url;
}

/// Whoever is signed in keeps the server of his contacts until another one is named for them.
template <class Servers>
Servers WithContacts(HubCore& hub, Servers info, const Servers& previous) {
  const bool isSignedIn = !hub.session.GetMemo(kWebSessionMemo).m_value.IsEmpty();
  if (isSignedIn && info.ucsDomain.empty()) info.ucsDomain = previous.ucsDomain;
  return info;
}

/// Contacts stay where they are, whichever web server is chosen.
void KeepContactDomain(CNVWebServiceContext& context, const Welm::CStringT& domain) {
  if (domain.empty()) return;
  ServerDomainInfo record = context.GetDomainRecord(0);
  record.ucsDomain = domain;
  context.SetDomainRecord(0, record);
}

}  // namespace

/// Other lists keep the first value of a key; here the last one counts.
void ReadProxyOptions(const com::norvane::webapp::proto::ProxyDomain& message,
                      ProxyDomainInfo_s& info) {
  for (const auto& option : message.keyvaloptions()) {
    if (!option.has_key() || !option.has_val()) continue;
    info.options[option.key().c_str()] = option.val().c_str();
  }
}

void HubCore::ApplyServerDomainFromResponse(const CNVWebServiceContext::CHttpRequest* request,
                                            const com::norvane::webapp::proto::Response& reply,
                                            int32_t inMeeting, ServerDomainInfo& info) {
  if (request) {
    if (!context.Trusts(*request)) return;
    // A meeting names the chat server of its host, not the user's.
    if (!inMeeting && reply.has_microserviceendpoint()) {
      user.microServiceEndpoint = reply.microserviceendpoint();
    }
    context.Announce(reply.pnsserviceendpoint());
    context.Announce(reply.qpnsnotifyurl());
    context.Announce(reply.profile().e2ekmsinfo().serviceurl());
  }
  if (!reply.has_serverdomain()) return;
  FromProtoToData(reply.serverdomain(), info);
  if (!request) context.KeepTrusted(info);
  int32_t loginKind = kUsualLogin;
  if (reply.has_profile()) loginKind = reply.profile().int32value7();
  SetServerDomainInfo(inMeeting ? kMeeting : kSignIn, info, loginKind);
  sinks.Notify(&INVWebServiceSink::OnServerDomainInfo, inMeeting, info);
}

void HubCore::OnProxyDomainReceived(const CNVWebServiceContext::CHttpRequest& request,
                                    const com::norvane::webapp::proto::Response& reply,
                                    int32_t inMeeting, ProxyDomainInfo_s& info) {
  if (!reply.has_proxydomain() || !context.Trusts(request)) return;
  FromProtoToData(reply.proxydomain(), info);
  SetAccountURLSet(info);
  sinks.Notify(&INVWebServiceSink::OnProxyDomainInfo, inMeeting, info);
}

/// A meeting's web server stands in only while the user has none, and one for another region only
/// when the client belongs there.
bool HubCore::MayMeetingChooseServer(const Welm::CStringT& webDomain) const {
  if (!context.GetDomainRecord(0).webDomain.empty()) return false;
  auto* const host = context.m_pAppInstance;
  return (host && host->GetLocaleRegion() != 0) ||
         !NV_webservice::httprequest::IsRegionalDomainURL(webDomain);
}

void HubCore::SetServerDomainInfo(int32_t mode, const ServerDomainInfo& info, int32_t loginKind) {
  const Welm::CStringT previous = context.GetWebServerURL();
  const Welm::CStringT url = ServerAt(info.webDomain);
  if (mode == kLastRun) {
    const Welm::CStringT chosen = SettingOfWebServer();
    if (!chosen.empty() && chosen != url) return KeepContactDomain(context, info.ucsDomain);
  }

  const bool inMeeting = mode == kMeeting;
  context.SetDomainRecord(inMeeting,
                          inMeeting ? info : WithContacts(*this, info, context.GetDomainRecord(0)));
  const Welm::CStringT polls = ServerAt(info.pollingService), logs = ServerAt(info.logDomain);
  if (inMeeting && !polls.empty()) user.pollingServer = polls;
  if (!logs.empty() && !(inMeeting && !context.GetDomainRecord(0).logDomain.empty())) {
    user.logFilesServer = logs;
  }

  // Requests will go there, so their ways are looked up ahead.
  std::vector<Welm::CStringT> newServers;
  const Welm::CStringT& chatHost = inMeeting ? info.xmpp : info.xmppDesktop;
  if (!chatHost.empty()) newServers.push_back("https://" + chatHost);

  const bool isNew = !url.empty() && url != previous;
  if (isNew && (!inMeeting || MayMeetingChooseServer(info.webDomain))) {
    context.SetWebServer(url);
    newServers.push_back(url);
    if (IsToBeRemembered(url, mode, loginKind)) Remember(url, previous, info);
  }
  if (client && !newServers.empty()) client->GetProxyManager().AddURLs(newServers);
}

void HubCore::SetAccountURLSet(const ProxyDomainInfo_s& urls) {
  user.urls = WithContacts(*this, urls, user.urls);
}

void HubCore::SetWebDomain(const Welm::CStringT& url) {
  if (url != context.GetWebServerURL()) {
    ServerDomainInfo info;
    info.webDomain = url;  // not empty, so that no meeting replaces it
    context.SetDomainRecord(0, WithContacts(*this, info, context.GetDomainRecord(0)));
  }
  context.SetWebServer(url);
}
