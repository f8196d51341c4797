// The options in a server's reply: keys and texts, of which a reader wants a few.
//
//   Take(reply.keyvaloptions54(), {{"external_url", r.m_externalUrl}, {"login_options",
//   r.m_options}});
#pragma once

#include <google/protobuf/repeated_ptr_field.h>

#include <initializer_list>
#include <string_view>

#include "platform/text.h"

namespace com::norvane::webapp::proto {
class KeyValOption;
}
using KeyValOptions = google::protobuf::RepeatedPtrField<com::norvane::webapp::proto::KeyValOption>;

/// Each puts the text of an option into a variable of its own type.
inline void ReadOption(const std::string& value, std::string& target) {
  target = value;
}
inline void ReadOption(const std::string& value, Welm::CSensitiveStringT& target) {
  target = value;
}
void ReadOption(const std::string& value, int32_t& target);
void ReadOption(const std::string& value, uint32_t& target);

/// A key and the variable that takes its value.
class OptionTarget {
 public:
  template <class T>
  OptionTarget(std::string_view key, T& target)
      : m_key(key), m_target(&target), m_read([](const std::string& value, void* to) {
          ReadOption(value, *static_cast<T*>(to));
        }) {}

  std::string_view Key() const { return m_key; }
  void Read(const std::string& value) const { m_read(value, m_target); }

 private:
  std::string_view m_key;
  void* m_target;
  void (*m_read)(const std::string&, void*);
};

/// An option without a value counts as absent, and leaves its target alone. Of several with one
/// key the last one counts.
void Take(const KeyValOptions& options, std::initializer_list<OptionTarget> wanted);

/// The value of the first one with that key; null when there is none, or when it has no value.
const std::string* FindOption(const KeyValOptions& options, std::string_view key);
