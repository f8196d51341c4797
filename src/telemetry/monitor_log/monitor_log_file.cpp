#include "telemetry/monitor_log/monitor_log_file.h"

#include "crypto/crypto_util_imp.h"
#include "telemetry/monitor_log/monitor_log_stream.h"

namespace NV_webservice {

void MonitorLogFile::Open(std::string path, IMonitorLogPreprocessor& hub,
                          QuroCryptoUtilImp& protector) {
  m_jobs.SetPath(std::move(path));
  m_hub = &hub;
  m_protector = &protector;
}

void MonitorLogFile::Load() {
  if (m_state != State::Untouched || !m_protector->IsKeyReady() || !m_hub->OwnsFiles()) return;
  const auto done = [this](FileResult result, const std::string& lines) {
    OnLoaded(result, lines);
  };
  m_state = State::Loading;
  m_wasCleared = false;
  if (!m_jobs.Run(m_hub->GetWorker(), ReadLogFile, "", done)) m_state = State::Unreadable;
}

void MonitorLogFile::OnLoaded(FileResult result, const std::string& lines) {
  if (m_state != State::Loading) return;  // the run has ended, and others may change the file
  if (result != FileResult::Done) {
    m_state = State::Unreadable;
  } else if (!m_protector->IsKeyReady()) {
    m_state = State::Untouched;  // nobody can say yet what it holds
  } else {
    if (!m_wasCleared) m_items.AddStored(ReadFileLines(lines, *m_protector));
    m_state = State::Loaded;
  }
}

void MonitorLogFile::Write() {
  if (m_writeJob || m_state != State::Loaded || !m_hub->OwnsFiles()) return;
  const unsigned job = ++m_lastJob;
  const bool all = m_isOutdated;
  std::string texts;
  for (const std::string_view text : m_items.StartWrite(job, all)) texts += text;
  if (texts.empty() && !all) return;

  m_lastWrite = Welm::Time::Now();
  m_writeJob = job;
  m_isOutdated = false;
  const auto write = [store = all ? ReplaceLogFile : AppendToLogFile,
                      protector = m_protector->CopyProtector()](const std::string& path,
                                                                std::string& added) {
    std::string lines;
    return WriteFileLines(added, *protector, lines) ? store(path, lines) : FileResult::Failed;
  };
  const auto done = [this, job, all](FileResult result, const std::string&) {
    OnWritten(job, all, result);
  };
  if (!m_jobs.Run(m_hub->GetWorker(), write, std::move(texts), done)) {
    done(FileResult::Failed, "");
  }
}

void MonitorLogFile::OnWritten(unsigned job, bool all, FileResult result) {
  const bool isDone = result == FileResult::Done;
  if (result == FileResult::Removed) m_items.DropStored();
  m_items.EndWrite(job, isDone);
  if (job == m_writeJob) m_writeJob = 0;
  m_lastWrite = Welm::Time::Now();
  if (all && !isDone) {
    m_isOutdated = true;  // and stays so until the next write
  } else if (m_isOutdated) {
    Write();
  }
}

void MonitorLogFile::Clear() {
  m_wasCleared = true;
  if (!m_hub || !m_hub->OwnsFiles()) return;
  const auto done = [this](FileResult result, const std::string&) {
    if (result != FileResult::Done) Outdate();
  };
  if (!m_jobs.Run(m_hub->GetWorker(), ReplaceLogFile, "", done)) Outdate();
}

void MonitorLogFile::Close() {
  if (!m_hub) return;
  if (m_writeJob) m_isOutdated = true;  // nobody will repeat that write if it fails
  m_writeJob = 0;                       // the worker ends it first
  if (m_state != State::Loaded && m_protector->IsKeyReady()) {
    m_isOutdated = false;  // what it holds isn't known here, so the rest goes behind it
    m_state = State::Loaded;
  }
  Write();
  m_state = State::Untouched;
  m_items.ForgetFile();
}

}  // namespace NV_webservice
