// Statistics and telemetry on their way to the maker.
#pragma once

#include "base_request.h"

/// Lines of a log for the server of log files.
struct WriteMonitorLogRequest : BaseRequest {
  WriteMonitorLogRequest() : BaseRequest(12) {}

  int32_t m_channel = 0;  // whose log: 0: the client's; 1: the phone's; 2: the chat's performance
  Welm::CStringT m_data;
  Welm::CStringT m_policyVersion;  // of the upload policy that the client has

  std::string m_reply;  // a newer policy as JSON
};

/// Telemetry events for their collector.
struct WriteSnowplowEventsRequest : BaseRequest {
  WriteSnowplowEventsRequest() : BaseRequest(14) {}

  Welm::CStringT m_data;  // JSON
  int32_t m_channel = 0;  // whose events: 3: the client's; 4: a meeting's

  std::string m_reply;
};
