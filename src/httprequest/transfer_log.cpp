#include "httprequest/transfer_log.h"

#include <strings.h>

#include <algorithm>

#include "httprequest/header_lines.h"
#include "platform/log.h"

namespace NV_webservice::httprequest {
namespace {

constexpr const char* kMask = "*****";
constexpr size_t kLongestText = 4096;

constexpr std::string_view kHarmlessHeaders[] = {
    "accept",
    "accept-encoding",
    "accept-ranges",
    "cache-control",
    "connection",
    "content-length",
    "content-encoding",
    "content-range",
    "content-type",
    "date",
    "expect",
    "host",
    "last-modified",
    "range",
    "retry-after",
    "server",
    "transfer-encoding",
    "vary",
    "via",
    ":authority",
    ":method",
    ":scheme",
    ":status",
};

bool IsNamed(std::string_view name, std::string_view wanted) {
  return name.size() == wanted.size() && strncasecmp(name.data(), wanted.data(), name.size()) == 0;
}

/// "GET /a?b=c HTTP/1.1", and answers' "HTTP/1.1 200 OK".
Welm::CStringT MaskFirstLine(std::string_view line) {
  const size_t start = line.find(' ');
  const size_t end = line.rfind(' ');
  if (line.starts_with("HTTP/") || start == end) return line;
  return std::string(line.substr(0, start + 1)) + MaskURL(line.substr(start + 1, end - start - 1)) +
         std::string(line.substr(end));
}

Welm::CStringT MaskHeaders(std::string_view block, bool beginsWithRequest) {
  Welm::CStringT masked;
  while (!block.empty()) {
    const size_t end = std::min(block.find('\n'), block.size() - 1);
    const std::string_view line = Trimmed(block.substr(0, end + 1));
    block.remove_prefix(end + 1);
    if (line.empty()) continue;
    const bool isFirst = line.starts_with("HTTP/") || (beginsWithRequest && masked.empty());
    if (!masked.empty()) masked += " | ";
    masked += isFirst ? MaskFirstLine(line) : MaskHeader(line);
  }
  return masked;
}

/// libcurl's remarks quote URLs, user names and, in brackets, headers.
Welm::CStringT MaskRemark(std::string_view text) {
  Welm::CStringT masked;
  while (!text.empty()) {
    const size_t open = text.find_first_of("'\"[");
    masked += text.substr(0, open);
    if (open == text.npos) break;
    const char closing = text[open] == '[' ? ']' : text[open];
    const bool isHeader = closing == ']';
    // A header's value may hold brackets itself, and ends with the last one.
    size_t close = isHeader ? text.rfind(closing) : text.find(closing, open + 1);
    if (close == text.npos || close < open) close = text.size();
    const std::string_view quoted = text.substr(open + 1, close - open - 1);
    masked += text[open];
    masked += isHeader ? MaskHeader(quoted) : Welm::CStringT(kMask);
    masked += closing;
    text.remove_prefix(std::min(close + 1, text.size()));
  }
  return masked;
}

}  // namespace

void MaskEmailInURL(Welm::CStringT& url) {
  for (;;) {
    size_t sign = url.find("%40");
    if (sign == url.npos) sign = url.find('@');
    if (sign == url.npos) return;
    const size_t slash = url.rfind('/', sign);
    const size_t start = slash == url.npos ? 0 : slash;
    const size_t end = std::min(url.find('/', sign), url.size());
    url.replace(start, end - start, kMask);
  }
}

Welm::CStringT MaskURL(std::string_view url) {
  url = url.substr(0, url.find('#'));
  const size_t question = std::min(url.find('?'), url.size());
  Welm::CStringT masked = url.substr(0, question);
  MaskEmailInURL(masked);

  std::string_view query = url.substr(question);  // with its "?"
  while (!query.empty()) {
    const size_t end = std::min(query.find('&', 1), query.size());
    const std::string_view parameter = query.substr(0, end);
    const size_t equals = parameter.find('=');
    // A parameter without a name is a value.
    masked += equals == parameter.npos ? parameter.substr(0, 1) : parameter.substr(0, equals + 1);
    masked += kMask;
    query.remove_prefix(end);
  }
  return masked;
}

Welm::CStringT MaskHeader(std::string_view line) {
  // The names of HTTP/2's own headers begin with a colon.
  const size_t colon = line.find(':', line.starts_with(':') ? 1 : 0);
  const std::string_view name = line.substr(0, colon);
  if (colon == line.npos || name.find_first_of(" []") != name.npos) return kMask;  // no header
  const std::string_view value = Trimmed(line.substr(colon + 1));

  const bool harmless =
      std::ranges::any_of(kHarmlessHeaders, [&](auto wanted) { return IsNamed(name, wanted); });
  const bool isURL = IsNamed(name, "location") || IsNamed(name, ":path");
  Welm::CStringT masked(name);
  masked += ": ";
  masked += isURL ? MaskURL(value) : harmless ? Welm::CStringT(value) : Welm::CStringT(kMask);
  return masked;
}

void LogTransfer(const void* request, curl_infotype kind, std::string_view text) {
  if (!Welm::IsLogging(Welm::LogLevel::Info) || text.size() > kLongestText) return;
  const auto write = [&](const char* name, const auto& what) {
    Welm::Log(Welm::LogLevel::Info, "[CURL-LOG] This:", reinterpret_cast<uintptr_t>(request), name,
              what);
  };
  switch (kind) {
    case CURLINFO_TEXT:
      return write(" TEXT: ", MaskRemark(Trimmed(text)));
    case CURLINFO_HEADER_IN:
      return write(" HEADER_IN: ", MaskHeaders(text, false));
    case CURLINFO_HEADER_OUT:
      return write(" HEADER_OUT: ", MaskHeaders(text, true));
    case CURLINFO_DATA_IN:
      return write(" DATA_IN, bytes: ", text.size());
    case CURLINFO_DATA_OUT:
      return write(" DATA_OUT, bytes: ", text.size());
    default:
      return;
  }
}

Welm::CStringT TruncateHalfForLog(const Welm::CStringT& text) {
  if (text.empty()) return text;
  return text.substr(0, text.size() / 2) + "...";
}

}  // namespace NV_webservice::httprequest
