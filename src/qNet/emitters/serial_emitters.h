// Calls that must not run side by side: of each entity type one at a time.
#pragma once

#include <deque>
#include <functional>
#include <map>
#include <utility>
#include <vector>

#include "qNet/emitters/base_emitter.h"

namespace qNet {

class SerialEmitters {
 public:
  using Emitter = std::unique_ptr<NV_webservice::qBaseEmitter>;

  /// Whether the emitter has to wait for one that runs, or that came before it.
  bool MustWait(const NV_webservice::qBaseEmitter& emitter) const;
  /// False: the queue is full, and the emitter is gone.
  bool Append(Emitter emitter);

  /// Every emitter that runs begins and ends once. A race counts until its last part has ended.
  void Begin(const NV_webservice::qBaseEmitter& emitter);
  void End(const NV_webservice::qBaseEmitter& emitter);
  /// One that waits for nobody any more; null when there is none.
  Emitter TakeNext();

  std::vector<Emitter> Take(const std::function<bool(const NV_webservice::qBaseEmitter&)>& isMeant);
  /// None that waits now gets its turn any more.
  void DismissWaiting();
  /// One of those; null when there is none left.
  Emitter TakeDismissed();
  /// Calls that end may cancel others, and find the queues in order.
  void Clear() {
    std::exchange(m_types, {});
    std::exchange(m_dismissed, {});
  }

 private:
  struct Type {
    int32_t running = 0;
    std::deque<Emitter> waiting;
  };
  std::map<int32_t, Type> m_types;
  std::deque<Emitter> m_dismissed;
};

}  // namespace qNet
