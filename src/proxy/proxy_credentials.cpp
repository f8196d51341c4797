#include "proxy/proxy_credentials.h"

#include <algorithm>
#include <utility>

#include "crypto/encodings.h"
#include "crypto/stored_text.h"
#include "platform/host_port.h"
#include "platform/stores.h"

namespace QuroProxy {
namespace {

constexpr const char* kStoredLogins = "com.quro.proxy.auth";

// In the stored list some bytes stand between its parts. Within a part they are written as byte 1
// and two hexadecimal digits.

constexpr char kEscape = 1;
constexpr std::string_view kEscaped("\x01;:/ \t\n\r\0", 9);
constexpr std::string_view kDigits = "0123456789ABCDEF";

Welm::CStringT Escape(const Welm::CStringT& text) {
  Welm::CStringT escaped;
  for (const char c : text) {
    if (kEscaped.find(c) == kEscaped.npos) {
      escaped += c;
    } else {
      escaped += {kEscape, kDigits[uint8_t(c) >> 4], kDigits[uint8_t(c) & 15]};
    }
  }
  return escaped;
}

Welm::CStringT Unescape(const Welm::CStringT& text) {
  Welm::CStringT plain;
  for (size_t i = 0; i < text.size(); ++i) {
    const size_t high = i + 2 < text.size() ? kDigits.find(text[i + 1]) : kDigits.npos;
    const size_t low = i + 2 < text.size() ? kDigits.find(text[i + 2]) : kDigits.npos;
    const bool isEscaped = text[i] == kEscape && high != kDigits.npos && low != kDigits.npos;
    plain += isEscaped ? char(high << 4 | low) : text[i];
    if (isEscaped) i += 2;
  }
  return plain;
}

}  // namespace

size_t ProxyCredentials::IndexOf(const Welm::CStringT& host, int32_t port) const {
  const auto entry = std::ranges::find_if(
      m_entries, [&](const Entry& each) { return each.host == host && each.port == port; });
  return size_t(entry - m_entries.begin());
}

void ProxyCredentials::Put(const Entry& entry) {
  const size_t index = IndexOf(entry.host, entry.port);
  if (index == m_entries.size()) m_entries.emplace_back();
  m_entries[index] = entry;
}

void ProxyCredentials::Load() {
  auto* const store = Welm::GetQuroAppPropDataApi();
  if (!store) return;
  const Welm::CStringT stored = store->Read(kStoredLogins);
  std::lock_guard lock(m_mutex);
  Merge(stored);
}

void ProxyCredentials::Merge(const Welm::CStringT& stored) {
  Welm::CStringT list = crypto::DecryptStored(stored);
  if (list == stored && !stored.empty()) return;  // its key is gone
  const std::vector<Entry> before = std::exchange(m_entries, {});
  Welm::CStringT text;
  for (int next = list.Tokenize(';', 0, text); next; next = list.Tokenize(';', next, text)) {
    const ProxyServerSpec proxy = ParseProxyServer(text, kHttpScheme);
    const Login login{Unescape(proxy.user), Unescape(proxy.password)};
    const Entry entry{proxy.host, proxy.port, login, true};
    const bool wasRefused = std::ranges::find(m_refused, entry) != m_refused.end();
    if (proxy.IsValid() && !wasRefused) Put(entry);
  }
  for (const Entry& entry : before) {
    if (!entry.isSaved) Put(entry);
  }
  Welm::Cleanse(list);
}

void ProxyCredentials::Save() {
  auto* const store = Welm::GetQuroAppPropDataApi();
  if (!store) return;
  std::lock_guard lock(m_mutex);
  bool isEncrypted = false;
  const auto addOurs = [&](const Welm::CStringT& stored) {
    Merge(stored);
    Welm::CStringT list;
    for (const auto& [host, port, login, isSaved] : m_entries) {
      if (!login.user.empty()) list += Escape(login.user) + ":" + Escape(login.password) + "@";
      list += FormatHostPort(host, uint16_t(port)) + ";";
    }
    const Welm::CStringT encrypted = crypto::EncryptStored(list);
    isEncrypted = list.empty() || !encrypted.empty();
    Welm::Cleanse(list);
    return isEncrypted ? encrypted : stored;
  };
  if (!store->Update(kStoredLogins, addOurs) || !isEncrypted) return;
  for (Entry& entry : m_entries) entry.isSaved = true;
}

std::optional<ProxyCredentials::Login> ProxyCredentials::Find(const Welm::CStringT& host,
                                                              int32_t port) const {
  std::lock_guard lock(m_mutex);
  const size_t index = IndexOf(host, port);
  if (index == m_entries.size()) return std::nullopt;
  return m_entries[index].login;
}

void ProxyCredentials::Store(const Welm::CStringT& host, int32_t port, const Login& login) {
  std::lock_guard lock(m_mutex);
  const Entry entry{host, port, login};
  std::erase(m_refused, entry);
  Put(entry);
}

bool ProxyCredentials::Forget(const Welm::CStringT& host, int32_t port, const Login& refused) {
  std::lock_guard lock(m_mutex);
  const size_t index = IndexOf(host, port);
  if (index == m_entries.size()) return true;
  // The request may have carried either form.
  const auto isSame = [](const Welm::CStringT& stored, const Welm::CStringT& used) {
    return used == stored || used == crypto::UrlEscape(stored);
  };
  const Login& login = m_entries[index].login;
  if (!isSame(login.user, refused.user) || !isSame(login.password, refused.password)) return false;
  m_refused.push_back(m_entries[index]);
  m_entries.erase(m_entries.begin() + ptrdiff_t(index));
  return true;
}

}  // namespace QuroProxy
