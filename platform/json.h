// JSON that comes from outside: one guarded parse and one verb to read members.
//
//   Json::Value json;
//   if (!Welm::ParseJson(body, json)) return false;
//   Welm::Take(json, {{"status", r.status}, {"errorMessage", r.errorMessage}});
#pragma once

#include <json/value.h>

#include <cstdint>
#include <initializer_list>
#include <string_view>
#include <utility>
#include <vector>

#include "platform/text.h"

namespace Welm {

/// False, and `json` unchanged, for a text that is no JSON or is nested too deeply.
bool ParseJson(std::string_view text, Json::Value& json);

/// On one line, without a line feed at the end; bytes beyond ASCII stay as they are.
std::string WriteJson(const Json::Value& json);
/// Behind what `json` holds; with a point or an exponent, so that it is read as a real number
/// again.
void AppendNumber(std::string& json, double number);

/// Null when it is absent, and when `json` is no object.
const Json::Value& Member(const Json::Value& json, const char* name);
/// The value itself, or an empty list when it is none.
const Json::Value& ListOf(const Json::Value& json);
/// Texts, numbers and truth values as a text; empty for anything else.
CStringT TextOf(const Json::Value& json);

/// Each reads a value of its own type and leaves the target alone for any other.
void ReadJson(const Json::Value& json, std::string& target);
void ReadJson(const Json::Value& json, CSensitiveStringT& target);
void ReadJson(const Json::Value& json, bool& target);
void ReadJson(const Json::Value& json, int32_t& target);
void ReadJson(const Json::Value& json, uint32_t& target);
void ReadJson(const Json::Value& json, int64_t& target);
void ReadJson(const Json::Value& json, uint64_t& target);
void ReadJson(const Json::Value& json, double& target);
inline void ReadJson(const Json::Value& json, Json::Value& target) {
  target = json;
}

/// Appends the elements that have the right type.
template <class T>
void ReadJson(const Json::Value& json, std::vector<T>& target) {
  if (!json.isArray()) return;
  for (const Json::Value& element : json) {
    if constexpr (std::is_base_of_v<std::string, T>) {
      if (!element.isString()) continue;
    }
    T item{};
    ReadJson(element, item);
    target.push_back(std::move(item));
  }
}

/// A member's name and the variable that takes its value.
class JsonTarget {
 public:
  template <class T>
  JsonTarget(const char* name, T& target)
      : m_name(name),
        m_target(&target),
        m_read([](const Json::Value& json, void* to) { ReadJson(json, *static_cast<T*>(to)); }) {}

  void TakeFrom(const Json::Value& json) const;

 private:
  const char* m_name;
  void* m_target;
  void (*m_read)(const Json::Value&, void*);
};

/// Reads members of an object. One that is absent or of another type leaves its target alone.
inline void Take(const Json::Value& json, std::initializer_list<JsonTarget> members) {
  if (!json.isObject()) return;
  for (const JsonTarget& member : members) member.TakeFrom(json);
}

/// The way back: an object with these members.
inline Json::Value ObjectOf(std::initializer_list<std::pair<const char*, Json::Value>> members) {
  Json::Value object(Json::objectValue);
  for (const auto& [name, value] : members) object[name] = value;
  return object;
}
/// The same for a list; one without elements is a list, too.
template <class Elements>
Json::Value ArrayOf(const Elements& elements) {
  Json::Value array(Json::arrayValue);
  for (const auto& element : elements) array.append(element);
  return array;
}

}  // namespace Welm
