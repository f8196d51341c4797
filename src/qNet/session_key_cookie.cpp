#include "qNet/session_key_cookie.h"

#include <utility>

#include "crypto/core/hashes.h"
#include "crypto/core/rsa.h"
#include "crypto/encodings.h"
#include "httprequest/own_domains.h"
#include "platform/deployment.h"
#include "platform/log.h"

namespace {

constexpr char kCookie[] = "QM-SESS-KEY";
constexpr Welm::TimeDelta kLifetime = Welm::TimeDelta::FromSeconds(3600);

/// "https://host:port" of a URL.
std::string_view ServerPart(std::string_view url) {
  const size_t scheme = url.find("://");
  return url.substr(0, url.find_first_of("/?#", scheme == url.npos ? 0 : scheme + 3));
}

}  // namespace

SessionKeyCookie::Family& SessionKeyCookie::FamilyOf(const Welm::CStringT& url) {
  const std::string_view server = ServerPart(url);
  if (server != m_lastServer) {
    m_lastServer = server;
    m_lastIsDevelopment = NV_webservice::httprequest::IsDevDomainURL(m_lastServer);
  }
  return m_families[m_lastIsDevelopment];
}

bool SessionKeyCookie::Generate(const Welm::CStringT& url, const Welm::CStringT& origin,
                                Welm::CSensitiveStringT& key, Welm::CStringT& wrapped) {
  key.Clear();
  wrapped.clear();
  const char* const keyName =
      NV_webservice::httprequest::IsDevDomainURL(url) ? "development" : "production";
  const Welm::CStringT publicKey =
      crypto::PublicKeyFromPem(Welm::DeploymentText("session_keys", keyName));

  std::string random, encrypted;
  if (publicKey.empty() || !crypto::RandomBytes(32, random)) return false;
  Welm::CStringT plainKey = crypto::Sha256(origin + random);
  if (crypto::RsaEncrypt(publicKey, plainKey, encrypted)) {
    key.Assign(plainKey);
    wrapped = crypto::ToBase64(encrypted) + ",v2";
  }
  Welm::Cleanse(random);
  Welm::Cleanse(plainKey);
  return !wrapped.empty();
}

void SessionKeyCookie::AddTo(CHttpRequest& request, const Welm::CStringT& origin) {
  Welm::CStringT old;
  if (request.GetCookieValue(kCookie, old) && !request.GetSessionKey().IsEmpty()) return;

  Family& family = FamilyOf(request.GetURL());
  const Welm::Time now = Welm::Time::MM_Now();
  if (family.key.IsEmpty() || now - family.made >= kLifetime) {
    const bool isFirst = std::exchange(family.made, now) == Welm::Time();
    Welm::CStringT wrapped;
    if (!Generate(request.GetURL(), origin, family.key, wrapped)) {
      if (isFirst) {
        Welm::Log(Welm::LogLevel::Warning, "[SessionKeyCookie] the deployment file has no usable ",
                  "session key, so no password can leave");
      }
      return;
    }
    family.cookie = crypto::UrlEscape(wrapped);
  }
  request.AddCookie(kCookie, family.cookie);
  request.SetSessionKey(family.key);
}
