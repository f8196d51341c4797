// Calls whose owner fills a record and hears of its end. Each is a class of two functions, one that
// writes the request and one that reads the reply into the record:
//
//   struct RouteCluster final : BusinessCall<qRouteClusterRequestEntity, qConnectionPKEmitter> {
//     using BusinessCall::BusinessCall;
//     RequestPtr ConstructRequest(bool& commonHeaders) override { … }
//     EmitterResult HandleResponse(CHttpRequest& request, const Response& reply) override { … }
//   };
//   Serve<RouteCluster>(core, 50010);
//
// HandleResponse reads the generic message, when the record says that it is one; any other reply
// goes to OnRequestSucceeded. A call that races leaves the common headers to the client, since they
// depend on the host.
#pragma once

#include "core/hub_core.h"
#include "qNet/emitters/emitter_factory.h"
#include "qNet/emitters/response_reader.h"

template <class Entity, class Base = NV_webservice::qBaseEmitter>
class BusinessCall : public Base, public NV_webservice::qWebserviceBaseEmitterInterface {
 public:
  using Record = Entity;
  using CHttpRequest = NV_webservice::httprequest::CHttpRequest;
  using EmitterFailure = NV_webservice::EmitterFailure;
  using EmitterResult = NV_webservice::EmitterResult;
  using Response = com::norvane::webapp::proto::Response;
  using Text = Welm::CStringT;

  BusinessCall(HubCore& core, std::shared_ptr<Entity> record)
      : Base(record), m_core(core), m_context(core.context), m_record(*record) {}

  EmitterResult OnRequestSucceeded(CHttpRequest& /*request*/) override {
    return EmitterResult::Done;
  }
  EmitterResult HandleResponse(CHttpRequest& /*request*/, const Response& /*reply*/) override {
    return EmitterResult::Done;
  }
  /// The client has already noted the code of a bad status and of a failed transfer.
  void OnRequestFailed(EmitterFailure reason, CHttpRequest* /*request*/) override {
    m_record.m_success = 0;
    if (reason == EmitterFailure::RaceIsOver) m_record.m_resultCode = ResultCode::kNoReply;
  }

 protected:
  /// For a call that tells of an empty or unreadable reply with the code of the transfer.
  void TakeTransferCode(EmitterFailure reason, const CHttpRequest* request) {
    const bool isUnusable =
        reason == EmitterFailure::EmptyReply || reason == EmitterFailure::UnreadableReply;
    if (request && isUnusable) m_record.m_resultCode = int32_t(request->GetErrorCode());
  }

  HubCore& m_core;
  CNVWebServiceContext& m_context;
  Entity& m_record;
};

/// A record of another class is refused.
template <class Call>
void Serve(HubCore& core, int32_t entityType) {
  core.emitters->Add(
      entityType, [&core](qEmitterFactory::Entity entity) -> qEmitterFactory::Emitter {
        auto record = std::dynamic_pointer_cast<typename Call::Record>(std::move(entity));
        return record ? std::make_unique<Call>(core, std::move(record)) : nullptr;
      });
}
