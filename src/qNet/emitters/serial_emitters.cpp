#include "qNet/emitters/serial_emitters.h"

#include <algorithm>

#include "platform/log.h"

namespace qNet {
namespace {

constexpr size_t kMostWaiting = 10'001;

bool IsSerial(const NV_webservice::qBaseEmitter& emitter) {
  return emitter.Entity().m_serialBySameType != 0;
}

}  // namespace

bool SerialEmitters::MustWait(const NV_webservice::qBaseEmitter& emitter) const {
  const auto type = m_types.find(emitter.GetRequestType());
  if (!IsSerial(emitter) || type == m_types.end()) return false;
  return type->second.running > 0 || !type->second.waiting.empty();
}

bool SerialEmitters::Append(Emitter emitter) {
  const int32_t type = emitter->GetRequestType();
  std::deque<Emitter>& waiting = m_types[type].waiting;
  if (waiting.size() >= kMostWaiting) {
    Welm::Log(Welm::LogLevel::Info, "qBaseEmitter::AppendNextEmitter too many pending request",
              type);
    return false;
  }
  waiting.push_back(std::move(emitter));
  return true;
}

void SerialEmitters::Begin(const NV_webservice::qBaseEmitter& emitter) {
  if (IsSerial(emitter)) ++m_types[emitter.GetRequestType()].running;
}

void SerialEmitters::End(const NV_webservice::qBaseEmitter& emitter) {
  const auto type = m_types.find(emitter.GetRequestType());
  if (IsSerial(emitter) && type != m_types.end() && type->second.running) --type->second.running;
}

SerialEmitters::Emitter SerialEmitters::TakeNext() {
  for (auto& [number, type] : m_types) {
    if (type.running || type.waiting.empty()) continue;
    Emitter next = std::move(type.waiting.front());
    type.waiting.pop_front();
    return next;
  }
  return nullptr;
}

std::vector<SerialEmitters::Emitter> SerialEmitters::Take(
    const std::function<bool(const NV_webservice::qBaseEmitter&)>& isMeant) {
  std::vector<Emitter> taken;
  for (auto& [number, type] : m_types) {
    const auto meant =
        std::stable_partition(type.waiting.begin(), type.waiting.end(),
                              [&](const Emitter& emitter) { return !isMeant(*emitter); });
    std::move(meant, type.waiting.end(), std::back_inserter(taken));
    type.waiting.erase(meant, type.waiting.end());
  }
  return taken;
}

}  // namespace qNet
