/*
 * Makes the key material for one log file and writes its public part as JSON. MakeSession comes
 * first; ComposeLogMetaInfo then takes the texts from the same session and leaves out fileKey,
 * which must stay secret.
 */
#include "crypto/core/log_session.h"

#include <json/value.h>
#include <openssl/ec.h>

#include "crypto/core/ciphers.h"
#include "crypto/core/hashes.h"
#include "crypto/core/hkdf.h"
#include "crypto/core/key_forms.h"
#include "crypto/encodings.h"
#include "platform/json.h"

namespace qcryptor {

using namespace crypto;

bool MakeSession(std::string_view publicKey, SessionInfo_s& session) {
  std::string recipient, point, iv, wrapped;
  if (!FromBase64(publicKey, recipient)) return false;
  const KeyPtr logKey = KeyFromPoint(kP521, recipient);
  const KeyPtr ephemeral(EVP_EC_gen(kP521));
  Secret secret, wrappingKey;
  // HKDF fills a buffer of given size, so the length is set beforehand.
  wrappingKey.resize(kAes256KeyLength);
  const EVP_CIPHER* const cipher = Aes256(Welm::EncryptAlg::Gcm);
  // The order matters: each step uses what the ones before it made, and the first failure ends the
  // chain. By then session.fileKey may already be filled, so a session is usable only after true.
  if (!logKey || !ephemeral || !EcdhSharedSecret(ephemeral.get(), logKey.get(), secret) ||
      !HkdfSha256(secret, {}, "log file key", Bytes(wrappingKey), wrappingKey.size()) ||
      !RandomBytes(kAes256KeyLength, session.fileKey) || !RandomBytes(IvLength(cipher), iv) ||
      !Encrypt(cipher, wrappingKey, iv, session.fileKey, wrapped)) {
    return false;
  }
  session.point = ToBase64(PointOf(ephemeral.get()));
  session.wrappedKey = ToBase64(wrapped);
  // The digest is taken over the decoded point, not over its Base64 text.
  session.recipient = ToBase64(Sha256(recipient));
  return true;
}

Welm::CStringT ComposeLogMetaInfo(std::string_view version, const SessionInfo_s& session) {
  Json::Value json;
  json["version"] = std::string(version);
  json["point"] = std::string(session.point);
  json["key"] = std::string(session.wrappedKey);
  json["recipient"] = std::string(session.recipient);
  return Welm::WriteJson(json);
}

}  // namespace qcryptor
