#include "areas/file_service/service.h"
#include "platform/files.h"
#include "platform/numbers.h"
#include "platform/perf.h"
#include "platform/quarantine.h"
#include "qNet/url_request_client.h"
#include "result_codes.h"

using Request = CQuroFileService::CHttpRequest;
using Sink = IQuroFileServiceSink;
using Text = Welm::CStringT;

namespace {

constexpr int32_t kDiskFailed = 5060, kNotFound = 5061, kForbidden = 5062, kUpstreamFailed = 5063;

struct Row {
  int32_t chat, phone;
  void (CQuroFileService::*read)(Request&, bool failed);
};

/// In the order of FileCall.
constexpr Row kCalls[] = {
    {81, 324, &CQuroFileService::RequestDoneFor_MMUploadFile},
    {77, 77, &CQuroFileService::RequestDoneFor_MMUploadFile3rdParty},
    {82, 325, &CQuroFileService::RequestDoneFor_MMDownloadFile},
    {83, 326, &CQuroFileService::RequestDoneFor_MMDownloadFile},  // a preview
    {82, 82, &CQuroFileService::RequestDoneFor_MMDownloadFile},   // from a link
    {87, 327, &CQuroFileService::RequestDoneFor_MMDeleteFile},
    {97, 320, &CQuroFileService::RequestDoneFor_MMUploadAttachment},
    {98, 321, &CQuroFileService::RequestDoneFor_MMDownloadAttachment},
    {99, 322, &CQuroFileService::RequestDoneFor_MMUpdateFile},
    {317, 317, &CQuroFileService::RequestDoneFor_MMDownloadToBuffer},
    {414, 323, &CQuroFileService::RequestDoneFor_MMGetPublicDownloadLink},
};

bool IsPreview(const Request& request) {
  return request.m_type == TypeOf(FileCall::kPreview, false) ||
         request.m_type == TypeOf(FileCall::kPreview, true);
}

/// How much the host learns of a refusal. Each call tells what the ones before it tell, too.
enum class Detail { kCode, kStatus, kServerErrors, kEveryError };

struct Outcome {
  int32_t result = 0;
  int64_t upstreamError = 0;
};

/// A number in a header of the reply; nothing without the header.
std::optional<int64_t> NumberIn(const Request& request, const char* header) {
  Text text;
  int64_t number = 0;
  if (!request.GetResponseHeader(header, text)) return std::nullopt;
  Welm::ReadNumber(text, number);
  return number;
}

Outcome RefusalOf(const Request& request, Detail detail) {
  constexpr int64_t kNoAccess = 3005, kNoFile = 3006, kStorageFailed = 4004, kGone = 30005;
  const int32_t status = request.GetHttpStatus();
  const int64_t error = NumberIn(request, "x-unified-error").value_or(0);
  const auto upstream = NumberIn(request, "x-unified-upstream-error");
  const bool tellsAll = detail == Detail::kEveryError;
  if (detail >= Detail::kStatus && status == 404) {
    if (tellsAll && error == kNoFile && upstream == kGone) return {kUpstreamFailed, kGone};
    return {kNotFound};
  }
  if (detail >= Detail::kStatus && status == 403) {
    if (!tellsAll || error != kNoAccess || !upstream) return {kForbidden};
    return {*upstream == kGone ? kUpstreamFailed : kForbidden, *upstream};
  }
  if (detail >= Detail::kServerErrors && (status == 500 || status == 502) &&
      error == kStorageFailed) {
    return {kUpstreamFailed, upstream.value_or(0)};
  }
  return {int32_t(request.GetErrorCode())};
}

/// The server had the file, whether all of it came or not.
bool WasFound(const Request& request) {
  return request.GetErrorCode() % 1000 == 200;  // the reply's own status
}

Outcome OutcomeOfDownload(const Request& request, bool failed, Detail detail) {
  constexpr int32_t kWriteError = 23;
  if (failed) return {ResultCode::kNoReply};
  if (!WasFound(request)) return RefusalOf(request, detail);
  if (request.GetHttpStatus() != 200) {
    return {request.GetCurlCode() == kWriteError ? kDiskFailed : int32_t(request.GetErrorCode())};
  }
  Welm::SetQuarantineAttribute(request.GetDownloadFilePath());
  return {};
}

bool IsStored(const Request& request) {
  return request.GetHttpStatus() == 200 || request.GetHttpStatus() == 201;
}

int32_t ResultOfUpload(const Request& request, bool failed) {
  if (failed) return ResultCode::kNoReply;
  return IsStored(request) ? 0 : int32_t(request.GetErrorCode());
}

Text BodyOf(const Request& request) {
  return {request.GetResponseData(), request.GetResponseDataSize()};
}

Text HeaderOf(const Request& request, const char* name) {
  Text value;
  request.GetResponseHeader(name, value);
  return value;
}

}  // namespace

