// The engine's half of a request: one libcurl easy handle, the attempts that are made with it, and
// the reply that grows meanwhile. It belongs to the thread that performs the transfer; what other
// threads may touch is atomic.
#pragma once

#include <curl/curl.h>

#include <atomic>
#include <functional>
#include <memory>
#include <optional>
#include <string>

#include "httprequest/attempt.h"
#include "httprequest/body_sink.h"
#include "httprequest/form_body.h"
#include "httprequest/http_reply.h"
#include "httprequest/proxy_choice.h"
#include "httprequest/qbtls/curl.h"
#include "httprequest/request_info.h"
#include "httprequest/spare_handles.h"
#include "httprequest/transfer_library.h"
#include "httprequest/websocket.h"

namespace NV_webservice::httprequest {

class CHttpRequest;

/// Of header lines, which may hold tokens.
struct CurlListDeleter {
  void operator()(curl_slist* list) const;
};
struct CurlFormDeleter {
  void operator()(curl_mime* form) const { curl_mime_free(form); }
};

class CNVCUrlRequest {
 public:
  CNVCUrlRequest(CHttpRequest& request, const HttpRequestInfo& info);
  ~CNVCUrlRequest();

  /// The whole way from preparation to reply, on this thread. False: no answer came.
  bool Perform();

  // Preparation.

  /// Before the request leaves the host thread. `wake` gets the worker out of its wait.
  void PrepareToLeave(IProxyQuestions* proxies, std::function<void()> wake,
                      SpareHandles* spareHandles = nullptr);

  /// Made on first use. Every handshake with it is verified from then on.
  CURL* Handle();

  /// Forms with files are read and hashed before the first attempt, on the file thread.
  bool HasFilesToOpen() const { return !m_filesOpened && m_form.HasFiles(); }
  /// False: a file can't be read, and the reply says so. `stop` becomes true when the engine ends.
  bool OpenFiles(const std::atomic<bool>* stop = nullptr);

  ProxyChoice::Way ChooseWay();
  /// Also prepares the attempt when its way is known.
  ProxyChoice::Way AddProxyInfo();
  /// Gives the whole description to the handle.
  bool BeforeEmitRequest();

  // Completion.

  /// Evaluates an attempt: status, times, what the proxy did.
  void AfterEmitRequest(CURLcode result);

  enum Next {
    kDeliver,
    kRetryNow,
    kAskForProxyLogin,
    kRequeue,  // later, when more is known about proxies
  };
  Next AfterAttempt();

  /// Finishes the body after the last attempt; on the file thread when `IsSlowToFinish`.
  bool IsSlowToFinish() const;
  void Finish();
  HttpReply TakeReply() { return std::move(m_reply); }
  /// Frees the form and closes its files.
  void ReleaseForm() {
    m_formParts.reset();
    m_form.Close();
    m_filesOpened = false;
  }
  /// Frees all that only a transfer needs, on the thread that filled it: freeing it on another one
  /// would make both wait for each other's memory.
  void ReleaseHandle();
  /// The request ends without a reply.
  void Fail(CURLcode reason);

  /// Whether the server answered on a connection that carries several requests at a time.
  /// Nothing when there was no answer.
  std::optional<bool> SharesConnection() const;
  bool HasLeft() const { return m_attempt.HasLeft(); }
  int LeftFrom() const { return m_attempt.LeftFrom(); }
  /// `ConnectionKey` of the latest attempt.
  int64_t KeyOfConnection() const { return m_connectionKey; }
  const ProxyChoice& Proxy() const { return m_proxy; }
  ProxyChoice& Proxy() { return m_proxy; }
  HttpReply& Reply() { return m_reply; }
  /// Empty when the reply has no such header.
  Welm::CStringT ReplyHeader(std::string_view name) const;
  /// Null for an ordinary request.
  WebSocketTransport* WebSocket() { return m_webSocket.get(); }
  CHttpRequest* Owner() const { return &m_request; }

  /// Describes the transfer to the library that performs it from now on, partly with handles of its
  /// own. They call back here.
  commuter::commuter_session_params HandOver(int32_t flags);
  void Lend() { m_atLibrary = true; }
  bool IsAtLibrary() const { return m_atLibrary; }
  /// The library refused: the engine performs the transfer after all.
  void TakeBack();
  /// Whether the current attempt sends a text about the file, and no part of it.
  void SetTellsOfFile(bool tells) { m_tellsOfFile = tells; }
  /// For the current attempt only.
  void AddHeaderLines(const std::vector<std::string>& lines);
  /// Goes the same way as the first one.
  void JoinAsSecondStream(const CNVCUrlRequest& first);
  /// What became of the file as a whole, of which each request moved a part.
  void SetWholeSize(int64_t size);

