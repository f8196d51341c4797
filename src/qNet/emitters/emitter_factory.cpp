#include "qNet/emitters/emitter_factory.h"

qEmitterFactory::Emitter qEmitterFactory::CreateEmitter(Entity entity) {
  const auto creator = entity ? m_creators.find(entity->m_entityType) : m_creators.end();
  if (creator == m_creators.end()) return nullptr;
  Emitter emitter = creator->second(std::move(entity));
  if (emitter) emitter->m_creatorName = m_name;
  return emitter;
}