int32_t TypeOf(FileCall call, bool isPhone) {
  const Row& row = kCalls[size_t(call)];
  return isPhone ? row.phone : row.chat;
}

void CQuroFileService::AddReaders(Completions& completions) {
  for (const Row& row : kCalls) {
    const auto read = [&row](Request& request, bool failed) {
      constexpr int32_t kSessionRefused = 490;
      const auto* const asked = std::any_cast<Asked>(&request.m_userData);
      if (!asked) return;
      CQuroFileService& service = *asked->service;
      HubCore& hub = service.m_at.hub;
      hub.OnHttpRequestFinished(request, failed);
      const bool mayComeAgain = request.m_type != TypeOf(FileCall::kDownloadToBuffer, false);
      if (!failed && mayComeAgain && request.GetHttpStatus() == kSessionRefused &&
          hub.session.OnRequestDone(request)) {
        return;
      }
      (service.*row.read)(request, failed);
    };
    completions.Add(row.chat, read);
    completions.Add(row.phone, read);
  }
}

void CQuroFileService::RequestDoneFor_MMUploadFile(CHttpRequest& request, bool failed) {
  CWelmPerfTelemetry::AddPerfTelemetryEndWithID({.file = 1}, {}, request.GetRequestID());
  request.ReleaseFormStreams();
  UploadFileResult_s result{.requestId = request.GetRequestID(),
                            .result = ResultOfUpload(request, failed),
                            .uploadedSize = request.GetUploadedBytes()};
  if (!failed) result.response = BodyOf(request);
  if (result.result == 0) {
    result.storageObject = HeaderOf(request, "quro-x-s3obj");
    result.fileId = HeaderOf(request, "Quro-File-ID");
    if (result.storageObject.empty() && result.fileId.empty()) {
      result.result = ResultCode::kUnreadable;
    } else {
      result.scope = int32_t(NumberIn(request, "Quro-File-Scope").value_or(0));
      result.encryption = HeaderOf(request, "Quro-File-Encryption");
    }
  }
  m_sinks.Notify(&Sink::OnUploadFile, result);
}

void CQuroFileService::RequestDoneFor_MMUploadFile3rdParty(CHttpRequest& request, bool failed) {
  const int32_t status = request.GetHttpStatus();
  ThirdPartyUploadResult_s result{.requestId = request.GetRequestID(),
                                  .result = ResultCode::kNoReply,
                                  .uploadedSize = request.GetUploadedBytes()};
  if (!failed) {
    result.result = status >= 200 && status < 300 ? 0 : int32_t(request.GetErrorCode());
    result.response = BodyOf(request);
  }
  m_sinks.Notify(&Sink::OnUploadFile3rdParty, result);
}

