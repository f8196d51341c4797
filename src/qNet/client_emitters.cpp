// Business calls: entities, their emitters, and what the callers hear.
#include "qNet/client.h"

namespace qNet {

using NV_webservice::EmitterFailure;
using NV_webservice::EmitterResult;
using NV_webservice::qConnectionPKEmitter;

namespace {

qConnectionPKEmitter::Part Describe(const Handed& part) {
  if (!part.request) return {};
  return {part.request->GetRequestID(), part.request->GetURL()};
}

}  // namespace

int32_t UrlRequestClient::SendRequestEntity(Entity entity) {
  if (!m_runner) return 0;
  auto emitter = CreateEmitter(std::move(entity));
  if (!emitter) return 0;
  return m_serial.MustWait(*emitter) ? m_serial.Append(std::move(emitter))
                                     : Emit(std::move(emitter), Began::Now);
}

std::unique_ptr<qBaseEmitter> UrlRequestClient::CreateEmitter(Entity entity) {
  return m_emitterFactory ? m_emitterFactory->CreateEmitter(std::move(entity)) : nullptr;
}

RequestPtr UrlRequestClient::BuildRequest(qBaseEmitter& emitter, const Welm::CStringT& host) {
  bool wantsCommonHeaders = false;
  RequestPtr request = emitter.ConstructRequest(wantsCommonHeaders);
  if (!request) return nullptr;
  // Before the headers, whose keys are those of the host.
  if (!host.empty()) qConnectionPKProcesser::RewriteRequestHost(*request, host);
  emitter.Entity().m_requestId = request->GetRequestID();
  request->SetTypedRequestId(emitter.Entity().m_entityType);
  if (wantsCommonHeaders && !m_sink->DecorateEmitterRequest(*request, emitter)) {
    AddSessionKeyCookie(*request);
  }
  return request;
}

bool UrlRequestClient::Emit(std::unique_ptr<qBaseEmitter> emitter, Began began) {
  m_serial.Begin(*emitter);
  Handed direct{.request = BuildRequest(*emitter)};
  if (!direct.request) return Refuse(std::move(emitter), EmitterFailure::NoRequest, began);

  const auto makePart = [&](const Welm::CStringT& host) {
    Handed part{.waiter = {.emitter = CreateEmitter(emitter->Entity().Clone())}};
    if (!part.waiter.emitter) return Handed();
    m_serial.Begin(*part.waiter.emitter);
    part.request = BuildRequest(*part.waiter.emitter, host);
    if (!part.request) Finish(std::move(part.waiter.emitter));
    return part;
  };
  auto* const racing = dynamic_cast<qConnectionPKEmitter*>(emitter.get());
  RaceParts parts;
  if (racing) parts = MakeParts(racing->GetRaceOptions(), 0, makePart);
  const auto directPart = Describe(direct);
  const auto proxyPart = Describe(parts.throughProxy);
  const auto alternatePart = Describe(parts.alternate);

  emitter->OnRequestConstructed(*direct.request);
  qBaseEmitter& sent = *emitter;
  direct.waiter.emitter = std::move(emitter);
  if (!StartRace(direct, std::move(parts))) {
    return Refuse(std::move(direct.waiter.emitter), EmitterFailure::RequestRefused, began);
  }
  sent.OnRequestEmitted();
  if (racing) racing->OnRaceRequestsEmitted(directPart, proxyPart, alternatePart);
  return true;
}

/// A caller whose call is refused at once learns it from the result of that call.
bool UrlRequestClient::Refuse(std::unique_ptr<qBaseEmitter> emitter, EmitterFailure reason,
                              Began began) {
  emitter->OnRequestFailed(reason, nullptr);
  if (began == Began::AfterWaiting) emitter->InvokeCallback(nullptr);
  Finish(std::move(emitter));
  return false;
}

void UrlRequestClient::CompleteEmitter(CHttpRequest& request, bool failed,
                                       std::unique_ptr<qBaseEmitter> emitter) {
  EmitterResult result = EmitterResult::Done;
  m_inHand.push_back(emitter.get());
  // A sink may cancel the call meanwhile, or stop the client.
  const auto isAwaited = [&] { return std::ranges::count(m_inHand, emitter.get()) != 0; };
  if (!m_sink->OnDelayedRequestDone(request, failed, *emitter, result)) {
    result = ReadReply(request, failed, *emitter);
    if (result == EmitterResult::Done && isAwaited()) result = emitter->InvokeCallback(&request);
  }
  if (std::erase(m_inHand, emitter.get()) && result == EmitterResult::SentAgain) {
    m_handed.KeepWaiter(request.GetRequestID(), {.emitter = std::move(emitter)});
  } else {
    Finish(std::move(emitter));
  }
}

EmitterResult UrlRequestClient::ReadReply(CHttpRequest& request, bool failed,
                                          qBaseEmitter& emitter) {
  NV_webservice::CallbackableEntity& entity = emitter.Entity();
  entity.m_requestId = ReportedId(request);
  entity.m_httpStatus = request.GetHttpStatus();
  const int32_t mode = emitter.GetPendingMode(request);
  m_sink->RequestDoneForEmitterRequest(request, failed, emitter, mode);

  EmitterResult result = EmitterResult::Done;
  if (!failed && request.GetHttpStatus() == 200) {
    if (!m_sink->RequestDoneForEmitterEntity(request, emitter, mode, result)) {
      result = emitter.OnRequestSucceeded(request);
    }
  } else {
    entity.m_resultCode = failed ? ResultCode::kNoReply : int32_t(request.GetErrorCode());
    emitter.OnRequestFailed(failed ? EmitterFailure::TransferFailed : EmitterFailure::BadStatus,
                            &request);
  }
  return result;
}

void UrlRequestClient::Finish(std::unique_ptr<qBaseEmitter> emitter) {
  m_serial.End(*emitter);
  emitter.reset();

  // Those that fail at once end here as well, so one loop starts them all.
  if (std::exchange(m_startsNext, true)) return;
  while (auto next = m_serial.TakeNext()) Emit(std::move(next), Began::AfterWaiting);
  m_startsNext = false;
}

/// They haven't been written yet. After a sign-out that would happen in the next user's name.
void UrlRequestClient::EndWaitingCalls() {
  m_serial.DismissWaiting();
  while (const auto emitter = m_serial.TakeDismissed()) {
    emitter->Entity().m_resultCode = ResultCode::kNoReply;
    emitter->OnRequestFailed(EmitterFailure::NoRequest, nullptr);
    emitter->InvokeCallback(nullptr);
  }
}

qBaseEmitter* UrlRequestClient::FindEmitter(const Welm::CStringT& requestId) {
  qBaseEmitter* found = nullptr;
  m_handed.ForEachWaiter([&](const Welm::CStringT& id, Waiter& waiter) {
    if (!found && id == requestId) found = waiter.emitter.get();
  });
  return found;
}

int32_t UrlRequestClient::CancelRequestsByTag(const Welm::CStringT& tag, int32_t keep) {
  if (keep) return 1;
  return !tag.empty() && ReleaseEmitters([&](const qBaseEmitter& emitter) {
    return emitter.Entity().m_tag == tag;
  });
}

/// Nobody is told, and the transfers go on.
bool UrlRequestClient::ReleaseEmitters(const std::function<bool(const qBaseEmitter&)>& isMeant) {
  const auto waiting = m_serial.Take(isMeant);
  std::erase_if(m_inHand, [&](const qBaseEmitter* emitter) { return isMeant(*emitter); });
  std::vector<std::unique_ptr<qBaseEmitter>> running;
  m_handed.ForEachWaiter([&](const Welm::CStringT&, Waiter& waiter) {
    if (waiter.emitter && isMeant(*waiter.emitter)) running.push_back(std::move(waiter.emitter));
  });
  for (auto& emitter : running) Finish(std::move(emitter));
  return true;
}

}  // namespace qNet
