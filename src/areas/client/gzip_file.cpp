#include "areas/client/gzip_file.h"

#include <fcntl.h>

GzipFile::GzipFile(const std::string& path)
    : m_path(path), m_file(path, O_WRONLY | O_CREAT | O_TRUNC) {
  constexpr int kWithGzipHeader = 15 + 16, kUsualMemory = 8;
  m_isGood = m_file && deflateInit2(&m_stream, Z_BEST_SPEED, Z_DEFLATED, kWithGzipHeader,
                                    kUsualMemory, Z_DEFAULT_STRATEGY) == Z_OK;
}

GzipFile::~GzipFile() {
  deflateEnd(&m_stream);
  if (m_file && !m_isFinished) Welm::Files().Remove(m_path);
}

bool GzipFile::Write(std::string_view bytes) {
  return bytes.empty() ? m_isGood : Pack(bytes, Z_NO_FLUSH);
}

bool GzipFile::Finish() {
  m_isFinished = Pack({}, Z_FINISH) && m_file.Sync();
  // A closed file can't be told from one that was never there, so it is removed here.
  if (!m_file.Close()) m_isFinished = false;
  if (!m_isFinished) Welm::Files().Remove(m_path);
  return m_isFinished;
}

bool GzipFile::Pack(std::string_view bytes, int flush) {
  char packed[64 * 1024];
  m_stream.next_in = reinterpret_cast<Bytef*>(const_cast<char*>(bytes.data()));
  m_stream.avail_in = uInt(bytes.size());
  do {
    if (!m_isGood) return false;
    m_stream.next_out = reinterpret_cast<Bytef*>(packed);
    m_stream.avail_out = sizeof packed;
    m_isGood = deflate(&m_stream, flush) != Z_STREAM_ERROR &&
               m_file.Write({packed, sizeof packed - m_stream.avail_out});
  } while (m_stream.avail_out == 0);
  return m_isGood;
}
