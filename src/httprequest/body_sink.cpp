#include "httprequest/body_sink.h"

#include <curl/curl.h>

#include "httprequest/file_body.h"
#include "httprequest/memory_body.h"
#include "httprequest/request_info.h"

namespace NV_webservice::httprequest {

void DropBody(HttpReply& reply) {
  std::string().swap(reply.body);
  reply.status = kBrokenOff;
  reply.curlCode = CURLE_WRITE_ERROR;
}

std::unique_ptr<BodySink> MakeBodySink(const HttpRequestInfo& info, std::string room) {
  if (!info.downloadToFile) {
    return std::make_unique<MemoryBody>(info.noSizeLimit, info.response.gzip != 0, std::move(room));
  }
  if (info.formItems.empty()) return std::make_unique<FileBody>(info);
  return std::make_unique<DecryptedFileBody>(info);
}

}  // namespace NV_webservice::httprequest
