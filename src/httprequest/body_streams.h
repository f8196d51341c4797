// What a form reads its larger parts from: a file, bytes in memory, or a file that is encrypted on
// its way out.
#pragma once

#include <cstdint>
#include <memory>
#include <mutex>
#include <string>

#include "crypto/core/file_streams.h"
#include "platform/files.h"
#include "platform/text.h"

namespace Welm {

class IQuroFileStream {
 public:
  virtual ~IQuroFileStream() = default;
  /// The count of bytes read, up to `size` times `count`; 0 at the end and on an error.
  virtual size_t Read(char* bytes, size_t size, size_t count) = 0;
  virtual int64_t GetSize() = 0;
  /// Like fseek: 0 for success.
  virtual int Seek(int64_t offset, int whence) = 0;
};

}  // namespace Welm

namespace NV_webservice::httprequest {

class CQuroFileStream final : public Welm::IQuroFileStream {
 public:
  explicit CQuroFileStream(const Welm::CStringT& path);
  bool IsOpen() const { return bool(m_file); }

  size_t Read(char* bytes, size_t size, size_t count) override;
  /// Of the file as it is now; 0 when it isn't open.
  int64_t GetSize() override;
  int Seek(int64_t offset, int whence) override;

 private:
  Welm::File m_file;
};

/// Two readers of one object get different bytes.
class CQuroFileData final : public Welm::IQuroFileStream {
 public:
  /// The bytes are the caller's and outlive the object.
  explicit CQuroFileData(std::string_view data) : m_data(data) {}

  size_t Read(char* bytes, size_t size, size_t count) override;
  int64_t GetSize() override { return int64_t(m_data.size()); }
  int Seek(int64_t offset, int whence) override;

 private:
  const std::string_view m_data;
  size_t m_position = 0;
  std::mutex m_lock;  // guards the position
};

class EncryptedFileStream final : public Welm::IQuroFileStream {
 public:
  explicit EncryptedFileStream(std::unique_ptr<crypto::WelmEncFileStream> stream)
      : m_stream(std::move(stream)) {}

  size_t Read(char* bytes, size_t size, size_t count) override;
  int64_t GetSize() override { return m_stream->GetSize(); }
  int Seek(int64_t offset, int whence) override { return !m_stream->Seek(offset, whence); }

 private:
  const std::unique_ptr<crypto::WelmEncFileStream> m_stream;
};

}  // namespace NV_webservice::httprequest
