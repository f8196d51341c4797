// Header lines as a server sent them. Names match without regard to case.
#pragma once

#include <cstdint>
#include <span>
#include <string_view>
#include <vector>

#include "platform/text.h"

namespace NV_webservice::httprequest {

/// Without blanks, tabs and line ends at both ends.
std::string_view Trimmed(std::string_view text);

/// The code of "HTTP/1.1 200 OK"; 0 for any other line.
int32_t StatusOf(std::string_view line);

/// Whether the name is one of these, in any case.
bool IsOneOf(std::string_view name, std::span<const std::string_view> names);

/// Whether servers of others may get the header of this line. Most headers may tell who asks.
bool IsForAnybody(std::string_view line);

/// "Name: value" into its parts, trimmed. False for a line without ":".
bool SplitHeader(std::string_view line, std::string_view& name, std::string_view& value);

/// The value of the first one of that name; empty when there is none. It points into the lines.
std::string_view FindHeader(const std::vector<Welm::CStringT>& lines, std::string_view name);
/// False when there is none.
bool FindHeader(const std::vector<Welm::CStringT>& lines, std::string_view name,
                Welm::CStringT& value);
std::vector<Welm::CStringT> FindHeaders(const std::vector<Welm::CStringT>& lines,
                                        std::string_view name);

}  // namespace NV_webservice::httprequest
