// A request written as a record: the host or a service of the module fills it, the module sends it,
// and its results stand in the same record when `OnRequestDone` is called. When it is sent again,
// old results may stay beside the new ones.
#pragma once

#include <cstdint>

#include "platform/text.h"

class BaseRequest {
 public:
  enum Flag : uint8_t {
    kRequestParked = 1,  // it keeps its id, and waits to be sent once more
    kRequestMarked = 2,  // its transfer ends, too, when its time has run out
    kRequestGzip = 4,
    kRequestPolicyHold = 8,  // it may take as long as it likes
  };

  explicit BaseRequest(int32_t typedRequestId) : m_typedRequestId(typedRequestId) {}
  virtual ~BaseRequest() = default;
  BaseRequest(const BaseRequest&) = delete;

  /// The last thing that the module does with the request, on the host thread. Not while it waits
  /// to be sent once more.
  virtual void OnRequestDone() {}

  Welm::CStringT m_requestId;      // given when it is sent
  int32_t m_result = -1;           // 0: success; see result_codes.h
  const int32_t m_typedRequestId;  // what is asked for; each class has its own
  uint8_t m_flags = 0;
  int32_t m_altEndpoint = 0;  // not 0: asked for the meeting that the client is in
  Welm::CStringT m_context;   // the owner's
};

class IBaseRequestRunner {
 public:
  virtual ~IBaseRequestRunner() = default;

  /// `option` is usually 1; with 0 the host's TLS settings are not applied. Returns 0 when nothing
  /// was sent: the request is still the caller's alone, or it is under way already. Otherwise it
  /// must live until `OnRequestDone`, or until the module has ended.
  virtual int32_t SendTypedRequest(BaseRequest* request, int32_t option) = 0;

  /// Mode 0: gives the request back without a result, and its transfer goes on for nobody.
  /// Mode 1 or 2: ends the transfer, and the result comes as usual.
  /// One that is parked is given back or ended in the same way, at once.
  virtual BaseRequest* CancelTypedRequest(const Welm::CStringT& requestId, int32_t mode) = 0;
};
