// The two forms in which a telemetry object is written: a JSON value, and its text.
#pragma once

#include <json/value.h>

#include <string>

namespace QuroSnowplow {

/// Members of a JSON object, or elements of an array.
class ValueOutput {
 public:
  explicit ValueOutput(Json::Value& target) : m_target(target) {}

  void Key(const std::string&, const char* name) { m_member = &m_target[name]; }

  void Null() { Put(Json::Value()); }
  void Text(const char* text) { Put(text); }
  void Boolean(bool value) { Put(value); }
  void Integer(long long value) { Put(Json::Int64(value)); }
  void Real(double value) { Put(value); }

  void BeginList() { m_isList = true; }
  void EndList() { m_isList = false; }

 private:
  void Put(Json::Value value) {
    if (m_isList)
      m_member->append(std::move(value));
    else
      *m_member = std::move(value);
  }

  Json::Value& m_target;
  Json::Value* m_member = nullptr;
  bool m_isList = false;
};

/// The same, byte for byte as `Json::FastWriter` writes it.
class TextOutput {
 public:
  explicit TextOutput(std::string& target) : m_target(target) {}

  void Key(const std::string& quoted, const char*) {
    Separate();
    m_target += quoted;
    m_needsComma = false;
  }

  void Null();
  void Text(const char* text);
  void Boolean(bool value);
  void Integer(long long value);
  void Real(double value);

  void BeginList();
  void EndList();

 private:
  void Separate() {
    if (m_needsComma) m_target += ',';
    m_needsComma = true;
  }

  std::string& m_target;
  bool m_needsComma = false;
};

}  // namespace QuroSnowplow
