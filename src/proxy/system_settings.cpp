#include "proxy/system_settings.h"

#include <gio/gio.h>

#include <cstdlib>
#include <memory>

#include "crypto/encodings.h"

namespace QuroProxy {
namespace {

struct GlibFree {
  void operator()(GSettings* settings) const { g_object_unref(settings); }
  void operator()(GSettingsSchema* schema) const { g_settings_schema_unref(schema); }
  void operator()(char* text) const { g_free(text); }
  void operator()(char** texts) const { g_strfreev(texts); }
};
template <class T>
using GlibPtr = std::unique_ptr<T, GlibFree>;

/// Null when the machine doesn't know such settings. Without this look-up it would end the process.
GlibPtr<GSettings> OpenSettings(const char* id) {
  // Static, since GLib doesn't guard this look against other threads.
  static GSettingsSchemaSource* const source = g_settings_schema_source_get_default();
  if (!source) return nullptr;
  const GlibPtr<GSettingsSchema> schema(g_settings_schema_source_lookup(source, id, true));
  if (!schema) return nullptr;
  return GlibPtr<GSettings>(g_settings_new_full(schema.get(), nullptr, nullptr));
}

Welm::CStringT ReadText(GSettings* settings, const char* key) {
  return GlibPtr<char>(g_settings_get_string(settings, key)).get();
}

struct SystemProxy {
  const char* settings;
  const char* variable;  // of the environment
  ProxyScheme scheme;
  ProxyServerSpec ProxyConfig::*target;
};

constexpr SystemProxy kSystemProxies[] = {
    {"org.gnome.system.proxy.ftp", nullptr, kHttpScheme, &ProxyConfig::proxy_for_ftp},
    {"org.gnome.system.proxy.http", "http_proxy", kHttpScheme, &ProxyConfig::proxy_for_http},
    {"org.gnome.system.proxy.https", "https_proxy", kHttpScheme, &ProxyConfig::proxy_for_https},
    {"org.gnome.system.proxy.socks", "all_proxy", kSocks5Scheme, &ProxyConfig::fallback_proxy},
};

void Take(ProxyServerSpec proxy, ProxyServerSpec ProxyConfig::*target, ProxyConfig& config) {
  if (!proxy.IsValid()) return;
  config.rules_type = ProxyConfig::kByScheme;
  config.*target = std::move(proxy);
}

void AddBypassRule(std::string_view rule, ProxyConfig& config) {
  if (rule.empty()) return;
  if (!config.bypass_rules.empty()) config.bypass_rules += ';';
  config.bypass_rules += rule;
}

/// False when the desktop has no proxies, or when there is no desktop.
bool ReadDesktop(ProxyConfig& config) {
  const auto settings = OpenSettings("org.gnome.system.proxy");
  if (!settings) return false;
  const Welm::CStringT mode = ReadText(settings.get(), "mode");
  if (mode == "none") return false;

  if (mode == "auto") {
    config.pac_url = ReadText(settings.get(), "autoconfig-url");
    config.auto_detect = config.pac_url.empty();
  } else {
    for (const SystemProxy& row : kSystemProxies) {
      const auto proxy = OpenSettings(row.settings);
      if (!proxy) continue;
      Take(MakeProxyServer(row.scheme, ReadText(proxy.get(), "host"),
                           g_settings_get_int(proxy.get(), "port")),
           row.target, config);
    }
  }
  const GlibPtr<char*> hosts(g_settings_get_strv(settings.get(), "ignore-hosts"));
  for (char** host = hosts.get(); *host; ++host) AddBypassRule(*host, config);
  return true;
}

/// Its name may be in capitals, except that of "http_proxy": where a web server runs a program,
/// "HTTP_PROXY" is a header of the request.
Welm::CStringT Variable(std::string_view name) {
  const char* const value = getenv(name.data());
  if ((value && *value) || name == "http_proxy") return value;
  return getenv(GlibPtr<char>(g_ascii_strup(name.data(), -1)).get());
}

/// "http://user:pass%40word@p:3128/", a URL in all but name.
ProxyServerSpec ReadProxy(const char* variable) {
  const Welm::CStringT value = Variable(variable);
  std::string_view text = value;
  while (text.ends_with('/')) text.remove_suffix(1);
  ProxyServerSpec proxy = ParseProxyServer(text, kHttpScheme);
  crypto::UrlUnescape(Welm::CStringT(proxy.user), proxy.user);
  crypto::UrlUnescape(Welm::CStringT(proxy.password), proxy.password);
  return proxy;
}

void ReadEnvironment(ProxyConfig& config) {
  for (const SystemProxy& row : kSystemProxies) {
    if (row.variable) Take(ReadProxy(row.variable), row.target, config);
  }
  Welm::CStringT hosts = Variable("no_proxy");
  for (char& c : hosts) c = c == ' ' || c == '\t' ? ',' : c;
  Welm::CStringT host;
  for (int next = hosts.Tokenize(',', 0, host); next; next = hosts.Tokenize(',', next, host)) {
    if (host.starts_with('.')) host.erase(0, 1);
    AddBypassRule(host, config);
    // A name stands there for all that is below it.
    if (!host.empty()) AddBypassRule("*." + host, config);
  }
}

}  // namespace

ProxyConfig ReadSystemSettings() {
  ProxyConfig config;
  if (!ReadDesktop(config)) ReadEnvironment(config);
  return config;
}

}  // namespace QuroProxy
