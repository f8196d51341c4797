#include "httprequest/transfer_log.h"

#include <algorithm>

#include "httprequest/header_lines.h"
#include "platform/log.h"

namespace NV_webservice::httprequest {
namespace {

constexpr std::string_view kMask = "*****";
constexpr size_t kLongestText = 4096;

constexpr std::string_view kAddresses[] = {"location", ":path"};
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

/// "GET /a?b=c HTTP/1.1", and answers' "HTTP/1.1 200 OK".
void AddFirstLine(Welm::LogLine& log, std::string_view line) {
  const size_t start = line.find(' ');
  const size_t end = line.rfind(' ');
  if (line.starts_with("HTTP/") || start == end) {
    log << Quoted(line);
    return;
  }
  log << line.substr(0, start + 1) << MaskURL(line.substr(start + 1, end - start - 1))
      << line.substr(end);
}

/// "Name: value", the value only when it is harmless.
void AddHeader(Welm::LogLine& log, std::string_view line) {
  // The names of HTTP/2's own headers begin with a colon.
  const size_t colon = line.find(':', line.starts_with(':') ? 1 : 0);
  const std::string_view name = line.substr(0, colon);
  const auto isForeign = [](char c) { return c == ' ' || c == '[' || c == ']'; };
  if (colon == line.npos || std::ranges::any_of(name, isForeign)) {
    log << kMask;  // no header
    return;
  }
  const std::string_view value = Trimmed(line.substr(colon + 1));
  log << Quoted(name) << ": ";
  if (IsOneOf(name, kAddresses)) {
    log << Quoted(MaskURL(value));
  } else if (IsOneOf(name, kHarmlessHeaders)) {
    log << Quoted(value);
  } else {
    log << kMask;
  }
}

void AddHeaders(Welm::LogLine& log, std::string_view block, bool beginsWithRequest) {
  bool isFirst = true;
  while (!block.empty()) {
    const size_t end = std::min(block.find('\n'), block.size() - 1);
    const std::string_view line = Trimmed(block.substr(0, end + 1));
    block.remove_prefix(end + 1);
    if (line.empty()) continue;
    if (!isFirst) log << " | ";
    if (line.starts_with("HTTP/") || (beginsWithRequest && isFirst)) {
      AddFirstLine(log, line);
    } else {
      AddHeader(log, line);
    }
    isFirst = false;
  }
}

/// ";jsessionid=…", each up to the next segment.
void MaskPathParameters(Welm::CStringT& url) {
  for (size_t start = 0; (start = url.find(';', start)) != url.npos;) {
    ++start;
    url.replace(start, std::min(url.find('/', start), url.size()) - start, kMask);
  }
}

/// libcurl's remarks quote URLs, user names and, in brackets, headers. Any of them may hold quotes
/// or brackets itself, so it ends with the last one. What follows brackets can be a URL that isn't
/// quoted.
void AddRemark(Welm::LogLine& log, std::string_view text) {
  const auto opens = [](char c) { return c == '\'' || c == '"' || c == '['; };
  const size_t open = size_t(std::ranges::find_if(text, opens) - text.begin());
  log << Quoted(text.substr(0, open));
  if (open == text.size()) return;

  const bool isHeader = text[open] == '[';
  const char closing = isHeader ? ']' : text[open];
  size_t close = text.rfind(closing);
  if (close == text.npos || close <= open) close = text.size();
  log << text[open];
  if (isHeader) {
    AddHeader(log, text.substr(open + 1, close - open - 1));
  } else {
    log << kMask;
  }
  log << closing;
  if (!isHeader && close < text.size()) AddRemark(log, text.substr(close + 1));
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

Welm::LogLine& operator<<(Welm::LogLine& log, const Quoted& quoted) {
  constexpr size_t kLongest = 100;
  const auto controls = [](unsigned char c) { return c < ' ' || c == 0x7F; };
  std::string_view rest = quoted.text.substr(0, kLongest);
  while (!rest.empty()) {
    const size_t length = size_t(std::ranges::find_if(rest, controls) - rest.begin());
    log << rest.substr(0, length);
    if (length < rest.size()) log << '?';
    rest.remove_prefix(std::min(length + 1, rest.size()));
  }
  return quoted.text.size() > kLongest ? log << "..." : log;
}

Welm::CStringT MaskURL(std::string_view url) {
  url = url.substr(0, url.find('#'));
  const size_t question = std::min(url.find('?'), url.size());
  Welm::CStringT masked = url.substr(0, question);
  MaskEmailInURL(masked);
  MaskPathParameters(masked);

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

void LogTransfer(const void* request, curl_infotype kind, std::string_view text) {
  if (!Welm::IsLogging(Welm::LogLevel::Info) || text.size() > kLongestText) return;
  Welm::LogLine log;
  log << "[CURL-LOG] This:" << reinterpret_cast<uintptr_t>(request);
  switch (kind) {
    case CURLINFO_TEXT:
      AddRemark(log << " TEXT: ", Trimmed(text));
      break;
    case CURLINFO_HEADER_IN:
      if (Trimmed(text).empty()) return;  // the end of the headers
      AddHeaders(log << " HEADER_IN: ", text, false);
      break;
    case CURLINFO_HEADER_OUT:
      AddHeaders(log << " HEADER_OUT: ", text, true);
      break;
    case CURLINFO_DATA_IN:
      log << " DATA_IN, bytes: " << text.size();
      break;
    case CURLINFO_DATA_OUT:
      log << " DATA_OUT, bytes: " << text.size();
      break;
    default:
      return;
  }
  Welm::WriteLog(Welm::LogLevel::Info, Welm::kGeneralLog, log.View());
}

Welm::CStringT TruncateHalfForLog(const Welm::CStringT& text) {
  if (text.empty()) return text;
  return text.substr(0, text.size() / 2) + "...";
}

}  // namespace NV_webservice::httprequest
