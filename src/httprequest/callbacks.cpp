// What libcurl calls while a transfer runs.
#include "httprequest/curl_request.h"
#include "httprequest/header_lines.h"
#include "httprequest/http_request.h"
#include "httprequest/request_types.h"
#include "httprequest/succeeds.h"
#include "httprequest/transfer_log.h"
#include "httprequest/url_parts.h"
#include "platform/log.h"

namespace NV_webservice::httprequest {

size_t CNVCUrlRequest::WriteToResponse(char* data, size_t size, size_t count, void* request) {
  auto* self = static_cast<CNVCUrlRequest*>(request);
  const size_t length = size * count;
  return Succeeds([&] { return self->m_body->Write(data, length); }) ? length : 0;
}

size_t CNVCUrlRequest::my_head_data_callback(char* data, size_t size, size_t count, void* request) {
  auto* self = static_cast<CNVCUrlRequest*>(request);
  const size_t length = size * count;
  const std::string_view line = Trimmed({data, length});
  return Succeeds([&] { return self->TakeHeaderLine(line); }) ? length : 0;
}

bool CNVCUrlRequest::TakeHeaderLine(std::string_view line) {
  const int32_t status = StatusOf(line);
  if (status && !BeginAnswer(status)) return false;
  if (!line.empty()) m_reply.headerLines.emplace_back(line);
  if (line.empty()) EndHeader();
  return true;
}

/// Some servers send a body where there can be none. libcurl leaves it on the connection, and the
/// next request there would take it for its answer.
void CNVCUrlRequest::EndHeader() {
  m_attempt.EndHeader();
  const bool isEmpty = !m_reply.headerLines.empty() && StatusOf(m_reply.headerLines[0]) == 204;
  if (!isEmpty) return;
  const Welm::CStringT length = ReplyHeader("Content-Length");
  const bool hasBody = !length.empty() && length != "0";
  if (hasBody) curl_easy_setopt(m_handle.get(), CURLOPT_FORBID_REUSE, 1L);
}

/// What came before belongs to a redirect, to the proxy or to an interim answer.
bool CNVCUrlRequest::BeginAnswer(int32_t status) {
  m_attempt.BeginAnswer(status);
  m_reply.headerLines.clear();
  return !m_body || m_body->Restart(status);
}

int CNVCUrlRequest::my_curl_debug_callback(CURL*, curl_infotype kind, char* data, size_t size,
                                           void* request) {
  const auto* self = static_cast<CNVCUrlRequest*>(request);
  if (kind == CURLINFO_DATA_IN && self->m_info.noBodyInLog) return 0;
  LogTransfer(request, kind, {data, size});
  return 0;
}

int CNVCUrlRequest::OnProgress(void* request, curl_off_t downTotal, curl_off_t down,
                               curl_off_t upTotal, curl_off_t up) {
  auto* self = static_cast<CNVCUrlRequest*>(request);
  const bool downloads = (downTotal > 0 && down > 0) || self->m_info.response.progressWithoutSize;
  const bool uploads = upTotal > 0 && up > 0;
  if (downloads) {
    self->NoteProgress(downTotal, down);
  } else if (uploads) {
    self->NoteProgress(upTotal, up);
  }
  // The wish matters only to a caller that waits: the worker ends it itself.
  if (self->m_closeWished) return 1;
  return self->m_mayTakeLong && self->m_attempt.StandsStill(down + up, LongestStandstill());
}

void CNVCUrlRequest::NoteProgress(int64_t total, int64_t now) {
  m_progressTotal = double(total);
  m_progressNow = double(now);
  m_progressed = true;
}

int CNVCUrlRequest::BeforeSending(void* request, char*, char*, int, int localPort) {
  auto* self = static_cast<CNVCUrlRequest*>(request);
  if (self->m_aborted || !self->MayFollowRedirect() || !self->MayGoOnInRace()) {
    self->m_stopRetrying = true;
    return CURL_PREREQFUNC_ABORT;
  }
  const bool isVerified = IsHttps(self->m_info.url);
  if (isVerified && TraitsOf(self->m_request.m_type).endsAfterCertificate) {
    constexpr int32_t kCertificateAccepted = 1;
    self->Close(kCertificateAccepted);
    return CURL_PREREQFUNC_ABORT;
  }
  return self->m_attempt.Leave(localPort) ? CURL_PREREQFUNC_OK : CURL_PREREQFUNC_ABORT;
}

/// The first of a race that is ready to send wins; the others end without having sent anything.
bool CNVCUrlRequest::MayGoOnInRace() {
  const ConnectionPolicy& policy = m_info.policy;
  if (!policy.racePart || m_reply.raceWon) return true;
  m_reply.raceWon = policy.raceSink && policy.raceSink->OnRaceRequestWon(policy.raceKey);
  m_reply.raceLost = !m_reply.raceWon;
  Welm::Log(Welm::LogLevel::Info, "[CNVCUrlRequest::my_curl_debug_callback] PK ",
            m_reply.raceWon ? "successfully" : "failed",
            ", obj:", reinterpret_cast<uintptr_t>(this));
  return m_reply.raceWon;
}

}  // namespace NV_webservice::httprequest
