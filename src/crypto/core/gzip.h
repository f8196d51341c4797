#pragma once

#include <string>
#include <string_view>

namespace crypto {

bool Gzip(std::string_view bytes, std::string& compressed);

/// False when anything is wrong with the compressed bytes, or when their end is missing.
bool Gunzip(std::string_view compressed, std::string& bytes);

}  // namespace crypto
