/*
 * Computes SHA-256 digests, HMACs and random bytes through OpenSSL. The one-shot and file
 * functions feed a Sha256Stream, which must be finished once, after its last piece, while
 * HmacSha256 and HmacChain share the keyed context of Hmac. The macro has to stand before the
 * first OpenSSL header, because the HMAC_* calls are deprecated since OpenSSL 3.
 */
#define OPENSSL_SUPPRESS_DEPRECATED
#include "crypto/core/hashes.h"

#include <fcntl.h>
#include <openssl/hmac.h>
#include <openssl/rand.h>

#include "crypto/core/openssl_ptr.h"
#include "platform/files.h"

namespace crypto {
namespace {

/// One key for any number of messages: preparing it is most of the work for a short one. OpenSSL's
/// newer interface does the same, and takes a sixth longer for each message.
class Hmac {
 public:
  explicit Hmac(std::string_view key) : m_context(HMAC_CTX_new()) {
    // A null key would stand for none given.
    HMAC_Init_ex(m_context.get(), key.data() ? key.data() : "", int(key.size()), EVP_sha256(),
                 nullptr);
  }

  /// `digest` has room for 32 bytes, and may be the message itself.
  void Digest(std::string_view message, std::string& digest) {
    // Null key and null digest type mean: start again with the key already prepared. Without this
    // call a second message would continue a finished computation.
    HMAC_Init_ex(m_context.get(), nullptr, 0, nullptr, nullptr);
    // The message is taken in completely before HMAC_Final writes, which is why both may share one
    // buffer.
    HMAC_Update(m_context.get(), Bytes(message), message.size());
    HMAC_Final(m_context.get(), Bytes(digest), nullptr);
  }

 private:
  std::unique_ptr<HMAC_CTX, OpensslFree<HMAC_CTX_free>> m_context;
};

}  // namespace

Sha256Stream::Sha256Stream() : m_context(EVP_MD_CTX_new()) {
  EVP_DigestInit_ex(m_context, EVP_sha256(), nullptr);
}

Sha256Stream::~Sha256Stream() {
  EVP_MD_CTX_free(m_context);
}

void Sha256Stream::Add(std::string_view bytes) {
  EVP_DigestUpdate(m_context, bytes.data(), bytes.size());
}

void Sha256Stream::Finish(std::string& digest) {
  // OpenSSL writes straight into the buffer, so it must have its 32 bytes first.
  digest.resize(kDigestLength);
  EVP_DigestFinal_ex(m_context, Bytes(digest), nullptr);
}

Welm::CStringT Sha256(std::string_view bytes) {
  Welm::CStringT digest;
  Sha256(bytes, digest);
  return digest;
}

void Sha256(std::string_view bytes, std::string& digest) {
  Sha256Stream stream;
  stream.Add(bytes);
  stream.Finish(digest);
}

bool Sha256File(const std::string& path, std::string& digest,
                const std::function<bool()>& cancelled) {
  Welm::File file(path, O_RDONLY);
  return file && Sha256File(file, digest, cancelled);
}

bool Sha256File(Welm::File& file, std::string& digest, const std::function<bool()>& cancelled) {
  Sha256Stream stream;
  std::string block(128 * 1024, 0);
  while (true) {
    // Asked before each read, the first included. On cancelling or a read error `digest` keeps its
    // old content.
    if (cancelled && cancelled()) return false;
    const ssize_t length = file.Read(block.data(), block.size());
    if (length < 0) return false;
    if (length == 0) break;
    stream.Add({block.data(), size_t(length)});
  }
  stream.Finish(digest);
  return true;
}

Welm::CStringT ToHex(std::string_view bytes) {
  constexpr char kDigits[] = "0123456789abcdef";
  Welm::CStringT text;
  text.reserve(bytes.size() * 2);
  // Unsigned, so that bytes from 0x80 up don't become negative indexes: 0xab gives 10 and 11,
  // hence "ab".
  for (const unsigned char byte : bytes) {
    text += kDigits[byte >> 4];
    text += kDigits[byte & 15];
  }
  return text;
}

Welm::CStringT HmacSha256(std::string_view message, std::string_view key) {
  Welm::CStringT digest(kDigestLength, '\0');
  Hmac(key).Digest(message, digest);
  return digest;
}

// The first digest counts as a round: with rounds = 3, `start` is hashed once and the loop runs
// twice more. Refusing 0 also keeps the unsigned countdown from wrapping round.
bool HmacChain(std::string_view key, std::string_view start, uint32_t rounds, std::string& out) {
  if (key.empty() || start.empty() || rounds == 0) return false;
  Hmac hmac(key);
  Secret value;
  value.resize(kDigestLength);
  hmac.Digest(start, value);
  while (--rounds > 0) hmac.Digest(value, value);
  out.assign(value);
  return true;
}

bool RandomBytes(size_t count, std::string& bytes) {
  // The length changes even on failure, so only the result tells whether the bytes are usable.
  bytes.resize(count);
  return RAND_bytes(Bytes(bytes), int(count)) == 1;
}

}  // namespace crypto
