#include "proxy/proxy_credentials.h"

#include <algorithm>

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

void ProxyCredentials::Load() {
  auto* const store = Welm::GetQuroAppPropDataApi();
  if (!store) return;
  const Welm::CStringT stored = store->Read(kStoredLogins);
  Welm::CStringT list = crypto::DecryptStored(stored);
  if (list == stored) return;  // its key is gone
  std::lock_guard lock(m_mutex);
  Welm::CStringT text;
  for (int next = list.Tokenize(';', 0, text); next; next = list.Tokenize(';', next, text)) {
    const ProxyServerSpec proxy = ParseProxyServer(text, kHttpScheme);
    if (!proxy.IsValid() || IndexOf(proxy.host, proxy.port) < m_entries.size()) continue;
    m_entries.push_back({proxy.host, proxy.port, {Unescape(proxy.user), Unescape(proxy.password)}});
  }
  Welm::Cleanse(list);
}

void ProxyCredentials::Save() const {
  auto* const store = Welm::GetQuroAppPropDataApi();
  if (!store) return;
  Welm::CStringT list;
  {
    std::lock_guard lock(m_mutex);
    for (const auto& [host, port, login] : m_entries) {
      if (!login.user.empty()) list += Escape(login.user) + ":" + Escape(login.password) + "@";
      list += FormatHostPort(host, uint16_t(port)) + ";";
    }
  }
  const Welm::CStringT encrypted = crypto::EncryptStored(list);
  if (list.empty() || !encrypted.empty()) store->Write(kStoredLogins, encrypted);
  Welm::Cleanse(list);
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
  const size_t index = IndexOf(host, port);
  if (index == m_entries.size()) m_entries.push_back({host, port});
  m_entries[index].login = login;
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
  m_entries.erase(m_entries.begin() + ptrdiff_t(index));
  return true;
}

}  // namespace QuroProxy
