// Messages that the host sends to its modules by name. Their fields travel as one JSON object.
#pragma once

#include <cstdint>
#include <initializer_list>
#include <string>

#include "platform/json.h"
#include "platform/text.h"

namespace Welm {

class BusMessage {
 public:
  BusMessage(const char* name, int id) : m_name(name), m_id(id) {}

  const char* GetName() const { return m_name; }
  int GetId() const { return m_id; }

  /// The body with these fields; another id than the message's own can be given.
  std::string MakeMessage(int id = -1) const;
  /// False for a missing body, and for one that lacks a field or has another type in its place.
  bool ParseMessage(const std::string* body);

 protected:
  void AddField(const char* name, uint32_t& value) { m_fields.push_back({name, &value, nullptr}); }
  void AddField(const char* name, CStringT& value) { m_fields.push_back({name, nullptr, &value}); }
  BusMessage(const BusMessage&) = delete;  // the fields point into the object

 private:
  struct Field {
    const char* name;
    uint32_t* number;
    CStringT* text;
  };
  const char* m_name;
  int m_id;
  std::vector<Field> m_fields;
};

}  // namespace Welm
