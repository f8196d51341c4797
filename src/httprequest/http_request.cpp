#include "httprequest/http_request.h"

#include <curl/curl.h>

#include <algorithm>
#include <array>
#include <atomic>

#include "httprequest/curl_request.h"
#include "httprequest/mime_types.h"
#include "httprequest/own_domains.h"
#include "httprequest/request_types.h"
#include "httprequest/transfer_library.h"
#include "include/downloading_progress.h"
#include "platform/capabilities.h"
#include "platform/log.h"
#include "platform/settings.h"

namespace NV_webservice::httprequest {
namespace {

constexpr int kProxyMandatoryPolicy = 67;
constexpr int32_t kShortestDelaySeconds = 30;

/// A header that holds a line break would be two; one that holds a zero byte would be cut.
bool IsOneLine(const Welm::CStringT& text) {
  return text.find_first_of(std::string_view("\r\n\0", 3)) == std::string::npos;
}

/// The name of a header that was added as a whole line.
std::string_view NameOf(const HttpHeaderItem& header) {
  if (!header.name.empty()) return header.name;
  return std::string_view(header.line).substr(0, header.line.find(':'));
}

bool IsNamed(const HttpHeaderItem& header, const Welm::CStringT& name) {
  return Welm::CStringT(NameOf(header)).CompareNoCase(name.c_str()) == 0;
}

}  // namespace

CHttpRequest::CHttpRequest(int32_t type, const Welm::CStringT& url, const Welm::CStringT& guidText,
                           int32_t ignoreProxy, int32_t webSocket)
    : m_type(type),
      m_createdAt(Welm::Time::Now()),
      m_waitsSince(Welm::Time::Uptime()),
      m_preparedAt(std::chrono::steady_clock::now()),
      m_guid(guidText),
      m_guidText(m_guid.GetStr(0)) {
  m_info.url = url;
  m_info.ignoreProxy = ignoreProxy != 0;
  m_info.webSocket = webSocket != 0;
  m_info.freshConnection = TraitsOf(type).freshConnection;
  if (Welm::IsPolicyOn(kProxyMandatoryPolicy)) {
    m_info.forcedProxyMode = ConnectionPolicy::ProxyMandatory;
  }

  constexpr size_t kUsualHeaders = 16;
  m_info.headers.reserve(kUsualHeaders);
  Welm::CStringT capabilities = qNetUtils_GetDefaultClientCap(0);
  m_info.headers.push_back({"QM-CAP: " + capabilities, "QM-CAP", std::move(capabilities)});
  m_info.headers.push_back({"QM-PROP: Mac.Quro", {}, {}});

  m_transfer = std::make_unique<CNVCUrlRequest>(*this, m_info);
}

CHttpRequest::CHttpRequest(int32_t type, const Welm::CStringT& url, int32_t method,
                           const Welm::CStringT& guidText, int32_t ignoreProxy, int32_t webSocket,
                           int32_t webSocketQueryInHandshake)
    : CHttpRequest(type, url, guidText, ignoreProxy, webSocket) {
  m_info.method = method;
  m_info.webSocketQueryInHandshake = webSocketQueryInHandshake != 0;
  m_info.noSizeLimit = m_info.webSocket || TraitsOf(type).noSizeLimit;
}

CHttpRequest::CHttpRequest(int32_t type, const Welm::CStringT& url, const Welm::CStringT& localPath,
                           int32_t downloadOption, const Welm::CStringT& guidText,
                           int32_t ignoreProxy, int32_t webSocket)
    : CHttpRequest(type, url, guidText, ignoreProxy, webSocket) {
  CHttpRequest::SetDownload(localPath, downloadOption);
}

/// Keys and tokens don't stay behind in freed memory.
CHttpRequest::~CHttpRequest() {
  for (auto& [name, value] : m_info.cookies) Welm::Cleanse(value);
  for (HttpHeaderItem& header : m_info.headers) {
    Welm::Cleanse(header.line);
    Welm::Cleanse(header.value);
  }
}

int64_t CHttpRequest::NextNumber() {
  static std::atomic<int64_t> last;
  return ++last;
}

std::unique_ptr<CHttpRequest> CHttpRequest::Clone() const {
  std::unique_ptr<CHttpRequest> clone(new CHttpRequest(m_type, m_info.url, m_guidText, 0, 0));
  const int32_t forcedProxyMode = clone->m_info.forcedProxyMode;  // the policy may be new
  clone->m_info = m_info;
  clone->m_info.forcedProxyMode = forcedProxyMode;
  // The race may be over before the clone is sent. A winner's clone remains the winner.
  clone->m_info.policy.racePart = clone->m_info.policy.raceLost = 0;
  clone->m_info.policy.raceSink = nullptr;
  ++clone->m_info.cloneCount;

  clone->m_preparedAt = m_preparedAt;  // its headers are the same
  clone->m_number = m_number;
  clone->m_requestIdOverride = m_requestIdOverride;
  clone->m_userData = m_userData;
  clone->m_requestTag = m_requestTag;
  clone->m_ticket = m_ticket;
  clone->m_abortOnGiveUp = m_abortOnGiveUp;
  clone->m_trackingId = m_trackingId;
  clone->m_sessionKey = m_sessionKey;
  clone->m_sessionValue = m_sessionValue;
  clone->m_clientId2Key = m_clientId2Key;
  clone->m_userInt = m_userInt;
  clone->m_delayMs = m_delayMs;
  clone->SetProgressSink(m_progressSink);
  return clone;
}

void CHttpRequest::SetUserAgent(const Welm::CStringT& agent) {
  if (IsOneLine(agent)) m_info.userAgent = agent;
}

bool CHttpRequest::AddHeader(const Welm::CStringT& line, const Welm::CStringT& name,
                             const Welm::CStringT& value) {
  if (line.empty() || !IsOneLine(line)) return false;
  const bool standsOnce = name == "QM-CID";
  if (standsOnce &&
      std::ranges::find(m_info.headers, name, &HttpHeaderItem::name) != m_info.headers.end()) {
    return true;
  }
  m_info.headers.push_back({line, name, value});
  return true;
}

bool CHttpRequest::AddHeaderEx(const Welm::CStringT& line, const Welm::CStringT& name,
                               const Welm::CStringT& value, int32_t replaceOnly) {
  if (line.empty() || name.empty() || !IsOneLine(line)) return false;
  const auto old = std::ranges::find_if(
      m_info.headers, [&](const HttpHeaderItem& header) { return IsNamed(header, name); });
  if (old != m_info.headers.end()) {
    *old = {line, name, value};
    return true;
  }
  if (replaceOnly) return false;
  m_info.headers.push_back({line, name, value});
  return true;
}

bool CHttpRequest::AddProxyHeader(const Welm::CStringT& line) {
  if (line.empty() || !IsOneLine(line)) return false;
  m_info.proxyHeaders.push_back(line);
  return true;
}

bool CHttpRequest::AddBearerAuthorization(const Welm::CStringT& token) {
  if (!IsOneLine(token)) return false;
  if (!token.empty()) m_info.bearer = token;
  return true;
}

bool CHttpRequest::SetUserPassword(const Welm::CStringT& user, const Welm::CStringT& password) {
  if (user.empty() || password.empty()) return true;
  m_info.userAndPassword = user;
  m_info.userAndPassword.Append(":");
  m_info.userAndPassword.Append(password);
  return true;
}

bool CHttpRequest::AddCookie(const Welm::CStringT& name, const Welm::CStringT& value) {
  if (!IsOneLine(name) || !IsOneLine(value)) return false;
  if (!name.empty() && !value.empty()) m_info.cookies[name] = value;
  return true;
}

bool CHttpRequest::GetCookieValue(const Welm::CStringT& name, Welm::CStringT& value) const {
  const auto cookie = m_info.cookies.find(name);
  if (cookie == m_info.cookies.end()) return false;
  value = cookie->second;
  return true;
}

bool CHttpRequest::AddParam(const Welm::CStringT& name, const Welm::CStringT& value) {
  if (name.empty() || value.empty()) return false;
  m_info.params[name] = value;
  return true;
}

bool CHttpRequest::SetPostData(const void* data, uint32_t length, int32_t /*copy*/,
                               int32_t bodyType) {
  m_info.postDataType = bodyType;
  m_info.postData.reset();
  if (data && length) {
    m_info.postData = std::make_shared<std::string>(static_cast<const char*>(data), length);
  }
  return true;
}

bool CHttpRequest::AddUploadFile(const Welm::CStringT& path) {
  if (!path.empty()) m_info.uploadFiles.push_back(path);
  return true;
}

bool CHttpRequest::AddFormFile(const Welm::CStringT& name, const Welm::CStringT& path,
                               const Welm::CStringT& contentType,
                               const Welm::CStringT& digestParam) {
  if (name.empty() || path.empty() || contentType.empty() || !IsOneLine(contentType)) return false;
  m_info.formParts.push_back({name, path, contentType, nullptr, digestParam});
  return true;
}

bool CHttpRequest::AddFormBuffer(const Welm::CStringT& name, const Welm::CStringT& fileName,
                                 const Welm::CStringT& contentType, const void* data,
                                 int64_t length) {
  if (name.empty() || fileName.empty() || contentType.empty() || !data || length <= 0) return false;
  if (!IsOneLine(contentType)) return false;
  m_info.formParts.push_back(
      {name, fileName, contentType,
       std::make_shared<std::string>(static_cast<const char*>(data), size_t(length))});
  return true;
}

bool CHttpRequest::AddFormItem(const HttpFormItem& item) {
  const bool knownCipher = item.algorithm == 1 || item.algorithm == 2;
  const bool decrypts = m_info.downloadToFile && !item.key.empty() && !item.path.empty();
  const bool encrypts =
      std::ranges::none_of(std::array{&item.key, &item.iv, &item.path, &item.fieldName,
                                      &item.contentType, &item.fileName},
                           [](const Welm::CStringT* text) { return text->empty(); });
  if (!item.crypto || !knownCipher || !(decrypts || encrypts)) return false;
  if (!IsOneLine(item.contentType)) return false;
  m_info.formItems.push_back(item);
  return true;
}

void CHttpRequest::SetUploadFileInfo(const UploadFileInfo& info) {
  m_info.uploadInfo = std::make_shared<UploadFileInfo>(info);
}

void CHttpRequest::GetMimeTypeForFile(const Welm::CStringT& extension,
                                      Welm::CStringT& mimeType) const {
  mimeType = MimeTypeForExtension(extension);
}

void CHttpRequest::ChangeDefaultSSLHandshakeVersion() {
  m_info.anyTLSVersion = true;
  Welm::Log(Welm::LogLevel::Info,
            "[CNVCUrlRequest::ChangeDefaultSSLHandshakeVersion] to disable SSLV23, changed to:",
            int(CURL_SSLVERSION_TLSv1));
}

bool CHttpRequest::IsOwnServiceURL() const {
  return IsQuroServiceUrl(m_info.url);
}

bool CHttpRequest::IsOwnServiceURLForTLS() const {
  return !TraitsOf(m_type).neverOwnServer && IsOwnServiceURL();
}

bool CHttpRequest::IsCertWarningAllowed() const {
  constexpr int32_t kQuietTypedRequest = 14;
  if (TraitsOf(m_type).noCertWarning) return false;
  if (m_type == kTypedRequest && m_info.typedRequestId == kQuietTypedRequest) return false;
  return m_info.certWarningAllowed;
}

void CHttpRequest::SetProgressSink(IQPAdvDownloadingProgress* sink, int32_t /*option*/) {
  m_progressSink = sink;
  if (sink) m_transfer->WatchProgress();
}

bool CHttpRequest::GetProgress(double& total, double& now) const {
  total = m_progressTotal;
  now = m_progressNow;
  return m_progressSink != nullptr;
}

void CHttpRequest::ReportProgress() {
  if (!m_progressSink) return;
  CNVCUrlRequest::Progress progress;
  if (m_transfer->TakeProgress(progress)) {
    m_progressTotal = progress.total;
    m_progressNow = progress.now;
    m_progressSink->OnProgress(GetRequestID(), progress.total, progress.now);
  }
  if (m_progressSink && m_progressSink->ShouldStop()) m_transfer->StopRetrying();
}

void CHttpRequest::SetReply(HttpReply reply) {
  const bool isWhole =
      reply.curlCode == CURLE_OK && (!m_info.downloadToFile || reply.downloadComplete);
  m_httpStatus = reply.status / 100 == 2 && !isWhole ? kBrokenOff : reply.status;
  if (m_info.policy.racePart) {
    m_info.policy.raceWon = reply.raceWon;
    m_info.policy.raceLost = reply.raceLost;
  }
  m_reply = std::move(reply);
}

const char* CHttpRequest::GetCurlErrorText() const {
  return curl_easy_strerror(CURLcode(m_reply.curlCode));
}

uint32_t CHttpRequest::GetErrorCode() const {
  const uint32_t status = m_reply.status == kBrokenOff ? 0 : uint32_t(m_reply.status) % 1000;
  const uint32_t curl = uint32_t(m_reply.curlCode) % 100;
  const uint32_t system = uint32_t(m_reply.osError);
  const uint32_t origin = system ? system % 20000 * 100'000 : 100'000'000;
  return status + curl * 1000 + origin;
}

const Welm::CStringT& CHttpRequest::GetDownloadFilePath() const {
  return m_reply.localPath.empty() ? m_info.localPath : m_reply.localPath;
}

void CHttpRequest::SetDelay(int32_t ms) {
  m_delayMs = ms;
}

void CHttpRequest::ClearDelay() {
  m_delayMs = 0;
  m_waitsSince = Welm::Time::Uptime();
}

bool CHttpRequest::SetDelaySeconds(int32_t seconds) {
  if (seconds < kShortestDelaySeconds) return false;
  m_info.delaySeconds = seconds;
  return true;
}

bool CHttpRequest::IsReadyToSend() const {
  return !IsDelayed() && !m_info.MayTakeLong() && !m_info.webSocket && !m_transfer->IsWaiting();
}

bool CHttpRequest::WasQueued() const {
  return m_transfer->WasQueued();
}

void CHttpRequest::CloseConnection(int32_t reason) {
  m_transfer->Close(reason);
}

void CHttpRequest::MarkAborted(int32_t /*reason*/) {
  m_transfer->MarkAborted();
}

int32_t CHttpRequest::GetCloseReason() const {
  return m_transfer->CloseReason();
}

bool CHttpRequest::PerformSync() {
  const bool answered = m_transfer->Perform();
  SetReply(m_transfer->TakeReply());
  return answered;
}

Welm::CStringT CHttpRequest::GetCurlRequestKey() const {
  return std::to_string(reinterpret_cast<uintptr_t>(m_transfer.get()));
}

void CHttpRequest::ReleaseFormStreams() {
  m_transfer->ReleaseForm();
}

}  // namespace NV_webservice::httprequest
