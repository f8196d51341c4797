// One HTTP request, from the moment a builder makes it until its reply has been read.
//
//   auto request = std::make_unique<CHttpRequest>(110, url, kPost);
//   request->AddParam("mn", number);
//   … the URL request client submits it and hands it back …
//   if (request->GetHttpStatus() == 200) Read(request->GetResponseData(), …);
//
// Settings are made before the request is submitted. From then on until it comes back, the owner
// may read it, detach its progress sink and close it, and nothing more.
#pragma once

#include <any>
#include <chrono>
#include <cstdint>
#include <map>
#include <memory>
#include <set>
#include <string>
#include <vector>

#include "httprequest/http_reply.h"
#include "httprequest/request_info.h"
#include "platform/guid.h"
#include "platform/text.h"
#include "platform/time.h"

namespace commuter {
class commuter_sink_t;
class ITransferLibrary;
}  // namespace commuter

namespace NV_webservice::httprequest {

class CNVCUrlRequest;

/// A cookie that a reply set.
struct HttpCookieItem {
  Welm::CStringT name;
  Welm::CStringT value;
  Welm::CStringT domain;
  Welm::CStringT path;
  Welm::Time expiry;  // no time: until the session ends
  int32_t secure = 0;
  int32_t httponly = 0;
};

class CHttpRequest {
 public:
  /// `guidText` is the id to answer to; an empty one gives a new id.
  CHttpRequest(int32_t type, const Welm::CStringT& url, int32_t method,
               const Welm::CStringT& guidText = {}, int32_t ignoreProxy = 0, int32_t webSocket = 0,
               int32_t webSocketQueryInHandshake = 0);

  /// A download with GET to `localPath`. `downloadOption` not 0: the file is moved into place,
  /// under another name if need be; 0: it is copied there.
  CHttpRequest(int32_t type, const Welm::CStringT& url, const Welm::CStringT& localPath,
               int32_t downloadOption, const Welm::CStringT& guidText = {}, int32_t ignoreProxy = 0,
               int32_t webSocket = 0);

  ~CHttpRequest();
  CHttpRequest(const CHttpRequest&) = delete;
  CHttpRequest& operator=(const CHttpRequest&) = delete;

  // What the owner knows the request by.

  int32_t m_type = 0;        // selects the completion handler
  int32_t m_httpStatus = 0;  // of the reply; kBrokenOff when a good one hasn't arrived whole
  std::any m_userData;       // the owner's; put a shared_ptr in, clones share it
  Welm::CStringT m_requestTag;
  Welm::CStringT m_requestIdOverride;  // not empty: the id, in place of the GUID
  uint64_t m_ticket = 0;               // of the typed request that it is sent for
  int32_t m_abortOnGiveUp = 0;         // the transfer ends when its owner gives up
  const Welm::Time m_createdAt;
  Welm::TimeDelta m_waitsSince;                        // moves on while the request is held back
  std::chrono::steady_clock::time_point m_preparedAt;  // when its headers were written; stays
  int64_t m_number = NextNumber();                     // the later written, the higher; stays
  const Welm::WelmGUID m_guid;

  static int64_t NextNumber();

  const Welm::CStringT& GetRequestID() const {
    return m_requestIdOverride.empty() ? m_guidText : m_requestIdOverride;
  }

  void SetUserData(std::any data) { m_userData = std::move(data); }
  void SetRequestTag(const Welm::CStringT& tag) { m_requestTag = tag; }
  void SetTrackingID(const Welm::CStringT& id) { m_trackingId = id; }
  const Welm::CStringT& GetTrackingID() const { return m_trackingId; }
  void SetSessionKey(const Welm::CSensitiveStringT& key) { m_sessionKey = key; }
  const Welm::CSensitiveStringT& GetSessionKey() const { return m_sessionKey; }
  void SetSessionValue(const Welm::CSensitiveStringT& value) { m_sessionValue = value; }
  const Welm::CSensitiveStringT& GetSessionValue() const { return m_sessionValue; }
  void SetClientID2Key(const Welm::CStringT& key) { m_clientId2Key = key; }
  const Welm::CStringT& GetClientID2Key() const { return m_clientId2Key; }
  void SetUserInt(int32_t value) { m_userInt = value; }
  int32_t GetUserInt() const { return m_userInt; }
  void SetTypedRequestId(int32_t id) { m_info.typedRequestId = id; }
  int32_t GetTypedRequestId() const { return m_info.typedRequestId; }

