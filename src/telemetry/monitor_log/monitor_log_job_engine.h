// What happens to the file of a channel: on a worker, one thing after the other, each on its own
// copy of the text.
#pragma once

#include <functional>
#include <memory>
#include <string>

#include "platform/worker.h"

namespace NV_webservice {

enum class FileResult { Done, Failed, Removed };

/// Each takes a path and what goes into the file, or puts there what came out of it.
using FileJob = std::function<FileResult(const std::string& path, std::string& text)>;

/// A file that doesn't exist is empty. Half a line at the end is left out.
FileResult ReadLogFile(const std::string& path, std::string& text);
/// Adds whole lines behind the last whole line. A file that has grown too large is removed, and
/// nothing is added.
FileResult AppendToLogFile(const std::string& path, std::string& text);
/// The file holds the old lines or the new ones, whatever happens in between. Only one process may
/// do this at a time.
FileResult ReplaceLogFile(const std::string& path, std::string& text);

class qMonitorLogJobEngine {
 public:
  using Done = std::function<void(FileResult result, std::string text)>;

  void SetPath(std::string path) { m_path = std::move(path); }

  /// `done` is called on the host thread, unless the engine is gone by then. False: the worker
  /// doesn't run, and it is never called.
  bool Run(Welm::Worker* worker, FileJob job, std::string text, Done done);

  bool IsBusy() const { return *m_running > 0; }

 private:
  std::string m_path;
  const std::shared_ptr<int> m_running = std::make_shared<int>(0);  // jobs that haven't ended
};

}  // namespace NV_webservice
