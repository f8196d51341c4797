// Which emitter serves an entity. Each area adds the types that it knows:
//
//   factory.Add(50010, [&](auto entity) { return std::make_unique<RouteCluster>(hub, entity); });
#pragma once

#include <functional>
#include <map>

#include "qNet/emitters/base_emitter.h"

class qEmitterFactory final : public qNet::IEmitterFactory {
 public:
  using Entity = std::shared_ptr<NV_webservice::CallbackableEntity>;
  using Emitter = std::unique_ptr<NV_webservice::qBaseEmitter>;
  using Creator = std::function<Emitter(Entity)>;

  void Add(int32_t entityType, Creator creator) { m_creators[entityType] = std::move(creator); }
  Emitter CreateEmitter(Entity entity) override;

 private:
  std::map<int32_t, Creator> m_creators;
};
