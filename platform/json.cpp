#include "platform/json.h"

#include <cstring>

namespace Welm {
const Json::Value& Member(const Json::Value& json, const char* name) {
  const Json::Value* const value = json.isObject() ? json.find(name, name + strlen(name)) : nullptr;
  return value ? *value : Json::Value::nullSingleton();
}

const Json::Value& ListOf(const Json::Value& json) {
  return json.isArray() ? json : Json::Value::nullSingleton();
}

CStringT TextOf(const Json::Value& json) {
  return json.isArray() || json.isObject() ? CStringT() : CStringT(json.asString());
}

void ReadJson(const Json::Value& json, std::string& target) {
  if (json.isString()) target = json.asString();
}
void ReadJson(const Json::Value& json, CSensitiveStringT& target) {
  if (json.isString()) target = json.asString();
}
void ReadJson(const Json::Value& json, bool& target) {
  if (json.isBool()) target = json.asBool();
}
void ReadJson(const Json::Value& json, int32_t& target) {
  if (json.isInt()) target = json.asInt();
}
void ReadJson(const Json::Value& json, uint32_t& target) {
  if (json.isUInt()) target = json.asUInt();
}
void ReadJson(const Json::Value& json, int64_t& target) {
  if (json.isInt64()) target = json.asInt64();
}
void ReadJson(const Json::Value& json, uint64_t& target) {
  if (json.isUInt64()) target = json.asUInt64();
}
void ReadJson(const Json::Value& json, double& target) {
  if (json.isNumeric()) target = json.asDouble();
}

void JsonTarget::TakeFrom(const Json::Value& json) const {
  if (const Json::Value* value = json.find(m_name, m_name + strlen(m_name))) {
    m_read(*value, m_target);
  }
}

}  // namespace Welm
