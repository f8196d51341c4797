#include "httprequest/growing_file.h"

#include <fcntl.h>

#include <cerrno>
#include <filesystem>
#include <mutex>
#include <set>

#include "crypto/core/hashes.h"
#include "httprequest/gunzip_file.h"
#include "httprequest/mime_types.h"
#include "httprequest/request_info.h"
#include "platform/files.h"
#include "platform/time.h"

namespace NV_webservice::httprequest {
namespace {

constexpr size_t kBlock = 131'072;
constexpr mode_t kMode = 0666;  // the user's own mask decides who may read downloads

std::mutex g_lock;  // guards the names under which downloads grow at this moment
std::set<std::string>& g_names = *new std::set<std::string>;  // lives as long as any thread

/// A link that somebody has put there would choose the file that is overwritten.
void RemoveLink(const std::string& path) {
  std::error_code failure;
  if (std::filesystem::is_symlink(path, failure)) Welm::Files().Remove(path);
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

bool MoveToTarget(const std::string& grown, const HttpRequestInfo& info, Welm::CStringT& target) {
  if (Move(grown, target)) return true;
  if (!info.downloadOption) return false;
  target = WithTimeStamp(target);
  return Move(grown, target);
}

}  // namespace

std::string WithRoomForEndings(const std::string& path) {
  constexpr size_t kLongest = 228;  // systems have room for 255 bytes
  const size_t name = path.rfind('/') + 1;
  if (path.size() - name <= kLongest) return path;
  return path.substr(0, name) + crypto::ToHex(crypto::Sha256(path.substr(name)));
}

GrowingName::GrowingName(const std::string& target) {
  const std::string path = WithRoomForEndings(target);
  const std::lock_guard lock(g_lock);
  m_path = path + ".qmdownload";
  for (int i = 2; !g_names.insert(m_path).second; ++i) {
    m_path = path + "." + std::to_string(i) + ".qmdownload";
  }
  RemoveLink(m_path);
}

GrowingName GrowingName::Plain(const std::string& target) {
  const std::string path = WithRoomForEndings(target) + ".qmdownload";
  const std::lock_guard lock(g_lock);
  GrowingName name;
  if (g_names.insert(path).second) name.m_path = path;
  RemoveLink(name.m_path);
  return name;
}

GrowingName::~GrowingName() {
  const std::lock_guard lock(g_lock);
  g_names.erase(m_path);
}

bool PutInPlace(const std::string& grown, Welm::CStringT target, const HttpRequestInfo& info,
                const BodyEnd& end, HttpReply& reply) {
  if (info.response.gzip && end.contentEncoding == "gzip" && !GunzipFile(grown)) {
    Welm::Files().Remove(grown);  // it is damaged, or there is no room for it
    return false;
  }
  if (info.response.sha256) {
    std::string digest;
    if (crypto::Sha256File(grown, digest)) reply.downloadSha256 = crypto::ToHex(digest);
  }
  if (info.response.extensionFromContentType) {
    target += ExtensionForMimeType(end.contentType.substr(0, end.contentType.find(';')));
  }
  const bool moved = MoveToTarget(grown, info, target);
  reply.localPath = target;
  return moved;
}

}  // namespace NV_webservice::httprequest
