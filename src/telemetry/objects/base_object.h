// The upper half of every telemetry class: `I` is the interface that the host sees.
#pragma once

#include <string>
#include <vector>

#include "telemetry/objects/snowplow_record.h"

namespace QuroSnowplow {

/// The collector takes events in an envelope, and entities without one.
enum ObjectKind { kEntity, kEvent };

template <class I, ObjectKind kind>
class BaseObject : public I, public ISnowplowJsonSerial {
 public:
  explicit BaseObject(const ObjectSchema& schema) : m_record(schema) {}

  ISnowplowObject* set_when_collection_toggle_off_action(
      e_QuroSnowplowObject_when_collection_toggle_off_action value) override {
    m_record.SetNumber(kToggle, value);
    return this;
  }
  ISnowplowObject* set_when_collection_toggle_off_action(const std::string& value) override {
    return Set(kToggle, value);
  }
  int get_when_collection_toggle_off_action() const override { return m_record.Number(kToggle); }

  ISnowplowObject* set_sampling_config_version(const std::string& value) override {
    return Set(kSamplingConfigVersion, value);
  }
  const std::string& get_sampling_config_version() const override {
    return m_record.Text(kSamplingConfigVersion);
  }

  ISnowplowObject* set_sampling_rate(double value) override { return Set(kSamplingRate, value); }
  ISnowplowObject* set_sampling_rate(int value) override { return Set(kSamplingRate, value); }
  ISnowplowObject* set_sampling_rate(long long value) override { return Set(kSamplingRate, value); }

  ISnowplowObject* set_is_required_event(bool value) override {
    return Set(kIsRequiredEvent, value);
  }
  bool get_is_required_event() override { return m_record.IsRequiredEvent(); }

  ISnowplowObject* set_data_collection_flag(double value) override {
    return Set(kDataCollectionFlag, value);
  }
  ISnowplowObject* set_data_collection_flag(int value) override {
    return Set(kDataCollectionFlag, value);
  }
  ISnowplowObject* set_data_collection_flag(long long value) override {
    return Set(kDataCollectionFlag, value);
  }

  int queryPropertyType(const std::string& name) const override {
    return m_record.queryPropertyType(name);
  }
  bool queryPropertyValue(const std::string& name, QLogValue& out) const override {
    return m_record.queryPropertyValue(name, out);
  }
  bool queryPropertyValue(const std::string& name, std::vector<std::string>& out) const override {
    return m_record.queryPropertyValue(name, out);
  }

  std::string getFullName() const override { return m_record.schema().fullName(); }
  std::string getSchema() const override { return m_record.schema().uri(); }
  int getReservedValue() const override { return 0; }

  void setHashKey(const char* key) override { m_record.SetHashKey(key); }

  std::string getValidateError() const override { return m_record.Errors(); }
  bool validate() override {
    m_record.ClearErrors();
    return m_record.Validate();
  }

  bool getJson(Json::Value& out) override { return Write(out); }
  bool writeJson(std::string& out) override { return Write(out); }

  void* queryInterface(int id) override {
    if (id == -1) return static_cast<ISnowplowObject*>(this);
    if (id == -2) return static_cast<ISnowplowJsonSerial*>(this);
    return nullptr;
  }

 protected:
  SnowplowRecord m_record;

 private:
  template <class Value>
  ISnowplowObject* Set(int slot, const Value& value) {
    m_record.SetValue(slot, value);
    return this;
  }

  template <class Output>
  bool Write(Output& out) {
    const bool valid = validate();
    if constexpr (kind == kEvent) {
      m_record.WriteEvent(out);
    } else {
      m_record.Write(out);
    }
    return valid;
  }
};

}  // namespace QuroSnowplow
