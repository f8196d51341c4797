// uses: proxy pacparser
// What one decision of a PAC script costs on a warm heap, beside another PAC library. Rounds of
// both take turns in one run.
#include <pacparser.h>

#include <algorithm>
#include <chrono>
#include <iostream>

#include "proxy/pac_script.h"

namespace {

constexpr int kRounds = 15;
constexpr int kDecisions = 20000;

// What larger companies have: a few rules for their own names and networks, then a proxy.
constexpr char kSource[] = R"(
function FindProxyForURL(url, host) {
  if (isPlainHostName(host) || dnsDomainIs(host, ".corp.example")) return "DIRECT";
  if (shExpMatch(host, "*.partner.example") || shExpMatch(url, "ftp:*")) return "DIRECT";
  if (isInNet(host, "10.0.0.0", "255.0.0.0") || isInNet(host, "192.168.0.0", "255.255.0.0")) {
    return "DIRECT";
  }
  if (url.substring(0, 6) == "https:") return "PROXY secure.corp.example:8443; DIRECT";
  return "PROXY proxy.corp.example:8080; SOCKS socks.corp.example:1080";
}
)";

constexpr const char* kHosts[] = {"203.0.113.7", "198.51.100.20", "www.partner.example", "intranet",
                                  "10.1.2.3"};

template <class Decide>
double MicrosecondsEach(Decide decide) {
  const auto begin = std::chrono::steady_clock::now();
  for (int i = 0; i < kDecisions; ++i) {
    const Welm::CStringT host = kHosts[i % std::size(kHosts)];
    decide("https://" + host + "/", host);
  }
  const std::chrono::duration<double, std::micro> took = std::chrono::steady_clock::now() - begin;
  return took.count() / kDecisions;
}

}  // namespace

int main() {
  const auto script = QuroProxy::PacScript::Load(kSource, {});
  if (!script || !pacparser_init() || !pacparser_parse_pac_string(kSource)) return 1;

  std::vector<double> ratios;
  std::vector<QuroProxy::ProxyServerSpec> proxies;
  for (int round = 0; round <= kRounds; ++round) {
    const double other = MicrosecondsEach([](const auto& url, const auto& host) {
      if (!pacparser_find_proxy(url.c_str(), host.c_str())) abort();
    });
    const double own = MicrosecondsEach([&](const auto& url, const auto& host) {
      if (!script->FindProxies(url, host, proxies)) abort();
    });
    if (round == 0) continue;  // both heaps are warm now
    std::cout << own << " and " << other << " us\n";
    ratios.push_back(own / other);
  }
  std::ranges::sort(ratios);
  std::cout << "A decision takes " << ratios[ratios.size() / 2] << " of the other's time\n";
  pacparser_cleanup();
}
