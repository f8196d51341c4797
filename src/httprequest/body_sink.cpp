#include "httprequest/body_sink.h"

#include "httprequest/file_body.h"
#include "httprequest/memory_body.h"
#include "httprequest/request_info.h"

namespace NV_webservice::httprequest {

std::unique_ptr<BodySink> MakeBodySink(const HttpRequestInfo& info) {
  if (!info.downloadToFile) {
    return std::make_unique<MemoryBody>(info.noSizeLimit, info.response.gzip != 0);
  }
  if (info.formItems.empty()) return std::make_unique<FileBody>(info);
  return std::make_unique<DecryptedFileBody>(info);
}

}  // namespace NV_webservice::httprequest
