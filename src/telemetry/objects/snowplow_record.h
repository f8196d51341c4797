// The state of a telemetry object and all its rules. The classes only name their properties.
#pragma once

#include <string>
#include <vector>

#include "telemetry/objects/object_schema.h"

namespace QuroSnowplow {

/// A slot is the position of a property in the schema.
class SnowplowRecord {
 public:
  explicit SnowplowRecord(const ObjectSchema& schema);

  void SetNull(int slot);
  /// A text, a number or a truth value.
  template <class Value>
  void SetValue(int slot, const Value& value) {
    Store(slot, QLogValue(value));
  }
  void Append(int slot, const std::string& element);

  /// Sets an enumerated text by its number. The number behind the last text of an optional property
  /// means null; any other number without a text unsets the property.
  void SetNumber(int slot, int number);

  /// The last number given to `SetNumber`.
  int Number(int slot) const { return m_slots[slot].number; }
  const std::string& Text(int slot) const { return *m_slots[slot].value.get<std::string>(); }
  long long Integer(int slot) const { return *m_slots[slot].value.get<long long>(); }
  bool Boolean(int slot) const { return *m_slots[slot].value.get<bool>(); }
  const QLogValue& List(int slot) const { return m_slots[slot].value; }

  int queryPropertyType(const std::string& name) const;
  bool queryPropertyValue(const std::string& name, QLogValue& out) const;
  bool queryPropertyValue(const std::string& name, std::vector<std::string>& out) const;

  /// Once the number of event_name has made the event required, it stays so.
  bool IsRequiredEvent();

  void SetHashKey(const char* key) { m_hashKey = key ? key : ""; }

  /// Adds a line for each property at fault, and returns whether there was none.
  bool Validate();
  void ClearErrors() { m_errors.clear(); }
  std::string Errors() const;

  void Write(Json::Value& out);
  void Write(std::string& out);

  /// The same in the envelope in which the collector takes events.
  void WriteEvent(Json::Value& out);
  void WriteEvent(std::string& out);

  const ObjectSchema& schema() const { return m_schema; }

 private:
  struct Slot {
    bool set = false;
    bool null = false;
    int number = 0;
    QLogValue value;
  };

  void Store(int slot, QLogValue value);

  std::string Fault(int slot) const;

  template <class Output>
  void WriteData(Output& out);
  template <class Output>
  void WriteList(Output& out, const char* mask, const QLogValue::Elements& elements) const;
  template <class Output>
  void WriteText(Output& out, const char* mask, const std::string& text) const;

  const ObjectSchema& m_schema;
  std::vector<Slot> m_slots;
  std::vector<std::string> m_errors;
  std::string m_hashKey;
};

}  // namespace QuroSnowplow