  // Any thread.

  /// For a route, for a login or for the user. Then the request doesn't age.
  bool IsWaiting() const { return m_waits; }
  void SetWaiting(bool waits) { m_waits = waits; }

  void Close(int32_t reason);
  bool IsCloseWished() const { return m_closeWished; }
  int32_t CloseReason() const { return m_closeReason; }
  void MarkAborted() { m_aborted = true; }
  bool IsAborted() const { return m_aborted; }
  /// Its host was busy with others when it came.
  void MarkQueued() { m_queued = true; }
  bool WasQueued() const { return m_queued; }

  /// Progress is counted here and told to its listener on the host thread.
  void WatchProgress() { m_watched = true; }
  struct Progress {
    double total = 0, now = 0;
  };
  /// True when there is news since the last call.
  bool TakeProgress(Progress& progress);
  /// The time in which something has to move begins now.
  void RestartPatience() { m_attempt.RestartPatience(); }
  void StopRetrying() { m_stopRetrying = true; }
  bool ShouldStopRetry() const;

  // Callbacks of libcurl.

  static size_t WriteToResponse(char* data, size_t size, size_t count, void* request);
  static size_t my_head_data_callback(char* data, size_t size, size_t count, void* request);
  static int my_curl_debug_callback(CURL*, curl_infotype kind, char* data, size_t size,
                                    void* request);
  static int OnProgress(void* request, curl_off_t downTotal, curl_off_t down, curl_off_t upTotal,
                        curl_off_t up);
  void NoteProgress(int64_t total, int64_t now);
  static int BeforeSending(void* request, char* peer, char* local, int peerPort, int localPort);

 private:
  void SetFixedOptions();
  void ConfigureTLS();
  bool SetBody();
  void SetHeaders();
  bool IsHandleClean() const;
  Welm::CStringT UserAgent() const;
  Welm::CSensitiveStringT BearerLine() const;
  void SetLogins();

  bool TakeHeaderLine(std::string_view line);
  bool BeginAnswer(int32_t status);
  void EndHeader();
  Welm::CStringT RedirectTarget() const;
  bool MayFollowRedirect();
  void ForgetUser();
  bool MayGoOnInRace();
  bool MayBeRepeated() const;

  Next ChooseNext() const;
  int32_t JudgeStatus() const;
  bool LostItsConnection() const;
  void ReadTimes();
  void JudgeProxy();
  void FinishBody();
  void FillDiagnostics();
  void LogCertificate() const;
  void LogEnd() const;
  bool Succeeded() const;
  BodyEnd DescribeEnd() const;

  CHttpRequest& m_request;
  const HttpRequestInfo& m_info;
  IProxyQuestions* m_proxies = nullptr;

  qbtls::Curl m_tls;  // outlives the handle
  SpareHandles* m_spareHandles = nullptr;
  CurlHandle m_handle;
  std::unique_ptr<curl_slist, CurlListDeleter> m_headers;
  std::unique_ptr<curl_slist, CurlListDeleter> m_proxyHeaders;
  std::unique_ptr<curl_slist, CurlListDeleter> m_connectTo;
  std::unique_ptr<curl_mime, CurlFormDeleter> m_formParts;
  FormBody m_form;
  bool m_filesOpened = false;

  ProxyChoice m_proxy;
  std::unique_ptr<BodySink> m_body;
  std::unique_ptr<WebSocketTransport> m_webSocket;
  HttpReply m_reply;
  int m_attempts = 0;
  int64_t m_connectionKey = 0;
  const CNVCUrlRequest* m_firstStream = nullptr;  // of a second one
  bool m_atLibrary = false;
  bool m_handedOver = false;  // there, and it moves a file in parts: the body isn't the engine's
  bool m_tellsOfFile = false;
  bool m_callerWaits = false;
  bool m_mayTakeLong = false;  // as long as something moves
  Attempt m_attempt;           // the latest

  std::atomic<bool> m_waits = false;
  std::atomic<bool> m_closeWished = false;
  std::atomic<int32_t> m_closeReason = 0;
  std::atomic<bool> m_aborted = false;
  std::atomic<bool> m_queued = false;
  std::atomic<bool> m_stopRetrying = false;
  std::atomic<bool> m_watched = false;
  std::atomic<bool> m_progressed = false;
  std::atomic<double> m_progressTotal = 0;
  std::atomic<double> m_progressNow = 0;
};

/// Of a transfer that may take long.
std::chrono::seconds LongestStandstill();
/// How many seconds an ordinary transfer may take, and one that may take long may stand still.
void SetPatienceForTesting(long seconds);

}  // namespace NV_webservice::httprequest
