#include "platform/bus_message.h"

namespace Welm {

std::string BusMessage::MakeMessage(int id) const {
  Json::Value json(Json::objectValue);
  json["id"] = id == -1 ? m_id : id;
  for (const Field& field : m_fields) {
    json["fields"][field.name] =
        field.number ? Json::Value(*field.number) : Json::Value(std::string(*field.text));
  }
  return WriteJson(json);
}

bool BusMessage::ParseMessage(const std::string* body) {
  Json::Value json;
  if (!body || !ParseJson(*body, json) || !json.isObject()) return false;
  const Json::Value& values = json["fields"];
  if (!values.isObject() && !values.isNull()) return false;
  for (const Field& field : m_fields) {
    const Json::Value& value = values[field.name];
    if (field.number ? !value.isUInt() : !value.isString()) return false;
    if (field.number) Take(values, {{field.name, *field.number}});
    if (field.text) Take(values, {{field.name, *field.text}});
  }
  return true;
}

}  // namespace Welm
