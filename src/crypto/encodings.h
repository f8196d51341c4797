// Bytes as text that travels safely: Base64, Base64url and URL escaping. ToHex stands beside the
// hashes, which it is for.
#pragma once

#include <string_view>

#include "platform/text.h"

namespace crypto {

/// The standard alphabet with "=" at the end and no line breaks.
Welm::CStringT ToBase64(std::string_view bytes);
/// False for what is no Base64; `bytes` is then left alone. Blanks around the text don't matter.
bool FromBase64(std::string_view text, std::string& bytes);
/// Leaves the zero bytes that "=" stands for at the end; `padding` is their count.
bool FromPaddedBase64(std::string_view text, std::string& bytes, size_t& padding);

/// The same with "-" and "_" in place of "+" and "/", and without "=".
Welm::CStringT ToBase64Url(std::string_view bytes);
bool FromBase64Url(std::string_view text, std::string& bytes);

/// Keeps letters, digits and "-._~"; every other byte becomes "%" and two upper-case digits.
Welm::CStringT UrlEscape(std::string_view text);
/// The text ends at its first zero byte. With `plusAsSpace` an escaped "+" is a space as well.
bool UrlUnescape(std::string_view escaped, std::string& text, bool plusAsSpace = false);

/// Hides a text from a glance: the result has the same length and no zero byte. Not for secrets.
/// A text with a zero byte in it can't be hidden. Applied again, it gives the text back.
bool HideLocalText(std::string_view text, std::string& hidden);

}  // namespace crypto
