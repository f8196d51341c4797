#include "telemetry/objects/masking.h"

#include <string_view>

#include "telemetry/snowplow_utils.h"

namespace QuroSnowplow {

const char* MaskTypeConfig::get_mask_type_value(const char* type) {
  return std::string_view(type) == s_mask_type_Info.name ? s_mask_type_Info.mask : nullptr;
}

std::string MaskTypeConfig::get_mask_type_value2(const char* type, std::string value,
                                                 std::string key) {
  if (std::string_view(type) == "hash_id") {
    ISnowplowCrypt* crypt = QuroSnowplowUtils::currentCrypt();
    return crypt && !value.empty() ? "*" + crypt->hash(value.c_str(), key.c_str()) : value;
  }
  const char* mask = get_mask_type_value(type);
  return mask ? mask : "";
}

}  // namespace QuroSnowplow
