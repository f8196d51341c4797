// A reply in memory, up to a cap.
#pragma once

#include "httprequest/body_sink.h"

namespace NV_webservice::httprequest {

class MemoryBody final : public BodySink {
 public:
  /// `gzip`: a body that came compressed is unpacked at the end.
  MemoryBody(bool noSizeLimit, bool gzip, std::string room = {})
      : m_noSizeLimit(noSizeLimit), m_gzip(gzip), m_bytes(std::move(room)) {
    m_bytes.clear();
  }

  bool Restart(int32_t status) override;
  bool Write(const char* bytes, size_t length) override;
  bool IsSlowToFinish(const BodyEnd& end) const override;
  void Finish(const BodyEnd& end, HttpReply& reply) override;

 private:
  const bool m_noSizeLimit;
  const bool m_gzip;
  std::string m_bytes;
};

}  // namespace NV_webservice::httprequest
