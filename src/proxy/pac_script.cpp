#include "proxy/pac_script.h"

#include <glib.h>

#include <algorithm>
#include <atomic>

#include "proxy/pac_functions.h"

namespace QuroProxy {
namespace {

std::atomic<std::chrono::seconds> g_patience = std::chrono::seconds(2);

// The steps that a script takes. Its errors leave them wherever they are.

duk_ret_t Load(duk_context* script, void* argument) {
  const auto& source = *static_cast<const std::string*>(argument);
  AddPacFunctions(script);
  duk_push_lstring(script, source.data(), source.size());
  duk_push_string(script, "proxy.pac");
  duk_compile(script, 0);
  duk_call(script, 0);
  duk_get_global_string(script, "FindProxyForURL");
  duk_require_function(script, -1);
  return 1;
}

struct Question {
  const Welm::CStringT& url;
  const Welm::CStringT& host;
  Welm::CStringT answer;
};

duk_ret_t Ask(duk_context* script, void* argument) {
  auto& question = *static_cast<Question*>(argument);
  duk_dup(script, 0);
  duk_push_lstring(script, question.url.data(), question.url.size());
  duk_push_lstring(script, question.host.data(), question.host.size());
  duk_call(script, 2);
  duk_size_t length = 0;
  const char* const answer = duk_get_lstring_default(script, -1, &length, "", 0);
  question.answer.assign(answer, length);
  return 0;
}

/// A script that isn't UTF-8 comes from an old editor, with one byte for each character.
std::string ToUtf8(const std::string& source) {
  if (g_utf8_validate_len(source.data(), source.size(), nullptr)) return source;
  std::string text;
  for (const char c : source) {
    const auto byte = uint8_t(c);
    if (byte >= 0x80) text += char(0xC0 | byte >> 6);
    text += char(byte >= 0x80 ? 0x80 | (byte & 0x3F) : byte);
  }
  return text;
}

}  // namespace

std::chrono::seconds PacPatience() {
  return g_patience;
}

void SetPacPatienceForTesting(std::chrono::seconds patience) {
  g_patience = patience;
}

std::unique_ptr<PacScript> PacScript::Load(const std::string& source, std::stop_token stop,
                                           std::chrono::steady_clock::duration longest) {
  std::unique_ptr<PacScript> script(new PacScript(std::move(stop), longest));
  std::string text = ToUtf8(source);
  return script->m_engine.Run(QuroProxy::Load, &text) ? std::move(script) : nullptr;
}

bool PacScript::FindProxies(const Welm::CStringT& url, const Welm::CStringT& host,
                            std::vector<ProxyServerSpec>& proxies) {
  std::lock_guard lock(m_mutex);
  Question question{url, host, {}};
  if (!m_engine.Run(Ask, &question)) return false;
  proxies = ReadPacAnswer(question.answer);
  return true;
}

std::vector<ProxyServerSpec> ReadPacAnswer(const Welm::CStringT& answer) {
  struct Word {
    const char* name;
    ProxyScheme scheme;
  };
  constexpr Word kWords[] = {
      {"DIRECT", kDirectScheme}, {"PROXY", kHttpScheme},   {"HTTP", kHttpScheme},
      {"HTTPS", kHttpsScheme},   {"SOCKS", kSocks5Scheme}, {"SOCKS5", kSocks5Scheme},
      {"SOCKS4", kSocks4Scheme},
  };
  std::vector<ProxyServerSpec> proxies;
  Welm::CStringT entry;
  for (int next = answer.Tokenize(';', 0, entry); next; next = answer.Tokenize(';', next, entry)) {
    entry.TrimLeft();
    const size_t wordEnd = std::min(entry.find_first_of(" \t"), entry.size());
    const Welm::CStringT name = entry.substr(0, wordEnd);
    const auto word = std::ranges::find_if(
        kWords, [&](const Word& each) { return name.CompareNoCase(each.name) == 0; });
    if (word == std::end(kWords)) continue;
    ProxyServerSpec proxy = ParseProxyServer(entry.substr(wordEnd), word->scheme);
    if (!proxy.IsValid()) continue;
    proxy.user.clear();
    proxy.password.clear();
    proxies.push_back(std::move(proxy));
  }
  return proxies;
}

}  // namespace QuroProxy
