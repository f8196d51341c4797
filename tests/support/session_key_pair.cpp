#include "tests/support/session_key_pair.h"

#include "crypto/core/ciphers.h"
#include "crypto/core/hashes.h"
#include "crypto/core/key_forms.h"
#include "crypto/core/rsa.h"
#include "crypto/encodings.h"
#include "platform/json.h"

namespace {

constexpr std::string_view kCookie = "QM-SESS-KEY=";
constexpr std::string_view kFormat = ",v2";

const EVP_CIPHER* Cipher() {
  return crypto::Aes256(Welm::EncryptAlg::Gcm);
}

}  // namespace

SessionKeyPair::SessionKeyPair(int bits) {
  std::string publicKey;
  crypto::MakeRsaKeys(bits, publicKey, m_privateKey);
  const std::string text = crypto::ToBase64(publicKey);
  m_pem = "-----BEGIN PUBLIC KEY-----\n";
  for (size_t i = 0; i < text.size(); i += 64) m_pem += text.substr(i, 64) + "\n";
  m_pem += "-----END PUBLIC KEY-----\n";
}

std::string SessionKeyPair::AddTo(const std::string& deployment) const {
  Json::Value json;
  Welm::ParseJson(deployment, json);
  json["domains"]["development"].append("127.0.0.1");
  json["session_keys"]["development"] = json["session_keys"]["production"] = m_pem;
  return Welm::WriteJson(json);
}

std::string SessionKeyPair::KeyOf(const ReceivedRequest& request) const {
  const std::string cookies = request.Header("Cookie");
  const size_t begin = cookies.find(kCookie);
  if (begin == cookies.npos) return {};
  const size_t value = begin + kCookie.size();
  std::string wrapped, sealed, key;
  crypto::UrlUnescape(cookies.substr(value, cookies.find(';', value) - value), wrapped);
  if (!wrapped.ends_with(kFormat)) return {};
  crypto::FromBase64(wrapped.substr(0, wrapped.size() - kFormat.size()), sealed);
  const auto privateKey = crypto::ReadRsaKey(m_privateKey);
  crypto::RsaDecrypt(privateKey.get(), sealed, key);
  return key;
}

std::string SessionKeyPair::Unseal(const ReceivedRequest& request, const std::string& field) const {
  std::string sealed, text;
  crypto::FromBase64(request.Field(field), sealed);
  const bool isGood = crypto::Decrypt(Cipher(), KeyOf(request), {}, sealed, text);
  return isGood ? text : std::string();
}

std::string SessionKeyPair::SealFor(const ReceivedRequest& request, const std::string& text) const {
  std::string iv, sealed;
  crypto::RandomBytes(crypto::IvLength(Cipher()), iv);
  crypto::Encrypt(Cipher(), KeyOf(request), iv, text, sealed);
  return crypto::ToBase64(sealed);
}
