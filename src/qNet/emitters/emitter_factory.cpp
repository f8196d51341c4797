#include "qNet/emitters/emitter_factory.h"

qEmitterFactory::Emitter qEmitterFactory::CreateEmitter(Entity entity) {
  const auto creator = entity ? m_creators.find(entity->m_entityType) : m_creators.end();
  return creator == m_creators.end() ? nullptr : creator->second(std::move(entity));
}
