// The monitor log and the sampling of telemetry, as the host reaches them.
#pragma once

#include "areas/catalogue/log_uploads.h"
#include "qWebService/monitor_logs.h"
#include "web_service_api.h"

class MonitorLogApi : public virtual INVWebServiceAPI {
 public:
  explicit MonitorLogApi(HubCore& core)
      : m_core(core), m_uploads(core), m_monitorLogs(core, &m_uploads) {}

  NV_webservice::IMonitorLogService* GetMonitorLogChannel1() override;
  NV_webservice::IMonitorLogService* GetMonitorLogChannel2() override;
  NV_webservice::IMonitorLogService* GetIMPerfMonitorLogChannel() override;
  NV_webservice::IMonitorLogService* GetGeneralMonitorLogChannel() override;
  NV_webservice::IMonitorLogService* GetPhoneMonitorLogChannel() override;

  bool LogMonitorEvent(int32_t clientType, int32_t location, int32_t event, int32_t subEvent,
                       const std::map<int32_t, Text>& values) override;

  bool GetTelemetrySamplingVersion(Text& version) override;
  bool GetTelemetrySamplingAccountType(int32_t& accountType) override;
  bool GetTelemetrySamplingConfig(Text& config) override;
  bool UpdateTelemetrySamplingConfig(const Text& config, int32_t keep) override;
  bool UpdateTelemetrySamplingConfigEx(const Text& config, int32_t save, int32_t force) override;

 protected:
  HubService& GetMonitorLogs() { return m_monitorLogs; }

 private:
  HubCore& m_core;
  LogUploads m_uploads;
  MonitorLogs m_monitorLogs;
};
