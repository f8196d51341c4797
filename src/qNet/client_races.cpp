// Races: the same request on several ways at once.
#include "httprequest/transfer_log.h"
#include "platform/log.h"
#include "qNet/client.h"

namespace qNet {

using NV_webservice::EmitterFailure;
using NV_webservice::httprequest::ConnectionPolicy;

int32_t UrlRequestClient::EmitConnectionPKRequest(RequestPtr request, const RequestMaker& maker,
                                                  const RaceCallback& callback,
                                                  const PlainRace& options) {
  if (!request) return 0;
  const auto make = [&](const Welm::CStringT& host) {
    return Handed{.request = maker(host.empty() ? options.proxyUrl : host),
                  .waiter = {.callback = callback}};
  };
  Handed direct{.request = std::move(request), .waiter = {.callback = callback}};
  if (!m_sink->IsRaceRequest(*direct.request)) return HandOver(direct);
  return StartRace(direct, MakeParts(options, options.urlKind, make));
}

UrlRequestClient::RaceParts UrlRequestClient::MakeParts(const ConnectionPKOptions_s& options,
                                                        int32_t urlKind, const PartMaker& make) {
  constexpr int32_t kBetweenRegions = 2;
  constexpr int32_t kHeadStartMs = 1500;

  RaceParts parts;
  const auto makeLater = [&](const Welm::CStringT& host, int32_t delayMs) {
    if (host.empty()) return Handed();
    Handed part = make(host);
    if (part.request) part.request->SetDelay(delayMs);
    return part;
  };
  for (const auto& [delayMs, host] : options.extraParts) {
    Handed part = makeLater(host, delayMs);
    if (part.request) parts.extras.push_back(std::move(part));
  }
  if (options.alternateRegion && m_raceSink) {
    parts.alternate =
        makeLater(m_raceSink->GetRaceAlternateURL(urlKind, kBetweenRegions), kHeadStartMs);
  }
  // Where everything has to go through a proxy, no part needs to be the one that does.
  const bool proxyMandatory = m_raceSink && m_raceSink->IsProxyMandatory();
  if (options.throughProxy && !proxyMandatory) parts.throughProxy = make({});
  return parts;
}

bool UrlRequestClient::StartRace(Handed& direct, RaceParts parts) {
  std::vector<Handed> others = std::move(parts.extras);
  const bool quickExit = !others.empty();
  if (parts.alternate.request) others.push_back(std::move(parts.alternate));
  if (parts.throughProxy.request) {
    parts.throughProxy.state = Handed::Waiting;
    others.push_back(std::move(parts.throughProxy));
  }
  if (others.empty()) return HandOver(direct);

  const Welm::CStringT url = direct.request->GetURL();
  const auto race = std::make_shared<qConnectionPKProcesser>(direct.request->GetRequestID());
  const auto usual = m_raceSink && m_raceSink->IsProxyMandatory() ? ConnectionPolicy::ProxyMandatory
                                                                  : ConnectionPolicy::Automatic;
  const auto enter = [&](Handed& part, ConnectionPolicy::ProxyMode mode) {
    part.race = race;
    race->Enter(*part.request, mode);
    if (quickExit) part.request->SetQuickExitOnClose();
  };
  const bool hasProxyPart = others.back().state == Handed::Waiting;
  enter(direct, hasProxyPart ? ConnectionPolicy::NoProxy : usual);
  for (Handed& part : others) enter(part, usual);
  Welm::Log(Welm::LogLevel::Info,
            "[UrlRequestClient::StartRace] URL:", NV_webservice::httprequest::MaskURL(url),
            ";DirectReqID:", race->Id(), ";others:", others.size(),
            ";through a proxy:", hasProxyPart);

  // All parts are entered before the first one leaves: it may win at once.
  m_proxies->AddURLs({url});
  m_detectionWanted |= hasProxyPart;
  const bool accepted = HandOver(direct);
  for (Handed& part : others) {
    if (part.waiter.emitter) part.waiter.emitter->OnRequestConstructed(*part.request);
    if (accepted && part.state == Handed::Waiting) {
      m_handed.Add(std::move(part));
    } else if (!accepted || !HandOver(part)) {
      race->MarkPartDone(part.request->GetConnectionPolicy().raceKey, false);
      DropPart(*part.request, std::move(part.waiter));
    }
  }
  return accepted;
}

bool UrlRequestClient::IsResultOfRace(const Handed& part) {
  return !part.race || part.race->MarkPartDone(part.request->GetConnectionPolicy().raceKey, false);
}

/// The caller knows only the id of the direct request.
void UrlRequestClient::MarkAsResult(CHttpRequest& request, const qConnectionPKProcesser& race) {
  if (request.GetRequestID() == race.Id() && m_proxies->HasProxyConfig()) {
    ConnectionPolicy policy = request.GetConnectionPolicy();
    policy.proxyConfigured = 1;
    request.SetConnectionPolicy(policy);
  }
  request.m_requestIdOverride = race.Id();
}

void UrlRequestClient::DropPart(CHttpRequest& request, Waiter waiter) {
  if (!waiter.emitter) return;
  if (auto* racing = dynamic_cast<NV_webservice::qConnectionPKEmitter*>(waiter.emitter.get())) {
    racing->OnRaceRequestDropped(request);
  }
  Finish(std::move(waiter.emitter));
}

void UrlRequestClient::DropWaitingPart(Handed part) {
  if (!part.waiter.emitter) return;
  part.waiter.emitter->OnRequestFailed(EmitterFailure::RaceWasWon, part.request.get());
  Finish(std::move(part.waiter.emitter));
}

/// No proxy was found in time. When all others have failed, that is the race's result.
void UrlRequestClient::EndWaitingPart(Handed part) {
  CHttpRequest& request = *part.request;
  qBaseEmitter* const emitter = part.waiter.emitter.get();
  const bool isLast = IsResultOfRace(part);
  if (isLast) request.m_requestIdOverride = part.race->Id();
  if (emitter) {
    if (isLast) {
      emitter->Entity().m_requestId = part.race->Id();
      emitter->OnRequestFailed(EmitterFailure::RaceIsOver, &request);
    }
    emitter->OnRequestFailed(EmitterFailure::NoProxyInTime, &request);
    if (isLast) emitter->InvokeCallback(&request);
  }
  const bool isTold = isLast && m_sink->OnRequestDropped(request, part.race->Id());
  if (emitter) {
    Finish(std::move(part.waiter.emitter));
  } else if (isLast && !isTold && part.waiter.callback) {
    part.waiter.callback(request, true);
  }
}

}  // namespace qNet
