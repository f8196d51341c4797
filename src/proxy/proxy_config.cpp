#include "proxy/proxy_config.h"

#include <algorithm>

#include "httprequest/transfer_log.h"
#include "platform/log.h"

namespace QuroProxy {
namespace {

struct NamedTarget {
  const char* key;
  ProxyServerSpec ProxyConfig::*target;
  ProxyScheme scheme;  // when the text names none
};

constexpr NamedTarget kNamedTargets[] = {
    {"ftp", &ProxyConfig::proxy_for_ftp, kHttpScheme},
    {"http", &ProxyConfig::proxy_for_http, kHttpScheme},
    {"https", &ProxyConfig::proxy_for_https, kHttpScheme},
    {"socks", &ProxyConfig::fallback_proxy, kSocks4Scheme},
};

/// "p:8080" for everything, or "http=p:8080;socks=s:1080".
void ReadNamedProxies(const Welm::CStringT& list, ProxyConfig& config) {
  Welm::CStringT token;
  for (int next = list.Tokenize(';', 0, token); next; next = list.Tokenize(';', next, token)) {
    const size_t equals = token.find('=');
    if (equals != token.npos) {
      const Welm::CStringT value = token.substr(equals + 1);
      if (value.empty()) continue;
      Welm::CStringT key = token.substr(0, equals);
      key.TrimLeft();
      key.TrimRight();
      config.rules_type = ProxyConfig::kByScheme;
      for (const NamedTarget& row : kNamedTargets) {
        if (key == row.key) config.*row.target = ParseProxyServer(value, row.scheme);
      }
    } else if (!token.empty() && config.rules_type == ProxyConfig::kNoRules) {
      config.rules_type = ProxyConfig::kOneProxy;
      config.single_proxy = ParseProxyServer(token, kHttpScheme);
      return;
    }
  }
}

}  // namespace

ProxyConfig ReadClientSettings(const ClientProxySettings& settings) {
  ProxyConfig config;
  config.auto_detect = settings.auto_detect != 0;
  config.pac_url = settings.pac_url;
  config.bypass_rules = settings.bypass_list;
  ReadNamedProxies(settings.named_proxy, config);
  return config;
}

std::vector<ProxyServerSpec> ChooseByRules(const ProxyConfig& config, std::string_view urlScheme) {
  std::vector<ProxyServerSpec> way;
  const auto add = [&](const ProxyServerSpec& proxy) {
    if (proxy.IsValid() && std::ranges::find(way, proxy) == way.end()) way.push_back(proxy);
  };
  if (config.rules_type == ProxyConfig::kOneProxy) add(config.single_proxy);
  if (config.rules_type != ProxyConfig::kByScheme) return way;
  if (urlScheme == "https") add(config.proxy_for_https);
  add(config.proxy_for_http.IsValid() ? config.proxy_for_http : config.fallback_proxy);
  return way;
}

void LogProxyConfig(const ProxyConfig& config) {
  Welm::Log(Welm::LogLevel::Info,
            "[qWebService/QuroProxyProvider::GetCurrentProxyConfig] %proxy_provider% current proxy "
            "config, auto_detect:",
            config.auto_detect, ";pac_url:", NV_webservice::httprequest::MaskURL(config.pac_url),
            ";bypass_rules:", config.bypass_rules,
            ";single_proxy:", ProxyServerToURI(config.single_proxy),
            ";proxy_for_http:", ProxyServerToURI(config.proxy_for_http),
            ";proxy_for_https:", ProxyServerToURI(config.proxy_for_https),
            ";fallback_proxy:", ProxyServerToURI(config.fallback_proxy));
}

}  // namespace QuroProxy
