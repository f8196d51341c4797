#include "httprequest/own_domains.h"

#include <algorithm>
#include <initializer_list>

#include "httprequest/url_parts.h"
#include "platform/deployment.h"

namespace NV_webservice::httprequest {
namespace {

bool IsHostCharacter(char c) {
  return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z') || (c >= '0' && c <= '9') || c == '-' ||
         c == '.';
}

/// Empty for a URL that has no host or one that can't be ours.
Welm::CStringT HostOf(const Welm::CStringT& url) {
  if (url.empty()) return {};
  Welm::CStringT scheme, host, path, query;
  const bool isHttps = url.starts_with("https://");
  const size_t start = isHttps ? 8 : 0;
  const std::string_view server =
      std::string_view(url).substr(start, url.find_first_of("/?#", start) - start);
  // Browsers stop at a backslash, and people at an "@". Both would go to another host than libcurl.
  if (server.find_first_of("\\@") != server.npos) return {};
  if (!SplitURL(isHttps ? url : "https://" + url, scheme, host, path, query)) return {};
  return std::ranges::all_of(host, IsHostCharacter) ? host : Welm::CStringT();
}

/// What follows the first place where ".domain" occurs must be the end. So a host that repeats the
/// domain is refused.
bool IsHostInDomain(const Welm::CStringT& host, const Welm::CStringT& domain) {
  if (host.empty() || domain.empty()) return false;
  if (host == domain) return true;
  const Welm::CStringT below = "." + domain;
  const size_t place = host.find(below);
  return place != std::string::npos && place + below.size() == host.size();
}

bool IsInLists(const Welm::CStringT& url, std::initializer_list<const char*> lists) {
  const Welm::CStringT host = HostOf(url);
  if (host.empty()) return false;
  return std::ranges::any_of(lists, [&](const char* list) {
    return std::ranges::any_of(
        Welm::DeploymentList("domains", list),
        [&](const Welm::CStringT& domain) { return IsHostInDomain(host, domain); });
  });
}

}  // namespace

bool IsQuroServiceUrl(const Welm::CStringT& url) {
  const auto domains = Welm::DeploymentList("domains", "service");
  const auto occurs = [&](const Welm::CStringT& domain) { return url.find(domain) != url.npos; };
  const bool isEncoded = url.find('%') != url.npos;
  if (!isEncoded && std::ranges::none_of(domains, occurs)) return false;  // spares the parsing

  Welm::CStringT scheme, host, path, query;
  if (!SplitURL(url, scheme, host, path, query)) return false;
  if (scheme != "http" && scheme != "https") return false;
  return std::ranges::any_of(
      domains, [&](const Welm::CStringT& domain) { return IsSameOrBelow(host, domain); });
}

bool IsURLInDomain(const Welm::CStringT& url, const Welm::CStringT& domain) {
  return IsHostInDomain(HostOf(url), domain);
}

bool IsOwnDomainURL(const Welm::CStringT& url) {
  return IsInLists(
      url, {"development", "government_development", "government", "production", "regional"});
}

bool MayKnowUser(const Welm::CStringT& url, const HostSet* announced) {
  const Welm::CStringT host = CertifiedHost(url);
  if (host.empty() || !IsHttps(url)) return false;
  return (announced && announced->contains(host)) || IsOwnDomainURL(url);
}

bool IsGovDomainURL(const Welm::CStringT& url) {
  return IsInLists(url, {"government"});
}

bool IsGovDevDomainURL(const Welm::CStringT& url) {
  return IsInLists(url, {"government_development"});
}

bool IsDevDomainURL(const Welm::CStringT& url) {
  return IsInLists(url, {"development"});
}

bool IsRegionalDomainURL(const Welm::CStringT& url) {
  return IsInLists(url, {"regional"});
}

bool IsCommercialDomainURL(const Welm::CStringT& url) {
  return IsInLists(url, {"commercial"});
}

}  // namespace NV_webservice::httprequest
