// An emitter turns one business call into one request, and tells the caller what came of it.
//
// The request client owns the emitter and calls it on the host thread: ConstructRequest, then one
// of OnRequestSucceeded, OnRequestFailed and OnRequestCanceled, then InvokeCallback.
#pragma once

#include <cstdint>
#include <memory>

#include "callbackable_entity.h"
#include "httprequest/http_request.h"
#include "qNet/race_options.h"

namespace NV_webservice {

/// How a call ended.
enum class EmitterResult {
  Done,
  DoneWithoutCallback,  // the caller has been told already
  SentAgain,            // the request goes out once more, and the emitter waits for its new reply
};

enum class EmitterFailure : int32_t {
  RequestRefused = 1,  // by the engine
  NoRequest = 2,       // nothing could be built
  NoCommonHeaders = 3,
  TransferFailed = 4,
  BadStatus = 5,
  UnreadableReply = 6,
  EmptyReply = 7,
  RaceWasWon = 8,  // by another request, before this one could leave
  RaceIsOver = 9,  // all have failed, and the result is delivered through this one
  NoProxyInTime = 10,
};

class qBaseEmitter {
 public:
  using CHttpRequest = httprequest::CHttpRequest;
  using RequestPtr = std::unique_ptr<CHttpRequest>;

  explicit qBaseEmitter(std::shared_ptr<CallbackableEntity> entity) : m_entity(std::move(entity)) {}
  virtual ~qBaseEmitter() = default;
  qBaseEmitter(const qBaseEmitter&) = delete;

  CallbackableEntity& Entity() const { return *m_entity; }
  virtual int32_t GetRequestType() const { return m_entity->m_entityType; }

  /// Null: nothing can be sent. `commonHeaders` asks for the headers that tell who asks.
  virtual RequestPtr ConstructRequest(bool& commonHeaders) = 0;
  /// Just before the request is handed over, and just after.
  virtual void OnRequestConstructed(CHttpRequest& /*request*/) {}
  virtual void OnRequestEmitted() {}

  enum PendingMode : int32_t {
    kNoCommonHandling = 1,  // the hub's notices about finished requests don't concern it
    kNoSessionCheck = 2,    // a reply that asks for a new session counts like any other
  };
  virtual int32_t GetPendingMode(const CHttpRequest& /*request*/) const { return 0; }

  /// The request is back, and nobody has looked at its reply yet.
  virtual void OnRequestFinished(CHttpRequest& /*request*/) {}
  /// Status 200.
  virtual EmitterResult OnRequestSucceeded(CHttpRequest& request) = 0;
  /// The request is null when there never was one.
  virtual void OnRequestFailed(EmitterFailure reason, CHttpRequest* request) = 0;
  virtual void OnRequestCanceled(CHttpRequest* /*request*/) {}
  /// Tells the caller.
  virtual EmitterResult InvokeCallback(CHttpRequest* request) {
    m_entity->Invoke(request);
    return EmitterResult::Done;
  }

 private:
  const std::shared_ptr<CallbackableEntity> m_entity;
};

/// An emitter whose request is sent on several ways at once. The first one through wins, and the
/// caller hears of that one only.
class qConnectionPKEmitter : public qBaseEmitter {
 public:
  using qBaseEmitter::qBaseEmitter;

  struct Part {
    Welm::CStringT requestId;
    Welm::CStringT url;
  };

  virtual const qNet::ConnectionPKOptions_s& GetRaceOptions() const { return m_raceOptions; }
  /// The parts that are under way; those that don't exist are empty.
  virtual void OnRaceRequestsEmitted(const Part& /*direct*/, const Part& /*proxy*/,
                                     const Part& /*alternate*/) {}
  /// The result of this request isn't needed.
  virtual void OnRaceRequestDropped(CHttpRequest& /*request*/) {}

 protected:
  qNet::ConnectionPKOptions_s m_raceOptions{.alternateRegion = true, .throughProxy = true};
};

}  // namespace NV_webservice

namespace qNet {

class IEmitterFactory {
 public:
  virtual ~IEmitterFactory() = default;
  /// Null for an entity of an unknown type.
  virtual std::unique_ptr<NV_webservice::qBaseEmitter> CreateEmitter(
      std::shared_ptr<NV_webservice::CallbackableEntity> entity) = 0;
};

}  // namespace qNet
