#include "qWebService/input_checks.h"

#include <algorithm>

#include "httprequest/own_domains.h"

bool InputUrlDomainCheck::Check(const Welm::CStringT& url) const {
  return NV_webservice::httprequest::IsOwnDomainURL(url);
}

bool InputUrlMeetingIDCheck::Check(const Welm::CStringT& id) const {
  return !id.empty() && std::ranges::all_of(id, [](char c) { return c >= '0' && c <= '9'; });
}

bool InputUrlBrowserCheck::Check(const Welm::CStringT& name) const {
  constexpr std::string_view kBrowsers[] = {"firefox", "chrome", "safari", "msie", "opera"};
  return std::ranges::find(kBrowsers, std::string_view(name)) != std::end(kBrowsers);
}

bool InputUrlStypeCheck::Check(const int32_t& loginKind) const {
  constexpr int32_t kLoginKinds[] = {0, 2, 11, 24, 26, 27, 28, 97, 99, 100, 101, 102};
  return std::ranges::find(kLoginKinds, loginKind) != std::end(kLoginKinds);
}
