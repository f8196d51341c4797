#include "httprequest/body_streams.h"

#include <fcntl.h>
#include <unistd.h>

#include <algorithm>
#include <cstring>

namespace NV_webservice::httprequest {

CQuroFileStream::CQuroFileStream(const Welm::CStringT& path) : m_file(path, O_RDONLY) {}

size_t CQuroFileStream::Read(char* bytes, size_t size, size_t count) {
  return size_t(std::max<ssize_t>(m_file.Read(bytes, size * count), 0));
}

int64_t CQuroFileStream::GetSize() {
  return std::max<int64_t>(m_file.Size(), 0);
}

int CQuroFileStream::Seek(int64_t offset, int whence) {
  return m_file.Seek(offset, whence) < 0;
}

size_t CQuroFileData::Read(char* bytes, size_t size, size_t count) {
  size_t start, length;
  {
    std::lock_guard lock(m_lock);
    start = std::min(m_position, m_data.size());
    length = std::min(size * count, m_data.size() - start);
    m_position += length;
  }
  if (length > 0) memcpy(bytes, m_data.data() + start, length);
  return length;
}

int CQuroFileData::Seek(int64_t offset, int whence) {
  std::lock_guard lock(m_lock);
  if (whence == SEEK_CUR) offset += int64_t(m_position);
  if (whence == SEEK_END) offset += int64_t(m_data.size());
  if (offset < 0 || m_data.empty()) return 1;
  m_position = size_t(offset);
  return 0;
}

size_t EncryptedFileStream::Read(char* bytes, size_t size, size_t count) {
  return size_t(std::max<int64_t>(m_stream->Read(bytes, size * count), 0));
}

}  // namespace NV_webservice::httprequest
