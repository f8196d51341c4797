#include "crypto/core/gzip.h"

#include <zlib.h>

#include <climits>

namespace crypto {
namespace {

constexpr int kGzipFormat = MAX_WBITS + 16;

/// Runs deflate or inflate over all bytes, or until there are more than `most`; what they return
/// last is the result.
template <class Step>
int Run(z_stream& stream, std::string_view in, std::string& out, Step step,
        size_t most = SIZE_MAX) {
  constexpr size_t kPiece = 64 * 1024;
  int result = Z_OK;
  while (result == Z_OK && out.size() <= most) {
    if (stream.avail_in == 0 && !in.empty()) {
      const std::string_view piece = in.substr(0, INT_MAX);
      stream.next_in = reinterpret_cast<Bytef*>(const_cast<char*>(piece.data()));
      stream.avail_in = uInt(piece.size());
      in.remove_prefix(piece.size());
    }
    const size_t before = out.size();
    out.resize(before + std::max(kPiece, before));
    stream.next_out = reinterpret_cast<Bytef*>(out.data() + before);
    stream.avail_out = uInt(std::min<size_t>(out.size() - before, INT_MAX));
    const uInt room = stream.avail_out;
    result = step(&stream, in.empty() ? Z_FINISH : Z_NO_FLUSH);
    out.resize(before + room - stream.avail_out);
    // A full buffer is no error: there is a new one in the next round.
    if (result == Z_BUF_ERROR && stream.avail_out == 0) result = Z_OK;
  }
  return result;
}

/// What was packed in pieces has several ends. Behind the last one there may be padding.
int InflatePieces(z_stream* stream, int flush) {
  constexpr Bytef kFirstOfGzip = 0x1f;
  int result = inflate(stream, flush);
  while (result == Z_STREAM_END && stream->avail_in > 0 && *stream->next_in == kFirstOfGzip) {
    result = inflateReset(stream);
    if (result == Z_OK) result = inflate(stream, flush);
  }
  return result;
}

}  // namespace

bool Gzip(std::string_view bytes, std::string& compressed) {
  z_stream stream{};
  constexpr int kMemoryLevel = 8;
  if (deflateInit2(&stream, Z_DEFAULT_COMPRESSION, Z_DEFLATED, kGzipFormat, kMemoryLevel,
                   Z_DEFAULT_STRATEGY) != Z_OK) {
    return false;
  }
  std::string out;
  const int result = Run(stream, bytes, out, deflate);
  deflateEnd(&stream);
  compressed = std::move(out);
  return result == Z_STREAM_END;
}

bool Gunzip(std::string_view compressed, std::string& bytes, size_t most) {
  z_stream stream{};
  if (inflateInit2(&stream, kGzipFormat) != Z_OK) return false;
  std::string out;
  const int result = Run(stream, compressed, out, InflatePieces, most);
  inflateEnd(&stream);
  bytes = std::move(out);
  return result == Z_STREAM_END && bytes.size() <= most;
}

}  // namespace crypto
