// What transfers hold in place of the host's own objects, which may go before the transfers end.
#pragma once

#include <memory>

#include "downloading_progress.h"
#include "file_service/file_service_api.h"
#include "httprequest/buffer_sink.h"

/// Progress of a transfer, for as long as its host listens. It belongs to the requests that tell
/// it.
struct ProgressLink : IQPAdvDownloadingProgress, std::enable_shared_from_this<ProgressLink> {
  IQPAdvDownloadingProgress* target = nullptr;

  int32_t OnProgress(const Welm::CStringT& requestId, double total, double now) override {
    return target ? target->OnProgress(requestId, total, now) : 0;
  }
  int32_t OnPartProgress(const Welm::CStringT& requestId, double total, double now) override {
    return target ? target->OnPartProgress(requestId, total, now) : 0;
  }
  int32_t ShouldStop() override { return target ? target->ShouldStop() : 0; }
};

/// The bytes of a download into memory. When nobody listens any more, they are dropped.
struct CFileServiceSinkDelegate : NV_webservice::httprequest::IBufferSink {
  explicit CFileServiceSinkDelegate(IQuroFileServiceSink* sink) : target(sink) {}
  IQuroFileServiceSink* target;

  void OnBufferTotalSize(const Welm::CStringT& requestId, uint64_t total) override {
    if (target) target->OnBufferTotalSize(requestId, total);
  }
  uint32_t OnBufferData(const Welm::CStringT& requestId, const char* data,
                        uint32_t length) override {
    return target ? target->OnBufferData(requestId, data, length) : length;
  }
};
