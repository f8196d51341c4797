#include "crypto/stored_text.h"

#include <fcntl.h>

#include "crypto/core/ciphers.h"
#include "crypto/core/hashes.h"
#include "crypto/core/secret.h"
#include "crypto/encodings.h"
#include "platform/files.h"
#include "platform/host.h"
#include "platform/log.h"

namespace crypto {
namespace {

enum class KeyFile { kRead, kMissing, kUnreadable };

KeyFile ReadKey(const std::string& path, std::string& key) {
  Welm::File file(path, O_RDONLY);
  if (!file) return errno == ENOENT ? KeyFile::kMissing : KeyFile::kUnreadable;
  key.resize(kAes256KeyLength);
  const ssize_t length = file.Read(key.data(), key.size());
  if (length < 0) return KeyFile::kUnreadable;
  return length == ssize_t(key.size()) ? KeyFile::kRead : KeyFile::kMissing;
}

/// Empty when the host keeps nothing on this device.
std::string KeyPath() {
  const std::string& folder = Welm::Host().dataFolder;
  return folder.empty() ? "" : folder + "/stored-text.key";
}

bool ReadOrMakeKey(std::string& key) {
  const std::string path = KeyPath();
  if (path.empty()) return false;
  if (ReadKey(path, key) == KeyFile::kRead) return true;

  // Of several processes that find no key, only the first makes one. A key that is there but can't
  // be read now is never replaced: everything encrypted under it would be lost.
  Welm::File lock(path + ".lock", O_RDWR | O_CREAT);
  if (!lock || !lock.Lock()) return false;
  const KeyFile found = ReadKey(path, key);
  if (found != KeyFile::kMissing) return found == KeyFile::kRead;
  return RandomBytes(kAes256KeyLength, key) && Welm::ReplaceFile(path, key);
}

const EVP_CIPHER* Cipher() {
  return Aes256(Welm::EncryptAlg::Gcm);
}

}  // namespace

Welm::CStringT EncryptStored(std::string_view text) {
  if (text.empty()) return {};
  Secret key;
  std::string iv, encrypted;
  if (!ReadOrMakeKey(key) || !RandomBytes(IvLength(Cipher()), iv) ||
      !Encrypt(Cipher(), key, iv, text, encrypted)) {
    Welm::Log(Welm::LogLevel::Error, "[EncryptStored] there is no key");
    return {};
  }
  return ToBase64(encrypted);
}

Welm::CStringT DecryptStored(std::string_view stored) {
  Secret key;
  std::string encrypted;
  Welm::CStringT text;
  if (FromBase64(stored, encrypted) && ReadKey(KeyPath(), key) == KeyFile::kRead &&
      Decrypt(Cipher(), key, {}, encrypted, text)) {
    return text;
  }
  return stored;
}

}  // namespace crypto
