#include "httprequest/runner.h"

#include <algorithm>
#include <chrono>

#include "httprequest/buffer_sink.h"
#include "httprequest/curl_request.h"
#include "httprequest/fetch_ahead.h"
#include "httprequest/http_request.h"
#include "httprequest/request_types.h"
#include "httprequest/transfer_log.h"
#include "httprequest/worker.h"
#include "platform/log.h"
#include "platform/perf.h"
#include "telemetry/quro_perfmetrics.h"

namespace NV_webservice::httprequest {
namespace {

constexpr uint32_t kLargeTransfersFlag = 4;
constexpr int32_t kDownloadByUrl = 96;

/// Kinds and values of the transfer library's limits.
constexpr int32_t kProxyNotice = 1, kAnswered = 1, kCancelled = 2;
constexpr int32_t kSpeedLimit = 2, kOn = -1, kOff = 0;

bool IsChosen(const RequestTypeTraits& traits, const CHttpRequest& request) {
  switch (traits.handOver) {
    case RequestTypeTraits::kAlways:
    case RequestTypeTraits::kEvenUnwatched:
      return true;
    case RequestTypeTraits::kWhenKept:
      return request.GetResponseOptions().keepPartialFile != 0;
    case RequestTypeTraits::kWhenTypedId:
      return request.GetTypedRequestId() == traits.handOverTypedId;
    case RequestTypeTraits::kWhenForced:
      return false;
  }
  return false;
}

/// False: it isn't there. Requests mostly end in the order in which they began, so the rest of the
/// list needs no look.
bool RemoveFirst(std::vector<CHttpRequest*>& list, CHttpRequest* request) {
  const auto place = std::ranges::find(list, request);
  if (place == list.end()) return false;
  list.erase(place);
  return true;
}

}  // namespace

CNVHttpRequestRunner::CNVHttpRequestRunner(const Neighbours& neighbours)
    : m_neighbours(neighbours) {}

CNVHttpRequestRunner::~CNVHttpRequestRunner() {
  Stop();
}

void CNVHttpRequestRunner::Stop() {
  if (m_worker) m_worker->Stop();
  m_files.Stop();  // what it still does may wake the worker
  m_worker.reset();
  if (m_neighbours.transfers) m_neighbours.transfers->Shutdown();
  m_neighbours = {};
  m_underWay.clear();
  m_watched.clear();
  m_toDeliver.clear();
  m_delayed = {};
  m_refusedLogins.TakeAll();
}

bool CNVHttpRequestRunner::StartWorker() {
  if (m_worker) return true;
  auto worker = std::make_unique<CNVHttpRequestThread>(CNVHttpRequestThread::Surroundings{
      m_neighbours.proxies, m_files, m_finished, m_refusedLogins});
  if (!m_files.Start() || !worker->Start()) return false;
  m_worker = std::move(worker);
  return true;
}

bool CNVHttpRequestRunner::ReadTLS(int32_t verifyKind, SSLVerifyInfo& info) {
  return verifyKind && m_neighbours.sink->GetSSLVerifyInfo(info, verifyKind);
}

bool CNVHttpRequestRunner::AddRequest(CHttpRequest* request, int32_t verifyKind,
                                      int32_t forceHandOver) {
  if (!request || !m_neighbours.sink) return false;
  SSLVerifyInfo tls;
  if (ReadTLS(verifyKind, tls)) {
    if (!request->IsOwnServiceURLForTLS()) tls.strict = tls.ocsp = 0;
    request->ConfigureTLS(tls);
  }
  if (!HandOver(request, forceHandOver != 0)) {
    if (!StartWorker()) return false;
    if (request->GetDelay() > 0) {
      const auto delay = Welm::TimeDelta::FromMilliseconds(request->GetDelay());
      m_delayed.Add(request, request->m_waitsSince + delay);
    } else {
      m_worker->AddRequest(request);
    }
  }
  m_underWay.push_back(request);
  if (request->HasListener()) m_watched.push_back(request);
  return true;
}

bool CNVHttpRequestRunner::HandOver(CHttpRequest* request, bool forced) {
  if (!m_neighbours.transfers) return false;
  const RequestTypeTraits& traits = TraitsOf(request->m_type);
  const bool always = traits.handOver == RequestTypeTraits::kEvenUnwatched;
  const bool takesThisType = m_handOverMode == kLarge || (m_handOverMode == kDownloadsByUrl &&
                                                          request->m_type == kDownloadByUrl);
  const bool chosen = IsChosen(traits, *request);
  const bool isWanted = chosen || forced || request->GetRequestInfo().isResumable;
  if (!always && !(takesThisType && isWanted)) return false;

  request->Transfer().PrepareToLeave(m_neighbours.proxies, [] {});
  return request->CreateTransferSession(*m_neighbours.transfers, this,
                                        chosen ? traits.handOverFlags : 0,
                                        always ? Welm::CStringT() : m_transferKey.Get());
}

bool CNVHttpRequestRunner::RunRequestSync(CHttpRequest* request, int32_t verifyKind) {
  if (!request || !m_neighbours.sink) return false;
  SSLVerifyInfo tls;
  if (ReadTLS(verifyKind, tls)) request->ConfigureTLS(tls);
  return request->PerformSync();
}

void CNVHttpRequestRunner::HeartBeat() {
  if (!m_neighbours.sink) return;
  constexpr auto kTick = e_quro_perfmetrics_Perfmetrics_heartbeat_event_http_runner_heartbeat;
  constexpr int kFinishedRequests = 4;
  CWelmPerfTelemetryEventWStack scope("webservice", "CNVHttpRequestRunner::HeartBeat",
                                      {.heartbeat = kTick});
  scope.SetNumber(kFinishedRequests, int64_t(m_finished.Size()));
  if (m_neighbours.transfers) m_neighbours.transfers->drain();
  ProcessDelayRequests();
  ReportProgress();
  AskForLogins();
  DeliverFinished();
}

void CNVHttpRequestRunner::ProcessDelayRequests() {
  if (m_delayed.IsEmpty()) return;
  const Welm::TimeDelta now = Welm::Time::Uptime();
  for (CHttpRequest* request : m_delayed.TakeDue(now)) {
    Welm::Log(Welm::LogLevel::Info,
              "[CNVHttpRequestThread::ThreadProc_ProcessPendingRequests], the delay request has "
              "been emitted now. Url: ",
              MaskURL(request->GetURL()),
              " Life time:", (now - request->m_waitsSince).InMilliseconds());
    request->ClearDelay();
    m_worker->AddRequest(request);
  }
}

void CNVHttpRequestRunner::ReportProgress() {
  // By index, since a listener may submit further requests.
  for (size_t i = 0; i < m_watched.size(); ++i) {
    CHttpRequest* request = m_watched[i];
    request->ReportProgress();
    if (WebSocketTransport* webSocket = request->Transfer().WebSocket()) webSocket->DeliverEvents();
  }
}

void CNVHttpRequestRunner::AskForLogins() {
  std::vector<ProxyInfo> refused = m_refusedLogins.TakeAll();
  for (auto proxy = refused.begin(); proxy != refused.end(); ++proxy) {
    const bool asked = std::find(refused.begin(), proxy, *proxy) != proxy;
    if (asked) continue;
    const bool newerStored = m_neighbours.proxies->ProxyAuthFailed(proxy->host, proxy->port,
                                                                   proxy->user, proxy->password);
    if (!newerStored) continue;
    if (m_worker) m_worker->OnProxyAnswer({false, proxy->host, proxy->port});
    if (m_neighbours.transfers) m_neighbours.transfers->SetLimit(kProxyNotice, kAnswered);
  }
}

/// Replies that take long to read are spread over some ticks, since the host draws its window
/// between them.
void CNVHttpRequestRunner::DeliverFinished() {
  constexpr auto kLongest = std::chrono::milliseconds(8);
  const auto end = std::chrono::steady_clock::now() + kLongest;
  const std::vector<CHttpRequest*> finished = m_finished.TakeAll();
  m_toDeliver.insert(m_toDeliver.end(), finished.begin(), finished.end());
  while (!m_toDeliver.empty() && std::chrono::steady_clock::now() < end) {
    CHttpRequest* const request = m_toDeliver.front();
    m_toDeliver.pop_front();
    if (!RemoveFirst(m_underWay, request)) return;  // everything has been stopped meanwhile
    if (!m_toDeliver.empty()) FetchAhead(*m_toDeliver.front());
    if (WebSocketTransport* webSocket = request->Transfer().WebSocket()) webSocket->DeliverEvents();
    std::erase(m_watched, request);
    request->ReportProgress();  // what came since the last look
    request->SetReply(request->Transfer().TakeReply());
    if (!m_neighbours.sink) return;  // a listener has stopped everything just now
    m_neighbours.sink->OnRequestFinished(request);
  }
}

bool CNVHttpRequestRunner::WillDeliver(const CHttpRequest& request) const {
  return std::ranges::find(m_toDeliver, &request) != m_toDeliver.end();
}

void CNVHttpRequestRunner::CancelRequest(const Welm::CStringT& id, int32_t code) {
  if (id.empty()) return;
  const auto request = std::ranges::find_if(
      m_underWay, [&](const CHttpRequest* each) { return each->GetRequestID() == id; });
  if (request != m_underWay.end()) {
    CancelRequest(*request, code);
  } else if (m_neighbours.transfers) {
    m_neighbours.transfers->CancelRequest(id, code);  // one that its sessions made themselves
  }
}

void CNVHttpRequestRunner::CancelRequest(CHttpRequest* request, int32_t code) {
  if (std::ranges::find(m_underWay, request) == m_underWay.end()) return;
  request->CloseConnection(code);
  if (request->Transfer().IsAtLibrary()) {
    m_neighbours.transfers->CancelRequest(request->GetRequestID(), code);
  } else if (!m_delayed.Take([&](CHttpRequest* each) { return each == request; }).empty()) {
    request->Transfer().AfterEmitRequest(CURLE_OK);
    m_finished.Post(request);
  } else {
    m_worker->EndClosedRequests();
  }
}

void CNVHttpRequestRunner::PauseCurrentTransfers() {
  if (m_worker) m_worker->HoldCurrentTransfer(true);
}

void CNVHttpRequestRunner::ResumeCurrentTransfers() {
  if (m_worker) m_worker->HoldCurrentTransfer(false);
}

void CNVHttpRequestRunner::SetLimitFlag(int32_t on) {
  if (m_neighbours.transfers) m_neighbours.transfers->SetLimit(kSpeedLimit, on ? kOn : kOff);
}

void CNVHttpRequestRunner::WaitForProxyDetection() {
  if (StartWorker()) m_worker->WaitForProxyDetection();  // also for the very first request
}

void CNVHttpRequestRunner::OnProxyCredentialInput(int32_t cancelled) {
  if (m_neighbours.transfers) {
    m_neighbours.transfers->SetLimit(kProxyNotice, cancelled ? kCancelled : kAnswered);
  }
  if (m_worker) m_worker->OnProxyAnswer({cancelled != 0, "", 0});
}

void CNVHttpRequestRunner::SetFlags(uint32_t flags) {
  m_flags = flags;
  m_handOverMode = flags & kLargeTransfersFlag ? kLarge : kNone;
}

int32_t CNVHttpRequestRunner::on_session_starting(Session*, CHttpRequest* request) {
  if (!request) return kRetryNow;
  CNVCUrlRequest& transfer = request->Transfer();
  const ProxyChoice::Way way = transfer.AddProxyInfo();
  if (way == ProxyChoice::kGo) return kRetryNow;
  if (way == ProxyChoice::kAskAgain) return kAskAgain;
  // Asked twice, since the first proxy may just be turning up.
  const bool again = transfer.Reply().curlCode == CURLE_UNSUPPORTED_PROTOCOL;
  transfer.Fail(CURLE_UNSUPPORTED_PROTOCOL);
  return again ? kGiveUp : kAskAgain;
}

void CNVHttpRequestRunner::on_session_cancelled(Session*, int32_t reason, CHttpRequest* request) {
  if (!request) return;
  request->CloseConnection(reason);
  request->Transfer().AfterEmitRequest(CURLE_OK);
}

int32_t CNVHttpRequestRunner::decide_on_failure(Session*, int32_t code, CHttpRequest* request) {
  if (!request) return kGiveUp;
  CNVCUrlRequest& transfer = request->Transfer();
  transfer.AfterEmitRequest(CURLcode(commuter::CurlCodeOf(code)));
  switch (transfer.AfterAttempt()) {
    case CNVCUrlRequest::kDeliver:
      return kGiveUp;
    case CNVCUrlRequest::kAskForProxyLogin:
      m_refusedLogins.Post(transfer.Proxy().Current());
      return kWaitForProxyLogin;
    case CNVCUrlRequest::kRetryNow:
      return kRetryNow;
    case CNVCUrlRequest::kRequeue:
      return kAskAgain;
  }
  return kGiveUp;
}

void CNVHttpRequestRunner::on_session_ended(Session* session, int32_t code, CHttpRequest* request) {
  if (!session || !request || session->m_resultState == Session::kResultRecorded) return;
  request->Transfer().AfterEmitRequest(CURLcode(commuter::CurlCodeOf(code)));
  if (code == 0 && session->m_wholeSize >= 0) {
    request->Transfer().SetWholeSize(session->m_wholeSize);
  }
}

void CNVHttpRequestRunner::on_cancel_finished(Session* session, int32_t reason,
                                              CHttpRequest* request) {
  on_session_finished(session, reason, request);
}

void CNVHttpRequestRunner::on_session_finished(Session*, int32_t code, CHttpRequest* request) {
  if (!request) return;
  CNVCUrlRequest& transfer = request->Transfer();
  if (code == commuter::kLeftToEngine) {
    transfer.TakeBack();
    if (StartWorker()) return m_worker->AddRequest(request);
    transfer.Fail(CURLE_FAILED_INIT);
  }
  const auto finish = [this, request] {
    request->Transfer().Finish();
    m_finished.Post(request);
  };
  if (!transfer.IsSlowToFinish() || !m_files.Start() || !m_files.Post(finish)) finish();
}

void CNVHttpRequestRunner::on_headers_complete(Session*, int64_t total, CHttpRequest* request) {
  if (!request || request->m_type != kDownloadToBuffer) return;
  const std::shared_ptr<IBufferSink> sink = request->GetRequestInfo().bufferSink;
  if (sink) sink->OnBufferTotalSize(request->GetRequestID(), uint64_t(total));
}

void CNVHttpRequestRunner::on_handle_resumed(Session*, int32_t notice, CHttpRequest* request) {
  if (request && notice == kCancelled) request->Transfer().Proxy().MarkConnectionFailed();
}

}  // namespace NV_webservice::httprequest
