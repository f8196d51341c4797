#include "httprequest/worker.h"

#include <algorithm>
#include <set>
#include <system_error>
#include <utility>

#include "httprequest/curl_request.h"
#include "httprequest/doubtful_connections.h"
#include "httprequest/fetch_ahead.h"
#include "httprequest/http_request.h"
#include "httprequest/request_types.h"
#include "httprequest/transfer_log.h"
#include "platform/log.h"
#include "platform/utf8_locale.h"
#include "platform/worker.h"

namespace NV_webservice::httprequest {
namespace {

using std::chrono::milliseconds;

constexpr auto kLongestWait = milliseconds(1000);
constexpr auto kAskAgainAfter = milliseconds(30);
constexpr auto kRefusedFor = milliseconds(150);

constexpr long kMostConnections = 350;
constexpr long kMostConnectionsToHost = 20;
constexpr size_t kMostReplaced = 100;  // so that enough connections are left for other servers

bool IsClosed(CHttpRequest* request) {
  return request->Transfer().IsCloseWished();
}

void Remove(std::vector<CHttpRequest*>& list, CHttpRequest* request) {
  const auto place = std::ranges::find(list, request);
  if (place == list.end()) return;
  *place = list.back();
  list.pop_back();
}

}  // namespace

CNVHttpRequestThread::~CNVHttpRequestThread() {
  Stop();
  for (CHttpRequest* request : m_running) {
    curl_multi_remove_handle(m_multi, request->Transfer().Handle());
    if (WebSocketTransport* webSocket = request->Transfer().WebSocket()) webSocket->End();
  }
  curl_multi_cleanup(m_multi);
}

bool CNVHttpRequestThread::Start() {
  m_multi = curl_multi_init();
  if (!m_multi) return false;
  curl_multi_setopt(m_multi, CURLMOPT_MAXCONNECTS, kMostConnections);
  curl_multi_setopt(m_multi, CURLMOPT_MAX_TOTAL_CONNECTIONS, kMostConnections);
  curl_multi_setopt(m_multi, CURLMOPT_MAX_HOST_CONNECTIONS, kMostConnectionsToHost);
  try {
    m_thread = Welm::StartThread([this] { ThreadProc(); });
  } catch (const std::system_error&) {
    return false;
  }
  return true;
}

void CNVHttpRequestThread::Stop() {
  m_stop = true;
  if (!m_thread.joinable()) return;
  Wake();
  m_thread.join();
}

void CNVHttpRequestThread::Wake() {
  curl_multi_wakeup(m_multi);
}

void CNVHttpRequestThread::AddRequest(CHttpRequest* request) {
  request->Transfer().PrepareToLeave(
      m_around.proxies, [this] { Wake(); }, &m_spareHandles);
  if (request->Transfer().WebSocket()) {
    Welm::Log(Welm::LogLevel::Info, "[CNVHttpRequestThread::AddRequest] websocket request url:",
              MaskURL(request->GetURL()));
  }
  if (m_new.Post(request)) Wake();
}

void CNVHttpRequestThread::EndClosedRequests() {
  m_someClosed = true;
  Wake();
}

void CNVHttpRequestThread::HoldCurrentTransfer(bool hold) {
  m_hold = hold;
  Wake();
}

void CNVHttpRequestThread::WaitForProxyDetection() {
  m_waitForDetection = true;
}

void CNVHttpRequestThread::OnProxyAnswer(const ProxyAnswer& answer) {
  m_answers.Post(answer);
  Wake();
}

void CNVHttpRequestThread::ThreadProc() {
  const Welm::Utf8Locale utf8;
  while (!m_stop) {
    Wait();
    HoldOrResume();
    TakeNewRequests();
    TakeAnswers();
    TakeClosedRequests();
    TakeDueRequests();
    MakeRoom();
    m_passAgain = false;
    int running = 0;
    curl_multi_perform(m_multi, &running);
    TakeFinishedTransfers();
    ServiceWebSockets();
  }
}

/// A request that was given up goes on, and so does one whose connection may be dead. Both may keep
/// a connection that later ones don't share. They get another one instead.
void CNVHttpRequestThread::MakeRoom() {
  if (m_running.size() < size_t(kMostConnectionsToHost)) return;
  const int64_t present = ConnectionKey();
  std::vector<CHttpRequest*> former;
  std::set<int> kept;  // by their local ports
  size_t unfinished = 0;
  for (CHttpRequest* request : m_running) {
    const CNVCUrlRequest& transfer = request->Transfer();
    if (!transfer.IsAborted() && transfer.KeyOfConnection() == present) continue;
    former.push_back(request);
    if (transfer.HasLeft()) {
      kept.insert(transfer.LeftFrom());
    } else {
      ++unfinished;
    }
  }
  // No more connections than a host gets are being made for them. Other requests wait for one.
  unfinished = std::min(unfinished, size_t(kMostConnectionsToHost));
  const long more = long(std::min(kept.size() + unfinished, kMostReplaced));
  curl_multi_setopt(m_multi, CURLMOPT_MAX_HOST_CONNECTIONS, kMostConnectionsToHost + more);
  for (CHttpRequest* request : former) {
    if (std::ranges::find(m_replaced, request) != m_replaced.end()) continue;
    if (m_replaced.size() == kMostReplaced) return;
    m_replaced.push_back(request);
    LeaveHost(request);
  }
}

void CNVHttpRequestThread::Wait() {
  m_sockets.clear();
  if (m_passAgain) return;
  auto longest = kLongestWait;
  // Beyond that many, libcurl lets requests wait until a server takes more, and may forget them.
  const bool someWait = m_running.size() > size_t(kMostConnectionsToHost);
  if (someWait || !m_taken.empty()) longest = kAskAgainAfter;
  if (!m_waiting.IsEmpty()) {
    const auto untilDue = std::chrono::ceil<milliseconds>(m_waiting.NextDue() - Clock::now());
    longest = std::clamp(untilDue, milliseconds(0), longest);
  }

  // libcurl doesn't watch the sockets of connections that it only opened.
  for (CHttpRequest* request : m_webSockets) {
    const WebSocketTransport& transport = *request->Transfer().WebSocket();
    const int socket = transport.GetActiveSocket(request->Transfer().Handle());
    const int events =
        transport.IsSendBlocked() ? CURL_WAIT_POLLIN | CURL_WAIT_POLLOUT : CURL_WAIT_POLLIN;
    m_sockets.push_back({socket, short(events), 0});
  }
  curl_multi_poll(m_multi, m_sockets.data(), unsigned(m_sockets.size()), int(longest.count()),
                  nullptr);
}

void CNVHttpRequestThread::ServiceWebSockets() {
  for (size_t i = 0; i < m_webSockets.size(); ++i) {
    CNVCUrlRequest& transfer = m_webSockets[i]->Transfer();
    const bool readable = i < m_sockets.size() && m_sockets[i].revents & CURL_WAIT_POLLIN;
    transfer.WebSocket()->CheckWebSocketData(transfer.Handle(), readable);
  }
}

void CNVHttpRequestThread::TakeNewRequests() {
  const bool mayStart = MayStart();
  for (CHttpRequest* request : m_new.TakeAll()) {
    request->Transfer().SetWaiting(!mayStart);
    m_taken.push_back(request);
  }
  if (m_taken.empty() || !mayStart) return;
  const auto requests = std::exchange(m_taken, {});
  for (size_t i = 0; i < requests.size(); ++i) {
    if (i + 1 < requests.size()) FetchAhead(*requests[i + 1]);
    Begin(requests[i]);
  }
}

bool CNVHttpRequestThread::MayStart() const {
  return !m_waitForDetection || !m_around.proxies || m_around.proxies->IsDetected();
}

void CNVHttpRequestThread::TakeDueRequests() {
  if (m_waiting.IsEmpty()) return;
  for (CHttpRequest* request : m_waiting.TakeDue(Clock::now())) Send(request);
}

void CNVHttpRequestThread::Begin(CHttpRequest* request) {
  CNVCUrlRequest& transfer = request->Transfer();
  if (transfer.IsCloseWished()) {
    transfer.AfterEmitRequest(CURLE_OK);
    return Deliver(request);
  }
  if (!transfer.HasFilesToOpen()) return Send(request);

  const bool posted = m_around.files.Post([this, request] {
    if (m_stop) return;
    if (!request->Transfer().OpenFiles(&m_stop)) {
      m_around.finished.Post(request);
    } else if (m_new.Post(request)) {
      Wake();
    }
  });
  if (!posted) Refuse(request, CURLE_READ_ERROR);
}

void CNVHttpRequestThread::Send(CHttpRequest* request) {
  CNVCUrlRequest& transfer = request->Transfer();
  const ProxyChoice::Way way = transfer.ChooseWay();
  if (way == ProxyChoice::kAskAgain) {
    return m_waiting.Add(request, Clock::now() + kAskAgainAfter);
  }
  if (way == ProxyChoice::kRefused) {
    // Asked twice, since the first proxy may just be turning up.
    const bool again = transfer.Reply().curlCode == CURLE_UNSUPPORTED_PROTOCOL;
    if (again) return Refuse(request, CURLE_UNSUPPORTED_PROTOCOL);
    transfer.Fail(CURLE_UNSUPPORTED_PROTOCOL);
    return m_waiting.Add(request, Clock::now() + kRefusedFor);
  }
  if (transfer.WebSocket() || m_hosts.Enter(request)) return Attach(request);
  transfer.MarkQueued();
}

/// What only runs later isn't prepared before: it would have left the processor's caches by then.
void CNVHttpRequestThread::Attach(CHttpRequest* request) {
  CNVCUrlRequest& transfer = request->Transfer();
  if (transfer.BeforeEmitRequest() &&
      curl_multi_add_handle(m_multi, transfer.Handle()) == CURLM_OK) {
    m_running.push_back(request);
    if (TraitsOf(request->m_type).currentTransfer) {
      HoldOrResume();  // a pause that came before this request concerns the one before it, too
      m_current = request;
      if (m_isPaused) Hold(request);
    }
    return;
  }
  LeaveHost(request);
  Refuse(request, CURLE_FAILED_INIT);
}

void CNVHttpRequestThread::LeaveHost(CHttpRequest* request) {
  CNVCUrlRequest& transfer = request->Transfer();
  if (transfer.WebSocket()) return;
  for (CHttpRequest* next : m_hosts.Leave(request, transfer.SharesConnection())) Attach(next);
}

void CNVHttpRequestThread::Refuse(CHttpRequest* request, CURLcode reason) {
  request->Transfer().Fail(reason);
  Deliver(request);
}

void CNVHttpRequestThread::TakeFinishedTransfers() {
  int left = 0;
  while (const CURLMsg* message = curl_multi_info_read(m_multi, &left)) {
    if (message->msg != CURLMSG_DONE) continue;
    const CURLcode result = message->data.result;
    char* transfer = nullptr;
    curl_easy_getinfo(message->easy_handle, CURLINFO_PRIVATE, &transfer);
    OnTransferDone(reinterpret_cast<CNVCUrlRequest*>(transfer)->Owner(), result);
  }
}

void CNVHttpRequestThread::OnTransferDone(CHttpRequest* request, CURLcode result) {
  CNVCUrlRequest& transfer = request->Transfer();
  if (transfer.WebSocket() && result == CURLE_OK) {
    transfer.WebSocket()->SendWebSocketUpgrade(transfer.Handle());
    m_webSockets.push_back(request);
    return;  // it stays in the multi handle, which keeps its connection
  }

  Detach(request);
  transfer.AfterEmitRequest(result);
  switch (transfer.AfterAttempt()) {
    case CNVCUrlRequest::kDeliver:
      return Deliver(request);
    case CNVCUrlRequest::kRetryNow:
      return Send(request);
    case CNVCUrlRequest::kRequeue:
      return m_waiting.Add(request, Clock::now() + kAskAgainAfter);
    case CNVCUrlRequest::kAskForProxyLogin:
      m_parked.push_back(request);
      m_around.refusedLogins.Post(transfer.Proxy().Current());
  }
}

void CNVHttpRequestThread::Detach(CHttpRequest* request) {
  if (!std::erase(m_held, request)) {
    curl_multi_remove_handle(m_multi, request->Transfer().Handle());
    m_passAgain = true;
  }
  if (m_current == request) m_current = nullptr;
  Remove(m_running, request);
  Remove(m_webSockets, request);
  if (!std::erase(m_replaced, request)) LeaveHost(request);
}

void CNVHttpRequestThread::Deliver(CHttpRequest* request) {
  const auto finish = [request, &finished = m_around.finished] {
    request->Transfer().Finish();
    request->Transfer().ReleaseHandle();
    finished.Post(request);
  };
  if (!request->Transfer().IsSlowToFinish() || !m_around.files.Post(finish)) finish();
}

void CNVHttpRequestThread::TakeClosedRequests() {
  if (!m_someClosed.exchange(false)) return;
  std::vector<CHttpRequest*> closed = m_waiting.Take(IsClosed);
  std::ranges::copy(m_hosts.Take(IsClosed), std::back_inserter(closed));
  for (auto* list : {&m_taken, &m_running, &m_parked}) {
    std::ranges::copy_if(*list, std::back_inserter(closed), IsClosed);
  }
  for (CHttpRequest* request : closed) {
    if (std::ranges::find(m_running, request) != m_running.end()) Detach(request);
    Remove(m_taken, request);
    Remove(m_parked, request);
    request->Transfer().AfterEmitRequest(CURLE_OK);
    Deliver(request);
  }
}

void CNVHttpRequestThread::TakeAnswers() {
  for (const ProxyAnswer& answer : m_answers.TakeAll()) {
    std::vector<CHttpRequest*> others;
    for (CHttpRequest* request : std::exchange(m_parked, {})) {
      ProxyChoice& proxy = request->Transfer().Proxy();
      const bool isMeant = answer.host.empty() || (answer.host == proxy.Current().host &&
                                                   answer.port == proxy.Current().port);
      if (!isMeant) {
        others.push_back(request);
        continue;
      }
      if (answer.cancelled) proxy.MarkConnectionFailed();
      Send(request);
    }
    m_parked.insert(m_parked.end(), others.begin(), others.end());
  }
}

void CNVHttpRequestThread::HoldOrResume() {
  const bool hold = m_hold;
  if (std::exchange(m_isPaused, hold) == hold) return;
  if (hold && m_current) Hold(m_current);
  if (hold) return;
  for (CHttpRequest* request : std::exchange(m_held, {})) {
    request->Transfer().RestartPatience();
    curl_multi_add_handle(m_multi, request->Transfer().Handle());
  }
}

/// It starts again from its beginning when the pause is over.
void CNVHttpRequestThread::Hold(CHttpRequest* request) {
  curl_multi_remove_handle(m_multi, request->Transfer().Handle());
  m_held.push_back(request);
}

}  // namespace NV_webservice::httprequest
