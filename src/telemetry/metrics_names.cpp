#include "telemetry/metrics_names.h"

#include "telemetry/classes/quro_perfmetrics.h"

namespace {

const char* TextOf(const char* property, int number) {
  const auto& schema = QuroSnowplow::quro_perfmetrics_Perfmetrics::schema();
  const auto values = schema.properties()[schema.Find(property)].row.values;
  return number > 0 && number < int(values.size()) ? values[number] : "";
}

}  // namespace

const char* MetricsLoginEventToString(e_quro_perfmetrics_Perfmetrics_login_event event) {
  return TextOf("login_event", event);
}

const char* MetricsHeartBeatEventToString(e_quro_perfmetrics_Perfmetrics_heartbeat_event event) {
  return TextOf("heartbeat_event", event);
}

const char* MetricsFetchHandlerEventToString(
    e_quro_perfmetrics_Perfmetrics_fetch_handler_event event) {
  return TextOf("fetch_handler_event", event);
}
