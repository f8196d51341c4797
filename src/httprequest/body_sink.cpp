#include "httprequest/body_sink.h"

#include "httprequest/memory_body.h"
#include "httprequest/request_info.h"

namespace NV_webservice::httprequest {

std::unique_ptr<BodySink> MakeBodySink(const HttpRequestInfo& info, const Welm::CStringT&) {
  return std::make_unique<MemoryBody>(info.noSizeLimit, info.response.gzip != 0);
}

}  // namespace NV_webservice::httprequest
