// What of a transfer may stand in the log: names, sizes, and the values of a few harmless headers.
// Everything else could be a secret.
#pragma once

#include <curl/curl.h>

#include <string_view>

#include "platform/log.h"
#include "platform/text.h"

namespace NV_webservice::httprequest {

/// Replaces each path segment that holds an e-mail address.
void MaskEmailInURL(Welm::CStringT& url);

/// The URL with the names of its parameters, without their values and without those of its path.
Welm::CStringT MaskURL(std::string_view url);

/// What somebody else has worded: at most 100 characters of it, and none that controls a terminal.
struct Quoted {
  explicit Quoted(std::string_view worded) : text(worded) {}
  std::string_view text;
};
Welm::LogLine& operator<<(Welm::LogLine& log, const Quoted& quoted);

/// One message of libcurl's trace.
void LogTransfer(const void* request, curl_infotype kind, std::string_view text);

/// The first half of a text and "...".
Welm::CStringT TruncateHalfForLog(const Welm::CStringT& text);

}  // namespace NV_webservice::httprequest
