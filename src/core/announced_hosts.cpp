// Who may know the user beside the product's own domains. A customer's servers may have any.
#include "core/constants.h"
#include "core/context.h"
#include "httprequest/url_parts.h"

using NV_webservice::httprequest::WithScheme;

namespace {

using Domains = ServerDomainInfo;
using StandIns = ProxyDomainInfo_s;

constexpr Welm::CStringT Domains::*kAnnounced[] = {
    &Domains::xmpp,
    &Domains::nos,
    &Domains::nosSSL,
    &Domains::file,
    &Domains::xmppDesktop,
    &Domains::xmppMobile,
    &Domains::pollingService,
    &Domains::qpAlert,
    &Domains::fileImage,
    &Domains::async,
    &Domains::webDomain,
    &Domains::logDomain,
    &Domains::meetingDomain,
    &Domains::monitorDomain,
    &Domains::pbxWebDomain,
    &Domains::ucsDomain,
    &Domains::nwsDomain,
    &Domains::integrationDomain,
    &Domains::onQuroDomain,
    &Domains::emailDomain,
    &Domains::dasJoinDomain,
    &Domains::collectionUrl,
    &Domains::xmsDomain,
    &Domains::pelkaIndexUrl,
    &Domains::asyncImDomain,
    &Domains::qdmDomain,
    &Domains::xaigDomain,
    &Domains::quroEventsTabUrl,
    &Domains::openCalendarDomain,
    &Domains::nlpDomain,
    &Domains::qccDomain,
    &Domains::xhtsDomain,
    &Domains::udmsDomain,
    &Domains::otherDomain1,
    &Domains::otherDomain2,
    &Domains::otherDomain3,
};

constexpr Welm::CStringT StandIns::*kStandIns[] = {
    &StandIns::dasDomain,
    &StandIns::microServiceEndpoint,
    &StandIns::qpnsNotifyUrl,
    &StandIns::giphy_server_domain,
    &StandIns::xmpp,
    &StandIns::file,
    &StandIns::xmppDesktop,
    &StandIns::xmppMobile,
    &StandIns::fileImage,
    &StandIns::async,
    &StandIns::webDomain,
    &StandIns::ucsDomain,
    &StandIns::nwsDomain,
    &StandIns::emailDomain,
    &StandIns::openCalendarDomain,
};

/// The deployment may have them outside the product's domains.
constexpr ServiceAddress kOwnServers[] = {
    g_CommercialWebHost,      g_GovernmentWebHost,
    g_GovernmentDevWebHost,   g_SecondaryWebHost,
    g_RegionalWebHost,        g_ProfileCardHost,
    g_DirectoryHost,          g_LogServiceHost,
    g_LogFilesHost,           g_DevelopmentLogFilesHost,
    g_GovernmentLogFilesHost, g_RegionalLogFilesHost,
    g_PartnerWebHost,         g_PollingHost,
    g_ApiServiceHost,
};

/// The host of an address with or without a scheme.
Welm::CStringT HostOf(const Welm::CStringT& address) {
  return NV_webservice::httprequest::CertifiedHost(WithScheme(address));
}

}  // namespace

/// Asked for each request, so the addresses are read only when one has changed.
std::shared_ptr<const CNVWebServiceContext::HostSet> CNVWebServiceContext::GetAnnouncedHosts() {
  Welm::CStringT addresses = GetWebServerURL() + " ";
  const auto add = [&](const Welm::CStringT& address) {
    if (!address.empty()) addresses.append(address).append(" ");
  };
  for (const Domains& record : user.domains) {
    for (const auto domain : kAnnounced) add(record.*domain);
  }
  for (const auto domain : kStandIns) add(user.urls.*domain);
  for (const Welm::CStringT& address : user.announced) add(address);
  for (const auto* address :
       {&user.microServiceEndpoint, &user.pollingServer, &user.logFilesServer}) {
    add(*address);
  }
  if (m_announcedHosts && addresses == m_announced) return m_announcedHosts;

  const auto hosts = std::make_shared<HostSet>();
  Welm::CStringT address;
  for (int next = 0; (next = addresses.Tokenize(' ', next, address));) {
    if (!address.empty()) hosts->insert(HostOf(address));
  }
  for (const ServiceAddress& own : kOwnServers) hosts->insert(HostOf(own));
  m_announced = std::move(addresses);
  return m_announcedHosts = hosts;
}

Welm::CStringT CNVWebServiceContext::ForServer(const Welm::CStringT& address,
                                               const Welm::CSensitiveStringT& text) {
  return MayKnowUser(WithScheme(address)) ? text.Reveal() : Welm::CStringT();
}

const Welm::CStringT& CNVWebServiceContext::Announce(const Welm::CStringT& address) {
  return *user.announced.insert(address).first;
}

bool CNVWebServiceContext::Trusts(const CHttpRequest& request) {
  const Welm::CStringT& url = request.GetAnsweredURL();
  const auto& known = request.GetRequestInfo().announcedHosts;  // when it was asked
  return user.Owns(request) &&
         (MayKnowUser(url) || NV_webservice::httprequest::MayKnowUser(url, known.get()));
}

void CNVWebServiceContext::KeepTrusted(ServerDomainInfo& info) {
  const auto keep = [&](Welm::CStringT& domain) {
    if (!MayKnowUser(WithHttps(domain))) domain.clear();
  };
  for (const auto domain : kAnnounced) keep(info.*domain);
  keep(info.collectionOption.m_url);
}

bool CNVWebServiceContext::MayKnowUser(const Welm::CStringT& url) {
  return NV_webservice::httprequest::MayKnowUser(url, GetAnnouncedHosts().get());
}
