// Hosts that stand in for the usual ones, for accounts that reach the product through a proxy of
// their own.
#pragma once

#include <map>

#include "platform/text.h"

struct ProxyDomainInfo_s {
  Welm::CStringT xmpp, file, xmppDesktop, xmppMobile, fileImage, async;
  Welm::CStringT webDomain;  // the fixed web server
  Welm::CStringT ucsDomain, nwsDomain;
  Welm::CStringT emailDomain;  // the other server of the user API
  Welm::CStringT openCalendarDomain, dasDomain, microServiceEndpoint, qpnsNotifyUrl;
  Welm::CStringT giphy_server_domain;
  std::map<Welm::CStringT, Welm::CStringT> options;
};
