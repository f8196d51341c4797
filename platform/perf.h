// Performance scopes: how long the parts of the module's work take. Without a listener a scope
// costs one load.
#pragma once

#include <atomic>
#include <map>

#include "platform/text.h"
#include "platform/time.h"

namespace Welm {

/// What a measure is about; each number counts in an enumeration of its own, 0 is none.
struct PerfEvent {
  int login = 0;
  int fetch = 0;
  int fetchHandler = 0;
  int heartbeat = 0;
  int message = 0;
  int messageHandler = 0;
  int platform = 0;
  int file = 0;
};

using PerfTags = std::map<CStringT, CStringT>;
using PerfNumbers = std::map<int, int64_t>;

class IPerfListener {
 public:
  virtual ~IPerfListener() = default;
  /// Called on the thread that measured.
  virtual void OnScope(const char* module, const char* name, const PerfEvent& event,
                       const PerfNumbers& numbers, TimeDelta took) = 0;
  virtual void OnStart(const PerfEvent& event, const PerfTags& tags, const CStringT& id) = 0;
  virtual void OnEnd(const PerfEvent& event, const PerfTags& tags, const CStringT& id) = 0;
  virtual void OnLogout() = 0;
};

extern std::atomic<IPerfListener*> g_perfListener;
void SetPerfListener(IPerfListener* listener);

}  // namespace Welm

/// Measures from here to the end of the block.
class CWelmPerfTelemetryEventWStack {
 public:
  CWelmPerfTelemetryEventWStack(const char* module, const char* name, const Welm::PerfEvent& event)
      : m_listener(Welm::g_perfListener.load(std::memory_order_acquire)) {
    if (m_listener) Begin(module, name, event);
  }
  ~CWelmPerfTelemetryEventWStack() {
    if (m_listener) End();
  }
  CWelmPerfTelemetryEventWStack(const CWelmPerfTelemetryEventWStack&) = delete;

  /// What else the listener learns, by the number of its tag.
  void SetNumber(int tag, int64_t value) {
    if (m_listener) m_numbers[tag] = value;
  }

 private:
  void Begin(const char* module, const char* name, const Welm::PerfEvent& event);
  void End();

  Welm::IPerfListener* const m_listener;
  const char* m_module;
  const char* m_name;
  Welm::PerfEvent m_event;
  Welm::PerfNumbers m_numbers;
  Welm::Time m_begin;
};

struct CWelmPerfTelemetryStacks : CWelmPerfTelemetryEventWStack {
  CWelmPerfTelemetryStacks(const char* module, const char* name, int = 0)
      : CWelmPerfTelemetryEventWStack(module, name, {}) {}
};

/// Measures that begin and end in different places, told apart by a request's id.
struct CWelmPerfTelemetry {
  static void AddPerfTelemetryStartWithID(const Welm::PerfEvent& event, const Welm::PerfTags& tags,
                                          const Welm::CStringT& id);
  static void AddPerfTelemetryEndWithID(const Welm::PerfEvent& event, const Welm::PerfTags& tags,
                                        const Welm::CStringT& id);
  static void PerfTelemetryLogout();
};