void CQuroFileService::RequestDoneFor_MMDownloadFile(CHttpRequest& request, bool failed) {
  const CWelmPerfTelemetryStacks scope("webservice", "FS::RDF_MMDownloadFile");
  CWelmPerfTelemetry::AddPerfTelemetryEndWithID({.file = 7}, {}, request.GetRequestID());
  const auto [code, upstream] = OutcomeOfDownload(request, failed, Detail::kEveryError);
  DownloadFileResult_s result;
  result.requestId = request.GetRequestID();
  result.result = code;
  result.localPath = request.GetDownloadFilePath();
  result.upstreamError = upstream;
  result.requestFailed = failed || !WasFound(request);
  result.preview = IsPreview(request);
  m_sinks.Notify(&Sink::OnDownloadFileResult, result);
}

void CQuroFileService::RequestDoneFor_MMDownloadAttachment(CHttpRequest& request, bool failed) {
  const auto [code, upstream] = OutcomeOfDownload(request, failed, Detail::kServerErrors);
  const DownloadAttachmentResult_s result{request.GetRequestID(), code,
                                          request.GetDownloadFilePath(), upstream};
  m_sinks.Notify(&Sink::OnDownloadAttachmentResult, result);
}

/// The service doesn't know that file any more: it isn't asked to delete it again.
void CQuroFileService::RequestDoneFor_MMDeleteFile(CHttpRequest& request, bool failed) {
  const int32_t status = request.GetHttpStatus();
  if (failed || status != 404) m_deletes.erase(request.GetRequestID());
  int32_t result = ResultCode::kNoReply;
  if (!failed) result = status == 200 ? 0 : int32_t(request.GetErrorCode());
  m_sinks.Notify(&Sink::OnDeleteFile, request.GetRequestID(), result,
                 failed ? Text() : HeaderOf(request, "Quro-File-ID"));
}

void CQuroFileService::RequestDoneFor_MMUploadAttachment(CHttpRequest& request, bool failed) {
  m_sinks.Notify(&Sink::OnUploadAttachment, request.GetRequestID(), ResultOfUpload(request, failed),
                 request.GetUploadedBytes());
}

void CQuroFileService::RequestDoneFor_MMUpdateFile(CHttpRequest& request, bool failed) {
  constexpr int32_t kConflict = 491;
  int32_t result = ResultOfUpload(request, failed);
  int64_t modified = 0;
  if (!failed && request.GetHttpStatus() == kConflict) result = kConflict;
  if (result == 0) {
    const auto time = NumberIn(request, "Quro-File-Modified-Time");
    modified = time.value_or(0);
    if (!time) result = ResultCode::kUnreadable;
  }
  m_sinks.Notify(&Sink::OnUpdateFile, request.GetRequestID(), result,
                 HeaderOf(request, "Quro-File-ID"), modified);
}

void CQuroFileService::RequestDoneFor_MMDownloadToBuffer(CHttpRequest& request, bool failed) {
  int32_t result = ResultCode::kNoReply;
  if (!failed) {
    result = request.GetHttpStatus() == 200 ? 0 : RefusalOf(request, Detail::kServerErrors).result;
  }
  const auto buffer = m_buffers.extract(request.GetRequestID());
  if (buffer.empty() || !buffer.mapped()->target) return;
  buffer.mapped()->target->OnDownloadToBufferDone(request.GetRequestID(), result);
}

void CQuroFileService::RequestDoneFor_MMGetPublicDownloadLink(CHttpRequest& request, bool failed) {
  constexpr size_t kShortest = 5;
  int32_t result = ResultCode::kNoReply;
  Text link;
  if (!failed && request.GetHttpStatus() != 200) {
    result = RefusalOf(request, Detail::kStatus).result;
  } else if (!failed) {
    const Text path = BodyOf(request);
    const bool isUsable = path.size() >= kShortest;
    result = isUsable ? 0 : -1;
    if (isUsable) {
      link = std::any_cast<Asked>(request.m_userData).server;
      if (!link.ends_with('/')) link += '/';
      link += path.substr(path.front() == '/');
    }
  }
  m_sinks.Notify(&Sink::OnGetPublicDownloadLink, request.GetRequestID(), result, link);
}
