#include "qNet/client.h"

#include <curl/curl.h>

#include <algorithm>

#include "crypto/core/hashes.h"
#include "crypto/encodings.h"
#include "httprequest/account_id.h"
#include "httprequest/doubtful_connections.h"
#include "httprequest/own_domains.h"
#include "httprequest/request_types.h"
#include "httprequest/transfer_log.h"
#include "platform/log.h"
#include "platform/machine.h"

namespace qNet {

using NV_webservice::httprequest::CNVHttpRequestRunner;
using NV_webservice::httprequest::DoubtConnections;
using NV_webservice::httprequest::GetCurrentAccountId;
using NV_webservice::httprequest::kEmitterRequest;

namespace {

/// Stands in for a hub that isn't there.
IUrlRequestClientInternalSink g_nobody;

constexpr int32_t kGivenUp = 4;

/// Failures that a change of the proxy settings would explain.
bool MayBeTheProxy(int32_t curlCode) {
  constexpr int32_t kCodes[] = {
      CURLE_COULDNT_RESOLVE_PROXY, CURLE_COULDNT_RESOLVE_HOST, CURLE_COULDNT_CONNECT,
      CURLE_OPERATION_TIMEDOUT,    CURLE_SEND_ERROR,           CURLE_RECV_ERROR};
  return std::ranges::find(kCodes, curlCode) != std::end(kCodes);
}

Welm::CStringT DeviceHash() {
  Welm::CStringT fingerprint;
  if (!Welm::GetHardwareFingerprint(fingerprint) || fingerprint.empty()) return {};
  return crypto::ToBase64(crypto::Sha256(fingerprint));
}

void LogEnd(const CHttpRequest& request) {
  if (!Welm::IsLogging(Welm::LogLevel::Info)) return;
  const TransferStatistics_s& took = request.GetTransferStats();
  Welm::Log(Welm::LogLevel::Info, "[UrlRequestClient::DebugLogForRequest] URL:",
            NV_webservice::httprequest::MaskURL(request.GetURL()));
  Welm::Log(Welm::LogLevel::Info,
            "[UrlRequestClient::DebugLogForRequest] total_time_spent_:", took.totalTime,
            ", nslookup_time_:", took.nameLookupTime,
            ", tcp_connect_time_:", took.connectTime - took.nameLookupTime,
            ", tls_connect_time_:", took.tlsConnectTime - took.connectTime,
            ", pre_transfer_time_:", took.preTransferTime, ", downloaded_size_:", took.downloadSize,
            ", download_speed_:", took.downloadSpeed,
            ", download_content_length_:", took.downloadContentLength);
}

}  // namespace

UrlRequestClient::UrlRequestClient(std::unique_ptr<qNetProxyManager> proxies,
                                   std::unique_ptr<commuter::ITransferLibrary> transfers)
    : m_proxies(proxies ? std::move(proxies) : std::make_unique<qNetProxyManager>()),
      m_transfers(std::move(transfers)),
      m_sink(&g_nobody) {
  StartRunner();
}

UrlRequestClient::~UrlRequestClient() {
  NotifyBeforeTerm();
}

void UrlRequestClient::SetInternalSink(IUrlRequestClientInternalSink* sink) {
  m_sink = sink ? sink : &g_nobody;
}

void UrlRequestClient::StartRunner() {
  m_runner = std::make_unique<CNVHttpRequestRunner>(CNVHttpRequestRunner::Neighbours{
      .sink = this, .proxies = m_proxies.get(), .transfers = m_transfers.get()});
  m_stopped = false;
  m_typed.Start();
}

bool UrlRequestClient::HasHub() const {
  return m_sink != &g_nobody;
}

void UrlRequestClient::NotifyAfterInit() {
  if (!m_runner) StartRunner();
  m_parked.SetSink(this);
  m_proxies->Start(this);
}

void UrlRequestClient::NotifyBeforeTerm() {
  m_webSockets.CloseAllChannels();
  m_stopped = true;
  m_parked.SetSink(nullptr);
  m_parked.ClearAll();
  if (m_runner) m_runner->Stop();
  Ended ended{std::move(m_runner)};
  m_serial.Clear();
  m_inHand.clear();
  m_typed.Stop();

  m_submissions.TakeAll();
  m_cancellations.TakeAll();
  m_handed.DropKeptWaiters();
  ended.handed = m_handed.TakeAll();
  if (m_ticks) m_endedInTick.push_back(std::move(ended));
  m_proxies->Stop();
}

// From hand-over to delivery.

int32_t UrlRequestClient::SubmitRequest(RequestPtr request, int32_t verifyKind) {
  if (!request || m_stopped) return 0;
  if (std::this_thread::get_id() != m_hostThread) {
    m_submissions.Post({std::move(request), verifyKind});
    return 1;
  }
  Handed handed{std::move(request)};
  return HandOver(handed, verifyKind);
}

bool UrlRequestClient::HandOver(Handed& handed, int32_t verifyKind) {
  if (!m_runner || !m_runner->AddRequest(handed.request.get(), verifyKind)) return false;
  handed.state = Handed::Running;
  m_handed.Add(std::move(handed));
  return true;
}

void UrlRequestClient::HandOverParked(RequestPtr request) {
  request->m_waitsSince = Welm::Time::Uptime();
  Handed handed{std::move(request)};
  if (!HandOver(handed)) RequestHandledSwitch(*handed.request, true);
}

int32_t UrlRequestClient::PerformRequestSync(CHttpRequest& request) {
  return m_runner && m_runner->RunRequestSync(&request, 1);
}

void UrlRequestClient::CancelRequest(const Welm::CStringT& requestId, int32_t reason) {
  if (std::this_thread::get_id() != m_hostThread) {
    m_cancellations.Post({requestId, reason});
    return;
  }
  TakeSubmissions();  // it may have been posted since the last tick
  std::erase_if(m_inHand, [&](const qBaseEmitter* emitter) {
    return emitter->Entity().m_requestId == requestId;
  });
  if (Handed* const handed = m_handed.FindAwaited(requestId)) {
    Cancel(*handed, reason);
  } else if (RequestPtr parked = m_parked.TakeById(requestId)) {
    EndCancelled({std::move(parked)});
  }
}

/// Its caller may have deleted already what the request would report to.
void UrlRequestClient::Cancel(Handed& handed, int32_t reason) {
  CHttpRequest& request = *handed.request;
  if (handed.race) handed.race->CallOff();
  request.SetProgressSink(nullptr);
  const bool isWithEngine = std::exchange(handed.state, Handed::Cancelled) == Handed::Running;
  if (isWithEngine && m_runner) m_runner->CancelRequest(&request, reason);
  if (!isWithEngine) EndCancelled(m_handed.Take(&request));
}

void UrlRequestClient::CancelRunnerRequest(const Welm::CStringT& requestId, int32_t reason) {
  if (m_runner) m_runner->CancelRequest(requestId, reason);
}

void UrlRequestClient::OnRequestFinished(CHttpRequest* request) {
  Handed handed = m_handed.Take(request);
  if (!handed.request) return;
  if (MayBeTheProxy(request->GetCurlCode())) m_proxies->ExpireDetectTime();
  if (handed.state == Handed::Cancelled) {
    EndCancelled(std::move(handed));
  } else if (handed.state != Handed::GivenUp) {
    DeliverFinished(handed);
  }
  // The host may tick from within a call of the request, which must outlive that.
  if (m_ticks > 1 || handed.state == Handed::GivenUp) {
    request->FreeReplyBody();  // that may be a dialog, which stays open for long
    m_endedInTick.emplace_back().handed.push_back(std::move(handed));
  }
}

void UrlRequestClient::DeliverFinished(Handed& handed) {
  CHttpRequest& request = *handed.request;
  if (!IsResultOfRace(handed)) return DropPart(request, std::move(handed.waiter));
  if (handed.race) MarkAsResult(request, *handed.race);
  DeliverTransfer(request, std::move(handed.waiter), false);
}

void UrlRequestClient::EndCancelled(Handed&& handed) {
  CHttpRequest& request = *handed.request;
  m_typed.Complete(request.m_ticket, WithResult(int32_t(request.GetErrorCode())));
  Waiter& waiter = handed.waiter;
  if (!waiter) waiter = m_handed.TakeKeptWaiter(request.GetRequestID());
  if (!waiter.emitter) return;
  waiter.emitter->OnRequestCanceled(&request);
  Finish(std::move(waiter.emitter));
}

/// Its result is delivered now, though the engine still has the request.
void UrlRequestClient::GiveUp(CHttpRequest& request) {
  Handed* const handed = m_handed.Find(&request);
  if (!handed || handed->state != Handed::Running) return;
  handed->state = Handed::GivenUp;
  request.MarkAborted(kGivenUp);     // if it hasn't left yet, it never will
  request.SetProgressSink(nullptr);  // its owner may delete it as soon as he has the result
  DoubtConnections(request.m_waitsSince);
  Waiter waiter = std::move(handed->waiter);
  const RacePtr race = handed->race;

  if (IsResultOfRace(*handed)) {
    DeliverTransfer(request, std::move(waiter), true);
  } else {
    DropPart(request, std::move(waiter));
  }
  if (m_runner && (race || request.m_abortOnGiveUp)) {
    m_runner->CancelRequest(&request, kGivenUp);
  }
}

/// The hub hears of every transfer, whoever gets the result.
void UrlRequestClient::DeliverTransfer(CHttpRequest& request, Waiter waiter, bool failed) {
  m_sink->DebugLogForRequest(request, failed);
  Deliver(request, std::move(waiter), failed);
  m_sink->OnRequestConnected(request, failed);
}

/// Each step may end the matter.
void UrlRequestClient::Deliver(CHttpRequest& request, Waiter waiter, bool failed) {
  if (m_stopped) return;
  const Welm::CStringT id = request.GetRequestID();
  if (!waiter) waiter = m_handed.TakeKeptWaiter(id);
  NoteEnd(request, waiter);

  const bool wasCancelled = request.m_type == kEmitterRequest && !waiter.emitter;
  if (wasCancelled) return;                    // and yet the transfer went on
  m_handed.KeepWaiter(id, std::move(waiter));  // at first, since answers may come at once
  if (!failed && AskAboutCertificate(request)) return;
  if (m_sink->RequestHandledSwitch(request, failed)) return;
  waiter = m_handed.TakeKeptWaiter(id);
  if (waiter.callback) return waiter.callback(request, failed);
  if (m_sink->RequestDone(request, failed)) {
    if (waiter.emitter) Finish(std::move(waiter.emitter));
  } else if (waiter.emitter) {
    CompleteEmitter(request, failed, std::move(waiter.emitter));
  } else {
    m_typed.Complete(request.m_ticket,
                     [&](BaseRequest& typed) { ReadTyped(request, failed, typed); });
  }
}

/// Whether its result counts or not.
void UrlRequestClient::NoteEnd(CHttpRequest& request, const Waiter& waiter) {
  LogEnd(request);
  if (waiter.emitter) waiter.emitter->OnRequestFinished(request);
}

/// For requests that come from a place where they were parked.
void UrlRequestClient::RequestHandledSwitch(CHttpRequest& request, bool failed) {
  Deliver(request, {}, failed);
}

void UrlRequestClient::AddSessionKeyCookie(CHttpRequest& request) {
  if (!NV_webservice::httprequest::IsOwnDomainURL(request.GetURL())) return;
  if (m_deviceHash.empty()) m_deviceHash = DeviceHash();
  m_sessionKey.AddTo(request, m_deviceHash);
  if (!request.GetSessionKey().IsEmpty()) request.SetHeaderFlags(1);
}

void UrlRequestClient::VisitRunningRequests(const std::function<bool(CHttpRequest&)>& visitor) {
  m_handed.ForEach(Handed::Running, [&](Handed& handed) { return visitor(*handed.request); });
}

// Requests that wait.

void UrlRequestClient::AddPendingRequest(RequestPtr request, WaitKind kind) {
  if (!m_stopped) m_parked.AddPendingRequest(std::move(request), kind, GetCurrentAccountId());
}

void UrlRequestClient::FlushPendingRequests(WaitKind kind, bool deliver,
                                            const std::function<bool(CHttpRequest&)>& filter) {
  if (!m_parked.HasRequests(kind)) return;  // asked with every tick
  m_parked.TakeEach(kind, GetCurrentAccountId(), [&](RequestPtr request) {
    if (filter && !filter(*request)) {
      AddPendingRequest(std::move(request), kind);
    } else if (deliver) {
      RequestHandledSwitch(*request, false);
    } else {
      HandOverParked(std::move(request));
    }
  });
}

void UrlRequestClient::SendNextSerialRequest(const std::function<void(CHttpRequest&)>& onPicked,
                                             const std::function<void(CHttpRequest&)>& onSent) {
  Handed next{m_parked.TakeFirst(kForItsTurn)};
  if (!next.request) return;
  CHttpRequest& request = *next.request;
  request.m_waitsSince = Welm::Time::Uptime();
  if (onPicked) onPicked(request);
  if (!HandOver(next)) {
    RequestHandledSwitch(request, true);
  } else if (onSent) {
    onSent(request);
  }
}

int32_t UrlRequestClient::ShouldResendForResultCode(const CHttpRequest& request,
                                                    int32_t resultCode) {
  constexpr int32_t kNewSessionWanted = 201, kSessionExpired = 206;
  const bool isForSession = resultCode == kNewSessionWanted || resultCode == kSessionExpired;
  return isForSession && request.GetCloneCount() < 2;
}

void UrlRequestClient::CancelAccountPendingRequests() {
  m_parked.ForgetAccount();
  m_parked.CancelPendingRequests();
}

void UrlRequestClient::ResetRequestState() {
  EndWaitingCalls();
  CancelAccountPendingRequests();
  FlushWaitingTypedRequests(false);
}

// The engine.

void UrlRequestClient::PauseAllRequests() {
  if (m_runner) m_runner->PauseCurrentTransfers();
}

void UrlRequestClient::ResumeAllRequests() {
  if (m_runner) m_runner->ResumeCurrentTransfers();
}

void UrlRequestClient::WaitForProxyDetection() {
  if (m_runner) m_runner->WaitForProxyDetection();
}

void UrlRequestClient::SetLimitFlag(int32_t on) {
  if (m_runner) m_runner->SetLimitFlag(on);
}

void UrlRequestClient::SetRunnerOptions(uint32_t flags) {
  if (m_runner) m_runner->SetFlags(flags);
}

}  // namespace qNet
