// The texts of the events that performance scopes measure. The numbers are those of the telemetry
// event that reports them; an unknown one gives an empty text.
#pragma once

#include "telemetry/quro_perfmetrics.h"

const char* MetricsLoginEventToString(e_quro_perfmetrics_Perfmetrics_login_event event);
const char* MetricsHeartBeatEventToString(e_quro_perfmetrics_Perfmetrics_heartbeat_event event);
const char* MetricsFetchHandlerEventToString(
    e_quro_perfmetrics_Perfmetrics_fetch_handler_event event);
