// The names behind the numbers of monitor-log items. Those who read the collected logs know them,
// so odd spellings stay. A number without a name gives an empty one.
#pragma once

#include <cstdint>
#include <string_view>

namespace NV_webservice {

std::string_view ClientTypeName(int32_t number);
std::string_view EventLocationName(int32_t number);
std::string_view EventName(int32_t number);
std::string_view SubEventName(int32_t number);

/// What a value is called in the text of an item.
std::string_view ValueKeyName(int32_t key);
/// The field of the tracker protocol that a telemetry value fills.
std::string_view TrackerFieldName(int32_t key);

}  // namespace NV_webservice
