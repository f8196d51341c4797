#include "qWebService/hub.h"

#include <ranges>

#include "platform/log.h"
#include "platform/perf.h"

CNVWebService::CNVWebService() = default;

CNVWebService::~CNVWebService() {
  NotifyBeforeTerm();
}

void CNVWebService::NotifyAfterInit() {
  const CWelmPerfTelemetryStacks scope("webservice", "CNVWebService::NotifyAfterInit");
  if (m_running) return;
  m_running = true;
  worker = Welm::QuroWorkerFactory::MakeWorker();
  if (!worker->Start()) {
    Welm::Log(Welm::LogLevel::Info,
              "[CNVWebService::NotifyAfterInit] failed to start general worker.");
  }
  for (HubService* service : m_services) service->AfterInit();
}

void CNVWebService::NotifyBeforeTerm() {
  sinks.Clear();  // first, so that none is called while everything stops
  if (!m_running) return;
  m_running = false;
  for (HubService* service : std::views::reverse(m_services)) service->BeforeTerm();
  worker.reset();
  // What the worker's last jobs posted refers to code that may be unloaded soon.
  Welm::QuroWorkerFactory::GetDefaultMessageLoop().Drain();
}

void CNVWebService::NotifyAppActive() {
  for (HubService* service : m_services) service->AppActive();
}

void CNVWebService::NotifyAppInActive() {
  for (HubService* service : m_services) service->AppInActive();
}

bool CNVWebService::NotifyNetworkStateChanged(uint32_t state, uint32_t /*flag*/) {
  const bool up = state == 0;
  for (HubService* service : m_services) service->NetworkChanged(up);
  return up;
}

void CNVWebService::OnIdle() {
  const Welm::Time now = Welm::Time::Now();
  Welm::QuroWorkerFactory::GetDefaultMessageLoop().Drain();
  for (HubService* service : m_services) service->OnIdle(now);
  Welm::FlushLog();
}

int CNVWebService::AddSink(INVWebServiceSink* sink) {
  sinks.Add(sink);
  return 1;
}

int CNVWebService::RemoveSink(INVWebServiceSink* sink) {
  sinks.Remove(sink);
  return 1;
}

Welm::CStringT CNVWebService::GetPlatformName() {
  return "mac";
}

Welm::CStringT CNVWebService::GetPlatformProductName() {
  return "Mac.Quro";
}