  /// A new request that sends the same under the same id. Reply, driver and times are its own.
  std::unique_ptr<CHttpRequest> Clone() const;
  int32_t GetCloneCount() const { return m_info.cloneCount; }

  /// Everything that is sent, and how.
  const HttpRequestInfo& GetRequestInfo() const { return m_info; }

  // URL, headers and cookies. False: refused.

  void SetURL(const Welm::CStringT& url) { m_info.url = url; }
  const Welm::CStringT& GetURL() const { return m_info.url; }
  void SetMethod(int32_t method) { m_info.method = method; }
  int32_t GetMethod() const { return m_info.method; }
  void SetUserAgent(const Welm::CStringT& agent);

  /// `line` is the whole line, "Name: value". One with a line break is refused.
  bool AddHeader(const Welm::CStringT& line, const Welm::CStringT& name = {},
                 const Welm::CStringT& value = {});
  /// Replaces the first header of that name. Without one, adds the line unless `replaceOnly`.
  bool AddHeaderEx(const Welm::CStringT& line, const Welm::CStringT& name,
                   const Welm::CStringT& value, int32_t replaceOnly);
  /// A line for the proxy only: the server behind a tunnel never sees it.
  bool AddProxyHeader(const Welm::CStringT& line);
  void SetHeaderFlags(int32_t flags) {
    m_info.headerFlags = flags;
    m_info.carriesIdentity = flags != 0;
  }
  int32_t GetHeaderFlags() const { return m_info.headerFlags; }

  bool AddBearerAuthorization(const Welm::CStringT& token);
  bool SetUserPassword(const Welm::CStringT& user, const Welm::CStringT& password);
  void SetHttpAuth(int32_t mask) { m_info.httpAuth = mask; }

  bool AddCookie(const Welm::CStringT& name, const Welm::CStringT& value);
  void ClearCookies() { m_info.cookies.clear(); }
  bool GetCookieValue(const Welm::CStringT& name, Welm::CStringT& value) const;

  // Parameters and body. Parameters go out as parts of a form, sorted by name; none go with GET or
  // beside a raw body.

  bool AddParam(const Welm::CStringT& name, const Welm::CStringT& value);
  void RemoveParam(const Welm::CStringT& name) { m_info.params.erase(name); }
  /// Sends the parameters beside the files of `AddUploadFile` too.
  void SetParamsAsMultipart(int32_t on) { m_info.paramsWithFiles = on != 0; }

  /// The bytes are always copied. An empty body is none.
  bool SetPostData(const void* data, uint32_t length, int32_t copy, int32_t bodyType);

  bool AddUploadFile(const Welm::CStringT& path);
  bool AddFormFile(const Welm::CStringT& name, const Welm::CStringT& path,
                   const Welm::CStringT& contentType, const Welm::CStringT& digestParam = {});
  bool AddFormBuffer(const Welm::CStringT& name, const Welm::CStringT& fileName,
                     const Welm::CStringT& contentType, const void* data, int64_t length);
  bool AddFormItem(const HttpFormItem& item);
  void SetUploadFileInfo(const UploadFileInfo& info);

  /// Adds the request's parameters to `sorted`, their names to `names` and the signature of both
  /// under `key` to `signature`.
  bool SignParams(std::map<Welm::CStringT, Welm::CStringT>& sorted, Welm::CStringT& names,
                  Welm::CStringT& signature, const Welm::CStringT& key,
                  const Welm::CStringT& requestUri) const;

  /// By a file's extension with its dot; empty when it isn't known.
  void GetMimeTypeForFile(const Welm::CStringT& extension, Welm::CStringT& mimeType) const;

  // The way there.

