#include "commuter/context.h"

#include "crypto/core/hashes.h"
#include "httprequest/growing_file.h"
#include "platform/files.h"

namespace commuter {
namespace {

constexpr size_t kLongestFolder = 255;
constexpr size_t kLongestFile = 220;  // leaves room for the ending of a temporary name

/// What would end the name, or could not stand in it on every system.
bool IsForbidden(unsigned char c) {
  return c < 0x20 || c > 0x7e || std::string_view("\"*/:<>?\\|").find(char(c)) != std::string::npos;
}

std::string Escaped(const std::string& text) {
  Welm::CStringT escaped, code;
  for (const unsigned char c : text) {
    code.Format("%%%02X", c);
    escaped += IsForbidden(c) ? code : Welm::CStringT(1, char(c));
  }
  return escaped;
}

/// The end of a name that is too long gives way to a hash of the whole.
std::string Shortened(const std::string& name, size_t longest) {
  if (name.size() <= longest) return name;
  const std::string hash = crypto::ToHex(crypto::Sha256(name));
  return name.substr(0, longest - hash.size()) + hash;
}

/// An id that comes from outside names one folder, and never a way out of it.
std::string FolderNamed(const std::string& id) {
  if (id == ".") return "%2E";
  if (id == "..") return "%2E%2E";
  return Shortened(Escaped(id), kLongestFolder);
}

}  // namespace

std::string make_hidden_state_path(const std::string& target, std::string_view suffix) {
  if (target.empty() || suffix.empty()) return {};
  const std::string path = NV_webservice::httprequest::WithRoomForEndings(target);
  if (path[0] == '.') return path + std::string(suffix);
  const size_t slash = path.rfind('/');
  if (slash == path.npos || slash == 0 || slash + 1 == path.size()) return {};
  return path.substr(0, slash + 1) + "." + path.substr(slash + 1) + std::string(suffix);
}

void RemoveDownloadState(const std::string& statePath) {
  if (statePath.empty()) return;
  Welm::Files().Remove(statePath);
  Welm::Files().Remove(statePath + kUnfinished);
}

std::string make_upload_state_path(const std::string& localPath, const UploadFileInfo& info) {
  const std::string root = Welm::CFileName::GetSpecialDirectory(Welm::CFileName::kDataFolder, 1);
  if (root.empty() || info.userJid.empty()) return {};
  std::string path = root;
  for (const std::string& id : {info.userJid, info.shareJid}) {
    path += (path.ends_with('/') ? "" : "/") + (id.empty() ? "commuter" : FolderNamed(id));
    Welm::Files().MakeFolder(path, 0700);
  }
  std::string name =
      crypto::ToHex(crypto::Sha256(localPath)) + "_" + std::to_string(info.channelType);
  if (!info.extra.empty()) name += "_" + Escaped(info.extra);
  return path + "/" + Shortened(name, kLongestFile) + ".qmupldcfg";
}

}  // namespace commuter
