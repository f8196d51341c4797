// What happens with every idle tick.
#include "httprequest/request_types.h"
#include "include/downloading_progress.h"
#include "platform/perf.h"
#include "qNet/client.h"

namespace qNet {

using NV_webservice::EmitterFailure;
using NV_webservice::httprequest::kEmitterRequest;
using NV_webservice::httprequest::ProxyInfo;
using NV_webservice::httprequest::ProxyRoute;

namespace {

constexpr int32_t kRaceLost = 8;
constexpr auto kProgressInterval = Welm::TimeDelta::FromMilliseconds(200);
constexpr int64_t kSecondsForProxy = 12;

}  // namespace

void UrlRequestClient::HeartBeat() {
  ++m_ticks;
  ++m_lastTick;
  Tick();
  if (--m_ticks == 0) m_endedInTick.clear();
}

void UrlRequestClient::Tick() {
  TakePostedRequests();
  if (m_runner) {
    const CWelmPerfTelemetryStacks scope("webservice", "Http Runner heartbeat");
    m_runner->HeartBeat();
  }
  {
    const CWelmPerfTelemetryStacks scope("webservice", "m_webSocketService::Heartbeat");
    m_webSockets.HeartBeat();
  }
  const Welm::TimeDelta now = Welm::Time::Uptime();  // sinks may have taken their time
  EndLateRequests(now);
  ReportPartProgress(now);
  SendWaitingRaceParts(now);
  SendParkedForThisTick();
  m_proxies->HeartBeat(Welm::Time::Now());
}

void UrlRequestClient::TakePostedRequests() {
  TakeSubmissions();
  for (const Cancellation& cancellation : m_cancellations.TakeAll()) {
    CancelRequest(cancellation.requestId, cancellation.reason);
  }
}

void UrlRequestClient::TakeSubmissions() {
  for (Submission& submission : m_submissions.TakeAll()) {
    submission.request->m_waitsSince = Welm::Time::Uptime();  // it couldn't leave before
    SubmitRequest(std::move(submission.request), submission.verifyKind);
  }
}

void UrlRequestClient::EndLateRequests(Welm::TimeDelta now) {
  std::vector<CHttpRequest*> late;
  m_handed.ForEach(Handed::Running, [&](Handed& handed) {
    CHttpRequest& request = *handed.request;
    const bool isReady = request.IsReadyToSend();
    const int64_t seconds = (now - request.m_waitsSince).InSeconds();
    if (handed.race && handed.race->IsLostFor(request)) {
      if (!request.GetCloseReason()) m_runner->CancelRequest(&request, kRaceLost);
    } else if ((request.m_type == kEmitterRequest && isReady &&
                seconds >= request.GetDelaySeconds()) ||
               m_sink->CheckRequestTimeout(request, seconds)) {
      // However long the host was away, what has been answered isn't late.
      if (!m_runner->WillDeliver(request)) late.push_back(&request);
    } else if (!isReady && !request.IsDelayed()) {
      request.m_waitsSince = now;  // what is held back doesn't grow old
    }
    return false;
  });
  const int64_t thisTick = m_lastTick;
  for (CHttpRequest* request : late) {
    GiveUp(*request);
    if (m_lastTick != thisTick) return;  // a sink has let the host tick: the others may have ended
  }
}

void UrlRequestClient::ReportPartProgress(Welm::TimeDelta now) {
  constexpr double kNothing = 0.001;
  if (now - m_lastProgress < kProgressInterval) return;
  m_lastProgress = now;
  m_handed.ForEach(Handed::Running, [&](Handed& handed) {
    double total = 0, done = 0;
    const CHttpRequest& request = *handed.request;
    if (request.GetProgress(total, done) && total > kNothing && done > kNothing) {
      request.GetProgressSink()->OnPartProgress(request.GetRequestID(), total, done);
    }
    return false;
  });
}

/// Parts of races that go through a proxy leave as soon as there is one.
void UrlRequestClient::SendWaitingRaceParts(Welm::TimeDelta now) {
  std::vector<CHttpRequest*> waiting;
  m_handed.ForEach(Handed::Waiting, [&](Handed& handed) {
    waiting.push_back(handed.request.get());
    return false;
  });
  if (waiting.empty()) return;

  bool detectionWanted = std::exchange(m_detectionWanted, false);
  if (m_proxies->IsDetected()) {
    for (CHttpRequest* request : waiting) {
      Handed* const part = m_handed.Find(request);
      if (!part || part->state != Handed::Waiting) continue;
      std::vector<ProxyInfo> proxies;
      const ProxyRoute route = m_proxies->GetRoute(request->GetURL(), proxies);
      if (part->race->IsLostFor(*request)) {
        DropWaitingPart(m_handed.Take(request), proxies.size());
      } else if (route == ProxyRoute::kProxiesFound) {
        detectionWanted = false;
        request->m_waitsSince = now;
        Handed found = m_handed.Take(request);
        if (!HandOver(found)) EndWaitingPart(std::move(found));
      } else if ((now - request->m_waitsSince).InSeconds() >= kSecondsForProxy) {
        EndWaitingPart(m_handed.Take(request));
      }
    }
  }
  if (detectionWanted) m_proxies->RequestDetect();
}

void UrlRequestClient::SendParkedForThisTick() {
  if (!m_parked.HasRequests(kForNextTick)) return;
  m_parked.TakeEach(kForNextTick, {}, [this](RequestPtr request) {
    if (!HasHub() && request->GetHeaderFlags()) AddSessionKeyCookie(*request);
    if (m_sink->DecorateRequest(*request)) {
      HandOverParked(std::move(request));
    } else {
      RequestHandledSwitch(*request, true);
    }
  });
}

}  // namespace qNet
