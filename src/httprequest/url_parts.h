// The parts of a URL.
#pragma once

#include "platform/text.h"

namespace NV_webservice::httprequest {

/// False for a text without "://" or with a "?" before it, and for what libcurl can't read. The
/// path loses its leading "/". A part that the URL doesn't have leaves its variable alone.
bool SplitURL(const Welm::CStringT& url, Welm::CStringT& scheme, Welm::CStringT& host,
              Welm::CStringT& path, Welm::CStringT& query);

/// Whether the host is that domain or lies below it. Case matters.
bool IsSameOrBelow(std::string_view host, std::string_view domain);

/// The URL's host as certificates name it, in small letters and with foreign ones encoded. Empty
/// when there is none.
Welm::CStringT CertifiedHost(const Welm::CStringT& url);

/// An address without a scheme is one over https, whatever other addresses its query holds.
Welm::CStringT WithScheme(const Welm::CStringT& address);

/// Whether the URL asks for TLS.
bool IsHttps(const Welm::CStringT& url);

}  // namespace NV_webservice::httprequest
