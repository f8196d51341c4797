// Key derivation after RFC 5869, with SHA-256.
#pragma once

#include <cstddef>
#include <string_view>

/// Fills `key` with `length` bytes made from the secret. False when the secret is empty.
bool HkdfSha256(std::string_view secret, std::string_view salt, std::string_view info,
                unsigned char* key, size_t length);