  void SetConnectionPolicy(const ConnectionPolicy& policy) { m_info.policy = policy; }
  const ConnectionPolicy& GetConnectionPolicy() const { return m_info.policy; }
  void ConfigureTLS(const SSLVerifyInfo& info) { m_info.tls = info; }
  void ChangeDefaultSSLHandshakeVersion();
  /// An HTTPS proxy, "host:port" or its URL, in place of the automatic choice.
  void SetProxy(const Welm::CStringT& proxy) { m_info.explicitProxy = proxy; }
  /// "host:port:address": where the host is to be found.
  void AddResolveEntry(const Welm::CStringT& entry) { m_info.resolveEntry = entry; }
  void SetFreshConnect() { m_info.freshConnection = true; }
  void SetFollowLocation(int32_t on) { m_info.followLocation = on != 0; }
  /// Beside the product's own domains, these may learn who asks when a redirect leads there.
  void SetAnnouncedHosts(std::shared_ptr<const HostSet> hosts) {
    m_info.announcedHosts = std::move(hosts);
  }
  bool IsOwnServiceURL() const;
  bool IsOwnServiceURLForTLS() const;

  // The reply that is wanted.

  void EnableResponseHeaders() { m_info.responseHeadersEnabled = true; }
  void EnableGzip(const ResponseOptions& options) { m_info.response = options; }
  const ResponseOptions& GetResponseOptions() const { return m_info.response; }
  /// Lifts the cap of 2 MB.
  void SetNoSizeLimit(int32_t on) { m_info.noSizeLimit = on != 0; }
  void SetNoResponseBodyTrace(int32_t on) { m_info.noBodyInLog = on != 0; }
  /// The reply goes into that file, as with the second constructor.
  void SetDownload(const Welm::CStringT& localPath, int32_t downloadOption) {
    m_info.downloadToFile = true;
    m_info.localPath = localPath;
    m_info.downloadOption = downloadOption;
  }
  /// A large transfer, which goes on where it stopped.
  void SetResumable() { m_info.isResumable = true; }
  void SetDownloadRange(int64_t offset, int64_t length) {
    m_info.rangeOffset = offset;
    m_info.rangeLength = length;
  }
  void SetBufferSink(std::shared_ptr<IBufferSink> sink) { m_info.bufferSink = std::move(sink); }
  /// Bytes per second of a transfer that the transfer library performs.
  void SetTransferSessionOption(int32_t limit) { m_info.speedLimit = limit; }

  /// Set before the request is submitted; null also while it is under way. The sink is only called
  /// on this thread.
  void SetProgressSink(IQPAdvDownloadingProgress* sink, int32_t option = 0);
  /// False without a sink.
  bool GetProgress(double& total, double& now) const;
  IQPAdvDownloadingProgress* GetProgressSink() const { return m_progressSink; }
  /// Whether somebody wants to hear of the transfer before it ends.
  bool HasListener() const { return m_progressSink || m_info.webSocket; }
  /// Tells the sink what is new. The runner calls it with every heartbeat.
  void ReportProgress();

  // The reply, once the engine has handed the request back.

  int32_t GetHttpStatus() const { return m_httpStatus; }
  /// Where the reply has come from, after all redirects.
  const Welm::CStringT& GetAnsweredURL() const {
    return m_reply.redirectedTo.empty() ? m_info.url : m_reply.redirectedTo;
  }
  const char* GetResponseData() const { return m_reply.body.c_str(); }
  uint32_t GetResponseDataSize() const { return uint32_t(m_reply.body.size()); }

  /// Headers can be read only after `EnableResponseHeaders`. Names match without regard to case.
  const std::vector<Welm::CStringT>& GetResponseHeaderLines() const;
  bool GetResponseHeader(const Welm::CStringT& name, Welm::CStringT& value) const;
  bool GetResponseHeaderValues(const Welm::CStringT& name,
                               std::vector<Welm::CStringT>& values) const;
  struct NoCase {
    bool operator()(const std::string& a, const std::string& b) const;
  };
  using HeaderMap = std::map<std::string, std::string, NoCase>;
  void GetResponseHeaders(HeaderMap& headers) const;
  /// The cookies of these names, each as it was set first.
  void ParseSetCookie(const std::set<Welm::CStringT>& names,
                      std::map<Welm::CStringT, HttpCookieItem>& cookies) const;

