// Texts for messages. Whoever reads a message refuses all of it for a single text that isn't UTF-8.
#pragma once

#include <string>
#include <string_view>

/// Each text on its way into a message passes here. One that is UTF-8 stays as it is; in others
/// each byte that belongs to no character becomes U+FFFD.
std::string Utf8(std::string_view text);
