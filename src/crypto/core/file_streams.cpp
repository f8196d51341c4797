#include "crypto/core/file_streams.h"

#include <fcntl.h>
#include <unistd.h>

#include <cstring>

#include "crypto/core/hashes.h"

namespace crypto {

bool FileThroughCipher::Start(Welm::File& file, int64_t length, size_t blockSize,
                              const EVP_CIPHER* cipher, CipherStream::Direction direction,
                              std::string_view key, std::string_view iv) {
  m_file = &file;
  m_left = length;
  m_block.resize(blockSize);
  m_ready.clear();
  m_given = 0;
  m_ended = false;
  return m_cipher.Start(cipher, direction, key, iv);
}

int64_t FileThroughCipher::Read(char* bytes, size_t count) {
  size_t done = 0;
  while (done < count) {
    if (m_given == m_ready.size()) {
      if (m_ended) break;
      if (!TransformNextBlock()) return -1;
    }
    const size_t length = std::min(count - done, m_ready.size() - m_given);
    memcpy(bytes + done, m_ready.data() + m_given, length);
    m_given += length;
    done += length;
  }
  return int64_t(done);
}

bool FileThroughCipher::TransformNextBlock() {
  m_ready.clear();
  m_given = 0;
  if (m_left == 0) {
    m_ended = m_cipher.Finish(m_ready);
    return m_ended;
  }
  const size_t length = size_t(std::min<int64_t>(m_left, m_block.size()));
  if (m_file->Read(m_block.data(), length) != ssize_t(length)) return false;
  m_left -= length;
  return m_cipher.Add({m_block.data(), length}, m_ready);
}

bool WelmDecEncStreamBase::InitWith(Welm::EncryptAlg algorithm, std::string_view key,
                                    std::string_view iv, int blockSize, const std::string& path) {
  m_algorithm = Aes256(algorithm);
  m_key = key;
  m_iv = iv;
  m_blockSize = std::max(blockSize, 1);
  return Open(path);
}

bool WelmEncFileStream::Open(const std::string& path) {
  m_file = Welm::File(path, O_RDONLY);
  m_plainSize = m_file ? m_file.Size() : -1;
  return m_plainSize >= 0 && Seek(0, SEEK_SET);
}

int64_t WelmEncFileStream::GetSize() const {
  constexpr int64_t kBlock = 16;
  const size_t tag = TagLength(m_algorithm);
  return tag > 0 ? m_plainSize + int64_t(tag) : (m_plainSize / kBlock + 1) * kBlock;
}

bool WelmEncFileStream::Seek(int64_t offset, int origin) {
  return offset == 0 && origin == SEEK_SET && m_file.Seek(0, SEEK_SET) == 0 &&
         m_reader.Start(m_file, m_plainSize, m_blockSize, m_algorithm, CipherStream::kEncrypt,
                        m_key, m_iv);
}

bool WelmDecFileStream::Open(const std::string& path) {
  m_file = Welm::File(path, O_WRONLY | O_CREAT);
  return m_file && Restart(0);
}

bool WelmDecFileStream::Restart(uint64_t totalLength) {
  m_totalLength = totalLength;
  return m_file.Truncate(0) && m_file.Seek(0, SEEK_SET) == 0 &&
         m_cipher.Start(m_algorithm, CipherStream::kDecrypt, m_key, m_iv);
}

size_t WelmDecFileStream::Write(const char* bytes, size_t count) {
  m_plain.clear();
  return m_cipher.Add({bytes, count}, m_plain) && m_file.Write(m_plain) ? count : 0;
}

bool WelmDecFileStream::Finish() {
  m_plain.clear();
  const bool whole = m_cipher.Finish(m_plain) && m_file.Write(m_plain);
  return m_file.Close() && whole;
}

namespace {

class FileEncryptor final : public Welm::IQuroEncAndWrite2FileStream {
 public:
  FileEncryptor(const std::string& path, const EVP_CIPHER* cipher, std::string_view key)
      : m_file(path), m_cipherKind(cipher), m_key(key) {}

