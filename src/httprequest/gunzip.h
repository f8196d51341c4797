// Unpacks what a server sent compressed.
#pragma once

#include <string>
#include <string_view>

namespace NV_webservice::httprequest {

/// False, and `plain` unchanged, for bytes that are no whole gzip file.
bool Gunzip(std::string_view packed, std::string& plain);

}  // namespace NV_webservice::httprequest
