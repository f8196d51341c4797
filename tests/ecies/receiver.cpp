#include "tests/ecies/receiver.h"

#include <openssl/bio.h>
#include <openssl/core_names.h>
#include <openssl/evp.h>
#include <openssl/hmac.h>
#include <openssl/param_build.h>
#include <openssl/x509.h>

#include <algorithm>

namespace {

const unsigned char* Bytes(const std::string& text) {
  return reinterpret_cast<const unsigned char*>(text.data());
}

std::string FromBase64(std::string text) {
  std::erase(text, '\n');
  std::string bytes(text.size(), '\0');
  BIO* source = BIO_push(BIO_new(BIO_f_base64()), BIO_new_mem_buf(text.data(), text.size()));
  BIO_set_flags(source, BIO_FLAGS_BASE64_NO_NL);
  bytes.resize(std::max(0, BIO_read(source, bytes.data(), bytes.size())));
  BIO_free_all(source);
  return bytes;
}

EVP_PKEY* PublicKey(const std::string& der) {
  const unsigned char* read = Bytes(der);
  return d2i_PUBKEY(nullptr, &read, der.size());
}

EVP_PKEY* KeyOfPoint(const std::string& point) {
  char curve[] = "P-256";
  OSSL_PARAM parts[] = {OSSL_PARAM_construct_utf8_string(OSSL_PKEY_PARAM_GROUP_NAME, curve, 0),
                        OSSL_PARAM_construct_octet_string(
                            OSSL_PKEY_PARAM_PUB_KEY, const_cast<char*>(point.data()), point.size()),
                        OSSL_PARAM_construct_end()};
  EVP_PKEY* key = nullptr;
  EVP_PKEY_CTX* context = EVP_PKEY_CTX_new_from_name(nullptr, "EC", nullptr);
  EVP_PKEY_fromdata_init(context);
  EVP_PKEY_fromdata(context, &key, EVP_PKEY_PUBLIC_KEY, parts);
  EVP_PKEY_CTX_free(context);
  return key;
}

std::string Hmac(const std::string& key, const std::string& message) {
  std::string result(32, '\0');
  unsigned length = 0;
  HMAC(EVP_sha256(), key.data(), static_cast<int>(key.size()), Bytes(message), message.size(),
       reinterpret_cast<unsigned char*>(result.data()), &length);
  return result;
}

std::optional<std::string> Unseal(const std::string& key, const std::string& iv,
                                  const std::string& aad, const std::string& sealed) {
  if (sealed.size() < 16) return {};
  std::string text(sealed.size() - 16, '\0'), tag = sealed.substr(text.size());
  const auto out = reinterpret_cast<unsigned char*>(text.data());
  EVP_CIPHER_CTX* cipher = EVP_CIPHER_CTX_new();
  int n = 0;
  EVP_DecryptInit_ex(cipher, EVP_aes_256_gcm(), nullptr, Bytes(key), Bytes(iv));
  EVP_DecryptUpdate(cipher, nullptr, &n, Bytes(aad), aad.size());
  EVP_DecryptUpdate(cipher, out, &n, Bytes(sealed), text.size());
  EVP_CIPHER_CTX_ctrl(cipher, EVP_CTRL_GCM_SET_TAG, 16, tag.data());
  const bool genuine = EVP_DecryptFinal_ex(cipher, out + n, &n) == 1;
  EVP_CIPHER_CTX_free(cipher);
  return genuine ? std::optional(text) : std::nullopt;
}

/// A signature of two 32-byte numbers in the form that OpenSSL checks.
std::string DerSignature(const std::string& numbers) {
  std::string body;
  for (int i = 0; i < 2; ++i) {
    std::string number = numbers.substr(32 * i, 32);
    number.erase(0, std::min(number.find_first_not_of('\0'), number.size() - 1));
    if (number[0] & 0x80) number.insert(0, 1, '\0');
    body += '\x02' + std::string(1, static_cast<char>(number.size())) + number;
  }
  return '\x30' + std::string(1, static_cast<char>(body.size())) + body;
}

}  // namespace

EciesReceiver::EciesReceiver(const std::string& privateKeyText) {
  const std::string der = FromBase64(privateKeyText);
  const unsigned char* read = Bytes(der);
  m_key = d2i_AutoPrivateKey(nullptr, &read, der.size());
}

EciesReceiver::~EciesReceiver() {
  EVP_PKEY_free(static_cast<EVP_PKEY*>(m_key));
}

std::string EciesReceiver::SymmetricKey(void* ephemeralKey) const {
  std::string secret(128, '\0');
  size_t length = secret.size();
  EVP_PKEY_CTX* context = EVP_PKEY_CTX_new(static_cast<EVP_PKEY*>(m_key), nullptr);
  EVP_PKEY_derive_init(context);
  EVP_PKEY_derive_set_peer(context, static_cast<EVP_PKEY*>(ephemeralKey));
  EVP_PKEY_derive(context, reinterpret_cast<unsigned char*>(secret.data()), &length);
  EVP_PKEY_CTX_free(context);
  secret.resize(length);
  // One block of output is all that a 32-byte key needs.
  return Hmac(Hmac(secret.substr(0, 16), secret.substr(16)), "shared secret\x01");
}

std::string EciesReceiver::OwnPoint() const {
  unsigned char* bytes = nullptr;
  const size_t length = EVP_PKEY_get1_encoded_public_key(static_cast<EVP_PKEY*>(m_key), &bytes);
  const std::string point(reinterpret_cast<char*>(bytes), length);
  OPENSSL_free(bytes);
  return point;
}

std::optional<std::string> EciesReceiver::OpenMessage(
    const std::string& message, const std::string& senderPublicKeyText) const {
  const std::string header = message.substr(0, 4), point = message.substr(4, 65),
                    iv = message.substr(69, 12);
  EVP_PKEY* ephemeral = KeyOfPoint(point);
  if (!ephemeral) return {};
  const auto opened = Unseal(SymmetricKey(ephemeral), iv, header, message.substr(81));
  EVP_PKEY_free(ephemeral);
  if (!opened || opened->size() < 64) return {};

  const std::string text = opened->substr(0, opened->size() - 64);
  const std::string covered = header + point + iv + text + OwnPoint();
  const std::string signature = DerSignature(opened->substr(text.size()));
  EVP_PKEY* sender = PublicKey(FromBase64(senderPublicKeyText));
  EVP_MD_CTX* check = EVP_MD_CTX_new();
  const bool genuine =
      sender && EVP_DigestVerifyInit(check, nullptr, EVP_sha256(), nullptr, sender) == 1 &&
      EVP_DigestVerify(check, Bytes(signature), signature.size(), Bytes(covered), covered.size()) ==
          1;
  EVP_MD_CTX_free(check);
  EVP_PKEY_free(sender);
  return genuine ? std::optional(text) : std::nullopt;
}

std::optional<std::string> EciesReceiver::OpenBare(const std::string& sealed,
                                                   const std::string& ephemeralText,
                                                   const std::string& iv,
                                                   const std::string& aad) const {
  EVP_PKEY* ephemeral = PublicKey(FromBase64(ephemeralText));
  if (!ephemeral) return {};
  const auto text = Unseal(SymmetricKey(ephemeral), iv, aad, sealed);
  EVP_PKEY_free(ephemeral);
  return text;
}
