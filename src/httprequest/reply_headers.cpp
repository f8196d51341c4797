// How a request reads the headers and cookies of its reply.
#include <algorithm>
#include <ctime>

#include "httprequest/header_lines.h"
#include "httprequest/http_request.h"
#include "platform/numbers.h"

namespace NV_webservice::httprequest {
namespace {

/// Like "Wed, 21 Oct 2026 07:28:00 GMT", or with "-" in the date. No time when it reads otherwise.
Welm::Time ReadExpiry(const Welm::CStringT& text) {
  char month[4];
  tm date{};
  if (sscanf(text.c_str(), "%*3s, %2d%*1[- ]%3s%*1[- ]%4d %2d:%2d:%2d", &date.tm_mday, month,
             &date.tm_year, &date.tm_hour, &date.tm_min, &date.tm_sec) != 6) {
    return {};
  }
  static constexpr const char* kMonths[] = {"Jan", "Feb", "Mar", "Apr", "May", "Jun",
                                            "Jul", "Aug", "Sep", "Oct", "Nov", "Dec"};
  for (int i = 0; i < 12; ++i) {
    if (Welm::CompareAnyCase(month, kMonths[i]) == 0) date.tm_mon = i;
  }
  const int year = date.tm_year <= 99 ? date.tm_year + 2000 : date.tm_year;
  if (year < 1970 || date.tm_mday < 1 || date.tm_mday > 31) return Welm::Time::FromTimeT(-1);
  date.tm_year = year - 1900;
  return Welm::Time::FromTimeT(timegm(&date));
}

Welm::Time ReadMaxAge(const Welm::CStringT& text) {
  constexpr int64_t kLongest = 400 * 86'400;  // as in browsers
  int64_t seconds = 0;
  if (!Welm::ReadNumber(text, seconds)) return {};
  return Welm::Time::MM_Now() +
         Welm::TimeDelta::FromSeconds(std::clamp<int64_t>(seconds, 0, kLongest));
}

/// "Max-Age" counts more than "Expires", wherever it stands.
void ReadAttribute(std::string_view text, HttpCookieItem& cookie, Welm::Time& byAge) {
  const size_t equals = text.find('=');
  const Welm::CStringT name = Trimmed(text.substr(0, equals));
  const Welm::CStringT value =
      equals == text.npos ? std::string_view() : Trimmed(text.substr(equals + 1));
  const auto is = [&](const char* attribute) { return name.CompareNoCase(attribute) == 0; };
  if (is("secure")) cookie.secure = 1;
  if (is("httponly")) cookie.httponly = 1;
  if (is("domain")) cookie.domain = value;
  if (is("path")) cookie.path = value;
  if (is("expires")) cookie.expiry = ReadExpiry(value);
  if (is("max-age")) byAge = ReadMaxAge(value);
}

/// "name=value; attribute; attribute=value".
HttpCookieItem ReadCookie(std::string_view text) {
  HttpCookieItem cookie;
  const std::string_view pair = text.substr(0, text.find(';'));
  const size_t equals = pair.find('=');
  if (equals == pair.npos) return cookie;
  cookie.name = Trimmed(pair.substr(0, equals));
  cookie.value = Trimmed(pair.substr(equals + 1));

  Welm::Time byAge;
  size_t start = pair.size();
  while (start < text.size()) {
    const size_t end = std::min(text.find(';', start + 1), text.size());
    ReadAttribute(text.substr(start + 1, end - start - 1), cookie, byAge);
    start = end;
  }
  if (!byAge.IsNull()) cookie.expiry = byAge;
  return cookie;
}

}  // namespace

const std::vector<Welm::CStringT>& CHttpRequest::GetResponseHeaderLines() const {
  static const std::vector<Welm::CStringT> kNone;
  return m_info.responseHeadersEnabled ? m_reply.headerLines : kNone;
}

bool CHttpRequest::GetResponseHeader(const Welm::CStringT& name, Welm::CStringT& value) const {
  return FindHeader(GetResponseHeaderLines(), name, value);
}

bool CHttpRequest::GetResponseHeaderValues(const Welm::CStringT& name,
                                           std::vector<Welm::CStringT>& values) const {
  values = FindHeaders(GetResponseHeaderLines(), name);
  return !values.empty();
}

bool CHttpRequest::NoCase::operator()(const std::string& a, const std::string& b) const {
  return Welm::CompareAnyCase(a, b) < 0;
}

void CHttpRequest::GetResponseHeaders(HeaderMap& headers) const {
  headers.clear();
  for (const Welm::CStringT& line : GetResponseHeaderLines()) {
    std::string_view name, value;
    if (SplitHeader(line, name, value)) headers.emplace(name, value);
  }
}

void CHttpRequest::ParseSetCookie(const std::set<Welm::CStringT>& names,
                                  std::map<Welm::CStringT, HttpCookieItem>& cookies) const {
  for (const Welm::CStringT& text : FindHeaders(GetResponseHeaderLines(), "Set-Cookie")) {
    HttpCookieItem cookie = ReadCookie(text);
    if (names.contains(cookie.name)) cookies.emplace(cookie.name, std::move(cookie));
  }
}

}  // namespace NV_webservice::httprequest
