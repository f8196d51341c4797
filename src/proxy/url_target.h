// A URL as the choice of its proxy sees it.
#pragma once

#include <cstdint>

#include "platform/text.h"

namespace QuroProxy {

struct UrlTarget {
  /// A URL without a scheme counts as an https one.
  explicit UrlTarget(const Welm::CStringT& url);

  Welm::CStringT scheme;
  Welm::CStringT host;  // empty when libcurl can't read the URL; an IPv6 address has no brackets
  Welm::CStringT port;

  /// What a script of the network may know: never a login, and of a URL whose way is encrypted
  /// only where it leads.
  Welm::CStringT shown;
  Welm::CStringT shownHost;  // the one in `shown`
};

}  // namespace QuroProxy
