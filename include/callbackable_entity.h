// What a business call asks for and what came of it, in one record that caller and module share.
#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <utility>

#include "platform/text.h"

namespace NV_webservice {

namespace httprequest {
class CHttpRequest;
}

class CallbackableEntity {
 public:
  virtual ~CallbackableEntity() = default;

  /// A new record that asks for the same.
  virtual std::shared_ptr<CallbackableEntity> Clone() const = 0;
  /// The call is over. `request` holds the reply, and may be null when nothing was sent.
  virtual void Invoke(httprequest::CHttpRequest* request) = 0;

  // What is asked for.

  int32_t m_entityType = 0;        // decides which emitter serves it
  Welm::CStringT m_tag;            // calls can be cancelled by it
  int32_t m_serialBySameType = 0;  // wait until the last one of this type has ended
  int32_t m_protoReply = 0;        // the reply is the generic `Response` message

  // What came of it.

  Welm::CStringT m_requestId;  // known as soon as the request is under way
  int32_t m_success = 0;       // 1: a reply has come with status 200
  int32_t m_resultCode = 0;    // what it says, or why there is none
  int32_t m_httpStatus = 0;
};

/// A record whose owner gives it a function for its end:
///
///   auto call = std::make_shared<Callbackable2<qRouteClusterRequestEntity>>(
///       [](auto& r) { printf("%d\n", r.m_resultCode); });
///
/// Of a race, the function may get a copy of the record: the one that won.
template <class Record>
class Callbackable2 final : public Record {
 public:
  using Done = std::function<void(Record&)>;
  explicit Callbackable2(Done done) : m_onComplete(std::move(done)) {}

  std::shared_ptr<CallbackableEntity> Clone() const override {
    return std::make_shared<Callbackable2>(*this);
  }
  void Invoke(httprequest::CHttpRequest* /*request*/) override {
    if (m_onComplete) m_onComplete(*this);
  }

 private:
  Done m_onComplete;
};

}  // namespace NV_webservice
