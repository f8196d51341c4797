// Which server a request goes to.
#include <algorithm>
#include <span>

#include "core/constants.h"
#include "core/context.h"
#include "httprequest/own_domains.h"
#include "httprequest/url_parts.h"
#include "platform/deployment.h"
#include "platform/settings.h"

namespace {

constexpr int kPrimary = 0;
constexpr int kSecondary = 1;

constexpr int32_t kMeetingKinds[] = {3, 4, 5, 6, 7, 9, 10, 11, 12, 13, 14, 23, 31, 35};
constexpr int32_t kLogKinds[] = {25, 27, 29};
constexpr int32_t kLogFileKinds[] = {22};
constexpr int32_t kServiceKinds[] = {147, 148};

/// Requests of these kinds have a server of their own.
struct KindRule {
  std::span<const int32_t> kinds;
  Welm::CStringT ServerDomainInfo::*domain;
  int firstRecord;                    // the other one is asked when this one has no such domain
  const ServiceAddress* defaultHost;  // beside the product's main web server
};

constexpr KindRule kRules[] = {
    {kMeetingKinds, &ServerDomainInfo::meetingDomain, kSecondary, &g_SecondaryWebHost},
    {kLogKinds, &ServerDomainInfo::monitorDomain, kPrimary, &g_LogServiceHost},
    {kLogFileKinds, &ServerDomainInfo::logDomain, kPrimary, &g_LogFilesHost},
    // These go where the first record says, and nowhere else.
    {kServiceKinds, &ServerDomainInfo::nwsDomain, kPrimary, nullptr},
};

const KindRule* FindRule(int32_t kind) {
  const auto rule = std::ranges::find_if(
      kRules, [&](const KindRule& r) { return std::ranges::find(r.kinds, kind) != r.kinds.end(); });
  return rule == std::end(kRules) ? nullptr : rule;
}

/// The text keeps its scheme, so that everybody who reads it later sees the same address.
const Welm::CStringT& Complete(Welm::CStringT& address) {
  if (!address.empty() && !address.starts_with("https://")) address.insert(0, "https://");
  return address;
}

/// The main web server of the product goes by several names.
bool IsDefaultWebServer(const Welm::CStringT& url) {
  return std::ranges::any_of(Welm::DeploymentList("hosts", "web_names"),
                             [&](const Welm::CStringT& name) { return url == "https://" + name; });
}

/// A policy can only choose between the two default servers.
bool DoesPolicyWantGovernment() {
  constexpr int kWebServerPolicy = 3, kForcedWebServerPolicy = 4;
  Welm::CStringT wanted = Welm::QueryStringPolicyValueFromMemory(kForcedWebServerPolicy);
  if (wanted.empty()) wanted = Welm::QueryStringPolicyValueFromMemory(kWebServerPolicy);
  wanted.TrimLeft();
  wanted.TrimRight();
  Welm::welm_astr_lwr(wanted);
  Complete(wanted);
  return std::ranges::any_of(
      Welm::DeploymentList("domains", "government"),
      [&](const Welm::CStringT& domain) { return wanted.Find("." + domain) >= 0; });
}

}  // namespace

Welm::CStringT WithHttps(Welm::CStringT address) {
  return Complete(address);
}

void CNVWebServiceContext::ResolveWebServer() {
  if (!m_webServer.empty()) return;
  if (const auto* settings = Welm::GetAppContext()) settings->Read("conf.webserver", m_webServer);
  if (!m_webServer.empty()) return;
  m_webServer = DoesPolicyWantGovernment() ? g_GovernmentWebHost : g_CommercialWebHost;
}

Welm::CStringT CNVWebServiceContext::GetWebServerURL(int32_t serviceKind) {
  ResolveWebServer();
  const KindRule* const rule = FindRule(serviceKind);
  if (!rule) return m_webServer;
  const Welm::CStringT announced = GetServerDomain(serviceKind);
  if (!announced.empty() || !rule->defaultHost) return announced;
  return IsDefaultWebServer(m_webServer) ? rule->defaultHost->Url() : m_webServer;
}

Welm::CStringT CNVWebServiceContext::GetServerDomain(int32_t serviceKind) {
  const KindRule* const rule = FindRule(serviceKind);
  if (!rule) return {};
  Welm::CStringT& first = user.domains[rule->firstRecord].*rule->domain;
  if (!first.empty() || !rule->defaultHost) return Complete(first);
  return Complete(user.domains[!rule->firstRecord].*rule->domain);
}

Welm::CStringT CNVWebServiceContext::GetNWSWebServerURL(int32_t typedRequestId) {
  const bool isLobbyRequest = (typedRequestId >= 62 && typedRequestId <= 69) ||
                              typedRequestId == 234 || typedRequestId == 238;
  Welm::CStringT& domain = user.domains[kPrimary].onQuroDomain;
  return isLobbyRequest && !domain.empty() ? Complete(domain) : GetWebServerURL();
}

Welm::CStringT CNVWebServiceContext::GetPollingServerURL() {
  if (user.pollingServer.empty()) user.pollingServer = g_PollingHost;
  return user.pollingServer;
}

Welm::CStringT CNVWebServiceContext::GetPBXWebServerURL() {
  return Complete(user.domains[kPrimary].pbxWebDomain);
}

Welm::CStringT CNVWebServiceContext::GetUserAPIServerURL(int32_t alternate) {
  return Complete(alternate ? user.urls.emailDomain : user.domains[kPrimary].emailDomain);
}

Welm::CStringT CNVWebServiceContext::GetUserAPIServerURL2() {
  return Complete(user.domains[kPrimary].quroEventsTabUrl);
}

Welm::CStringT CNVWebServiceContext::GetMailServerURL() {
  return Complete(user.domains[kPrimary].xaigDomain);
}

Welm::CStringT CNVWebServiceContext::GetDocsServerURL() {
  Welm::CStringT& ofMeetings = user.domains[kSecondary].dasJoinDomain;
  return Complete(ofMeetings.empty() ? user.domains[kPrimary].dasJoinDomain : ofMeetings);
}

Welm::CStringT CNVWebServiceContext::GetLogFilesUrl() {
  using namespace NV_webservice::httprequest;
  if (!user.logFilesServer.empty()) return user.logFilesServer;
  const Welm::CStringT server = GetWebServerURL();
  if (IsDevDomainURL(server)) return g_DevelopmentLogFilesHost;
  if (IsGovDomainURL(server)) return g_GovernmentLogFilesHost;
  return g_LogFilesHost;
}

bool CNVWebServiceContext::GetBaseURLFromURL(const Welm::CStringT& url, int32_t typedRequestId,
                                             Welm::CStringT& base) {
  if (url.empty()) {
    base = GetNWSWebServerURL(typedRequestId);
  } else {
    Welm::CStringT scheme, host, path, query;
    const bool isUrl = NV_webservice::httprequest::SplitURL(url, scheme, host, path, query);
    base = isUrl ? scheme + "://" + host : Welm::CStringT();
  }
  return !base.empty();
}
