#include "qNet/emitters/serial_emitters.h"

#include <algorithm>

#include "platform/log.h"

namespace qNet {
namespace {

constexpr size_t kMostWaiting = 10'001;

bool IsSerial(const NV_webservice::qBaseEmitter& emitter) {
  return emitter.Entity().m_serialBySameType != 0;
}

/// Null when there is none.
SerialEmitters::Emitter TakeFirst(std::deque<SerialEmitters::Emitter>& waiting) {
  if (waiting.empty()) return nullptr;
  SerialEmitters::Emitter first = std::move(waiting.front());
  waiting.pop_front();
  return first;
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
    if (!type.running && !type.waiting.empty()) return TakeFirst(type.waiting);
  }
  return nullptr;
}

std::vector<SerialEmitters::Emitter> SerialEmitters::Take(
    const std::function<bool(const NV_webservice::qBaseEmitter&)>& isMeant) {
  std::vector<Emitter> taken;
  const auto takeFrom = [&](std::deque<Emitter>& waiting) {
    const auto meant = std::stable_partition(
        waiting.begin(), waiting.end(), [&](const Emitter& emitter) { return !isMeant(*emitter); });
    std::move(meant, waiting.end(), std::back_inserter(taken));
    waiting.erase(meant, waiting.end());
  };
  for (auto& [number, type] : m_types) takeFrom(type.waiting);
  takeFrom(m_dismissed);
  return taken;
}

void SerialEmitters::DismissWaiting() {
  for (auto& [number, type] : m_types) {
    std::ranges::move(type.waiting, std::back_inserter(m_dismissed));
    type.waiting.clear();
  }
}

SerialEmitters::Emitter SerialEmitters::TakeDismissed() {
  return TakeFirst(m_dismissed);
}

}  // namespace qNet
