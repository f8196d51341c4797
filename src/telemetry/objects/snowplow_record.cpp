#include "telemetry/objects/snowplow_record.h"

#include "telemetry/objects/json_output.h"
#include "telemetry/objects/masking.h"

namespace QuroSnowplow {
namespace {

constexpr char kEventEnvelope[] =
    "iglu:com.snowplowanalytics.snowplow/unstruct_event/jsonschema/1-0-0";

QLogValue EmptyValue(PropertyKind kind) {
  switch (kind) {
    case kTextProperty:
      return QLogValue(std::string());
    case kNumberProperty:
      return QLogValue(0LL);
    case kBooleanProperty:
      return QLogValue(false);
    default:
      return QLogValue();
  }
}

NumValue ToNumber(const QLogValue& value) {
  if (const int* number = value.get<int>()) return NumValue(*number);
  if (const long long* number = value.get<long long>()) return NumValue(*number);
  if (const double* number = value.get<double>()) return NumValue(*number);
  return NumValue();
}

int Check(const PropertyType& constraint, const QLogValue& value, std::string& message) {
  if (const auto* text = value.get<std::string>()) return constraint.validate(text, message);
  if (const auto* list = value.get<QLogValue::Elements>())
    return constraint.validate(list, message);

  const NumValue number = ToNumber(value);
  return constraint.validate(&number, message);
}

}  // namespace

SnowplowRecord::SnowplowRecord(const ObjectSchema& schema)
    : m_schema(schema), m_slots(schema.properties().size()) {
  for (size_t slot = kFirstOwnSlot; slot < m_slots.size(); ++slot)
    m_slots[slot].value = EmptyValue(schema.properties()[slot].row.kind);

  SetNumber(kToggle, e_QuroSnowplowObject_when_collection_toggle_off_action_disabled);
  SetValue(kSamplingConfigVersion, std::string("0.1"));
  SetValue(kSamplingRate, 1.0);
  SetValue(kIsRequiredEvent, false);
  SetValue(kDataCollectionFlag, 0);
}

void SnowplowRecord::Store(int slot, QLogValue value) {
  Slot& target = m_slots[slot];
  target.value = std::move(value);
  target.set = true;
  target.null = false;
}

void SnowplowRecord::SetNull(int slot) {
  m_slots[slot].set = true;
  m_slots[slot].null = true;
}

void SnowplowRecord::SetNumber(int slot, int number) {
  const PropertyRow& row = m_schema.properties()[slot].row;
  const int count = int(row.values.size());

  m_slots[slot].number = number;
  if (number > 0 && number < count)
    SetValue(slot, std::string(row.values[number]));
  else if (row.optional && number == count)
    SetNull(slot);
  else
    m_slots[slot].set = false;
}

void SnowplowRecord::Append(int slot, const std::string& element) {
  Slot& target = m_slots[slot];
  if (target.value.kind() != QLogValue::Array) target.value = QLogValue(QLogValue::Elements());
  target.value.get<QLogValue::Elements>()->emplace_back(element);
  target.set = true;
  target.null = false;
}

int SnowplowRecord::queryPropertyType(const std::string& name) const {
  const int slot = m_schema.Find(name);
  return slot < 0 ? kNoProperty : m_schema.properties()[slot].row.kind;
}

bool SnowplowRecord::queryPropertyValue(const std::string& name, QLogValue& out) const {
  const int slot = m_schema.Find(name);
  if (slot < 0 || !m_slots[slot].set) return false;

  out = m_slots[slot].value;
  return true;
}

bool SnowplowRecord::queryPropertyValue(const std::string& name,
                                        std::vector<std::string>& out) const {
  const int slot = m_schema.Find(name);
  if (slot < 0 || m_schema.properties()[slot].row.kind != kListProperty) return false;

  if (const auto* elements = m_slots[slot].value.get<QLogValue::Elements>())
    for (const QLogValue& element : *elements) out.push_back(*element.get<std::string>());
  return true;
}

bool SnowplowRecord::IsRequiredEvent() {
  const int eventName = m_schema.eventNameSlot();
  if (eventName >= 0 && m_slots[eventName].set && m_schema.IsRequiredEvent(Number(eventName)))
    m_slots[kIsRequiredEvent].value = QLogValue(true);
  return Boolean(kIsRequiredEvent);
}

std::string SnowplowRecord::Fault(int slot) const {
  const ObjectSchema::Property& property = m_schema.properties()[slot];
  const Slot& state = m_slots[slot];
  if (!state.set) return property.required ? "should be setted" : "";
  if (state.null) return "";

  std::string message;
  Check(*property.constraint, state.value, message);
  return message;
}

bool SnowplowRecord::Validate() {
  bool valid = true;
  for (size_t slot = 0; slot < m_slots.size(); ++slot) {
    const std::string fault = Fault(int(slot));
    if (fault.empty()) continue;

    valid = false;
    m_errors.push_back(std::string(m_schema.properties()[slot].row.name) + " error:" + fault);
  }
  return valid;
}

std::string SnowplowRecord::Errors() const {
  std::string lines;
  for (const std::string& error : m_errors) {
    if (!lines.empty()) lines += '\n';
    lines += error;
  }
  return lines;
}

void SnowplowRecord::Write(Json::Value& out) {
  Json::Value data;
  ValueOutput members(data);
  WriteData(members);

  out["schema"] = m_schema.uri();
  out["data"] = std::move(data);
}

void SnowplowRecord::Write(std::string& out) {
  out += "{\"data\":{";
  TextOutput members(out);
  WriteData(members);
  out.append("},\"schema\":\"").append(m_schema.uri()).append("\"}");
}

void SnowplowRecord::WriteEvent(Json::Value& out) {
  Json::Value event;
  Write(event);
  out["schema"] = kEventEnvelope;
  out["data"] = std::move(event);
}

void SnowplowRecord::WriteEvent(std::string& out) {
  out += "{\"data\":";
  Write(out);
  out.append(",\"schema\":\"").append(kEventEnvelope).append("\"}");
}

template <class Output>
void SnowplowRecord::WriteData(Output& out) {
  const bool isRequiredEvent = IsRequiredEvent();

  for (int slot : m_schema.byName()) {
    const ObjectSchema::Property& property = m_schema.properties()[slot];
    const Slot& state = m_slots[slot];
    if (!state.set) continue;

    out.Key(property.key, property.row.name);
    if (state.null)
      out.Null();
    else if (slot == kIsRequiredEvent)
      out.Boolean(isRequiredEvent);
    else if (const auto* text = state.value.get<std::string>())
      WriteText(out, property.row.mask, *text);
    else if (const auto* elements = state.value.get<QLogValue::Elements>())
      WriteList(out, property.row.mask, *elements);
    else if (const bool* flag = state.value.get<bool>())
      out.Boolean(*flag);
    else if (const double* real = state.value.get<double>())
      out.Real(*real);
    else if (const int* number = state.value.get<int>())
      out.Integer(*number);
    else
      out.Integer(*state.value.get<long long>());
  }
}

template <class Output>
void SnowplowRecord::WriteList(Output& out, const char* mask,
                               const QLogValue::Elements& elements) const {
  out.BeginList();
  for (const QLogValue& element : elements) WriteText(out, mask, *element.get<std::string>());
  out.EndList();
}

template <class Output>
void SnowplowRecord::WriteText(Output& out, const char* mask, const std::string& text) const {
  // The toggle's text decides, also when a wrong number has unset it since.
  if (mask && Text(kToggle) == "masked") {
    const std::string masked = MaskTypeConfig::get_mask_type_value2(mask, text.c_str(), m_hashKey);
    if (!masked.empty()) return out.Text(masked.c_str());
  }
  out.Text(text.c_str());
}

}  // namespace QuroSnowplow
