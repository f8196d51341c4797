// How a large transfer is described to the library that performs it.
#include "httprequest/buffer_sink.h"
#include "httprequest/curl_request.h"
#include "httprequest/growing_file.h"
#include "httprequest/http_request.h"
#include "httprequest/memory_body.h"

namespace NV_webservice::httprequest {
namespace {

using namespace commuter;
using Params = commuter_session_params;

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
  if (m_watched) {
    params.onProgress = [this](int64_t total, int64_t now) { NoteProgress(total, now); };
  }

  if (downloadsToFile) {
    params.localPath = m_info.localPath;
    params.flags = flags | kOwnProxy;
    params.needsReply = m_info.response.gzip || m_info.response.extensionFromContentType;
    params.onWhole = [this](const std::string& dataFile) {
      return PutInPlace(dataFile, m_info.localPath, m_info, DescribeEnd(), m_reply);
    };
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
    if (m_info.uploadInfo) params.uploadInfo = *m_info.uploadInfo;
    m_body = std::make_unique<MemoryBody>(m_info.noSizeLimit, false);
    params.onBody = [this](const char* bytes, size_t length) {
      return WriteToResponse(const_cast<char*>(bytes), 1, length, this);
    };
  }
  return params;
}

void CNVCUrlRequest::TakeBack() {
  m_atLibrary = m_handedOver = m_tellsOfFile = false;
  m_stopRetrying = false;
  ReleaseHandle();  // the library has set it up for itself
}

void CNVCUrlRequest::AddHeaderLines(const std::vector<std::string>& lines) {
  for (const std::string& line : lines) {
    if (curl_slist* longer = curl_slist_append(m_headers.get(), line.c_str())) {
      m_headers.release();
      m_headers.reset(longer);
    }
  }
  curl_easy_setopt(m_handle.get(), CURLOPT_HTTPHEADER, m_headers.get());
}

void CNVCUrlRequest::JoinAsSecondStream(const CNVCUrlRequest& first) {
  m_firstStream = &first;
  m_proxies = first.m_proxies;
  m_atLibrary = m_handedOver = true;
}

std::unique_ptr<CHttpRequest> CHttpRequest::MakeSecondStream() const {
  std::unique_ptr<CHttpRequest> stream = Clone();
  stream->m_info.cloneCount = m_info.cloneCount;  // nothing is sent again
  stream->SetProgressSink(nullptr);
  stream->m_transfer->JoinAsSecondStream(*m_transfer);
  return stream;
}

bool CHttpRequest::CreateTransferSession(commuter::ITransferLibrary& library,
                                         commuter::commuter_sink_t* sink, int32_t flags,
                                         const Welm::CStringT& keyText) {
  if (!m_transfer->Handle()) return false;
  Params params = m_transfer->HandOver(flags);
  params.keyText = keyText;
  m_transfer->Lend();
  if (library.create_session(sink, m_transfer->Handle(), params, this) == 0) return true;
  m_transfer->TakeBack();
  return false;
}

}  // namespace NV_webservice::httprequest

int32_t commuter::CurlCodeOf(int32_t result) {
  if (result > 100) return CURLE_OK;
  if (result >= 0) return result;
  if (result == kNotWritten) return CURLE_WRITE_ERROR;
  const bool isOfSource = result == kSourceUnreadable || result == kSourceBroken;
  return isOfSource ? CURLE_READ_ERROR : CURLE_FAILED_INIT;
}
