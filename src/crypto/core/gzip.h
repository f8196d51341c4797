#pragma once

#include <cstdint>
#include <string>
#include <string_view>

namespace crypto {

bool Gzip(std::string_view bytes, std::string& compressed);

/// Of what comes from outside; a few bytes can stand for gigabytes.
constexpr size_t kMostUnpacked = 64 * 1024 * 1024;

/// False when anything is wrong with the compressed bytes, when their end is missing, and when
/// there are more than `most`: then it gives up soon, and `bytes` is longer than that.
bool Gunzip(std::string_view compressed, std::string& bytes, size_t most = kMostUnpacked);

}  // namespace crypto
