// The proxy settings of a desktop that only this process sees. What a test sets ends with it.
#pragma once

#include <gio/gio.h>

#include <cstdlib>
#include <map>
#include <string>

#include "tests/support/loopback_server.h"

class DesktopProxies {
 public:
  DesktopProxies() { ForgetProxiesOfMachine(); }
  ~DesktopProxies() {
    for (auto& [id, settings] : Opened()) {
      for (const char* key : {"mode", "autoconfig-url", "ignore-hosts"}) {
        if (id == kMain) g_settings_reset(settings, key);
      }
      if (id != kMain) SetServer(id.substr(sizeof kMain), "", 0);
    }
    ForgetProxiesOfMachine();
  }
  DesktopProxies(const DesktopProxies&) = delete;

  /// "none", "manual" or "auto"
  void SetMode(const char* mode) { g_settings_set_string(Open(kMain), "mode", mode); }
  void SetScript(const std::string& url) {
    SetMode("auto");
    g_settings_set_string(Open(kMain), "autoconfig-url", url.c_str());
  }
  /// Which hosts need none; at first those of this machine.
  void SetIgnoredHost(const char* host) {
    const char* const hosts[] = {host, nullptr};
    g_settings_set_strv(Open(kMain), "ignore-hosts", hosts);
  }
  /// `kind` is "http", "https", "ftp" or "socks".
  void SetServer(const std::string& kind, const char* host, int port) {
    GSettings* const settings = Open(kMain + ("." + kind));
    g_settings_set_string(settings, "host", host);
    g_settings_set_int(settings, "port", port);
  }

 private:
  /// Done before any test begins: the first look at such settings decides for the whole process.
  static inline const int m_inMemory = setenv("GSETTINGS_BACKEND", "memory", 1);
  static constexpr char kMain[] = "org.gnome.system.proxy";

  static std::map<std::string, GSettings*>& Opened() {
    static std::map<std::string, GSettings*> settings;
    return settings;
  }
  static GSettings* Open(const std::string& id) {
    GSettings*& settings = Opened()[id];
    if (!settings) settings = g_settings_new(id.c_str());
    return settings;
  }
};
