#include "httprequest/uploaded_logs.h"

#include <fcntl.h>

#include <algorithm>

#include "platform/deployment.h"
#include "platform/files.h"
#include "platform/log.h"
#include "platform/time.h"

namespace NV_webservice::httprequest {
namespace {

void ReplaceAll(std::string& text, const std::string& from, const std::string& to) {
  if (from.empty()) return;
  for (size_t at = text.find(from); at != text.npos; at = text.find(from, at + to.size())) {
    text.replace(at, from.size(), to);
  }
}

void AddToHistory(const Welm::CStringT& path) {
  const Welm::CStringT folder = Welm::GetReportFullPath(1);
  if (folder.empty()) return;
  Welm::Time::Exploded now;
  Welm::Time::Now().Explode(true, now);
  Welm::CStringT line;
  line.Format("%02d/%02d/%04d %02d:%02d:%02d ", now.month, now.day_of_month, now.year, now.hour,
              now.minute, now.second);
  Welm::File history(folder + "/upload_history.txt", O_WRONLY | O_CREAT | O_APPEND, 0600);
  if (history) history.Write(line + path + "\r\n");
}

}  // namespace

void MarkUploadedLogs(const std::vector<Welm::CStringT>& paths) {
  if (paths.empty()) return;
  const Welm::CStringT memoryLog = Welm::DeploymentText("log_upload", "memory_log_prefix");
  const auto prefixes = Welm::DeploymentList("log_upload", "log_prefixes");
  const auto renamedOnly = Welm::DeploymentList("log_upload", "other_names");

  for (const Welm::CStringT& path : paths) {
    const size_t name = path.rfind('/') + 1;
    const auto isNamed = [&](const Welm::CStringT& prefix) {
      return !prefix.empty() && path.find(prefix, name) != path.npos;
    };
    if (isNamed(memoryLog) || std::ranges::any_of(prefixes, isNamed)) AddToHistory(path);

    std::string sent = path.substr(name);
    ReplaceAll(sent, memoryLog, "memlog_file_sent_");
    for (const auto& prefix : prefixes) ReplaceAll(sent, prefix, "log_file_sent_");
    for (const auto& each : renamedOnly) ReplaceAll(sent, each, "log_file_sent_");
    sent.insert(0, path, 0, name);
    if (sent != path && !Welm::Files().Rename(path, sent)) {
      Welm::Log(Welm::LogLevel::Warning, "[MarkUploadedLogs] a sent log keeps its name: ", path);
    }
  }
}

}  // namespace NV_webservice::httprequest
