#include "httprequest/file_body.h"

#include <curl/curl.h>
#include <fcntl.h>

#include <cerrno>

#include "httprequest/request_info.h"
#include "platform/log.h"

namespace NV_webservice::httprequest {
namespace {

constexpr size_t kBlock = 131'072;
constexpr mode_t kMode = 0666;  // the user's own mask decides who may read downloads

bool SyncFile(const std::string& path) {
  Welm::File file(path, O_RDONLY);
  return file && file.Sync();
}

bool IsWhole(const BodyEnd& end, const HttpReply& reply) {
  return end.succeeded && reply.curlCode == CURLE_OK &&
         (end.announced < 0 || end.announced == end.received);
}

}  // namespace

FileBody::FileBody(const HttpRequestInfo& info)
    : m_info(info),
      m_name(info.localPath),
      m_target(info.localPath),
      m_refusal(false, info.response.gzip != 0) {}

bool FileBody::Restart(int32_t status) {
  m_block.clear();
  m_isRefused = status / 100 != 2;
  if (m_isRefused) return m_refusal.Restart(status);
  m_begun = !m_target.empty() && Begin();
  if (!m_begun) {
    Welm::Log(Welm::LogLevel::Info,
              "[FileBody] Failed to open downloading file, OS errno: ", errno);
  }
  return m_begun;
}

bool FileBody::Begin() {
  if (!m_file) m_file = Welm::File(m_name.Path(), O_WRONLY | O_CREAT | O_TRUNC, kMode);
  return m_file && m_file.Truncate(0) && m_file.Seek(0, SEEK_SET) == 0;
}

bool FileBody::Write(const char* bytes, size_t length) {
  if (m_isRefused) return m_refusal.Write(bytes, length);
  m_block.append(bytes, length);
  if (m_block.size() < kBlock) return true;
  const bool written = Put(m_block);
  m_block.clear();
  return written;
}

bool FileBody::Put(std::string_view bytes) {
  return m_file.Write(bytes);
}

bool FileBody::End() {
  const bool synced = m_file.Sync();
  return m_file.Close() && synced;
}

void FileBody::Finish(const BodyEnd& end, HttpReply& reply) {
  reply.localPath = m_target;
  if (m_isRefused) m_refusal.Finish(end, reply);
  if (!m_begun) return;
  if (m_isRefused) return Discard();
  const bool written = Put(m_block);
  const bool foundNoRoom = !written || reply.curlCode == CURLE_WRITE_ERROR;
  const bool isPartWanted = m_info.response.keepPartialFile && !foundNoRoom;
  if (!IsWhole(end, reply)) return isPartWanted ? void() : Discard();
  if (!written || !End()) {
    reply.curlCode = CURLE_WRITE_ERROR;
    return Discard();
  }

  reply.downloadComplete = PutInPlace(m_name.Path(), m_target, m_info, end, reply);
  if (reply.downloadComplete) return;
  reply.curlCode = CURLE_WRITE_ERROR;
  Welm::Log(Welm::LogLevel::Info, "[FileBody] failed to move file into place, OS errno: ", errno);
}

void FileBody::Discard() {
  if (Welm::welm_safe_path(m_name.Path())) Welm::Files().Remove(m_name.Path());
}

DecryptedFileBody::DecryptedFileBody(const HttpRequestInfo& info) : FileBody(info) {
  m_target = info.formItems.front().path;
}

bool DecryptedFileBody::Begin() {
  if (m_stream) return m_stream->Restart(0);
  const HttpFormItem& item = m_info.formItems.front();
  m_stream = std::make_unique<crypto::WelmDecFileStream>();
  return m_stream->InitWith(Welm::EncryptAlg(item.algorithm), item.key, item.iv, item.blockSize,
                            m_name.Path());
}

bool DecryptedFileBody::Put(std::string_view bytes) {
  return m_stream->Write(bytes.data(), bytes.size()) == bytes.size();
}

bool DecryptedFileBody::End() {
  return m_stream->Finish() && SyncFile(m_name.Path());
}

}  // namespace NV_webservice::httprequest
