// What becomes of an attempt that has ended.
#include <cmath>

#include "httprequest/curl_request.h"
#include "httprequest/doubtful_connections.h"
#include "httprequest/header_lines.h"
#include "httprequest/http_request.h"
#include "httprequest/succeeds.h"
#include "httprequest/transfer_log.h"
#include "httprequest/uploaded_logs.h"
#include "httprequest/url_parts.h"
#include "platform/log.h"

namespace NV_webservice::httprequest {
namespace {

Welm::CStringT InfoText(CURL* handle, CURLINFO what) {
  return Info<const char*>(handle, what);
}

/// As hosts know a request that somebody else has ended.
constexpr CURLcode kCancelled = CURLE_REMOTE_ACCESS_DENIED;

struct Measure {
  CURLINFO info;
  double TransferStatistics_s::*field;
  const char* name;  // in the record of a transfer
};

constexpr Measure kTimes[] = {
    {CURLINFO_TOTAL_TIME, &TransferStatistics_s::totalTime, "total_time_spent"},
    {CURLINFO_NAMELOOKUP_TIME, &TransferStatistics_s::nameLookupTime, "nslookup_time"},
    {CURLINFO_CONNECT_TIME, &TransferStatistics_s::connectTime, "tcp_connect_time"},
    {CURLINFO_APPCONNECT_TIME, &TransferStatistics_s::tlsConnectTime, "tls_connect_time"},
    {CURLINFO_PRETRANSFER_TIME, &TransferStatistics_s::preTransferTime, "pre_transfer_time"},
    {CURLINFO_STARTTRANSFER_TIME, &TransferStatistics_s::startTransferTime, "start_transfer_time"},
    {CURLINFO_REDIRECT_TIME, &TransferStatistics_s::redirectTime, "redirect_time"},
};

constexpr Measure kSizes[] = {
    {CURLINFO_SIZE_UPLOAD_T, &TransferStatistics_s::uploadSize, "upload_size"},
    {CURLINFO_SPEED_UPLOAD_T, &TransferStatistics_s::uploadSpeed, "upload_speed"},
    {CURLINFO_SIZE_DOWNLOAD_T, &TransferStatistics_s::downloadSize, "downloaded_size"},
    {CURLINFO_SPEED_DOWNLOAD_T, &TransferStatistics_s::downloadSpeed, "download_speed"},
    {CURLINFO_CONTENT_LENGTH_DOWNLOAD_T, &TransferStatistics_s::downloadContentLength,
     "download_content_length"},
    {CURLINFO_CONTENT_LENGTH_UPLOAD_T, &TransferStatistics_s::uploadContentLength, nullptr},
};

bool IsCertificateRefused(int32_t curlCode) {
  return curlCode == CURLE_PEER_FAILED_VERIFICATION || curlCode == CURLE_SSL_INVALIDCERTSTATUS;
}

}  // namespace

void CNVCUrlRequest::AfterEmitRequest(CURLcode result) {
  ++m_attempts;
  m_attempt.WaitNoLonger(LongestStandstill());
  result = m_attempt.ResultOf(result);
  const bool wasSilent = result == CURLE_OPERATION_TIMEDOUT && m_attempt.HasLeft();
  if (wasSilent && !m_aborted) {  // else that was done when it was given up
    DoubtConnections(Welm::Time::Uptime() -
                     Welm::TimeDelta::FromSeconds(LongestStandstill().count()));
  }
  if (m_aborted && result == CURLE_ABORTED_BY_CALLBACK) result = kCancelled;
  m_reply.curlCode = m_closeWished ? CURLE_OK : m_tls.ResultOf(result);
  if (!m_handle) return;
  CURL* handle = m_handle.get();

  m_reply.status = JudgeStatus();
  m_reply.redirectedTo = RedirectTarget();
  m_reply.osError = int32_t(Info<long>(handle, CURLINFO_OS_ERRNO));
  m_reply.tlsVersion = m_tls.GetTLSVersion();
  if (m_reply.status == 200) ReadTimes();
  if (m_info.method != kGet && m_info.method != kDelete) {
    m_reply.uploadedBytes = Info<curl_off_t>(handle, CURLINFO_SIZE_UPLOAD_T);
  }

  if (IsCertificateRefused(m_reply.curlCode)) {
    m_reply.certInfo = m_tls.GetCertInfo();
    LogCertificate();
  } else if (!m_info.ignoreProxy && !m_closeWished && !m_stopRetrying && !LostItsConnection()) {
    JudgeProxy();
  }
  if (m_info.policy.diagnostics) FillDiagnostics();
  LogEnd();
}

int32_t CNVCUrlRequest::JudgeStatus() const {
  if (m_closeWished || m_attempt.GotNothing()) return 0;
  const long status = Info<long>(m_handle.get(), CURLINFO_RESPONSE_CODE);
  // A file that came in parts ends with 206, or needed no request at all.
  const bool isWhole = m_handedOver && (status == 0 || status / 100 == 2);
  if (m_reply.curlCode == CURLE_OK) return isWhole ? 200 : int32_t(status);

  const bool brokeOff = status / 100 == 2;
  if (brokeOff && !m_info.downloadToFile) return kBrokenOff;
  if (m_handedOver && status == 206) return 200;
  const bool refusedByProxy =
      status == 0 && Info<long>(m_handle.get(), CURLINFO_HTTP_CONNECTCODE) == 407;
  return m_handedOver && refusedByProxy ? 407 : int32_t(status);
}

bool CNVCUrlRequest::LostItsConnection() const {
  return m_reply.status == 0 && m_attempt.LostItsConnection(m_reply.curlCode);
}

void CNVCUrlRequest::ReadTimes() {
  CURL* handle = m_handle.get();
  m_reply.localIp = InfoText(handle, CURLINFO_LOCAL_IP);
  TransferStatistics_s& statistics = m_reply.statistics;
  for (const Measure& time : kTimes) statistics.*time.field = Info<double>(handle, time.info);
  for (const Measure& size : kSizes) {
    statistics.*size.field = double(Info<curl_off_t>(handle, size.info));
  }
  statistics.valid = 1;
}

void CNVCUrlRequest::SetWholeSize(int64_t size) {
  TransferStatistics_s& statistics = m_reply.statistics;
  if (m_info.downloadToFile) {
    statistics.downloadSize = statistics.downloadContentLength = double(size);
  } else {
    statistics.uploadSize = statistics.uploadContentLength = double(size);
    m_reply.uploadedBytes = size;
  }
}

void CNVCUrlRequest::JudgeProxy() {
  const int32_t status = m_reply.status;
  if (status != 0 && status != 401 && status != 403 && status != 407) return;
  if (m_proxy.Current().type == kDirect) return;

  CURL* handle = m_handle.get();
  const auto challenges = FindHeaders(m_reply.headerLines, "WWW-Authenticate");
  for (const Welm::CStringT& challenge : challenges) {
    if (challenge.Find("Bearer") >= 0) return;  // no proxy asks for a token
  }
  const int32_t proxyType = m_proxy.Current().type;
  const bool isSocks = proxyType == kSocks4Proxy || proxyType == kSocks5Proxy;
  m_proxy.Judge(
      {.status = status,
       .connectStatus = Info<long>(handle, CURLINFO_HTTP_CONNECTCODE),
       .throughTunnel = isSocks || IsHttps(m_info.url),
       .requestLeft = m_attempt.HasLeft(),
       .mayRepeat = MayBeRepeated(),
       .asksForProxyLogin = !FindHeaders(m_reply.headerLines, "Proxy-Authenticate").empty(),
       .asksForLogin = !challenges.empty(),
       .loginSchemes = Info<long>(handle, CURLINFO_PROXYAUTH_AVAIL),
       .osError = m_reply.osError},
      m_info);
}

void CNVCUrlRequest::FillDiagnostics() {
  CURL* handle = m_handle.get();
  auto report = std::make_shared<Json::Value>(Json::objectValue);
  Json::Value& json = *report;
  json["request_url"] = std::string(m_info.url);
  json["http_code"] = uint32_t(m_reply.status);
  json["curl_err_code"] = m_reply.curlCode;
  json["curl_err_msg"] = curl_easy_strerror(CURLcode(m_reply.curlCode));
  json["os_error"] = m_reply.osError;
  json["remote_ip_addr"] = std::string(InfoText(handle, CURLINFO_PRIMARY_IP));
  json["remote_port"] = int32_t(Info<long>(handle, CURLINFO_PRIMARY_PORT));
  json["local_ip"] = std::string(m_reply.localIp);

  const ProxyInfo& proxy = m_proxy.Current();
  if (proxy.type != kDirect) {
    json["proxy_host"] = proxy.host + ":" + std::to_string(proxy.port);
    json["proxy_type"] = proxy.type;
  }
  for (const Measure& time : kTimes) json[time.name] = m_reply.statistics.*time.field;
  for (const Measure& size : kSizes) {
    if (size.name) json[size.name] = m_reply.statistics.*size.field;
  }
  if (IsCertificateRefused(m_reply.curlCode)) m_tls.Report(json);
  m_reply.diagnostics = std::move(report);
}

void CNVCUrlRequest::LogCertificate() const {
  const qbtls::ConnStatus& status = m_tls.GetConnStatus();
  const qbtls::Certificate* leaf = status.chain.LeafCertificate();
  Welm::Log(Welm::LogLevel::Info, "[CNVCUrlRequest::AfterEmitRequest_GetCertInfo] (qbtls error) ",
            leaf ? "leaf certificate information: " + leaf->DebugSummary() : "no leaf certificate",
            " req:", m_request.GetRequestID(), " this:", reinterpret_cast<uintptr_t>(this));
  if (!status.error) return;
  Welm::Log(Welm::LogLevel::Info,
            "[CNVCUrlRequest::AfterEmitRequest_GetCertInfo] (qbtls error): verifier error type: ",
            status.error->get_type(), "verifier error message: ", status.error->GetMessage(),
            " req:", m_request.GetRequestID(), " this:", reinterpret_cast<uintptr_t>(this));
}

void CNVCUrlRequest::LogEnd() const {
  if (!Welm::IsLogging(Welm::LogLevel::Info)) return;
  Welm::Log(
      Welm::LogLevel::Info, "[CNVCUrlRequest::AfterEmitRequest] for URL:", MaskURL(m_info.url),
      " req:", m_request.GetRequestID(), " ret:", m_reply.status, " request emit time:", m_attempts,
      " this:", reinterpret_cast<uintptr_t>(this), " ignoreProxy:", m_info.ignoreProxy,
      " Local IP:", TruncateHalfForLog(m_reply.localIp), " CURL Error:", m_reply.curlCode);
  if (m_reply.status == 302) {
    Welm::Log(Welm::LogLevel::Info,
              "[CNVCUrlRequest::AfterEmitRequest] return 302, lib-curl error info:",
              m_attempt.ErrorText(),
              " redURL:", MaskURL(InfoText(m_handle.get(), CURLINFO_REDIRECT_URL)));
  }
}

CNVCUrlRequest::Next CNVCUrlRequest::AfterAttempt() {
  const Next next = ChooseNext();
  if (next == kRequeue) m_proxy.MarkDirectWayFailed();
  m_waits = next == kAskForProxyLogin || next == kRequeue;
  return next;
}

CNVCUrlRequest::Next CNVCUrlRequest::ChooseNext() const {
  if (m_closeWished || m_reply.status == 200 || ShouldStopRetry()) return kDeliver;
  if (m_attempt.FoundNoConnection(m_reply.curlCode)) return kRequeue;
  if (LostItsConnection()) return kRetryNow;
  if (m_proxy.IsAuthNeeded()) return m_proxy.IsPromptNeeded() ? kAskForProxyLogin : kRetryNow;
  const bool nobodyAnswered = m_reply.status == 0;
  if (m_proxy.IsDetectionPending() && nobodyAnswered && !m_attempt.HasLeft()) return kRequeue;
  return m_proxy.IsConnectionFailed() ? kRetryNow : kDeliver;
}

std::optional<bool> CNVCUrlRequest::SharesConnection() const {
  const long version = m_handle ? Info<long>(m_handle.get(), CURLINFO_HTTP_VERSION) : 0;
  if (version == 0) return std::nullopt;
  return version == CURL_HTTP_VERSION_2_0;
}

bool CNVCUrlRequest::Succeeded() const {
  return m_reply.status == 200 || (m_reply.status == 201 && m_info.policy.acceptCreated);
}

BodyEnd CNVCUrlRequest::DescribeEnd() const {
  BodyEnd end;
  end.succeeded = Succeeded();
  if (!m_handle) return end;
  end.announced = Info<curl_off_t>(m_handle.get(), CURLINFO_CONTENT_LENGTH_DOWNLOAD_T);
  end.received = Info<curl_off_t>(m_handle.get(), CURLINFO_SIZE_DOWNLOAD_T);
  end.contentType = FindHeader(m_reply.headerLines, "Content-Type");
  end.contentEncoding = FindHeader(m_reply.headerLines, "Content-Encoding");
  return end;
}

Welm::CStringT CNVCUrlRequest::ReplyHeader(std::string_view name) const {
  Welm::CStringT value;
  FindHeader(m_reply.headerLines, name, value);
  return value;
}

bool CNVCUrlRequest::IsSlowToFinish() const {
  return m_body && (m_body->IsSlowToFinish(DescribeEnd()) || !m_info.uploadFiles.empty());
}

void CNVCUrlRequest::Finish() {
  if (m_webSocket) m_webSocket->End();
  if (m_handedOver && m_info.downloadToFile) {
    m_reply.downloadComplete = m_reply.status == 200 && m_reply.curlCode == CURLE_OK;
  }
  if (m_body && !Succeeds([&] { return FinishBody(), true; })) DropBody(m_reply);
}

void CNVCUrlRequest::FinishBody() {
  m_body->Finish(DescribeEnd(), m_reply);
  if (Succeeded() && m_reply.body.find("SUCCESS;") != std::string::npos) {
    MarkUploadedLogs(m_info.uploadFiles);
  }
  ReleaseForm();
}

void CNVCUrlRequest::Fail(CURLcode reason) {
  ++m_attempts;
  m_reply.curlCode = reason;
  m_reply.status = 0;
  if (m_info.policy.diagnostics) FillDiagnostics();
}

}  // namespace NV_webservice::httprequest
