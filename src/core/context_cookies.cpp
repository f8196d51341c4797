// The cookies that servers have set.
#include <algorithm>

#include "core/context.h"
#include "httprequest/url_parts.h"

namespace {

/// The domain "a.example" or ".a.example" covers a.example and everything below it.
bool IsHostCovered(std::string_view host, std::string_view domain) {
  if (domain.starts_with('.')) domain.remove_prefix(1);
  return NV_webservice::httprequest::IsSameOrBelow(host, domain);
}

/// The first name in a "Set-Cookie" value that marks a cookie of the product.
Welm::CStringT FindOwnName(const Welm::CStringT& value) {
  Welm::CStringT pair;
  for (int next = value.Tokenize(';', 0, pair); next; next = value.Tokenize(';', next, pair)) {
    Welm::CStringT name = pair.substr(0, pair.find('='));
    name.TrimLeft();
    name.TrimRight();
    if (name.size() < pair.size() && name.starts_with("qm_")) return name;
  }
  return {};
}

}  // namespace

/// Servers refuse requests whose headers are too long, so the oldest cookies make room.
void CNVWebServiceContext::MergeCookies(const Cookies& cookies) {
  constexpr size_t kMostBytes = 16'384;
  for (const auto& [name, cookie] : cookies) user.cookies[name] = {cookie, ++user.lastCookie};

  size_t bytes = 0;
  for (const auto& [name, stored] : user.cookies) bytes += name.size() + stored.cookie.value.size();
  while (bytes > kMostBytes) {
    const auto oldest = std::ranges::min_element(
        user.cookies, {}, [](const auto& each) { return each.second.number; });
    bytes -= oldest->first.size() + oldest->second.cookie.value.size();
    user.cookies.erase(oldest);
  }
}

CNVWebServiceContext::Cookies CNVWebServiceContext::TakeOverReplyCookies(
    const CHttpRequest& request) {
  if (!Trusts(request)) return {};
  std::vector<Welm::CStringT> values;
  request.GetResponseHeaderValues("Set-Cookie", values);
  std::set<Welm::CStringT> names;
  for (const Welm::CStringT& value : values) names.insert(FindOwnName(value));
  names.erase("");
  Cookies cookies;
  request.ParseSetCookie(names, cookies);
  const bool isStranger = !MayKnowUser(request.GetAnsweredURL());
  if (!isStranger || user.keys[kWebSessionMemo].m_value.IsEmpty()) MergeCookies(cookies);
  return isStranger ? cookies : Cookies();
}

Welm::CStringT CNVWebServiceContext::GetCookieString() const {
  Welm::CStringT text;
  for (const auto& [name, stored] : user.cookies) text += name + "=" + stored.cookie.value + ";";
  return text;
}

void CNVWebServiceContext::AddStoredCookies(CHttpRequest& request) {
  if (user.cookies.empty()) return;
  Welm::CStringT scheme, host, path, query;
  NV_webservice::httprequest::SplitURL(request.GetURL(), scheme, host, path, query);
  const Welm::Time now = Welm::Time::MM_Now();
  for (const auto& [name, stored] : user.cookies) {
    const HttpCookieItem& cookie = stored.cookie;
    const bool hasExpired = cookie.expiry != Welm::Time() && cookie.expiry <= now;
    if (hasExpired || (!cookie.domain.empty() && !IsHostCovered(host, cookie.domain))) continue;
    request.AddCookie(name, cookie.value);
  }
}
