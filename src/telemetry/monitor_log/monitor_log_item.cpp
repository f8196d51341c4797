#include "telemetry/monitor_log/monitor_log_item.h"

#include "platform/log.h"
#include "telemetry/monitor_log/monitor_log_names.h"
#include "telemetry/objects/json_output.h"
#include "telemetry/snowplow_utils.h"

namespace NV_webservice {
namespace {

using QuroSnowplow::TextOutput;

constexpr int32_t kClientTypeKey = 2;
constexpr int32_t kClientOsKey = 10;

constexpr char kContexts[] = "iglu:com.snowplowanalytics.snowplow/contexts/jsonschema/1-0-1";

/// By name, since that is the order in which JSON writes them.
template <class Value>
using Members = std::map<std::string_view, Value>;

template <class Value, class Write>
std::string WriteObject(const Members<Value>& members, Write write) {
  std::string json = "{";
  TextOutput out(json);
  for (const auto& [name, value] : members) {
    out.Key("\"" + std::string(name) + "\":", nullptr);
    write(out, value);
  }
  return json + "}";
}

std::string WriteObject(const Members<std::string>& members) {
  return WriteObject(members, [](TextOutput& out, const auto& text) { out.Text(text.c_str()); });
}

bool IsTelemetryKey(int32_t key) {
  return !TrackerFieldName(key).empty();
}

/// Appends nothing for a value that holds no telemetry object.
bool AppendObject(std::string& json, const QLogValue& value, const char* what) {
  const auto* const object = value.get<QLogValue::SharedObject>();
  auto* const serial =
      object ? QuroSnowplow::QuroSnowplowUtils::queryJsonSerialObject(object->get()) : nullptr;
  if (!serial) return false;
  if (!serial->writeJson(json)) {
    Welm::Log(Welm::LogLevel::Info, "[MonitorLogItem::GetLogLine] ", what,
              " validate fail:", (*object)->getValidateError());
  }
  return true;
}

std::string WriteContexts(const QLogValue::Elements& entities) {
  std::string list;
  for (const QLogValue& entity : entities) {
    std::string json;
    if (AppendObject(json, entity, "entity")) list += (list.empty() ? "[" : ",") + json;
  }
  list += list.empty() ? "null" : "]";
  return "{\"data\":" + list + ",\"schema\":\"" + kContexts + "\"}\n";
}

std::string TrackerField(int32_t key, const QLogValue& value) {
  constexpr int32_t kPlainContexts = 203, kEncodedContexts = 204;
  if (const auto* text = value.get<std::string>()) return *text;
  if (const auto* entities = value.get<QLogValue::Elements>()) {
    return key == kPlainContexts || key == kEncodedContexts ? WriteContexts(*entities) : "";
  }
  std::string json;
  return AppendObject(json, value, "event") ? json + "\n" : "";
}

}  // namespace

bool MonitorLogItem::IsValid() const {
  return m_isTelemetry || (!m_eventLoc.empty() && !m_event.empty() && m_text.empty());
}

void MonitorLogItem::SetEvent(const Text& location, const Text& event, const Text& subEvent) {
  SetEvent("", location, event, subEvent);
}

void MonitorLogItem::SetEvent(const Text& clientType, const Text& location, const Text& event,
                              const Text& subEvent) {
  if (location.empty() || event.empty()) return;
  if (!clientType.empty()) {
    m_clientType = clientType;
    SetClientTypeValue(clientType);
  }
  m_eventLoc = location;
  m_event = event;
  m_subEvent = subEvent;
  m_eventKey = m_clientType.empty() ? "" : m_clientType + "#";
  m_eventKey += m_eventLoc + "#" + m_event + "#" + m_subEvent;
}

void MonitorLogItem::SetEventByIds(int32_t clientType, int32_t location, int32_t event,
                                   int32_t subEvent) {
  const Text typeName = ClientTypeName(clientType);
  if (typeName.empty()) return;
  SetEvent(typeName, EventLocationName(location), EventName(event), SubEventName(subEvent));
}

bool MonitorLogItem::Accepts(int32_t key) {
  if (IsTelemetryKey(key)) {
    m_isTelemetry = true;
    return true;
  }
  return !ValueKeyName(key).empty();
}

void MonitorLogItem::SetObject(int32_t key, Object&& object) {
  m_isTelemetry = true;
  if (Accepts(key)) AddValue(key, QLogValue(QLogValue::SharedObject(std::move(object))));
}

void MonitorLogItem::SetObjectArray(int32_t key, std::vector<Object> objects) {
  if (objects.empty() || !Accepts(key)) return;
  QLogValue::Elements elements;
  for (Object& object : objects) {
    elements.emplace_back(QLogValue::SharedObject(std::move(object)));
  }
  AddValue(key, QLogValue(std::move(elements)));
}

const QLogValue* MonitorLogItem::GetValue(int32_t key) const {
  const auto found = m_values.find(key);
  return found == m_values.end() ? nullptr : &found->second;
}

void MonitorLogItem::SetClientTypeValue(std::string_view name) {
  m_values[kClientTypeKey] = QLogValue(std::string(name));
}

const Welm::CStringT& MonitorLogItem::GetText() {
  if (m_text.empty() && IsValid()) m_text = m_isTelemetry ? "null\n" : WriteLine() + "\n";
  return m_text;
}

std::string MonitorLogItem::WriteLine() const {
  const QLogValue location{std::string(m_eventLoc)};
  const QLogValue event{std::string(m_event)};
  const QLogValue subEvent{std::string(m_subEvent)};
  Members<const QLogValue*> members = {
      {"event_loc", &location}, {"event", &event}, {"sub_event", &subEvent}};
  // Several keys share a name; the last one counts.
  for (const auto& [key, value] : m_values) {
    if (value.kind() < QLogValue::Object) members[ValueKeyName(key)] = &value;
  }

  return WriteObject(members, [](TextOutput& out, const QLogValue* value) {
    if (const auto* text = value->get<std::string>()) return out.Text(text->c_str());
    if (const auto* flag = value->get<bool>()) return out.Boolean(*flag);
    if (const auto* real = value->get<double>()) return out.Real(*real);
    if (const auto* number = value->get<int>()) return out.Integer(*number);
    out.Integer(*value->get<long long>());
  });
}

std::string MonitorLogItem::GetLogLine() const {
  Members<std::string> fields;
  if (m_isTelemetry) {
    for (const auto& [key, value] : m_values) {
      if (!IsTelemetryKey(key)) continue;
      std::string text = TrackerField(key, value);
      if (!text.empty()) fields[TrackerFieldName(key)] = std::move(text);
    }
  }
  return fields.empty() ? "" : WriteObject(fields);
}

void CodecStrategyMonitorLogItem::SetCodecStrategy(int32_t clientType, const Text& strategy,
                                                   const Text& type, const Text& name,
                                                   const Text& value) {
  const std::string_view typeName = ClientTypeName(clientType);
  if (typeName.empty()) return;
  SetClientTypeValue(typeName);
  const QLogValue* const system = GetValue(kClientOsKey);
  const std::string* const systemName = system ? system->get<std::string>() : nullptr;
  SetText(WriteObject({{"client_type", std::string(typeName)},
                       {"client_os", systemName ? *systemName : ""},
                       {"event", "Codec Strategy"},
                       {"strategy", strategy},
                       {"type", type},
                       {"name", name},
                       {"value", value}}) +
          "\n");
}

}  // namespace NV_webservice
