#include "httprequest/file_body.h"

#include <curl/curl.h>
#include <fcntl.h>

#include <cerrno>
#include <mutex>
#include <set>

#include "crypto/core/hashes.h"
#include "httprequest/gunzip_file.h"
#include "httprequest/mime_types.h"
#include "httprequest/request_info.h"
#include "platform/log.h"
#include "platform/time.h"

namespace NV_webservice::httprequest {
namespace {

constexpr size_t kBlock = 131'072;
constexpr mode_t kMode = 0666;  // the user's own mask decides who may read downloads

bool SyncFile(const std::string& path) {
  Welm::File file(path, O_RDONLY);
  return file && file.Sync();
}

bool Copy(const std::string& from, const std::string& to) {
  Welm::File source(from, O_RDONLY);
  Welm::FileReplacement copy(to, kMode);
  if (!source || !copy) return false;
  std::string block(kBlock, 0);
  ssize_t length;
  while ((length = source.Read(block.data(), block.size())) > 0) {
    if (!copy.Write({block.data(), size_t(length)})) return false;
  }
  return length == 0 && copy.Finish();
}

/// From one file system to another, the file is copied beside its target first.
bool Move(const std::string& from, const std::string& to) {
  if (Welm::Files().Rename(from, to)) return Welm::Files().SyncFolder(Welm::FolderOf(to));
  return errno == EXDEV && Copy(from, to) && Welm::Files().Remove(from);
}

/// "report.pdf" becomes "report(20261219_153045).pdf".
Welm::CStringT WithTimeStamp(const Welm::CStringT& path) {
  Welm::Time::Exploded now;
  Welm::Time::Now().Explode(true, now);
  Welm::CStringT stamp;
  stamp.Format("(%04d%02d%02d_%02d%02d%02d)", now.year, now.month, now.day_of_month, now.hour,
               now.minute, now.second);
  const Welm::CStringT extension = Welm::CFileName(path).GetExtension(true);
  return path.substr(0, path.size() - extension.size()) + stamp + extension;
}

/// The names under which downloads grow at this moment. Two downloads to one place, as after a
/// double click, would else write into one file.
class GrowingFiles {
 public:
  std::string TakeName(const std::string& target) {
    const std::lock_guard lock(m_lock);
    std::string name = target + ".qmdownload";
    for (int i = 2; !m_names.insert(name).second; ++i) {
      name = target + "." + std::to_string(i) + ".qmdownload";
    }
    return name;
  }
  void GiveBack(const std::string& name) {
    const std::lock_guard lock(m_lock);
    m_names.erase(name);
  }

 private:
  std::mutex m_lock;
  std::set<std::string> m_names;
} growingFiles;

bool IsWhole(const BodyEnd& end, const HttpReply& reply) {
  return end.succeeded && reply.curlCode == CURLE_OK &&
         (end.announced < 0 || end.announced == end.received);
}

}  // namespace

FileBody::FileBody(const HttpRequestInfo& info)
    : m_info(info), m_temporary(growingFiles.TakeName(info.localPath)), m_target(info.localPath) {}

FileBody::~FileBody() {
  growingFiles.GiveBack(m_temporary);
}

bool FileBody::Restart() {
  m_block.clear();
  m_begun = !m_target.empty() && Begin();
  if (!m_begun) {
    Welm::Log(Welm::LogLevel::Info,
              "[FileBody] Failed to open downloading file, OS errno: ", errno);
  }
  return m_begun;
}

bool FileBody::Begin() {
  if (!m_file) m_file = Welm::File(m_temporary, O_WRONLY | O_CREAT | O_TRUNC, kMode);
  return m_file && m_file.Truncate(0) && m_file.Seek(0, SEEK_SET) == 0;
}

bool FileBody::Write(const char* bytes, size_t length) {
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
  if (!m_begun) return;
  const bool written = Put(m_block);
  if (!IsWhole(end, reply)) return Discard();
  if (!written || !End()) {
    reply.curlCode = CURLE_WRITE_ERROR;
    return Discard();
  }

  reply.downloadComplete = PutInPlace(end, reply);
  if (reply.downloadComplete) return;
  reply.curlCode = CURLE_WRITE_ERROR;
  Welm::Log(Welm::LogLevel::Info, "[FileBody] failed to move file into place, OS errno: ", errno);
}

bool FileBody::PutInPlace(const BodyEnd& end, HttpReply& reply) {
  if (m_info.response.gzip && end.contentEncoding == "gzip" && !GunzipFile(m_temporary)) {
    return false;
  }
  if (m_info.response.sha256) {
    std::string digest;
    if (crypto::Sha256File(m_temporary, digest)) reply.downloadSha256 = crypto::ToHex(digest);
  }
  if (m_info.response.extensionFromContentType) {
    m_target += ExtensionForMimeType(end.contentType.substr(0, end.contentType.find(';')));
  }
  const bool moved = MoveToTarget();
  reply.localPath = m_target;
  return moved;
}

bool FileBody::MoveToTarget() {
  if (Move(m_temporary, m_target)) return true;
  if (!m_info.downloadOption) return false;
  m_target = WithTimeStamp(m_target);
  return Move(m_temporary, m_target);
}

void FileBody::Discard() {
  if (m_info.response.keepPartialFile) return;
  if (Welm::welm_safe_path(m_temporary)) Welm::Files().Remove(m_temporary);
}

DecryptedFileBody::DecryptedFileBody(const HttpRequestInfo& info) : FileBody(info) {
  m_target = info.formItems.front().path;
}

bool DecryptedFileBody::Begin() {
  if (m_stream) return m_stream->Restart(0);
  const HttpFormItem& item = m_info.formItems.front();
  m_stream = std::make_unique<crypto::WelmDecFileStream>();
  return m_stream->InitWith(Welm::EncryptAlg(item.algorithm), item.key, item.iv, item.blockSize,
                            m_temporary);
}

bool DecryptedFileBody::Put(std::string_view bytes) {
  return m_stream->Write(bytes.data(), bytes.size()) == bytes.size();
}

bool DecryptedFileBody::End() {
  return m_stream->Finish() && SyncFile(m_temporary);
}

}  // namespace NV_webservice::httprequest
