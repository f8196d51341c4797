#include "httprequest/gunzip_file.h"

#include <fcntl.h>
#include <zlib.h>

#include <algorithm>

#include "platform/files.h"

namespace NV_webservice::httprequest {
namespace {

constexpr size_t kBlock = 131'072;
constexpr int kGzipFormat = MAX_WBITS + 16;

class Unpacker {
 public:
  Unpacker() { m_ready = inflateInit2(&m_stream, kGzipFormat) == Z_OK; }
  ~Unpacker() { inflateEnd(&m_stream); }
  Unpacker(const Unpacker&) = delete;

  bool Run(Welm::File& packed, Welm::FileReplacement& plain) {
    std::string in(kBlock, 0), out(kBlock, 0);
    int state = m_ready ? Z_OK : Z_MEM_ERROR;
    while (state == Z_OK) {
      if (Fill(packed, in) <= 0) return false;
      m_stream.next_out = reinterpret_cast<Bytef*>(out.data());
      m_stream.avail_out = uInt(out.size());
      state = inflate(&m_stream, Z_NO_FLUSH);
      if (!plain.Write({out.data(), out.size() - m_stream.avail_out})) return false;
      if (state != Z_STREAM_END) continue;
      // What was packed in pieces has several ends. Behind the last one there may be padding.
      constexpr Bytef kFirstOfGzip = 0x1f;
      const ssize_t more = Fill(packed, in);
      if (more < 0) return false;
      if (more > 0 && *m_stream.next_in == kFirstOfGzip) state = inflateReset(&m_stream);
    }
    return state == Z_STREAM_END;
  }

 private:
  /// How many bytes wait to be unpacked; 0 at the end of the file, -1 when it can't be read.
  ssize_t Fill(Welm::File& packed, std::string& in) {
    if (m_stream.avail_in > 0) return ssize_t(m_stream.avail_in);
    const ssize_t length = packed.Read(in.data(), in.size());
    m_stream.next_in = reinterpret_cast<Bytef*>(in.data());
    m_stream.avail_in = uInt(std::max<ssize_t>(length, 0));
    return length;
  }

  z_stream m_stream{};
  bool m_ready;
};

}  // namespace

bool GunzipFile(const std::string& path) {
  Welm::File packed(path, O_RDONLY);
  Welm::FileReplacement plain(path, 0666);
  return packed && plain && Unpacker().Run(packed, plain) && plain.Finish();
}

}  // namespace NV_webservice::httprequest
