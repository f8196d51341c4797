// Makes the module's data objects for the host. What it makes belongs to the host, which gives it
// back before it ends the module.
#pragma once

#include <memory>

#include "telemetry/monitor_log_service.h"
#include "url_command.h"

class INVWebServiceFactory {
 public:
  virtual ~INVWebServiceFactory() = default;

  virtual std::unique_ptr<NV_webservice::ITLBUrlCmdTookit> CreateUrlCmdToolkit() = 0;
  virtual void ReleaseUrlCmdToolkit(std::unique_ptr<NV_webservice::ITLBUrlCmdTookit> toolkit) = 0;

  // The channels of the monitor log belong to the module.

  using MonitorLog = NV_webservice::IMonitorLogService;
  virtual MonitorLog* GetMonitorLogChannel1() = 0;  // telemetry of the client
  virtual MonitorLog* GetMonitorLogChannel2() = 0;  // telemetry of meetings
  virtual MonitorLog* GetIMPerfMonitorLogChannel() = 0;
  virtual MonitorLog* GetGeneralMonitorLogChannel() = 0;
  virtual MonitorLog* GetPhoneMonitorLogChannel() = 0;
  virtual MonitorLog* GetExtraMonitorLogChannel() { return nullptr; }
};
