// The constant rows that describe a telemetry class, and what is derived from them once.
#pragma once

#include <memory>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "telemetry/objects/constraints.h"
#include "telemetry/snowplow_object.h"

namespace QuroSnowplow {

/// One property, as the generator writes it.
struct PropertyRow {
  const char* name;
  PropertyKind kind = kTextProperty;
  bool optional = false;  // may be missing, may be null
  const char* mask = nullptr;
  bool unique = false;
  PropertyXOriginType format = kPlainText;
  std::span<const char* const> values = {};  // by number, so the first is empty; none: any text
};

/// One class, as the generator writes it.
struct ClassRow {
  const char* vendor;
  const char* name;
  const char* version;
  std::span<const PropertyRow> group = {};    // shared with other classes
  std::span<const char* const> relaxed = {};  // of the group, but not required here
  std::span<const PropertyRow> own = {};
  std::span<const short> requiredEvents = {};  // ascending numbers of event_name
};

/// The positions of the properties that every class has; those of its group and its own follow.
enum CommonSlot : int {
  kToggle,
  kSamplingConfigVersion,
  kSamplingRate,
  kIsRequiredEvent,
  kDataCollectionFlag,
  kFirstOwnSlot,
};

class ObjectSchema {
 public:
  struct Property {
    const PropertyRow& row;
    bool required;
    std::shared_ptr<const PropertyType> constraint;
    std::string key;  // as it is written: quoted, with a colon
  };

  explicit ObjectSchema(const ClassRow& row);

  const std::vector<Property>& properties() const { return m_properties; }

  /// The positions of the properties in the order in which JSON names them.
  const std::vector<int>& byName() const { return m_byName; }

  /// The position of a property, or -1.
  int Find(std::string_view name) const;

  const std::string& fullName() const { return m_fullName; }
  const std::string& uri() const { return m_uri; }

  /// The position of event_name when its number can make the event required, else -1.
  int eventNameSlot() const { return m_eventNameSlot; }
  bool IsRequiredEvent(int eventNumber) const;

 private:
  void Add(std::span<const PropertyRow> rows, std::span<const char* const> relaxed = {});

  std::vector<Property> m_properties;
  std::vector<int> m_byName;
  std::string m_fullName;
  std::string m_uri;
  std::span<const short> m_requiredEvents;
  int m_eventNameSlot = -1;
};

/// The schema of a class, made on first use and constant from then on.
template <const ClassRow& row>
const ObjectSchema& SchemaOf() {
  static const ObjectSchema schema(row);
  return schema;
}

}  // namespace QuroSnowplow
