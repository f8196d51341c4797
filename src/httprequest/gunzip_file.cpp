#include "httprequest/gunzip_file.h"

#include <fcntl.h>
#include <zlib.h>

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
      if (m_stream.avail_in == 0) {
        const ssize_t length = packed.Read(in.data(), in.size());
        if (length <= 0) return false;
        m_stream.next_in = reinterpret_cast<Bytef*>(in.data());
        m_stream.avail_in = uInt(length);
      }
      m_stream.next_out = reinterpret_cast<Bytef*>(out.data());
      m_stream.avail_out = uInt(out.size());
      state = inflate(&m_stream, Z_NO_FLUSH);
      if (!plain.Write({out.data(), out.size() - m_stream.avail_out})) return false;
    }
    return state == Z_STREAM_END;
  }

 private:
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
