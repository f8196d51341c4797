// A business call that is one HTTP request without rules of its own: one function writes it, one
// reads its reply into the caller's record. Services with many such calls make it from rows.
//
//   auto call = std::make_shared<HttpCall>(record);
//   call->write = [&core] { return Post(core.context, …).Finish(); };
//   call->read = [record](Reply& reply) { … return reply.Message()->result(); };
//   return Send(core, std::move(call));
#pragma once

#include <functional>
#include <memory>

#include "callbackable_entity.h"
#include "core/hub_core.h"
#include "qNet/race_options.h"

struct HttpCall final : NV_webservice::CallbackableEntity {
  /// The caller's record gets the outcome, and is told when all is over.
  explicit HttpCall(std::shared_ptr<CallbackableEntity> record);

  std::function<RequestPtr()> write;
  /// Called for every end, also when there is no reply. Returns the server's result, by which the
  /// web session is looked after. When that asks for another session id, the request goes out again
  /// and this is called once more.
  std::function<int32_t(Reply&)> read;
  /// A request that races must leave the common headers to the client.
  qNet::ConnectionPKOptions_s race;
  bool isSessionChecked = true;

  const std::shared_ptr<CallbackableEntity> record;

  std::shared_ptr<CallbackableEntity> Clone() const override;
  void Invoke(NV_webservice::httprequest::CHttpRequest* request) override;
  bool Races() const { return race.throughProxy || race.alternateRegion; }
};

/// False: nothing was sent.
bool Send(HubCore& core, std::shared_ptr<HttpCall> call);

void ServeHttpCalls(HubCore& core);
