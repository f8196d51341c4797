// What every telemetry object offers to the host. An object is used by one thread at a time.
#pragma once

#include <cstddef>
#include <string>
#include <vector>

#include "telemetry/log_value.h"

namespace Json {
class Value;
}

/// Marks what the host looks up by name in the loaded module.
#define TELEMETRY_EXPORT __attribute__((visibility("default")))

/// What happens to identifiers while the user doesn't allow them to be collected.
enum e_QuroSnowplowObject_when_collection_toggle_off_action : int {
  e_QuroSnowplowObject_when_collection_toggle_off_action_UNSET,
  e_QuroSnowplowObject_when_collection_toggle_off_action_masked,
  e_QuroSnowplowObject_when_collection_toggle_off_action_unmasked,
  e_QuroSnowplowObject_when_collection_toggle_off_action_disabled,
  e_QuroSnowplowObject_when_collection_toggle_off_action_na,
};

/// The texts of the numbers above, with a null pointer behind the last.
extern "C" TELEMETRY_EXPORT const char* const
    _s_QuroSnowplowObject_when_collection_toggle_off_action_str[6];

namespace QuroSnowplow {

enum PropertyKind : int {
  kNoProperty,
  kTextProperty,
  kNumberProperty,
  kBooleanProperty,
  kListProperty,
};

/// Every setter returns the object. Texts are stored as given and checked by `validate`. The setter
/// of an enumerated text also takes its number; a number without a text unsets the property.
class ISnowplowObject {
 public:
  virtual ~ISnowplowObject() = default;

  virtual ISnowplowObject* set_when_collection_toggle_off_action(
      e_QuroSnowplowObject_when_collection_toggle_off_action value) = 0;
  virtual ISnowplowObject* set_when_collection_toggle_off_action(const std::string& value) = 0;
  ISnowplowObject* set_when_collection_toggle_off_action(std::nullptr_t) = delete;
  /// The last number given, whatever text followed it.
  virtual int get_when_collection_toggle_off_action() const = 0;

  virtual ISnowplowObject* set_sampling_config_version(const std::string& value) = 0;
  ISnowplowObject* set_sampling_config_version(std::nullptr_t) = delete;
  virtual const std::string& get_sampling_config_version() const = 0;

  virtual ISnowplowObject* set_sampling_rate(double value) = 0;
  virtual ISnowplowObject* set_sampling_rate(int value) = 0;
  virtual ISnowplowObject* set_sampling_rate(long long value) = 0;

  virtual ISnowplowObject* set_is_required_event(bool value) = 0;
  /// An event whose name's number makes it required answers true from then on.
  virtual bool get_is_required_event() = 0;

  virtual ISnowplowObject* set_data_collection_flag(double value) = 0;
  virtual ISnowplowObject* set_data_collection_flag(int value) = 0;
  virtual ISnowplowObject* set_data_collection_flag(long long value) = 0;

  /// A `PropertyKind`, whether or not the property is set.
  virtual int queryPropertyType(const std::string& name) const = 0;
  /// False, and `out` is left alone, when the property isn't set. One that was set to null answers
  /// with the value that it had before.
  virtual bool queryPropertyValue(const std::string& name, QLogValue& out) const = 0;
  /// Appends the elements of a list, set or not; false for every other property.
  virtual bool queryPropertyValue(const std::string& name, std::vector<std::string>& out) const = 0;

  virtual std::string getFullName() const = 0;
  virtual std::string getSchema() const = 0;
  virtual int getReservedValue() const = 0;  // always 0

  /// The key with which identifiers are hashed when they are masked.
  virtual void setHashKey(const char* key) = 0;

  /// What the last `validate` found, one line for each property at fault.
  virtual std::string getValidateError() const = 0;
  virtual bool validate() = 0;

  /// -1 gives the `ISnowplowObject*`, -2 the `ISnowplowJsonSerial*`, any other id null.
  virtual void* queryInterface(int id) = 0;
};

/// The face of a telemetry object that writes it. Deleting it deletes the object. Both operations
/// validate first and write everything that is set, also when they return false.
class ISnowplowJsonSerial {
 public:
  virtual ~ISnowplowJsonSerial() = default;

  /// Sets the members "schema" and "data" of `out`.
  virtual bool getJson(Json::Value& out) = 0;

  /// Appends the text that `Json::FastWriter` makes of the same value, without its line feed. This
  /// is several times as fast.
  virtual bool writeJson(std::string& out) = 0;
};

}  // namespace QuroSnowplow