  int32_t GetCurlCode() const { return m_reply.curlCode; }
  void SetCurlCode(int32_t code) { m_reply.curlCode = code; }
  const char* GetCurlErrorText() const;
  /// Status, libcurl's code and the system's error number in one decimal number.
  uint32_t GetErrorCode() const;

  const Welm::CStringT& GetDownloadFilePath() const;
  const Welm::CStringT& GetDownloadSha256() const { return m_reply.downloadSha256; }
  bool IsDownloadComplete() const { return m_reply.downloadComplete; }
  int64_t GetUploadedBytes() const { return m_reply.uploadedBytes; }

  const Welm::CStringT& GetLocalIP() const { return m_reply.localIp; }
  int32_t GetTLSVersion() const { return m_reply.tlsVersion; }
  const Welm::CStringT& GetCertInfo() const { return m_reply.certInfo; }
  const TransferStatistics_s& GetTransferStats() const { return m_reply.statistics; }
  /// Null unless the connection policy asks for it.
  const Json::Value* GetDiagnostics() const { return m_reply.diagnostics.get(); }

  bool IsCertWarningAllowed() const;
  void SetCertWarningAllowed(int32_t on) { m_info.certWarningAllowed = on != 0; }

  /// The engine gives a request its reply with this, and so do tests.
  void SetReply(HttpReply reply);
  /// It has been read; what else the reply says stays.
  void FreeReplyBody() { std::string().swap(m_reply.body); }

  // Waiting.

  void SetDelay(int32_t ms);
  int32_t GetDelay() const { return m_delayMs; }
  bool IsDelayed() const { return m_delayMs != 0; }
  void ClearDelay();
  bool SetDelaySeconds(int32_t seconds);
  int32_t GetDelaySeconds() const { return m_info.delaySeconds; }
  /// False while the request waits for something: its delay, a proxy, a login. Also for one that
  /// may take long: neither grows old.
  bool IsReadyToSend() const;
  /// Whether it had to wait until its host was less busy.
  bool WasQueued() const;

  // The end before the reply. These two may be called from any thread.

  /// Records the wish; the thread that performs the transfer ends it.
  void CloseConnection(int32_t reason);
  void MarkAborted(int32_t reason);
  int32_t GetCloseReason() const;

  // The transfer itself. These belong to whoever performs it: the engine's worker, the transfer
  // library, or the caller of `PerformSync`.

  /// Performs the request on this thread, without the automatic choice of a proxy.
  bool PerformSync();
  bool CreateTransferSession(commuter::ITransferLibrary& library, commuter::commuter_sink_t* sink,
                             int32_t flags, const Welm::CStringT& keyText);
  /// A request that loads or sends other parts of the same file, the same way.
  std::unique_ptr<CHttpRequest> MakeSecondStream() const;

  void SetWebSocketListener(IWebSocketConnectionCallback* listener) {
    m_info.webSocketListener = listener;
  }

  /// A number by which log lines tell requests apart, also those that share an id.
  Welm::CStringT GetCurlRequestKey() const;
  /// Closes the files of the body, so that they can be deleted.
  void ReleaseFormStreams();

  /// The engine's half of the request.
  CNVCUrlRequest& Transfer() const { return *m_transfer; }

 private:
  CHttpRequest(int32_t type, const Welm::CStringT& url, const Welm::CStringT& guidText,
               int32_t ignoreProxy, int32_t webSocket);

  const Welm::CStringT m_guidText;
  Welm::CStringT m_trackingId;
  Welm::CSensitiveStringT m_sessionKey;
  Welm::CSensitiveStringT m_sessionValue;
  Welm::CStringT m_clientId2Key;
  int32_t m_userInt = 0;
  int32_t m_delayMs = 0;
  IQPAdvDownloadingProgress* m_progressSink = nullptr;
  double m_progressTotal = 0;
  double m_progressNow = 0;

  HttpRequestInfo m_info;
  HttpReply m_reply;
  std::unique_ptr<CNVCUrlRequest> m_transfer;
};

}  // namespace NV_webservice::httprequest
