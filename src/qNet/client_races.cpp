// Races: the same request on several ways at once.
#include "httprequest/transfer_log.h"
#include "platform/log.h"
#include "qNet/cert_description.h"
#include "qNet/client.h"

namespace qNet {

using NV_webservice::EmitterFailure;
using NV_webservice::httprequest::ConnectionPolicy;
using NV_webservice::httprequest::MaskURL;

namespace {

bool IsProxyMandatory(qConnectionPKSink* sink) {
  return sink && sink->IsProxyMandatory();
}

void LogStart(const Handed& direct, const Handed& throughProxy, const Handed& alternate,
              bool proxyMandatory) {
  const auto idOf = [](const Handed& part) {
    return part.request ? part.request->GetRequestID() : Welm::CStringT("N/A");
  };
  const Welm::CStringT alternateURL =
      alternate.request ? MaskURL(alternate.request->GetURL()) : Welm::CStringT("N/A");
  Welm::Log(Welm::LogLevel::Info,
            " InitPKInfoForWaitProxy; URL:", MaskURL(direct.request->GetURL()),
            ";thirdReqURL:", alternateURL, ";Connection PK:1;DirectReqID:", idOf(direct),
            ";ProxyReqID:", idOf(throughProxy), ";ThirdReqID:", idOf(alternate),
            "; disable_direct_pk:", int(proxyMandatory));
}

}  // namespace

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
  if (options.throughProxy && !IsProxyMandatory(m_raceSink)) parts.throughProxy = make({});
  return parts;
}

bool UrlRequestClient::StartRace(Handed& direct, RaceParts parts) {
  const bool hasProxyPart = parts.throughProxy.request != nullptr;
  if (!hasProxyPart && !parts.alternate.request && parts.extras.empty()) return HandOver(direct);

  const bool proxyMandatory = IsProxyMandatory(m_raceSink);
  LogStart(direct, parts.throughProxy, parts.alternate, proxyMandatory);
  m_proxies->AddURLs({(hasProxyPart ? parts.throughProxy : direct).request->GetURL()});
  m_detectionWanted |= hasProxyPart;

  std::vector<Handed> others = std::move(parts.extras);
  if (parts.alternate.request) others.push_back(std::move(parts.alternate));
  if (hasProxyPart) {
    parts.throughProxy.state = Handed::Waiting;
    others.push_back(std::move(parts.throughProxy));
  }

  const auto race = std::make_shared<qConnectionPKProcesser>(direct.request->GetRequestID());
  const auto enter = [&](Handed& part, ConnectionPolicy::ProxyMode mode) {
    part.race = race;
    race->Enter(*part.request, mode);
  };
  const auto usual =
      proxyMandatory ? ConnectionPolicy::ProxyMandatory : ConnectionPolicy::Automatic;
  enter(direct, hasProxyPart ? ConnectionPolicy::NoProxy : usual);
  for (Handed& part : others) enter(part, usual);
  return SubmitRace(direct, std::move(others));
}

/// All parts have been entered, since the first one that leaves may win at once.
bool UrlRequestClient::SubmitRace(Handed& direct, std::vector<Handed> others) {
  const RacePtr race = direct.race;
  const bool accepted = HandOver(direct);
  for (Handed& part : others) {
    if (part.waiter.emitter) part.waiter.emitter->OnRequestConstructed(*part.request);
    if (accepted && part.state == Handed::Waiting) {
      m_handed.Add(std::move(part));
    } else if (!accepted || !HandOver(part)) {
      race->MarkPartDone(part.request->GetConnectionPolicy().raceKey, false);
      if (part.waiter.emitter) Finish(std::move(part.waiter.emitter));
    }
  }
  return accepted;
}

/// A server that the user has to decide about wins: the others mustn't go on behind his back.
bool UrlRequestClient::IsResultOfRace(const Handed& part) {
  if (!part.race) return true;
  const CHttpRequest& request = *part.request;
  const bool userDecides =
      MayAskAboutCertificate(request) && ReadCertDescription(request.GetCertInfo()).IsConfirmable();
  return part.race->MarkPartDone(request.GetConnectionPolicy().raceKey, userDecides);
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
  NoteEnd(request, waiter);
  if (!waiter.emitter) return;
  if (auto* racing = dynamic_cast<NV_webservice::qConnectionPKEmitter*>(waiter.emitter.get())) {
    racing->OnRaceRequestDropped(request);
  }
  Finish(std::move(waiter.emitter));
}

void UrlRequestClient::DropWaitingPart(Handed part, size_t proxyCount) {
  Welm::Log(Welm::LogLevel::Info, " PKRequest_NoNeedEmit; URL:", MaskURL(part.request->GetURL()),
            ";ProxySize:", proxyCount, ";ID:", part.request->GetRequestID());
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
