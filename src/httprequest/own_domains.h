// Which URLs lead to the product's own servers. The domains stand in the deployment file.
#pragma once

#include <set>

#include "platform/text.h"

namespace NV_webservice::httprequest {

/// Whether a request to this URL reaches one of the product's own services, whose certificates are
/// checked more strictly.
bool IsQuroServiceUrl(const Welm::CStringT& url);

/// Whether the URL's host is that domain or lies below it. The URL counts as an https one; case
/// matters.
bool IsURLInDomain(const Welm::CStringT& url, const Welm::CStringT& domain);

/// Whether the host lies in any of the product's domains.
bool IsOwnDomainURL(const Welm::CStringT& url);

/// Hosts that belong to the product whatever their domain, such as a customer's own servers.
using HostSet = std::set<Welm::CStringT>;

/// Whether the URL leads to the product's own servers, over https. Nobody else may learn who asks.
/// `announced` may be null.
bool MayKnowUser(const Welm::CStringT& url, const HostSet* announced);

bool IsGovDomainURL(const Welm::CStringT& url);
bool IsGovDevDomainURL(const Welm::CStringT& url);
bool IsDevDomainURL(const Welm::CStringT& url);
bool IsRegionalDomainURL(const Welm::CStringT& url);
bool IsCommercialDomainURL(const Welm::CStringT& url);

}  // namespace NV_webservice::httprequest
