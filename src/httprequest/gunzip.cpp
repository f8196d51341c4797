#include "httprequest/gunzip.h"

#include <zlib.h>

#include <algorithm>

namespace NV_webservice::httprequest {

bool Gunzip(std::string_view packed, std::string& plain) {
  constexpr int kGzipOnly = 16 + MAX_WBITS;
  constexpr size_t kLeastRoom = 4096;
  z_stream stream{};
  if (inflateInit2(&stream, kGzipOnly) != Z_OK) return false;
  stream.next_in = reinterpret_cast<Bytef*>(const_cast<char*>(packed.data()));
  stream.avail_in = uInt(packed.size());

  std::string bytes;
  int state = Z_OK;
  while (state == Z_OK) {
    const size_t length = stream.total_out;
    if (length == bytes.size()) bytes.resize(std::max({kLeastRoom, 4 * packed.size(), 2 * length}));
    stream.next_out = reinterpret_cast<Bytef*>(bytes.data() + length);
    stream.avail_out = uInt(bytes.size() - length);
    state = inflate(&stream, Z_NO_FLUSH);
  }
  bytes.resize(stream.total_out);
  inflateEnd(&stream);
  if (state != Z_STREAM_END) return false;
  plain = std::move(bytes);
  return true;
}

}  // namespace NV_webservice::httprequest
