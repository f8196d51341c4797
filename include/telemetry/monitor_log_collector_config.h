// Where telemetry events are collected, and what may be collected. Servers announce it.
#pragma once

#include <cstdint>

#include "platform/text.h"

struct MonitorLogCollectorConfig {
  Welm::CStringT m_url{};
  int32_t m_collectionOn = 0;
  int32_t m_monitorLogOff = 0;
  int32_t m_extra1 = 0;
  int32_t m_imPerfLogOff = 0;
  int32_t m_extra2 = 0;
};
