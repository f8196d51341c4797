// SHA-256 and what is built from it. Digests are 32 raw bytes; ToHex writes them as text.
#pragma once

#include <functional>
#include <memory>
#include <string_view>

#include "crypto/core/secret.h"

typedef struct evp_mac_ctx_st EVP_MAC_CTX;
typedef struct evp_md_ctx_st EVP_MD_CTX;

namespace Welm {
class File;
}

namespace crypto {

constexpr size_t kDigestLength = 32;

Welm::CStringT Sha256(std::string_view bytes);
/// For a digest that is a key: no copy of it is left in memory.
void Sha256(std::string_view bytes, std::string& digest);

/// The digest of a text that comes in pieces.
class Sha256Stream {
 public:
  Sha256Stream();
  ~Sha256Stream();
  Sha256Stream(const Sha256Stream&) = delete;

  void Add(std::string_view bytes);
  /// Once, at the end.
  void Finish(std::string& digest);

 private:
  EVP_MD_CTX* m_context;
};

/// What follows in the file. False when it can't be read, or when `cancelled` says so between two
/// blocks.
bool Sha256File(Welm::File& file, std::string& digest, const std::function<bool()>& cancelled = {});
bool Sha256File(const std::string& path, std::string& digest,
                const std::function<bool()>& cancelled = {});

/// Two lower-case digits for each byte.
Welm::CStringT ToHex(std::string_view bytes);

Welm::CStringT HmacSha256(std::string_view message, std::string_view key);

/// `start` hashed under the key, the result hashed again, and so on. False when any of them is
/// empty or 0.
bool HmacChain(std::string_view key, std::string_view start, uint32_t rounds, std::string& out);

/// False when the system has no randomness to give.
bool RandomBytes(size_t count, std::string& bytes);

}  // namespace crypto
