#include "proxy/proxy_server.h"

#include <algorithm>

#include "platform/host_port.h"
#include "platform/numbers.h"

namespace QuroProxy {

using namespace NV_webservice::httprequest;

namespace {

struct SchemeRow {
  const char* name;
  ProxyScheme scheme;
  ProxyType type;
  uint16_t port;
  const char* prefix;  // when it is written
};

// The first row of a scheme tells how it is written.
constexpr SchemeRow kSchemes[] = {
    {"direct", kDirectScheme, kDirect, 0, "direct://"},
    {"http", kHttpScheme, kHttpProxy, 80, ""},
    {"socks4", kSocks4Scheme, kSocks4Proxy, 1080, "socks4://"},
    {"socks5", kSocks5Scheme, kSocks5Proxy, 1080, "socks5://"},
    {"socks", kSocks5Scheme, kSocks5Proxy, 1080, ""},
    {"https", kHttpsScheme, kHttpsProxy, 443, "https://"},
};

const SchemeRow* Find(ProxyScheme scheme) {
  const auto row = std::ranges::find(kSchemes, scheme, &SchemeRow::scheme);
  return row == std::end(kSchemes) ? nullptr : row;
}

ProxyScheme SchemeByName(std::string_view name) {
  const auto row = std::ranges::find_if(kSchemes, [&](const SchemeRow& each) {
    return Welm::CStringT(name).CompareNoCase(each.name) == 0;
  });
  return row == std::end(kSchemes) ? kInvalidScheme : row->scheme;
}

std::string_view TrimProxyBlanks(std::string_view text) {
  constexpr std::string_view kBlanks("\0 \t", 3);
  const size_t begin = text.find_first_not_of(kBlanks);
  if (begin == text.npos) return {};
  return text.substr(begin, text.find_last_not_of(kBlanks) + 1 - begin);
}

/// Splits "[::1]:80", "h:80" or "h".
void ReadHostAndPort(std::string_view text, ProxyServerSpec& proxy) {
  const bool isBracketed = text.starts_with('[') && text.find(']') != text.npos;
  const size_t hostEnd = isBracketed ? text.find(']') : text.find(':');
  proxy.host = text.substr(isBracketed, hostEnd - isBracketed);
  const size_t colon = text.find(':', std::min(hostEnd, text.size()));
  uint16_t port = 0;
  if (colon != text.npos && Welm::ReadNumber(text.substr(colon + 1), port) && port) {
    proxy.port = port;
  }
}

}  // namespace

int32_t ToProxyType(ProxyScheme scheme) {
  const SchemeRow* const row = Find(scheme);
  return row ? row->type : kDirect;
}

ProxyServerSpec ParseProxyServer(std::string_view text, ProxyScheme defaultScheme) {
  text = TrimProxyBlanks(text);
  ProxyScheme scheme = defaultScheme;
  const size_t colon = text.find(':');
  if (colon != text.npos && text.substr(colon).starts_with("://")) {
    scheme = SchemeByName(text.substr(0, colon));
    text = TrimProxyBlanks(text.substr(colon + 3));
  }

  const SchemeRow* const row = Find(scheme);
  if (!row || text.empty() != (scheme == kDirectScheme)) return {};
  ProxyServerSpec proxy{scheme};
  if (scheme == kDirectScheme) return proxy;

  const size_t at = text.rfind('@');
  if (at != text.npos) {
    const std::string_view login = text.substr(0, at);
    const size_t userEnd = std::min(login.find(':'), login.size());
    proxy.user = login.substr(0, userEnd);
    if (userEnd < login.size()) proxy.password = login.substr(userEnd + 1);
    text.remove_prefix(at + 1);
  }
  proxy.port = row->port;
  ReadHostAndPort(text, proxy);
  return proxy.host.empty() ? ProxyServerSpec() : proxy;
}

ProxyServerSpec MakeProxyServer(ProxyScheme scheme, const Welm::CStringT& host, int32_t port) {
  if (host.empty()) return {};
  const bool isPort = port > 0 && port <= UINT16_MAX;
  return {scheme, host, isPort ? uint16_t(port) : Find(scheme)->port};
}

Welm::CStringT ProxyServerToURI(const ProxyServerSpec& proxy) {
  const SchemeRow* const row = Find(proxy.scheme);
  if (!row) return {};
  if (proxy.scheme == kDirectScheme) return row->prefix;
  return row->prefix + FormatHostPort(proxy.host, proxy.port);
}

}  // namespace QuroProxy
