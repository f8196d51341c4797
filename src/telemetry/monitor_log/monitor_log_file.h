// The file in which a channel keeps its items for the next run. What it lacks is added from time to
// time; when items have left the list, it is written anew.
#pragma once

#include <string>

#include "platform/time.h"
#include "telemetry/monitor_log/monitor_log_job_engine.h"
#include "telemetry/monitor_log/monitor_log_preprocessor.h"
#include "telemetry/monitor_log/monitor_log_scheduler.h"

namespace NV_webservice {

class QuroCryptoUtilImp;

class MonitorLogFile {
 public:
  explicit MonitorLogFile(MonitorLogScheduler& items) : m_items(items) {}

  void Open(std::string path, IMonitorLogPreprocessor& hub, QuroCryptoUtilImp& protector);

  /// Adds what an earlier run has left to the list, once there is a key that opens it.
  void Load();
  void Write();
  /// Items have left the list.
  void Outdate() { m_isOutdated |= m_state == State::Loaded; }
  void Clear();
  /// Posts the last write of this run; others may change the file from then on.
  void Close();

  bool IsBusy() const { return m_jobs.IsBusy(); }
  Welm::Time LastWrite() const { return m_lastWrite; }

 private:
  /// What the file is to this run.
  enum class State { Untouched, Loading, Loaded, Unreadable };

  void OnLoaded(FileResult result, const std::string& lines);
  void OnWritten(unsigned job, bool all, FileResult result);

  MonitorLogScheduler& m_items;
  IMonitorLogPreprocessor* m_hub = nullptr;
  QuroCryptoUtilImp* m_protector = nullptr;
  qMonitorLogJobEngine m_jobs;

  State m_state = State::Untouched;
  bool m_isOutdated = false;  // it holds items that have left
  bool m_wasCleared = false;  // since the load began
  unsigned m_lastJob = 0;
  unsigned m_writeJob = 0;  // in flight, or 0
  Welm::Time m_lastWrite;
};

}  // namespace NV_webservice
