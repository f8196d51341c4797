// Results in buffers that go to the host, which gives them back to FreeBuffer.
#pragma once

#include <cstring>
#include <string_view>

namespace crypto {

/// `capacity` is at least the length of the bytes; what they leave free is 0.
inline void HandOut(std::string_view bytes, size_t capacity, char*& buffer, size_t& length) {
  buffer = new char[capacity]();
  memcpy(buffer, bytes.data(), bytes.size());
  length = bytes.size();
}

/// Null counts as no bytes at all.
inline std::string_view View(const char* bytes, size_t length) {
  return bytes ? std::string_view(bytes, length) : std::string_view();
}

}  // namespace crypto
