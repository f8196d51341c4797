#include "telemetry/monitor_log/monitor_log_scheduler.h"

#include <algorithm>
#include <ranges>

#include "telemetry/monitor_log/monitor_log_stream.h"

namespace NV_webservice {
namespace {

constexpr size_t kMostItems = 2'500;
constexpr size_t kMostBytes = 100'000'000;
constexpr char kTelemetryLine[] = "null\n";  // says nothing, so no two of them are the same

size_t Hash(std::string_view text) {
  return std::hash<std::string_view>()(text);
}

}  // namespace

bool MonitorLogScheduler::IsFull() const {
  return m_items.size() >= kMostItems || m_bytes > kMostBytes;
}

bool MonitorLogScheduler::Add(std::string text, int32_t priority) {
  if (FindEqual(text)) return false;
  m_items.push_back({.text = std::move(text), .priority = priority});
  Count(m_items.back());
  return true;
}

void MonitorLogScheduler::AddStored(std::vector<std::string> texts) {
  for (std::string& text : std::views::reverse(texts)) {
    if (KeptItem* const kept = FindEqual(text)) {
      kept->stored = true;
    } else if (SizeInBatch(text) <= kLongestBatch) {
      m_items.push_front({.text = std::move(text), .priority = 1, .stored = true});
      Count(m_items.front());
    }
  }
}

void MonitorLogScheduler::Clear() {
  Remove([](const KeptItem&) { return true; });
}

std::vector<std::string_view> MonitorLogScheduler::StartUpload(unsigned job) {
  std::vector<std::string_view> texts;
  size_t size = 0;
  for (KeptItem& item : m_items) {
    size += SizeInBatch(item.text);
    if (size > kLongestBatch) break;
    item.upload = job;
    texts.push_back(item.text);
  }
  return texts;
}

void MonitorLogScheduler::EndUpload(unsigned job, bool sent) {
  if (sent) return Remove([job](const KeptItem& item) { return item.upload == job; });
  for (KeptItem& item : m_items) {
    if (item.upload == job) item.upload = 0;
  }
}

std::vector<std::string_view> MonitorLogScheduler::StartWrite(unsigned job, bool all) {
  std::vector<std::string_view> texts;
  for (KeptItem& item : m_items) {
    if (!all && (item.stored || item.write)) continue;
    item.write = job;
    texts.push_back(item.text);
  }
  return texts;
}

void MonitorLogScheduler::EndWrite(unsigned job, bool written) {
  for (KeptItem& item : m_items) {
    if (item.write != job) continue;
    item.write = 0;
    item.stored |= written;
  }
}

void MonitorLogScheduler::DropStored() {
  Remove([](const KeptItem& item) { return item.stored; });
}

void MonitorLogScheduler::ForgetFile() {
  for (KeptItem& item : m_items) {
    item.stored = false;
    item.write = 0;
  }
}

std::map<int32_t, int32_t> MonitorLogScheduler::CountWaiting() const {
  std::map<int32_t, int32_t> waiting;
  for (const KeptItem& item : m_items) {
    if (!item.upload) ++waiting[item.priority];
  }
  return waiting;
}

KeptItem* MonitorLogScheduler::FindEqual(const std::string& text) {
  if (m_isTelemetry || text == kTelemetryLine || !m_hashes.contains(Hash(text))) return nullptr;
  const auto found = std::ranges::find(m_items, text, &KeptItem::text);
  return found == m_items.end() ? nullptr : &*found;
}

void MonitorLogScheduler::Count(const KeptItem& item) {
  m_bytes += SizeInBatch(item.text);
  if (!m_isTelemetry) m_hashes.insert(Hash(item.text));
}

template <class Condition>
void MonitorLogScheduler::Remove(Condition condition) {
  if (std::erase_if(m_items, condition) == 0) return;
  m_bytes = 0;
  m_hashes.clear();
  for (const KeptItem& item : m_items) Count(item);
}

}  // namespace NV_webservice
