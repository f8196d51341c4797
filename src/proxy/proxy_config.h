// What the settings say about proxies.
#pragma once

#include <vector>

#include "proxy/proxy_server.h"
#include "proxy_service_api.h"

namespace QuroProxy {

struct ProxyConfig {
  enum Rules : int32_t {
    kNoRules = 0,
    kOneProxy = 1,  // single_proxy, for everything
    kByScheme = 2,
  };

  bool auto_detect = false;     // the network is asked for a PAC script
  Welm::CStringT pac_url;       // empty: there is no other script
  Welm::CStringT bypass_rules;  // hosts that need no proxy, ";" between them
  int32_t rules_type = kNoRules;
  ProxyServerSpec single_proxy;
  ProxyServerSpec proxy_for_http;
  ProxyServerSpec proxy_for_https;
  ProxyServerSpec proxy_for_ftp;
  ProxyServerSpec fallback_proxy;  // a SOCKS proxy

  /// Whether any request could go through a proxy.
  bool HasProxies() const { return auto_detect || !pac_url.empty() || rules_type != kNoRules; }
};

ProxyConfig ReadClientSettings(const ClientProxySettings& settings);

/// What the manual rules name for a URL of that scheme, in the order of trying.
std::vector<ProxyServerSpec> ChooseByRules(const ProxyConfig& config, std::string_view urlScheme);

void LogProxyConfig(const ProxyConfig& config);

}  // namespace QuroProxy
