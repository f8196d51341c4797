#include "httprequest/curl_request.h"

#include <fcntl.h>
#include <netinet/in.h>
#include <netinet/tcp.h>
#include <openssl/crypto.h>
#include <strings.h>
#include <sys/socket.h>

#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <utility>

#include "httprequest/closed_sockets.h"
#include "httprequest/doubtful_connections.h"
#include "httprequest/http_request.h"
#include "httprequest/succeeds.h"
#include "httprequest/transfer_log.h"
#include "httprequest/url_parts.h"
#include "httprequest/user_agent.h"
#include "platform/host_port.h"
#include "platform/log.h"
#include "platform/utf8_locale.h"

using std::string_view_literals::operator""sv;

namespace NV_webservice::httprequest {
namespace {

std::atomic<long> g_patience = 120;    // seconds
constexpr long kCallersPatience = 30;  // the host's window stands still meanwhile
constexpr size_t kLargeBody = 131'072;
constexpr size_t kUsualHeaders = 16;
constexpr size_t kUsualBody = 4000;
constexpr long kDownloadBuffer = 524'288;
constexpr int kMostAttempts = 7;
constexpr int kMostSharedAttempts = 3;  // then the request gets a new connection

/// A connection whose packets nobody confirms ends, so that the next request gets another one.
int PrepareSocket(void* longestSilence, curl_socket_t socket, curlsocktype /*purpose*/) {
  const unsigned silenceMs =
      longestSilence ? *static_cast<const unsigned*>(longestSilence) : unsigned(g_patience * 250);
  NoteSocket(socket);
  const int yes = 1, seconds = 10;  // also for one that only receives
  setsockopt(socket, SOL_SOCKET, SO_KEEPALIVE, &yes, sizeof yes);
  setsockopt(socket, IPPROTO_TCP, TCP_KEEPIDLE, &seconds, sizeof seconds);
  setsockopt(socket, IPPROTO_TCP, TCP_KEEPINTVL, &seconds, sizeof seconds);
  fcntl(socket, F_SETFD, FD_CLOEXEC);  // programs that the host starts would keep it open
  setsockopt(socket, IPPROTO_TCP, TCP_USER_TIMEOUT, &silenceMs, sizeof silenceMs);
  return CURL_SOCKOPT_OK;
}

constexpr const char* kContentTypes[] = {
    "Content-Type: application/x-www-form-urlencoded;charset=UTF-8",
    "Content-Type: application/x-protobuf;charset=UTF-8",
    "Content-Type: application/json;charset=UTF-8",
    "Content-Type: text/xml; charset=utf-8",
};

/// Methods that libcurl would not choose by itself for a request with a body.
const char* VerbOf(int32_t method) {
  switch (method) {
    case kPut:
      return "PUT";
    case kPatch:
      return "PATCH";
    case kDelete:
      return "DELETE";
    case kGetWithBody:
      return "GET";
    default:
      return nullptr;
  }
}

bool IsUserAgent(const HttpHeaderItem& header) {
  constexpr std::string_view kName = "User-Agent:";
  return strncasecmp(header.line.c_str(), kName.data(), kName.size()) == 0;
}

/// "host:port:address" in the form "host:port:address:port".
std::string ConnectTo(const std::string& entry) {
  const size_t hostEnd = entry.find(':', entry.starts_with('[') ? entry.find(']') : 0);
  const size_t portEnd = entry.find(':', hostEnd + 1);
  if (hostEnd == entry.npos || portEnd == entry.npos) return entry;
  std::string address = entry.substr(portEnd + 1);
  if (address.find(':') != address.npos && !address.starts_with('[')) address = "[" + address + "]";
  return entry.substr(0, portEnd + 1) + address + entry.substr(hostEnd, portEnd - hostEnd);
}

/// The one that libcurl takes when none was chosen. It doesn't say whose certificate it checks.
Welm::CStringT ProxyOfEnvironment(const Welm::CStringT& url) {
  const bool isHttps = IsHttps(url);
  for (const char* name : {isHttps ? "https_proxy" : "http_proxy", isHttps ? "HTTPS_PROXY" : "",
                           "all_proxy", "ALL_PROXY"}) {
    const char* const value = getenv(name);
    if (value && *value) return value;
  }
  return {};
}

}  // namespace

void CurlListDeleter::operator()(curl_slist* list) const {
  for (curl_slist* line = list; line; line = line->next) {
    OPENSSL_cleanse(line->data, strlen(line->data));
  }
  curl_slist_free_all(list);
}

CNVCUrlRequest::CNVCUrlRequest(CHttpRequest& request, const HttpRequestInfo& info)
    : m_request(request), m_info(info), m_form(info) {}

CNVCUrlRequest::~CNVCUrlRequest() = default;

CURL* CNVCUrlRequest::Handle() {
  if (m_handle) return m_handle.get();
  if (m_spareHandles) m_handle = m_spareHandles->Take();
  if (!m_handle) m_handle.reset(curl_easy_init());
  if (!m_handle) {
    Welm::Log(Welm::LogLevel::Info, "CNVCUrlRequest::CNVCUrlRequest Failed to create CURL object");
    return nullptr;
  }
  SetFixedOptions();
  ConfigureTLS();
  return m_handle.get();
}

void CNVCUrlRequest::ReleaseHandle() {
  if (m_handle && m_spareHandles && IsHandleClean()) m_spareHandles->Keep(std::move(m_handle));
  m_handle.reset();
  m_attempt = {};
  m_formParts.reset();
  m_headers.reset();
  m_connectTo.reset();
  m_body.reset();
  if (!m_info.responseHeadersEnabled) m_reply.headerLines.clear();  // nobody can read them
}

/// libcurl lets a handle forget its options, but not logins and errors.
bool CNVCUrlRequest::IsHandleClean() const {
  const bool knowsLogin = !m_info.userAndPassword.IsEmpty() || !m_proxy.Current().user.empty();
  return m_reply.curlCode == CURLE_OK && m_reply.osError == 0 && !knowsLogin && !m_webSocket &&
         !m_handedOver && !m_info.downloadToFile;  // such a handle has a large buffer
}

void CNVCUrlRequest::SetFixedOptions() {
  CURL* handle = m_handle.get();
  curl_easy_setopt(handle, CURLOPT_PRIVATE, this);
  curl_easy_setopt(handle, CURLOPT_NOSIGNAL, 1L);
  // Without this, ending a request that still looks for its host waits for the name server, and
  // all other transfers wait with it.
  curl_easy_setopt(handle, CURLOPT_QUICK_EXIT, 1L);
  curl_easy_setopt(handle, CURLOPT_CLOSESOCKETFUNCTION, CloseSocket);
  curl_easy_setopt(handle, CURLOPT_SOCKOPTFUNCTION, PrepareSocket);
  // 15 seconds usually, which leaves time for another way.
  curl_easy_setopt(handle, CURLOPT_CONNECTTIMEOUT_MS, g_patience * 1000 / 8);
  // Each handshake is judged for itself, whatever another request has accepted.
  curl_easy_setopt(handle, CURLOPT_SSL_SESSIONID_CACHE, 0L);
  curl_easy_setopt(handle, CURLOPT_MAXREDIRS, 5L);
  curl_easy_setopt(handle, CURLOPT_POSTREDIR, long(CURL_REDIR_POST_ALL));
  curl_easy_setopt(handle, CURLOPT_PROTOCOLS_STR, "http,https");
  curl_easy_setopt(handle, CURLOPT_REDIR_PROTOCOLS_STR, "http,https");

  curl_easy_setopt(handle, CURLOPT_DEBUGFUNCTION, my_curl_debug_callback);
  curl_easy_setopt(handle, CURLOPT_DEBUGDATA, this);
  curl_easy_setopt(handle, CURLOPT_HEADERFUNCTION, my_head_data_callback);
  curl_easy_setopt(handle, CURLOPT_HEADERDATA, this);
  if (m_info.webSocket) return;  // only a proxy's answer passes through libcurl's callbacks

  curl_easy_setopt(handle, CURLOPT_WRITEFUNCTION, WriteToResponse);
  curl_easy_setopt(handle, CURLOPT_WRITEDATA, this);
  curl_easy_setopt(handle, CURLOPT_PREREQFUNCTION, BeforeSending);
  curl_easy_setopt(handle, CURLOPT_PREREQDATA, this);
}

void CNVCUrlRequest::ConfigureTLS() {
  SSLVerifyInfo settings = m_info.tls.value_or(SSLVerifyInfo());
  if (m_info.downloadToFile) settings.strict = 0;
  const ProxyInfo& proxy = m_proxy.Current();
  Welm::CStringT proxyHost = m_info.explicitProxy;
  if (proxyHost.empty() && proxy.type == kHttpsProxy) {
    proxyHost = FormatHostPort(proxy.host, uint16_t(proxy.port));
  }
  if (proxyHost.empty() && m_callerWaits) proxyHost = ProxyOfEnvironment(m_info.url);
  m_tls.Configure(m_handle.get(), settings, m_request.IsOwnServiceURL(), proxyHost);
  if (m_info.anyTLSVersion) {
    curl_easy_setopt(m_handle.get(), CURLOPT_SSLVERSION, long(CURL_SSLVERSION_TLSv1));
  }
}

void CNVCUrlRequest::PrepareToLeave(IProxyQuestions* proxies, std::function<void()> wake,
                                    SpareHandles* spareHandles) {
  m_proxies = proxies;
  m_spareHandles = spareHandles;
  // The host thread frees the reply. Memory that another thread has allocated would make both wait
  // for each other.
  m_reply.headerLines.reserve(kUsualHeaders);
  if (!m_info.webSocket && !m_info.downloadToFile) m_reply.body.reserve(kUsualBody);
  if (!m_info.webSocket) return;
  if (!m_webSocket) m_webSocket = std::make_unique<WebSocketTransport>(m_info);
  m_webSocket->SetWake(std::move(wake));
}

bool CNVCUrlRequest::Perform() {
  m_callerWaits = true;
  if (HasFilesToOpen() && !OpenFiles()) return false;
  if (!BeforeEmitRequest()) {
    Fail(CURLE_FAILED_INIT);
    return false;
  }
  const Welm::Utf8Locale utf8;
  const CURLcode result = curl_easy_perform(m_handle.get());
  AfterEmitRequest(result);
  Finish();
  return result == CURLE_OK && m_reply.curlCode == CURLE_OK;
}

bool CNVCUrlRequest::OpenFiles(const std::atomic<bool>* stop) {
  const auto isGivenUp = [&] { return m_closeWished || (stop && *stop); };
  m_filesOpened = Succeeds([&] { return m_form.Open(isGivenUp); });
  if (!m_filesOpened) Fail(CURLE_READ_ERROR);
  return m_filesOpened;
}

ProxyChoice::Way CNVCUrlRequest::ChooseWay() {
  if (m_firstStream) m_proxy.Follow(m_firstStream->m_proxy);
  const ProxyChoice::Way way = m_proxy.Choose(m_info, m_proxies);
  m_waits = way != ProxyChoice::kGo;
  return way;
}

ProxyChoice::Way CNVCUrlRequest::AddProxyInfo() {
  const ProxyChoice::Way way = ChooseWay();
  if (way != ProxyChoice::kGo) return way;
  // The transfer library's thread may wait for files here. Without them its handle has no URL, and
  // sends nothing.
  const bool isReady = m_handedOver || !HasFilesToOpen() || OpenFiles();
  if (isReady && !BeforeEmitRequest()) Fail(CURLE_FAILED_INIT);
  return way;
}

bool CNVCUrlRequest::BeforeEmitRequest() {
  m_connectionKey = ConnectionKey();
  const bool isNew = !m_handle;
  CURL* handle = Handle();
  if (!handle) return false;
  if (!isNew) ConfigureTLS();
  // For a caller that waits nobody has chosen a way: libcurl takes the one of the environment.
  if (!m_callerWaits || !m_info.explicitProxy.empty()) m_proxy.Apply(handle, m_info);
  m_attempt = Attempt(handle, MayBeRepeated(), m_handedOver);
  curl_easy_setopt(handle, CURLOPT_ERRORBUFFER, nullptr);
  m_reply.headerLines.clear();
  m_reply.redirectedTo.clear();

  curl_easy_setopt(handle, CURLOPT_URL, m_info.url.c_str());
  curl_easy_setopt(handle, CURLOPT_VERBOSE, long(Welm::IsLogging(Welm::LogLevel::Info)));
  curl_easy_setopt(handle, CURLOPT_FOLLOWLOCATION, long(m_info.followLocation));
  const bool needsItsOwn = m_info.freshConnection || m_attempts > kMostSharedAttempts;
  curl_easy_setopt(handle, CURLOPT_FRESH_CONNECT, long(needsItsOwn));
  curl_easy_setopt(handle, CURLOPT_DNS_CACHE_TIMEOUT, LongestAddressAge());
  // The server finds it among the headers, which cost libcurl less than half.
  const bool mayHaveProxy =
      m_callerWaits || m_proxy.Current().type != kDirect || !m_info.explicitProxy.empty();
  curl_easy_setopt(handle, CURLOPT_USERAGENT, mayHaveProxy ? UserAgent().c_str() : nullptr);
  if (!m_info.resolveEntry.empty()) {
    m_connectTo.reset(curl_slist_append(nullptr, ConnectTo(m_info.resolveEntry).c_str()));
    curl_easy_setopt(handle, CURLOPT_CONNECT_TO, m_connectTo.get());
  }
  SetLogins();
  if (m_info.webSocket) {
    curl_easy_setopt(handle, CURLOPT_CONNECT_ONLY, 1L);
    curl_easy_setopt(handle, CURLOPT_HTTP_VERSION, long(CURL_HTTP_VERSION_1_1));
    return true;
  }

  if (m_handedOver) {
    SetHeaders();
    return true;
  }

  if (!m_body) m_body = MakeBodySink(m_info, std::move(m_reply.body));
  if (m_info.downloadToFile) curl_easy_setopt(handle, CURLOPT_BUFFERSIZE, kDownloadBuffer);
  m_mayTakeLong = SetBody() || m_watched || m_info.MayTakeLong();
  const long patience =
      m_callerWaits ? std::min(kCallersPatience, g_patience.load()) : g_patience.load();
  curl_easy_setopt(handle, CURLOPT_TIMEOUT, m_mayTakeLong ? 0 : patience);
  if (m_mayTakeLong || m_callerWaits) {
    curl_easy_setopt(handle, CURLOPT_NOPROGRESS, 0L);
    curl_easy_setopt(handle, CURLOPT_XFERINFOFUNCTION, OnProgress);
    curl_easy_setopt(handle, CURLOPT_XFERINFODATA, this);
  }
  SetHeaders();
  return true;
}

/// True for a body that may take its time.
bool CNVCUrlRequest::SetBody() {
  if (m_info.method == kGet) return false;
  CURL* handle = m_handle.get();
  const std::string* raw = m_info.postData.get();
  const bool isForm = !raw && !m_form.IsEmpty();
  if (isForm) {
    m_formParts.reset(m_form.Build(handle));
    curl_easy_setopt(handle, CURLOPT_MIMEPOST, m_formParts.get());
  } else {
    curl_easy_setopt(handle, CURLOPT_POST, 1L);
    curl_easy_setopt(handle, CURLOPT_POSTFIELDSIZE_LARGE, curl_off_t(raw ? raw->size() : 0));
    curl_easy_setopt(handle, CURLOPT_POSTFIELDS, raw ? raw->data() : "");
  }
  if (const char* verb = VerbOf(m_info.method)) {
    curl_easy_setopt(handle, CURLOPT_CUSTOMREQUEST, verb);
  }
  return isForm ? m_form.HasFiles() : raw && raw->size() >= kLargeBody;
}

void CNVCUrlRequest::SetHeaders() {
  curl_slist* list = nullptr;
  const auto add = [&](const char* line) {
    if (curl_slist* longer = curl_slist_append(list, line)) list = longer;
  };
  if (!m_info.explicitProxy.empty()) {  // no other proxy may see what is meant for this one
    for (const Welm::CStringT& line : m_info.proxyHeaders) add(line.c_str());
  }
  m_proxyHeaders.reset(std::exchange(list, nullptr));
  curl_easy_setopt(m_handle.get(), CURLOPT_PROXYHEADER, m_proxyHeaders.get());

  // Servers know a request that was sent again by these two, which then stand twice.
  for (const HttpHeaderItem& header : m_info.headers) {
    const bool isProductLine =
        header.line.starts_with("QM-CAP:") || header.line.starts_with("QM-PROP:");
    if (m_info.cloneCount && isProductLine) add(header.line.c_str());
  }
  for (const HttpHeaderItem& header : m_info.headers) add(header.line.c_str());
  if (std::ranges::none_of(m_info.headers, IsUserAgent)) {
    add(("User-Agent: " + UserAgent()).c_str());
  }
  if (m_info.response.gzip) add("Accept-Encoding:gzip");
  if (!m_info.bearer.IsEmpty()) add(BearerLine().GetCData());
  if (m_info.method != kGet) {
    const bool hasType = m_info.postData && m_info.postDataType >= kUrlEncoded &&
                         m_info.postDataType < kNoContentType;
    if (hasType) add(kContentTypes[m_info.postDataType]);
    if (!m_info.postData) {
      for (const std::string& line : m_form.HeaderLines()) add(line.c_str());
    }
    add("Expect:");  // don't wait for the server's consent
  }
  m_headers.reset(list);
  curl_easy_setopt(m_handle.get(), CURLOPT_HTTPHEADER, list);
}

Welm::CStringT CNVCUrlRequest::UserAgent() const {
  return m_info.userAgent.empty() ? GetHttpUserAgent() : m_info.userAgent;
}

Welm::CSensitiveStringT CNVCUrlRequest::BearerLine() const {
  Welm::CSensitiveStringT line = "Authorization: Bearer ";
  line.Append(m_info.bearer.View());
  return line;
}

void CNVCUrlRequest::SetLogins() {
  CURL* handle = m_handle.get();
  Welm::CSensitiveStringT cookies;
  for (const auto& [name, value] : m_info.cookies) {
    for (const std::string_view part :
         {std::string_view(name), "="sv, std::string_view(value), ";"sv}) {
      cookies.Append(part);
    }
  }
  if (!cookies.IsEmpty()) curl_easy_setopt(handle, CURLOPT_COOKIE, cookies.GetCData());
  if (!m_info.userAndPassword.IsEmpty()) {
    curl_easy_setopt(handle, CURLOPT_USERPWD, m_info.userAndPassword.GetCData());
  }
  if (m_info.httpAuth) curl_easy_setopt(handle, CURLOPT_HTTPAUTH, long(m_info.httpAuth));
  curl_easy_setopt(handle, CURLOPT_UNRESTRICTED_AUTH, long(m_info.policy.unrestrictedAuth != 0));
  if (m_info.policy.unrestrictedAuth) {
    Welm::Log(Welm::LogLevel::Info,
              "[CNVCUrlRequest::SetConnectionPolicy] set CURLOPT_UNRESTRICTED_AUTH. This:",
              reinterpret_cast<uintptr_t>(this), " URL:", MaskURL(m_info.url));
  }
}

void CNVCUrlRequest::Close(int32_t reason) {
  m_closeReason = reason;
  m_closeWished = true;
}

bool CNVCUrlRequest::TakeProgress(Progress& progress) {
  if (!m_progressed.exchange(false)) return false;
  progress = {m_progressTotal, m_progressNow};
  return true;
}

/// Whether it does no harm when a server performs the request twice. The transfer library asks for
/// parts of a file, and sends parts that replace each other.
bool CNVCUrlRequest::MayBeRepeated() const {
  return m_handedOver || (m_info.method != kPost && m_info.method != kPatch);
}

bool CNVCUrlRequest::ShouldStopRetry() const {
  return m_stopRetrying || m_attempts > kMostAttempts;
}

std::chrono::seconds LongestStandstill() {
  return std::chrono::seconds(g_patience);
}

void SetPatienceForTesting(long seconds) {
  g_patience = seconds;
}

}  // namespace NV_webservice::httprequest
