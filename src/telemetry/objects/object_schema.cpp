#include "telemetry/objects/object_schema.h"

#include <algorithm>
#include <numeric>

namespace QuroSnowplow {
namespace {

constexpr PropertyRow kCommonRows[] = {
    {.name = "when_collection_toggle_off_action",
     .values = {_s_QuroSnowplowObject_when_collection_toggle_off_action_str, 5}},
    {.name = "sampling_config_version"},
    {.name = "sampling_rate", .kind = kNumberProperty},
    {.name = "is_required_event", .kind = kBooleanProperty},
    {.name = "data_collection_flag", .kind = kNumberProperty},
};

std::shared_ptr<const PropertyType> TextConstraint(const PropertyRow& row) {
  if (row.values.empty() && row.format == kPlainText) return PropertyType::defaultPropertyString();

  auto constraint = std::make_shared<PropertyString>();
  constraint->set_x_original_type(row.format);
  if (!row.values.empty())
    for (const char* value : row.values.subspan(1)) constraint->add_enum(value);
  return constraint;
}

std::shared_ptr<const PropertyType> ListConstraint(const PropertyRow& row) {
  if (!row.unique) return PropertyType::defaultPropertyArray();

  auto constraint = std::make_shared<PropertyArray<QLogValue>>();
  constraint->set_uniqueItems(true);
  return constraint;
}

std::shared_ptr<const PropertyType> MakeConstraint(const PropertyRow& row) {
  switch (row.kind) {
    case kTextProperty:
      return TextConstraint(row);
    case kNumberProperty:
      return PropertyType::defaultPropertyNumber();
    case kBooleanProperty:
      return PropertyType::defaultPropertyBool();
    case kListProperty:
      return ListConstraint(row);
    case kNoProperty:
      break;
  }
  return PropertyType::defaultPropertyType();
}

}  // namespace

ObjectSchema::ObjectSchema(const ClassRow& row)
    : m_fullName(std::string(row.vendor) + "." + row.name),
      m_uri(std::string("iglu:") + row.vendor + "/" + row.name + "/jsonschema/" + row.version),
      m_requiredEvents(row.requiredEvents) {
  Add(kCommonRows);
  Add(row.group, row.relaxed);
  Add(row.own);

  m_byName.resize(m_properties.size());
  std::iota(m_byName.begin(), m_byName.end(), 0);
  std::ranges::sort(m_byName, {},
                    [&](int slot) { return std::string_view(m_properties[slot].row.name); });

  if (!m_requiredEvents.empty()) m_eventNameSlot = Find("event_name");
}

void ObjectSchema::Add(std::span<const PropertyRow> rows, std::span<const char* const> relaxed) {
  for (const PropertyRow& row : rows) {
    const bool isRelaxed = std::ranges::count(relaxed, std::string_view(row.name)) > 0;
    m_properties.push_back({
        .row = row,
        .required = !row.optional && !isRelaxed,
        .constraint = MakeConstraint(row),
        .key = std::string("\"") + row.name + "\":",
    });
  }
}

int ObjectSchema::Find(std::string_view name) const {
  const auto nameOf = [&](int slot) { return std::string_view(m_properties[slot].row.name); };
  const auto found = std::ranges::lower_bound(m_byName, name, {}, nameOf);
  return found != m_byName.end() && nameOf(*found) == name ? *found : -1;
}

bool ObjectSchema::IsRequiredEvent(int eventNumber) const {
  return std::ranges::binary_search(m_requiredEvents, eventNumber);
}

}  // namespace QuroSnowplow
