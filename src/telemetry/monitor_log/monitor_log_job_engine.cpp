#include "telemetry/monitor_log/monitor_log_job_engine.h"

#include <fcntl.h>

#include <cerrno>

#include "platform/files.h"

namespace NV_webservice {
namespace {

constexpr int64_t kLargestFile = 4 * 1024 * 1024;

/// Where the next line begins; -1 when the file can't be read.
int64_t EndOfWholeLines(Welm::File& file) {
  char bytes[4096];
  int64_t end = file.Size();
  while (end > 0) {
    const int64_t start = std::max<int64_t>(0, end - int64_t(sizeof bytes));
    const ssize_t length = end - start;
    if (file.Seek(start, SEEK_SET) != start || file.Read(bytes, length) != length) return -1;
    const size_t feed = std::string_view(bytes, length).rfind('\n');
    if (feed != std::string_view::npos) return start + int64_t(feed) + 1;
    end = start;
  }
  return end;
}

bool RemoveLogFile(const std::string& path) {
  return Welm::welm_safe_path(path) && Welm::Files().Remove(path) &&
         Welm::Files().SyncFolder(Welm::FolderOf(path));
}

}  // namespace

FileResult ReadLogFile(const std::string& path, std::string& text) {
  text.clear();
  Welm::File file(path, O_RDONLY);
  if (!file) return errno == ENOENT ? FileResult::Done : FileResult::Failed;
  if (!file.ReadAll(text)) return FileResult::Failed;
  text.erase(text.rfind('\n') + 1);
  return FileResult::Done;
}

FileResult AppendToLogFile(const std::string& path, std::string& text) {
  Welm::File file(path, O_RDWR | O_CREAT);
  if (!file) return FileResult::Failed;
  const int64_t size = file.Size();
  if (size > kLargestFile) return RemoveLogFile(path) ? FileResult::Removed : FileResult::Failed;
  // The name of a new file has to last before anything in it can.
  if (size == 0 && !Welm::Files().SyncFolder(Welm::FolderOf(path))) return FileResult::Failed;

  const int64_t end = EndOfWholeLines(file);
  if (end < 0 || (end < size && !file.Truncate(end))) return FileResult::Failed;
  if (file.Seek(end, SEEK_SET) == end && file.Write(text) && file.Sync()) return FileResult::Done;
  file.Truncate(end);  // so that the lines don't stand there twice after the next attempt
  return FileResult::Failed;
}

FileResult ReplaceLogFile(const std::string& path, std::string& text) {
  // The copy always has the same name, so that kills leave no trail of files.
  return Welm::ReplaceFile(path, text, 0600, ".new") ? FileResult::Done : FileResult::Failed;
}

bool qMonitorLogJobEngine::Run(Welm::Worker* worker, FileJob job, std::string text, Done done) {
  struct State {
    std::string text;
    FileResult result;
  };
  const auto state = std::make_shared<State>(State{std::move(text), FileResult::Failed});
  const auto work = [path = m_path, job = std::move(job), state] {
    state->result = job(path, state->text);
  };
  const auto finish = [running = std::weak_ptr(m_running), done = std::move(done), state] {
    const auto count = running.lock();
    if (!count) return;
    --*count;
    done(state->result, std::move(state->text));
  };
  if (!worker || !worker->Post(work, finish, &Welm::QuroWorkerFactory::GetDefaultMessageLoop())) {
    return false;
  }
  ++*m_running;
  return true;
}

}  // namespace NV_webservice
