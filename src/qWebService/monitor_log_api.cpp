#include "qWebService/monitor_log_api.h"

using NV_webservice::IMonitorLogService;

IMonitorLogService* MonitorLogApi::GetMonitorLogChannel1() {
  return &m_monitorLogs.GetChannel(NV_webservice::kClientTelemetry);
}
IMonitorLogService* MonitorLogApi::GetMonitorLogChannel2() {
  return &m_monitorLogs.GetChannel(NV_webservice::kMeetingTelemetry);
}
IMonitorLogService* MonitorLogApi::GetIMPerfMonitorLogChannel() {
  return &m_monitorLogs.GetChannel(NV_webservice::kChatPerformanceChannel);
}
IMonitorLogService* MonitorLogApi::GetGeneralMonitorLogChannel() {
  return &m_monitorLogs.GetChannel(NV_webservice::kGeneralChannel);
}
IMonitorLogService* MonitorLogApi::GetPhoneMonitorLogChannel() {
  return &m_monitorLogs.GetChannel(NV_webservice::kPhoneChannel);
}

bool MonitorLogApi::LogMonitorEvent(int32_t clientType, int32_t location, int32_t event,
                                    int32_t subEvent, const std::map<int32_t, Text>& values) {
  constexpr int32_t kChatTelemetries = 59;
  IMonitorLogService& channel = *(location == kChatTelemetries ? GetIMPerfMonitorLogChannel()
                                                               : GetGeneralMonitorLogChannel());
  auto item = channel.CreateLogItem();
  item->SetEventByIds(clientType, location, event, subEvent);
  for (const auto& [key, value] : values) item->SetString(key, value);
  return channel.AddLogItem(std::move(item), 0);
}

bool MonitorLogApi::GetTelemetrySamplingVersion(Text& version) {
  return m_core.sampling.GetVersion(version);
}
bool MonitorLogApi::GetTelemetrySamplingAccountType(int32_t& accountType) {
  return m_core.sampling.GetAccountType(accountType);
}
bool MonitorLogApi::GetTelemetrySamplingConfig(Text& config) {
  return m_core.sampling.GetSamplingConfig(config);
}
bool MonitorLogApi::UpdateTelemetrySamplingConfig(const Text& config, int32_t keep) {
  return m_core.sampling.UpdateSamplingConfigFromBase64(config, !keep, !keep);
}
bool MonitorLogApi::UpdateTelemetrySamplingConfigEx(const Text& config, int32_t save,
                                                    int32_t force) {
  return m_core.sampling.UpdateSamplingConfigFromBase64(config, save, force);
}
