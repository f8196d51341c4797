#include "proxy/pac_script.h"

#include <glib.h>
#include <malloc.h>

#include <algorithm>
#include <atomic>

#include "httprequest/transfer_log.h"
#include "platform/log.h"

namespace QuroProxy {
namespace {

constexpr size_t kMostMemory = 16 << 20;

std::atomic<std::chrono::seconds> g_patience = std::chrono::seconds(2);

void* Reallocate(void* around, void* block, duk_size_t size) {
  size_t& used = static_cast<PacSurroundings*>(around)->memory;
  const size_t before = malloc_usable_size(block);
  // The engine's own loops need memory too, and so they end when the time is up. What gives some
  // back must never fail.
  if (size > before && (used - before + size > kMostMemory || pac_time_is_up(around))) {
    return nullptr;
  }
  if (size == 0) {
    free(block);
    used -= before;
    return nullptr;
  }
  void* const moved = realloc(block, size);
  if (moved) used += malloc_usable_size(moved) - before;
  return moved;
}

void* Allocate(void* around, duk_size_t size) {
  return Reallocate(around, nullptr, size);
}

void Free(void* around, void* block) {
  Reallocate(around, block, 0);
}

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
};

duk_ret_t Ask(duk_context* script, void* argument) {
  const auto& question = *static_cast<const Question*>(argument);
  duk_dup(script, 0);
  duk_push_lstring(script, question.url.data(), question.url.size());
  duk_push_lstring(script, question.host.data(), question.host.size());
  duk_call(script, 2);
  return 1;
}

duk_ret_t DescribeError(duk_context* script, void*) {
  duk_safe_to_string(script, -1);
  return 1;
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

PacScript::PacScript(std::stop_token stop, std::chrono::steady_clock::duration longest)
    : m_longest(longest), m_around{{{}, std::move(stop)}} {
  StartTime();
  m_script.reset(duk_create_heap(Allocate, Reallocate, Free, &m_around, nullptr));
}

std::unique_ptr<PacScript> PacScript::Load(const std::string& source, std::stop_token stop,
                                           std::chrono::steady_clock::duration longest) {
  std::unique_ptr<PacScript> script(new PacScript(std::move(stop), longest));
  std::string text = ToUtf8(source);
  if (!script->m_script || !script->Run(QuroProxy::Load, &text)) return nullptr;
  return script;
}

void PacScript::StartTime() {
  m_around.deadline.time = std::chrono::steady_clock::now() + m_longest;
}

bool PacScript::Run(duk_safe_call_function step, void* argument) {
  StartTime();
  const int result = duk_safe_call(m_script.get(), step, argument, 0, 1);
  // What comes too late may be wrong, since the engine has cut its searches short.
  if (result == DUK_EXEC_SUCCESS && !pac_time_is_up(&m_around)) return true;
  duk_safe_call(m_script.get(), DescribeError, nullptr, 1, 1);
  m_ranOutOfTime = pac_time_is_up(&m_around);
  const char* const error = duk_get_string_default(m_script.get(), -1, "");
  // It may quote the URL.
  Welm::Log(Welm::LogLevel::Warning, "[PacScript::Run] no answer: ",
            m_ranOutOfTime ? "out of time" : NV_webservice::httprequest::MaskURL(error));
  duk_pop(m_script.get());
  return false;
}

bool PacScript::FindProxies(const Welm::CStringT& url, const Welm::CStringT& host,
                            std::vector<ProxyServerSpec>& proxies) {
  std::lock_guard lock(m_mutex);
  Question question{url, host};
  if (m_ranOutOfTime || !Run(Ask, &question)) return false;
  duk_size_t length = 0;
  const char* const answer = duk_get_lstring_default(m_script.get(), -1, &length, "", 0);
  proxies = ReadPacAnswer({answer, length});
  duk_pop(m_script.get());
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

int pac_time_is_up(void* surroundings) {
  return static_cast<const PacSurroundings*>(surroundings)->deadline.Left().count() == 0;
}

}  // namespace QuroProxy
