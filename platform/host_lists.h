// Lists of hosts that need no proxy.
#pragma once

#include <string>
#include <string_view>

/// Whether the host is an IPv4 address that an entry matches: "10.0.0.0/8" or "10.0.0.0/255.0.0.0".
bool ipv4_match_mask_list(const std::string& host, std::string_view list, char separator = ';');

/// Whether an entry matches the host as a shell pattern ("*.example"), upper and lower case alike.
bool regex_match_pattern_list(const std::string& host, std::string_view list, char separator = ';');
