// Files that are encrypted or decrypted while they travel, and files that begin with plain bytes
// and go on encrypted.
//
// The first kind holds the bytes of the algorithm and nothing else: the IV is known to both ends.
// The second kind carries a random IV before its first encrypted byte.
#pragma once

#include <memory>
#include <string>

#include "crypto/core/ciphers.h"
#include "crypto/core/secret.h"
#include "platform/files.h"

namespace crypto {

/// Reads a stretch of a file and gives its encrypted or decrypted form.
class FileThroughCipher {
 public:
  /// The file is read from where it stands. False when key or IV is too short.
  bool Start(Welm::File& file, int64_t length, size_t blockSize, const EVP_CIPHER* cipher,
             CipherStream::Direction direction, std::string_view key, std::string_view iv);

  /// The count of bytes, less than asked for only at the end; -1 when the file can't be read, has
  /// become shorter or doesn't decrypt.
  int64_t Read(char* bytes, size_t count);

 private:
  bool TransformNextBlock();

  Welm::File* m_file = nullptr;
  int64_t m_left = 0;  // bytes of the file
  CipherStream m_cipher;
  std::string m_block;  // as read
  std::string m_ready;  // transformed, and given out up to m_given
  size_t m_given = 0;
  bool m_ended = false;
};

class WelmDecEncStreamBase {
 public:
  virtual ~WelmDecEncStreamBase() = default;

  /// False when the key, the IV or the file is no good. The block size says how much of a file is
  /// read at a time.
  bool InitWith(Welm::EncryptAlg algorithm, std::string_view key, std::string_view iv,
                int blockSize, const std::string& path);

 protected:
  virtual bool Open(const std::string& path) = 0;

  const EVP_CIPHER* m_algorithm = nullptr;
  Secret m_key;
  std::string m_iv;
  size_t m_blockSize = 0;
  Welm::File m_file;
};

/// Gives the encrypted form of a file.
class WelmEncFileStream final : public WelmDecEncStreamBase {
 public:
  /// The size of the encrypted form, known from the start.
  int64_t GetSize() const;
  int64_t Read(char* bytes, size_t count) { return m_reader.Read(bytes, count); }
  /// Only back to the start.
  bool Seek(int64_t offset, int origin);

 private:
  bool Open(const std::string& path) override;

  int64_t m_plainSize = 0;
  FileThroughCipher m_reader;
};

/// Takes the encrypted form in pieces and writes the file.
class WelmDecFileStream final : public WelmDecEncStreamBase {
 public:
  /// Empties the file: what was written belonged to an earlier answer. The total length is kept for
  /// the caller, who doesn't know it at first (0).
  bool Restart(uint64_t totalLength);
  bool HasTotalLength() const { return m_totalLength != 0; }

  /// The count of bytes taken: all of them, or 0.
  size_t Write(const char* bytes, size_t count);

  /// True when the file is whole. Until then nobody has vouched for its bytes.
  bool Finish();

 private:
  bool Open(const std::string& path) override;

  uint64_t m_totalLength = 0;
  CipherStream m_cipher;
  std::string m_plain;
};

std::unique_ptr<Welm::IQuroEncAndWrite2FileStream> MakeFileEncryptor(const std::string& path,
                                                                     std::string_view key,
                                                                     Welm::EncryptAlg algorithm);
std::unique_ptr<Welm::IQuroReadFileAndDecStream> MakeFileDecryptor(const std::string& path,
                                                                   std::string_view key,
                                                                   int blockSize,
                                                                   Welm::EncryptAlg algorithm);

}  // namespace crypto
