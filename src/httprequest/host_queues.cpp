#include "httprequest/host_queues.h"

#include <algorithm>

#include "httprequest/http_request.h"

namespace NV_webservice::httprequest {
namespace {

constexpr size_t kOneEach = 20;  // connections that a host gets at most
constexpr size_t kShared = SIZE_MAX;

/// "https://h:8443" of "https://h:8443/a".
std::string_view HostOf(const CHttpRequest& request) {
  const std::string_view url = request.GetURL();
  const size_t scheme = url.find("://");
  const size_t name = scheme == url.npos ? 0 : scheme + 3;
  const auto endsName = [](char c) { return c == '/' || c == '?' || c == '#'; };
  return {url.begin(), std::find_if(url.begin() + name, url.end(), endsName)};
}

}  // namespace

bool HostQueues::Enter(CHttpRequest* request) {
  const std::string_view name = HostOf(*request);
  auto place = m_hosts.find(name);
  if (place == m_hosts.end()) place = m_hosts.emplace(name, Host{kOneEach}).first;
  Host& host = place->second;
  if (host.running >= host.limit) {
    host.waiting.push_back(request);
    return false;
  }
  ++host.running;
  return true;
}

std::vector<CHttpRequest*> HostQueues::Leave(CHttpRequest* request,
                                             std::optional<bool> sharesConnections) {
  const auto place = m_hosts.find(HostOf(*request));
  Host& host = place->second;
  if (sharesConnections) host.limit = *sharesConnections ? kShared : kOneEach;
  --host.running;

  std::vector<CHttpRequest*> next;
  while (!host.waiting.empty() && host.running < host.limit) {
    next.push_back(host.waiting.front());
    host.waiting.pop_front();
    ++host.running;
  }
  if (!host.running && host.limit == kOneEach) m_hosts.erase(place);
  return next;
}

}  // namespace NV_webservice::httprequest
