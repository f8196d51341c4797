#include "telemetry/monitor_log/monitor_log_service.h"

#include "crypto/crypto_util_imp.h"
#include "platform/files.h"
#include "platform/json.h"
#include "platform/perf.h"
#include "telemetry/monitor_log/monitor_log_stream.h"

namespace NV_webservice {
namespace {

using Welm::Time;
using Welm::TimeDelta;

constexpr MonitorLogChannelRow kChannels[] = {
    {"qmonitorlog.bin", "m_monitorLogService.HeartBeat", false,
     &MonitorLogCollectorConfig::m_monitorLogOff},
    {"qpbxmonitorlog.bin", "m_PbxMonitorLogService.HeartBeat", false, nullptr},
    {"imperfmonitorlog.bin", "m_IMPerfMonitorLogService.HeartBeat", false,
     &MonitorLogCollectorConfig::m_imPerfLogOff},
    {"ptpaaplog.bin", "m_PTPAAPLogService.HeartBeat", true, nullptr},
    {"meetingpaaplog.bin", "m_MeetingDUVELogService.HeartBeat", true, nullptr},
};

constexpr TimeDelta kShortestBeat = TimeDelta::FromMicroseconds(500);
constexpr int32_t kWaitForKey = 5;  // seconds

}  // namespace

qMonitorLogService::qMonitorLogService(MonitorLogChannel channel)
    : m_channel(channel), m_row(kChannels[channel]), m_scheduler(m_row.isTelemetry) {}

qMonitorLogService::~qMonitorLogService() {
  using QuroSnowplow::QuroSnowplowUtils;
  if (QuroSnowplowUtils::currentCrypt() == this) QuroSnowplowUtils::setCrypt(nullptr);
}

void qMonitorLogService::InitWith(LogUploader* uploader, IMonitorLogPreprocessor& preprocessor,
                                  QuroCryptoUtilImp& protector,
                                  QuroMonitorLogSamplingUtil* sampling) {
  const CWelmPerfTelemetryStacks scope("webservice", "qMonitorLogService::InitWith");
  m_uploader = uploader;
  m_preprocessor = &preprocessor;
  m_protector = &protector;
  m_sampling = sampling;
  m_folder = Welm::CFileName::GetSpecialDirectory(Welm::CFileName::kDataFolder, 1);
  m_file.Open(m_folder + "/" + m_row.fileName, preprocessor, protector);
  if (m_row.isTelemetry) {
    m_hasStarted = true;
    m_lastUpload = Time::Now();
  }
  QuroSnowplow::QuroSnowplowUtils::setCrypt(this);
}

void qMonitorLogService::Clear() {
  m_scheduler.Clear();
  {
    const std::lock_guard lock(m_queueMutex);
    m_queue.clear();
  }
  m_file.Clear();
}

void qMonitorLogService::HeartBeat(Time now) {
  const CWelmPerfTelemetryStacks scope("webservice", m_row.heartBeat);
  TakeQueue();
  const TimeDelta sinceLast = now - m_lastHeartBeat;
  if (sinceLast >= TimeDelta() && sinceLast < kShortestBeat) return;
  m_lastHeartBeat = now;
  if (!m_preprocessor || !HasStarted(now)) return;

  if (!m_row.isTelemetry) m_file.Load();
  if (CanUpload() && IsTimeToUpload(now)) Upload(now);
  if (HasPassed(m_file.LastWrite(), m_policy.m_writeInterval, now)) m_file.Write();
}

/// The key comes with the signed-in user. What the file holds is worth a short wait.
bool qMonitorLogService::HasStarted(Time now) {
  if (m_hasStarted) return true;
  if (m_firstHeartBeat.IsNull()) m_firstHeartBeat = now;
  if (!m_protector->IsKeyReady() && !HasPassed(m_firstHeartBeat, kWaitForKey, now)) return false;
  m_hasStarted = true;
  m_lastUpload = now - TimeDelta::FromSeconds(24 * 60 * 60);  // so that nothing waits any longer
  return true;
}

/// The file gets rid of what was sent before more is sent. So a process that is killed leaves at
/// most one batch to be sent twice, unless its file can't be written.
bool qMonitorLogService::CanUpload() const {
  return m_uploader && !m_uploadJob && !m_file.IsBusy();
}

bool qMonitorLogService::IsTimeToUpload(Time now) {
  m_policy.Load();
  if (!HasPassed(m_lastUpload, m_policy.m_uploadInterval, now)) return false;
  const UploadState state = {.waiting = m_scheduler.CountWaiting(),
                             .mayCountDecide = m_row.isTelemetry,
                             .lastUpload = m_lastUpload,
                             .lastFailure = m_lastFailure};
  return IsUploadDue(m_policy, state, now);
}

void qMonitorLogService::Upload(Time now) {
  const unsigned job = ++m_lastJob;
  const auto texts = m_scheduler.StartUpload(job);
  if (texts.empty()) return;

  m_uploadJob = job;
  m_lastUpload = now;
  m_lastFailure = {};
  LogUpload upload = {.channel = m_channel,
                      .text = WriteUpload(texts, m_row.isTelemetry),
                      .policyVersion = m_row.isTelemetry ? Text() : m_policy.GetVersion()};
  const auto done = [this, life = std::weak_ptr(m_life), job](int result, std::string_view reply) {
    if (life.lock()) OnUploaded(job, result, reply);
  };
  if (!m_uploader->Send(std::move(upload), done)) OnUploaded(job, -1, "");
}

void qMonitorLogService::OnUploaded(unsigned job, int result, std::string_view reply) {
  if (job != m_uploadJob) return;  // the run that has sent it is over
  const bool isSent = result == 0 && (m_row.isTelemetry || ReadReply(reply));
  m_uploadJob = 0;
  m_scheduler.EndUpload(job, isSent);
  const Time now = Time::Now();
  if (!isSent) {
    m_lastFailure = now;
    return;
  }
  m_lastUpload = now;
  m_file.Outdate();
  m_file.Write();
}

bool qMonitorLogService::ReadReply(std::string_view reply) {
  Json::Value json, policy;
  int32_t result = -1;
  if (!Welm::ParseJson(reply, json)) return false;
  Welm::Take(json, {{"result", result}, {"policy", policy}});
  if (result != 0) return false;
  if (!policy.empty()) UpdatePolicy(Welm::WriteJson(policy));
  return true;
}

void qMonitorLogService::WriteRest() {
  m_uploader = nullptr;
  m_scheduler.EndUpload(std::exchange(m_uploadJob, 0), false);
  TakeQueue();
  if (!m_row.isTelemetry) m_file.Close();
}

// What the hub answers

bool qMonitorLogService::SetLogFilesHost(const Text& host) {
  return m_preprocessor && m_preprocessor->SetLogFilesHost(host);
}

bool qMonitorLogService::GetCollectorConfig(int32_t channel, MonitorLogCollectorConfig& config) {
  if (!m_preprocessor) return false;
  config = m_preprocessor->GetCollectorConfig(channel);
  return true;
}

bool qMonitorLogService::SetCollectorConfig(int32_t channel,
                                            const MonitorLogCollectorConfig& config) {
  if (!m_preprocessor) return false;
  m_preprocessor->SetCollectorConfig(channel, config);
  return true;
}

Welm::CStringT qMonitorLogService::GetHashSeed() {
  return m_preprocessor ? m_preprocessor->GetHashSeed() : Text();
}

void qMonitorLogService::ReloadHashSeed() {
  if (m_preprocessor) m_preprocessor->ReloadHashSeed();
}

Welm::Worker* qMonitorLogService::GetWorker() {
  return m_preprocessor ? m_preprocessor->GetWorker() : nullptr;
}

std::string qMonitorLogService::hash(const char* value, const char* key) {
  return m_preprocessor ? m_preprocessor->Hash(value, key) : Text();
}

}  // namespace NV_webservice
