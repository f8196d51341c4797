// What stands in place of an identifier while the user doesn't allow it to be collected.
#pragma once

#include <string>

namespace QuroSnowplow {

class MaskTypeConfig {
 public:
  MaskTypeConfig() = delete;

  struct MaskType {
    const char* name;
    const char* mask;
  };
  static constexpr MaskType s_mask_type_Info = {"id", "*xxxxxxxxxxxxxxxxxxxxxx"};

  /// The fixed mask of a type, or null when it has none.
  static const char* get_mask_type_value(const char* type);

  /// Empty for an unknown type: the caller then writes the value itself.
  static std::string get_mask_type_value2(const char* type, std::string value, std::string key);
};

}  // namespace QuroSnowplow
