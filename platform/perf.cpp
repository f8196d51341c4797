#include "platform/perf.h"

namespace Welm {

std::atomic<IPerfListener*> g_perfListener = nullptr;

void SetPerfListener(IPerfListener* listener) {
  g_perfListener = listener;
}

}  // namespace Welm

using Welm::g_perfListener;

void CWelmPerfTelemetryEventWStack::Begin(const char* module, const char* name,
                                          const Welm::PerfEvent& event) {
  m_module = module;
  m_name = name;
  m_event = event;
  m_begin = Welm::Time::Now();
}

void CWelmPerfTelemetryEventWStack::End() {
  if (g_perfListener != m_listener) return;  // it has gone since, perhaps from within a callback
  m_listener->OnScope(m_module, m_name, m_event, m_numbers, Welm::Time::Now() - m_begin);
}

void CWelmPerfTelemetry::AddPerfTelemetryStartWithID(const Welm::PerfEvent& event,
                                                     const Welm::PerfTags& tags,
                                                     const Welm::CStringT& id) {
  if (auto* listener = g_perfListener.load()) listener->OnStart(event, tags, id);
}

void CWelmPerfTelemetry::AddPerfTelemetryEndWithID(const Welm::PerfEvent& event,
                                                   const Welm::PerfTags& tags,
                                                   const Welm::CStringT& id) {
  if (auto* listener = g_perfListener.load()) listener->OnEnd(event, tags, id);
}

void CWelmPerfTelemetry::PerfTelemetryLogout() {
  if (auto* listener = g_perfListener.load()) listener->OnLogout();
}
