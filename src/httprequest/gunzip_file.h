// Unpacks a file in its place.
#pragma once

#include <string>

namespace NV_webservice::httprequest {

/// False, and the file stays packed, when it is damaged or there is no room.
bool GunzipFile(const std::string& path);

}  // namespace NV_webservice::httprequest