  bool IsOpen() const { return bool(m_file); }

  bool Write(const char* bytes, size_t length, int encrypt, int) override {
    m_failed =
        m_failed || !(encrypt ? WriteEncrypted({bytes, length}) : WritePlain({bytes, length}));
    return !m_failed;
  }

  bool Finish() override {
    m_encrypted.clear();
    return !m_failed &&
           (!m_encrypting || (m_cipher.Finish(m_encrypted) && m_file.Write(m_encrypted))) &&
           m_file.Finish();
  }

 private:
  bool WritePlain(std::string_view bytes) { return !m_encrypting && m_file.Write(bytes); }

  bool WriteEncrypted(std::string_view bytes) {
    m_encrypted.clear();
    if (!m_encrypting) {
      if (!RandomBytes(IvLength(m_cipherKind), m_encrypted) ||
          !m_cipher.Start(m_cipherKind, CipherStream::kEncrypt, m_key, m_encrypted)) {
        return false;
      }
      m_encrypting = true;
    }
    return m_cipher.Add(bytes, m_encrypted) && m_file.Write(m_encrypted);
  }

  Welm::FileReplacement m_file;
  const EVP_CIPHER* const m_cipherKind;
  const Secret m_key;
  CipherStream m_cipher;
  std::string m_encrypted;
  bool m_encrypting = false;
  bool m_failed = false;
};

class FileDecryptor final : public Welm::IQuroReadFileAndDecStream {
 public:
  FileDecryptor(const std::string& path, const EVP_CIPHER* cipher, std::string_view key,
                int blockSize)
      : m_file(path, O_RDONLY), m_cipher(cipher), m_key(key), m_blockSize(std::max(blockSize, 1)) {}

  bool IsOpen() const { return bool(m_file); }

  int64_t Read(char* bytes, size_t length, int decrypt) override {
    if (!decrypt && !m_decrypting) return m_file.Read(bytes, length);
    if (!m_decrypting && !StartDecrypting()) return -1;
    return m_reader.Read(bytes, length);
  }

 private:
  bool StartDecrypting() {
    std::string iv(IvLength(m_cipher), 0);
    if (m_file.Read(iv.data(), iv.size()) != ssize_t(iv.size())) return false;
    const int64_t left = m_file.Size() - m_file.Seek(0, SEEK_CUR);
    m_decrypting =
        m_reader.Start(m_file, left, m_blockSize, m_cipher, CipherStream::kDecrypt, m_key, iv);
    return m_decrypting;
  }

  Welm::File m_file;
  const EVP_CIPHER* const m_cipher;
  const Secret m_key;
  const size_t m_blockSize;
  FileThroughCipher m_reader;
  bool m_decrypting = false;
};

bool CanUse(const EVP_CIPHER* cipher, std::string_view key) {
  return cipher && key.size() >= kAes256KeyLength;
}

}  // namespace

std::unique_ptr<Welm::IQuroEncAndWrite2FileStream> MakeFileEncryptor(const std::string& path,
                                                                     std::string_view key,
                                                                     Welm::EncryptAlg algorithm) {
  const EVP_CIPHER* const cipher = Aes256(algorithm);
  if (!CanUse(cipher, key)) return nullptr;
  auto file = std::make_unique<FileEncryptor>(path, cipher, key);
  return file->IsOpen() ? std::move(file) : nullptr;
}

std::unique_ptr<Welm::IQuroReadFileAndDecStream> MakeFileDecryptor(const std::string& path,
                                                                   std::string_view key,
                                                                   int blockSize,
                                                                   Welm::EncryptAlg algorithm) {
  const EVP_CIPHER* const cipher = Aes256(algorithm);
  if (!CanUse(cipher, key)) return nullptr;
  auto file = std::make_unique<FileDecryptor>(path, cipher, key, blockSize);
  return file->IsOpen() ? std::move(file) : nullptr;
}

}  // namespace crypto
