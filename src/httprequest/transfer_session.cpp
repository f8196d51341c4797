// How a large transfer is described to the library that performs it.
#include "httprequest/buffer_sink.h"
#include "httprequest/curl_request.h"
#include "httprequest/http_request.h"
#include "httprequest/memory_body.h"

namespace NV_webservice::httprequest {
namespace {

using Params = commuter::commuter_session_params;

/// Flags of the library's sessions.
constexpr int32_t kOwnProxy = 0x40;  // the request chooses the way, not the library
constexpr int32_t kNoSpeedLimit = 0x80;
constexpr int32_t kExplicitRange = 0x400;
constexpr int32_t kSingleStream = 0x20;
constexpr int32_t kKeepsDataFile = 0x8000;

}  // namespace

Params CNVCUrlRequest::HandOver(int32_t flags) {
  const bool hasCipher = !m_info.formItems.empty();
  const bool downloadsToFile = m_info.downloadToFile && !m_info.localPath.empty() && !hasCipher;
  const bool downloadsRange =
      m_info.downloadToFile && m_info.localPath.empty() && m_info.rangeLength != 0;
  const bool uploadsOneFile = m_info.formParts.size() == 1 && !m_info.formParts[0].data &&
                              m_info.params.empty() && !m_info.postData && !hasCipher;

  Params params;
  params.guid = m_request.GetRequestID();
  params.speedLimit = m_info.speedLimit;
  if (!downloadsToFile && !downloadsRange && !uploadsOneFile) {
    params.kind = Params::kAsConfigured;
    params.flags = m_info.downloadToFile ? 0 : kNoSpeedLimit;
    return params;
  }

  m_handedOver = true;
  params.onHeader = [this](const char* line, size_t length) {
    return my_head_data_callback(const_cast<char*>(line), 1, length, this);
  };
  if (m_watched) {
    params.onProgress = [this](double downTotal, double down, double upTotal, double up) {
      OnProgress(this, curl_off_t(downTotal), curl_off_t(down), curl_off_t(upTotal),
                 curl_off_t(up));
    };
  }

  if (downloadsToFile) {
    params.localPath = m_info.localPath;
    params.flags = flags | kOwnProxy | kKeepsDataFile;
  } else if (downloadsRange) {
    params.flags = flags | kOwnProxy | kSingleStream | kExplicitRange;
    params.rangeOffset = m_info.rangeOffset;
    params.rangeLength = m_info.rangeLength;
    params.onBody = [this](const char* bytes, size_t length) -> size_t {
      if (!m_info.bufferSink) return 0;
      return m_info.bufferSink->OnBufferData(m_request.GetRequestID(), bytes, uint32_t(length));
    };
  } else {
    params.kind = Params::kUpload;
    params.url = m_info.url;
    params.localPath = m_info.formParts[0].path;
    params.flags = kOwnProxy;
    for (const HttpHeaderItem& header : m_info.headers) params.headerLines.push_back(header.line);
    if (!m_info.bearer.IsEmpty()) params.headerLines.push_back(BearerLine().Reveal());
    if (m_info.uploadInfo) params.uploadInfo = *m_info.uploadInfo;
    m_body = std::make_unique<MemoryBody>(m_info.noSizeLimit, false);
    params.onBody = [this](const char* bytes, size_t length) {
      return WriteToResponse(const_cast<char*>(bytes), 1, length, this);
    };
  }
  return params;
}

bool CHttpRequest::CreateTransferSession(commuter::ITransferLibrary& library,
                                         commuter::commuter_sink_t* sink, int32_t flags,
                                         const Welm::CStringT& keyText) {
  if (!m_transfer->Handle()) return false;
  Params params = m_transfer->HandOver(flags);
  params.keyText = keyText;
  if (library.create_session(sink, m_transfer->Handle(), params, this) == 0) return true;
  m_transfer->TakeBack();
  return false;
}

}  // namespace NV_webservice::httprequest
